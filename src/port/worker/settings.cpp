/*
 * Keeps the monitors' settings as texts in changeable tables and pairs their rows with ranges in
 * the same order. `index` finds a row, `check` judges a number by the range at that index, and
 * `set` stores a text without looking at the range, so a caller that wants the limits kept calls
 * the other two first. `get` reads the text back as a number. The tables are shared without a
 * lock, and a change made through one settings object shows in another that uses the same rows.
 */
#include "port/worker/settings.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/runtime/console.h"
#include "core/runtime/parameters.h"

namespace {

UserStatEntry UserHBAStatTable[] = {
    {"AutoPoll", "AP", "10"},    // rounds; 0: until the abort key
    {"SetRate", "SR", "20"},     // seconds between them
    {"LogToFile", "LF", "N/A"},  // none
    {"LowAlarm", "LO", "3"},     // degrees Celsius
    {"HiAlarm", "HI", "80"},
};
UserStatEntry UserLinkStatTable[] = {
    {"AutoPoll", "AP", "10"}, {"SetRate", "SR", "5"}, {"LogToFile", "LF", "N/A"}};
UserStatEntry UserTargetBeaconTable[] = {
    {"FlashCount", "FC", "1"}, {"SetRate", "SR", "1"}, {"LogFile", "LF", "N/A"}};

constexpr ValueRange kAnyText = {0, ~0u, nullptr};
constexpr ValueRange kRounds = {0, 256, "Auto Poll value must be 0-256 (0=Auto)!"};

// The position ties a range to its row: the second range judges SR because SR is the second row.
// Link status uses these ranges too, so its table has to keep the same order.
constexpr ValueRange kStatisticsRanges[] = {
    kRounds,
    {5, 30, "Polling Rate interval must be 5-30 (Seconds)!"},
    kAnyText,
};
constexpr ValueRange kTemperatureRanges[] = {
    kRounds,
    {5, 300, "Polling Rate must be in the range 5-300 (Seconds)!"},
    kAnyText,
    {0, 5, "Minimum Threshold must be in the range 0-5!"},
    {1, 100, "Maximum Threshold must be in the range 1-100!"},
};
constexpr ValueRange kBeaconRanges[] = {
    {0, 256, "Error: Auto Poll must be 0 (auto) or from 1 to 256!"},
    {5, 30, "Error: Valid polling rate interval is from 5 to 30 (seconds)!"},
    kAnyText,
};
constexpr int kBeaconOptionInvalid = 244;

}  // namespace

// `first(3)` leaves LO and HI out, which makes them unknown keys for statistics.
constexpr MonitorSettings kStatisticsSettings = {std::span(UserHBAStatTable).first(3), kStatisticsRanges,
                                                 "HBA Port Statistics Settings", kStatisticsOptionInvalid};
constexpr MonitorSettings kTemperatureSettings = {UserHBAStatTable, kTemperatureRanges,
                                                  "HBA Port Statistics Settings", kTemperatureOptionInvalid};
constexpr MonitorSettings kLinkStatusSettings = {UserLinkStatTable, kStatisticsRanges, "Link Status Settings",
                                                 kStatisticsOptionInvalid};
constexpr MonitorSettings kBeaconSettings = {UserTargetBeaconTable, kBeaconRanges,
                                             "HBA Statistics Current Configuration", kBeaconOptionInvalid};

int MonitorSettings::index(std::string_view key) const {
    std::optional<std::size_t> row = find_parameter(rows, key);
    return row ? static_cast<int>(*row) : -1;
}

int MonitorSettings::check(int index, u32 value, std::string& message) const {
    if (index < 0 || index >= std::ssize(ranges)) return refusal;
    const ValueRange& range = ranges[index];
    // The comparison is unsigned: a -1 that arrives as 4294967295 fails the upper limit of 256.
    if (value >= range.least && value <= range.most) return 0;
    message = range.message;
    return refusal;
}

void MonitorSettings::set(std::string_view key, std::string_view value) const {
    if (int row = index(key); row >= 0) rows[row].value = value;
}

// A text without a leading number, such as "N/A", gives 0. For an unknown key `text` stays as it
// was, which is how `pace_of` keeps its empty file name.
int MonitorSettings::get(std::string_view key, std::string* text) const {
    int row = index(key);
    if (row < 0) return -1;
    if (text) *text = rows[row].value;
    return std::atoi(rows[row].value.c_str());
}

void MonitorSettings::print() const {
    constexpr char kLine[] = "---------------------------------------";
    for (const char* line : {kLine, title, kLine}) dkmoPrint(line);
    for (const UserStatEntry& row : rows)
        dkmoPrint(base::format("%s (%s): %s", row.name, row.alias, row.value.c_str()));
}

void ResetDefaultUserStatSettings() {
    constexpr std::pair<const char*, const char*> kDefaults[] = {
        {"AP", "10"}, {"SR", "5"}, {"LF", "N/A"}, {"LO", "30"}, {"HI", "120"}};
    // The temperature settings span the whole table, so statistics get these values as well; the
    // link status and beacon tables keep theirs.
    for (auto [key, value] : kDefaults) kTemperatureSettings.set(key, value);
}
