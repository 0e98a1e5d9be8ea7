#include "cna/monitor.h"

#include <cmath>

#include "base/host.h"
#include "cna/page.h"
#include "core/runtime/command.h"
#include "port/bridge/access.h"
#include "port/bridge/counters.h"
#include "port/info/port_text.h"
#include "port/worker/monitor.h"
#include "report/fields.h"

namespace {

UserStatEntry UserDceStatConfig[] = {
    {"AutoPoll", "AP", "10"}, {"SetRate", "SR", "5"}, {"LogToFile", "LF", "N/A"}, {"Details", "DT", "0"}};

const ValueRange kRanges[] = {kStatisticsSettings.ranges[0],
                              kStatisticsSettings.ranges[1],
                              kStatisticsSettings.ranges[2],
                              {kAbsolute, kBaseline, "Incorrect statistics detail type!"}};

constexpr const char* kDetailNames[] = {"Absolute", "Rate", "Baseline"};
constexpr char kReadFailed[] = "Error getting DCE statistics of selected HBA (Instance %d - %s)!";

DceDetails details() {
    return static_cast<DceDetails>(std::clamp<int>(kDceSettings.get("DT"), kAbsolute, kBaseline));
}

struct Sample {
    std::vector<u8> counters;
    u64 taken_us;
};

std::optional<Sample> take_sample(const SDMDevice& port) {
    std::vector<u8> counters;
    if (GetLinuxXGMACStats(port, counters) != kSuccess || counters.size() < sizeof(u64)) return std::nullopt;
    return Sample{std::move(counters), base::host::now_us()};
}

// A block of the same layout. A counter that fell has begun anew, at a reset of the adapter.
std::vector<u8> growth(const Sample& earlier, const Sample& later, bool each_second) {
    const double seconds = static_cast<double>(std::max<u64>(later.taken_us - earlier.taken_us, 1)) / 1e6;
    std::vector<u8> block(std::min(earlier.counters.size(), later.counters.size()));
    for (u64 at = 0; base::holds(block, at, sizeof(u64)); at += sizeof(u64)) {
        const u64 from = base::load_le64(earlier.counters, at), to = base::load_le64(later.counters, at);
        const u64 grown = to >= from ? to - from : to;
        base::store_le64(
            block, at,
            each_second ? static_cast<u64>(std::llround(static_cast<double>(grown) / seconds)) : grown);
    }
    return block;
}

template <typename Cell>
std::string csv_line(const std::string& first, Cell cell) {
    std::string line = first;
    for (const FieldTableEntry& field : EthernetPortStatTable())
        if (field.type == FieldTableEntry::kCounter) line += "," + cell(field);
    return line + "\n";
}

void show(SDMDevice& port, base::Bytes counters, CsvLog& log) {
    const std::string time = sample_time();
    log.write(csv_line(time, [&](const FieldTableEntry& field) {
        return base::holds(counters, field.offset, field.size)
                   ? std::to_string(Vestra_getDataValue(field, counters))
                   : "";
    }));
    if (!command.xml()) {
        PrintHBAHeader(port);
        dkmoPrint(base::format("DCE Statistics (%s) at %s", kDetailNames[details()], time.c_str()));
        dkmoPrint("Press <Enter> to stop.");
    }
    const XmlElement element(base::format("<DCEStatistics Details=\"%s\" TimeStamp=\"%s\">",
                                          kDetailNames[details()], time.c_str()));
    print_field_table(EthernetPortStatTable(), counters);
}

int watch(SDMDevice& port) {
    std::optional<Sample> earlier = take_sample(port);
    if (!earlier) return report(kEngineXgmacFailed, about(port, kReadFailed));
    const Pace pace = pace_of(kDceSettings);
    int failure = kSuccess;  // a later good round must not hide it

    auto begin = [&](CsvLog& log) {
        log.write(DisplayAdapterHostInfo(port) + "Details," + kDetailNames[details()] + "\n");
        log.write(csv_line("Date Time", [](const FieldTableEntry& field) { return field.label; }));
        if (details() == kRate)
            rest(std::chrono::seconds(pace.seconds));  // the first rate needs its time too
    };
    auto round = [&](CsvLog& log) {
        const std::optional<Sample> sample = take_sample(port);
        if (!sample) return failure = report(kEngineXgmacFailed, about(port, kReadFailed));
        show(port, details() == kAbsolute ? sample->counters : growth(*earlier, *sample, details() == kRate),
             log);
        if (details() == kRate) earlier = sample;
        return failure;
    };
    return run_monitor({.name = "StartGetCnaStatisticsData",
                        .port = &port,
                        .pace = pace,
                        .pauses = Pauses::NotAfterLast,
                        .begin = begin,
                        .round = round});
}

}  // namespace

constexpr MonitorSettings kDceSettings = {UserDceStatConfig, kRanges, "DCE Statistics Settings",
                                          kStatisticsOptionInvalid};

int CreateThreadForCnaStatistics(SDMDevice& port) {
    if (auto obstacle = refuse_without_link(port)) return report(*obstacle);
    return run_worker({"CreateThreadForCnaStatistics"}, [&] { return watch(port); });
}

void PrintUserDataForCNAStatistics() {
    std::vector<UserStatEntry> rows(kDceSettings.rows.begin(), kDceSettings.rows.end());
    MonitorSettings in_words = kDceSettings;
    in_words.rows = rows;
    in_words.set("DT", kDetailNames[details()]);
    in_words.print();
}
