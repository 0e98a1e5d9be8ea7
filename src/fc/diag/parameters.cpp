#include "fc/diag/parameters.h"

#include <bit>

#include "base/cli_status.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/parameters.h"
#include "core/runtime/per_command.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"

namespace {

enum Row : int { kPattern, kSize, kCount, kIncrement, kOnError, kType, kRows };
constexpr struct {
    const char *name, *alias;
} kNames[kRows] = {
    {"DataPattern", "DP"},   {"DataSize", "DS"}, {"TestCount", "TC"},
    {"TestIncrement", "TI"}, {"OnError", "OE"},  {"LoopbackType", "LT"},
};

struct Table {
    std::array<std::string, kRows> values = {"Random", "8", "10", "1", "0", "2"};
    std::optional<DataPattern> CustomizedDataPattern;  // the text is too short to hold it
};
PerCommand<Table> UserDiagnosticsParam;

constexpr const char* kPatternWords[] = {"Random", "CRPAT", "CJTPAT", "CSPAT"};  // by their type
constexpr const char* kByteWords[] = {"00", "55", "5A", "A5", "AA", "FF"};

std::optional<std::size_t> place_in(std::span<const char* const> words, std::string_view word) {
    auto found = std::ranges::find_if(words, [&](const char* known) { return base::same_word(word, known); });
    return found == words.end() ? std::nullopt : std::optional(found - words.begin());
}

int row_of(std::string_view name) {
    auto row = find_parameter(kNames, name);
    return row ? static_cast<int>(*row) : -1;
}

int number_in(Row row) { return std::atoi(UserDiagnosticsParam->values[row].c_str()); }

bool extended_tests() { return VTCXPreferenceGetKeyValue("node.hba.diagnostics.extended.enable") != 0; }

// Why a value is refused; nothing when it is good. Some texts say "from 1" where 0 passes.
using Objection = std::optional<std::string>;
Objection unless(bool good, const char* text) { return good ? Objection() : text; }

Objection check_size(int size, bool loopback) {
    auto power_up_to = [&](int most) {
        return size >= 8 && size <= most && std::has_single_bit(static_cast<u32>(size));
    };
    if (!loopback) return unless(power_up_to(128), "Data Size value must be 8,16,32,64 or 128 bytes!");
    return unless(
        size == 65535 || power_up_to(extended_tests() ? 2097152 : 65536),
        "Data Size value must be 8,16,32,64,128,256,512,1024,2048,4096,8192,16384,32768 or 65535 bytes!");
}

Objection check(int row, int value, bool loopback) {
    auto up_to = [&](int most) { return value >= 0 && value <= most; };
    switch (row) {
        case kSize:
            return check_size(value, loopback);
        case kCount:
            if (loopback)
                return unless(up_to(65535), command.bMenu ? "Test count value must be from 1 to 65535!"
                                                          : "Test Count value must be 0-65535!");
            return unless(up_to(10000), command.bMenu ? "Test count value must be from 1 to 10000!"
                                                      : "Test count value must be from 0 to 10000!");
        case kIncrement:
            if (loopback) return unless(up_to(65535), "Test Increment value must be 1-65535!");
            return unless(up_to(10000), "Test increment value must be from 1 to 10000!");
        case kOnError:
            return unless(up_to(2), "On Error value must be 0 (Ignore), 1 (Stop) or 2 (Loop)!");
        case kType:
            return unless(up_to(extended_tests() ? kMaxIo : kInternal),
                          base::format("Invalid diagnostics loopback type (%d)!", value).c_str());
        default:
            return std::nullopt;
    }
}

int compare_rows(int count_row, int increment_row) {
    if (count_row != kCount) return 1;
    if (number_in(kCount) == 0) return 0;  // runs until it is stopped
    if (increment_row != kIncrement) return -1;
    if (number_in(kIncrement) == 0) return 1;
    return number_in(kIncrement) <= number_in(kCount) ? 0 : 2;
}

}  // namespace

const char* pattern_name(DiagPatternType named) { return kPatternWords[named]; }

void InitializeUserDiagnosticsTable(int type) {
    *UserDiagnosticsParam = {};
    if (type >= kInternal10Bit && type <= kMaxIo) UserDiagnosticsParam->values[kType] = std::to_string(type);
    if (type == kInternal10Bit) UserDiagnosticsParam->values[kSize] = "512";
}

void AddUserDiagnosticsData(std::string_view name, std::string_view value) {
    if (int row = row_of(name); row >= 0) UserDiagnosticsParam->values[row] = value.substr(0, 19);
}

void PrintUserDiagnosticsData() {
    VTCXLogMessage(kDebug, "PrintUserDiagnosticsData:");
    for (int row = 0; row < kRows; ++row)
        VTCXLogMessage(kDebug, "%s (%s): %s", kNames[row].name, kNames[row].alias,
                       UserDiagnosticsParam->values[row].c_str());
    VTCXLogMessage(kDebug, "PrintUserDiagnosticsData: exit");
}

std::string GetUserDiagParamValueStr(std::string_view abbreviation) {
    const int row = row_of(abbreviation);
    return row >= 0 && base::same_word(abbreviation, kNames[row].alias) ? UserDiagnosticsParam->values[row]
                                                                        : "";
}

int GetUserDiagParamValue(std::string_view abbreviation) {
    const std::string text = GetUserDiagParamValueStr(abbreviation);
    return text.empty() ? -1 : std::atoi(text.c_str());
}

int ParseDataPattern(const std::string& word, std::string& message) {
    VTCXLogMessage(kDebug, "ParseDataPattern: Pattern len = %zu", word.size());
    if (place_in(kPatternWords, word) || place_in(kByteWords, word)) {
        UserDiagnosticsParam->CustomizedDataPattern.reset();
        return 0;
    }
    if (DataPattern bytes{}; read_data_pattern(word, bytes)) {
        UserDiagnosticsParam->CustomizedDataPattern = bytes;
        return 0;
    }
    const bool whole_length = word.size() == 16 || word.size() == 23;
    message = whole_length ? "Unrecognized data pattern!" : "Invalid hexadecimal number (" + word + ")!";
    return whole_length ? 3 : 4;
}

DiagPatternType user_pattern_type() {
    if (auto type = place_in(kPatternWords, UserDiagnosticsParam->values[kPattern]))
        return static_cast<DiagPatternType>(*type);
    return UserDiagnosticsParam->CustomizedDataPattern ? kCustomPattern : kFixedPattern;
}

DataPattern user_pattern() {
    if (user_pattern_type() == kCustomPattern) return *UserDiagnosticsParam->CustomizedDataPattern;
    DataPattern bytes{};
    if (user_pattern_type() == kFixedPattern)
        bytes.fill(static_cast<u8>(
            base::parse_number(UserDiagnosticsParam->values[kPattern].substr(0, 2), 16).value_or(0)));
    return bytes;
}

int ValidateDiagnosticsParamName(std::string_view name, DiagTestMode mode) {
    const int row = row_of(name);
    if (!is_ping(mode)) return row;
    return row >= kCount && row <= kOnError ? row - kCount : -1;
}

int ValidateDiagnosticsParamValue(int index, int value, std::string& message, DiagTestMode mode) {
    const int row = is_ping(mode) ? index + kCount : index;
    if (index < 0 || row > (is_ping(mode) ? kOnError : kType)) {
        message = "Invalid diagnostics option (value)!";
        return kHbaParameterInvalid;
    }
    const Objection objection = check(row, value, mode == DiagTestMode::Loopback);
    if (objection) message = *objection;
    return objection ? kDiagOptionInvalid : kSuccess;
}

int CompareUserDiagParamValue(std::string_view countName, std::string_view incrementName) {
    return compare_rows(row_of(countName), row_of(incrementName));
}

int CompareUserFCPingParamValue(std::string_view countName, std::string_view incrementName,
                                DiagTestMode mode) {
    return compare_rows(ValidateDiagnosticsParamName(countName, mode),
                        ValidateDiagnosticsParamName(incrementName, mode));
}
