/*
 * Polls a port's counters, derives rates from the difference to the poll before, and can set the
 * counters back. In the monitor each round takes one sample, by a normal poll or by a reset, and
 * hands it to the CSV log and then to the XML output or the screen. The basis for the rates lives
 * in the port's record, not in the monitor: the last counters, the I/O and megabyte counts and the
 * time of that poll. A reset therefore has to clear this record as well.
 */
#include "fc/monitor/statistics.h"

#include "base/host.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "port/info/port_query.h"
#include "port/info/port_text.h"
#include "port/worker/monitor.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

u32 now() { return static_cast<u32>(base::host::wall_clock()); }

// Leaves both rates at 0; only GetHBAStatistics fills them in, after a good poll.
HBAStatisticsResult sample_of(const STATISTICS& counters, u32 status) {
    HBAStatisticsResult sample = {.port_errors = counters.ControllerErrorCount,
                                  .device_errors = counters.DeviceErrorCount,
                                  .resets = counters.LipResetCount,
                                  .interrupts = counters.InterruptCount,
                                  .io_count = counters.IOCount,
                                  .status = static_cast<i32>(status)};
    base::set_field(sample.time, sample_time());
    return sample;
}

HBAStatisticsResult ResetHBAStatisticsCounter(SDMDevice& port) {
    return sample_of({}, ResetHBAStatistics(port));
}

void PrintHBAStatisticsResult(SDMDevice& port, const HBAStatisticsResult& sample) {
    constexpr const char* kHeader[] = {
        "HBA Port Statistics",
        "-----------------------------------------",
        "General keyboard shortcuts:\n      R     - Reset all counters\n      ENTER - Cancel the current "
        "task",
        "-----------------------------------------",
        "HBA Port Errors Device Errors Reset I/O Count  IOPS  BPS        Time",
        "--- ----------- ------------- ----- ---------- ----- ---------- -----------",
    };
    PrintHBAHeader(port);
    for (const char* line : kHeader) dkmoPrint(line);
    // The widths 3, 11, 13, 5, 10, 5, 10 and 11 match the dashes in the header, so change both
    // together.
    dkmoDiagnosticsPrint(base::format("%3d %11u %13u %5u %10u %5u %10u %11s\n", port.DeviceNumber,
                                      sample.port_errors, sample.device_errors, sample.resets,
                                      sample.io_count, sample.iops, sample.bps, sample.time));
}

void XML_EmitHBAStatisticsResult(const SDMDevice& port, const HBAStatisticsResult& sample) {
    xml_line("\t\t<Statistics %sID=\"%s\"", is_point_to_point(port) ? "Port" : "Loop",
             base::to_text(port.port_id()).c_str());
    xml_line("\t\tPortError=\"%u\"", sample.port_errors);
    xml_line("\t\tDeviceError=\"%u\"", sample.device_errors);
    xml_line("\t\tReset=\"%u\"", sample.resets);
    xml_line("\t\tIOCount=\"%u\"", sample.io_count);
    xml_line("\t\tIOPS=\"%u\"", sample.iops);
    xml_line("\t\tBPS=\"%u\"", sample.bps);
    xml_line("\t\tTimeStamp=\"%s\"/>", sample.time);
}

void SaveHBAStatisticsToLogFile(const HBAStatisticsResult& sample, CsvLog& log) {
    log.write("Date Time,fc-HBA Port Errors,fc-Device Errors,fc-Reset,fc-I/O Count,fc-IOPS,fc-BPS,\n");
    log.write(base::format("%s,%u,%u,%u,%u,%u,%u\n", sample.time, sample.port_errors, sample.device_errors,
                           sample.resets, sample.io_count, sample.iops, sample.bps));
}

int StartQueryHBAStatistics(SDMDevice& port) {
    // The key handler sets this and the next round takes it back, so one press of R gives one
    // reset and polling then goes on as before.
    bool reset_wanted = false;
    int failure = 0;  // old counters look like new ones: a later good poll must not hide it
    auto round = [&](CsvLog& log) {
        const HBAStatisticsResult sample =
            std::exchange(reset_wanted, false) ? ResetHBAStatisticsCounter(port) : GetHBAStatistics(port);
        SaveHBAStatisticsToLogFile(sample, log);
        if (command.xml())
            XML_EmitHBAStatisticsResult(port, sample);
        else
            PrintHBAStatisticsResult(port, sample);
        if (sample.status) failure = sample.status;
        return failure;
    };
    return run_monitor({
        .name = "StartQueryHBAStatistics",
        .port = &port,
        .pace = pace_of(kStatisticsSettings),
        .pauses = Pauses::NotAfterFirst,
        .begin = [&](CsvLog& log) { log.write(DisplayAdapterHostInfo(port)); },
        .round = round,
        .on_key = [&](int key) { reset_wanted = key == 'r' || key == 'R'; },
    });
}

}  // namespace

int CreateThreadForHBAStatistics(SDMDevice& port) {
    return run_worker({"CreateThreadForHBAStatistics"}, [&] { return StartQueryHBAStatistics(port); });
}

HBAStatisticsResult GetHBAStatistics(SDMDevice& port) {
    if (now() == port.LastPollTime) rest(std::chrono::seconds(pace_of(kStatisticsSettings).seconds));
    STATISTICS counters{};
    // A failed poll returns the counters of the last good one with rates of 0. The basis stays
    // untouched, so the next good poll averages over the whole gap.
    if (u32 status = SDGetStatistics(port.DeviceHandle, 0, &counters))
        return sample_of(port.DeviceStatistics, status);
    port.DeviceStatistics = counters;

    HBAStatisticsResult sample = sample_of(counters, SDM_OK);
    // The clock is read again because the wait and the library call take time. If no second has
    // passed, the division is skipped and the basis kept.
    if (const u32 elapsed = now() - port.LastPollTime) {
        constexpr u64 kMiB = 1 << 20;
        sample.iops = (counters.IOCount - port.LastIOCount) / elapsed;
        // The product needs 64 bits, since 4096 MiB is already 2^32 bytes. For example, 300 MiB in
        // 3 seconds gives 300 * 1048576 / 3 = 104857600 bytes a second.
        sample.bps = static_cast<u32>((counters.MegabyteCount - port.LastMegabyteCount) * kMiB / elapsed);
        port.LastIOCount = counters.IOCount;
        port.LastMegabyteCount = counters.MegabyteCount;
        // This arrives at exactly the clock value that elapsed was measured with. A fresh call of
        // now() could already be a second later, and that second would be missing from the next
        // rate.
        port.LastPollTime += elapsed;
    }
    return sample;
}

// With LastPollTime at 0 the next poll does not wait, and it divides by the whole clock value, so
// its rates come out near 0 and only the poll after it gives real ones.
void forget_statistics(SDMDevice& port) {
    port.DeviceStatistics = {};
    port.LastIOCount = port.LastMegabyteCount = port.LastPollTime = 0;
}

// The record is cleared whatever the library then answers. Without that, a count of 10 after a
// basis of 1000 would give an unsigned difference that wraps to a huge rate.
u32 ResetHBAStatistics(SDMDevice& port) {
    forget_statistics(port);
    return SDResetStatistics(port.DeviceHandle, 0);
}

int StartResetHBAStatistics(SDMDevice& port) {
    // When the type is 1 or more, neither the port nor its record is touched. The user gets the
    // same "not supported" text for this as for a failure of the library.
    const int status =
        Get4GbAnd8GbKXPType(port) < 1 ? static_cast<int>(ResetHBAStatistics(port)) : kHbaNotFound;
    return report(status,
                  base::format(status ? "Statistics reset is not suppported on selected HBA (Instance %d)!"
                                      : "Reset statistics completed on HBA instance %d.",
                               port.DeviceNumber));
}
