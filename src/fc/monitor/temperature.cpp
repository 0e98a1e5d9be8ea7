/*
 * Reads board temperatures, judges them against the LO and HI settings and shows them round after
 * round. There are two monitors: one walks the port list and takes each board once, the other
 * follows a single port and also has a log row and an XML form for it. Both get their readings
 * from GetAdapterOnChipThermalTemperature, which reads, judges and adds the time. The resulting
 * status is also the index into the table of texts, so enum and table have to stay in step.
 */
#include "fc/monitor/temperature.h"

#include "base/cli_status.h"
#include "base/host.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "port/info/port_text.h"
#include "port/worker/monitor.h"
#include "report/xml.h"

namespace {

// The order matters twice: the values index kStatusTexts, and the XML output takes everything up
// to kTooHigh as a real reading. A new error belongs behind kTooHigh, with its text at the same
// place in the table.
enum Status : i16 {
    kGood,
    kTooLow,
    kTooHigh,
    kMailboxUnsupported,
    kMailboxFailed,
    kBufferTooSmall,
    kUnreadable
};
constexpr const char* kStatusTexts[] = {
    "Good",
    "Error (Below Min Threshold Value)",
    "Error (Exceeded Max Threshold Value)",
    "Error (Fw mailbox unsupported)",
    "Error (Fw mailbox failed)",
    "Error (Buffer too small)",
    "Error (Unable to read temperature)",
};

int high_alarm() { return kTemperatureSettings.get("HI"); }

// Turns the code of the read into a status, and looks at the temperature only when the code is 0.
// The thresholds themselves are still good: with LO 10 and HI 90, both 10 and 90 give kGood, 9
// gives kTooLow and 91 gives kTooHigh.
Status status_of(const ThermalTemperatureInfo& reading) {
    switch (reading.code) {
        case 0:
            if (reading.temperature > high_alarm()) return kTooHigh;
            return reading.temperature < kTemperatureSettings.get("LO") ? kTooLow : kGood;
        case kTemperatureMailboxUnsupported:
            return kMailboxUnsupported;
        case kTemperatureMailboxFailed:
            return kMailboxFailed;
        case kTemperatureBuffer:
            return kBufferTooSmall;
        // This also catches kTemperatureUnsupported, the code of a port that was never asked.
        default:
            return kUnreadable;
    }
}

// Either the chip reports its temperature on every board, or it does so on some boards only and
// isOstrikHBA has to confirm this one.
bool is_monitored(const SDMDevice& port) {
    return chip_of(port).reports.temperature_monitor ||
           (chip_of(port).temperature == Temperature::SomeBoards && isOstrikHBA(port));
}

// These tables go to the log file or else straight to the screen, whatever the command line says about
// output.
void put(CsvLog& log, const std::string& text) {
    if (log)
        log.write(text);
    else
        std::fputs(text.c_str(), stdout);
}

void PrintAdapterOnChipThermalTemperatureHeader(CsvLog& log) {
    put(log, log ? "Time, HBA_Serial_Number, Temperature(C), Status\n"
                 : R"(-----------------------------------------
HBA Board Thermal Temperature
-----------------------------------------
General keyboard shortcuts:
      <Enter>    - Cancel the current task
-----------------------------------------
Time        HBA Model Serial Number Temp(C) Threshold(C) Status
----------- --------- ------------- ------- ------------ -------------------
)");
}

struct BoardTemperatureEntry {
    std::string model, serial_number;
    ThermalTemperatureInfo reading;
};

// Each board through its first port; the port list keeps a board's ports together.
std::vector<BoardTemperatureEntry> ReadTemperatureAllAdapters() {
    VTCXLogMessage(kDebug, "ReadTemperatureAllAdapters: LowAlarm=%d HiAlarm=%d",
                   kTemperatureSettings.get("LO"), high_alarm());
    std::vector<BoardTemperatureEntry> boards;
    const SDMDevice* last = nullptr;
    for (const auto& port : GetMyDeviceList()) {
        // Moves on with every port, including those skipped below, so each port is compared with
        // its direct neighbour. For ports A1, A2, B1 this reads A1, skips A2 and reads B1.
        const SDMDevice* before = std::exchange(last, port.get());
        if (before && same_board(*before, *port)) continue;
        const std::string serial_number = GetAdapterSerialNo(port.get());
        // Only the log line depends on this test. A board without a monitor still gets its row,
        // with the text for an unreadable temperature.
        if (is_monitored(*port))
            VTCXLogMessage(kDebug, "ReadTemperatureAllAdapters: Reading temperature of adapter %d %s",
                           port->DeviceNumber, serial_number.c_str());
        boards.push_back({model_text(*port), serial_number, GetAdapterOnChipThermalTemperature(*port)});
        port->LastPollTime = static_cast<u32>(base::host::wall_clock());
    }
    VTCXLogMessage(kDebug, "ReadTemperatureAllAdapters: Return...");
    // Without a board the table still gets one row, with blank names and an error status.
    if (boards.empty()) boards.push_back({"", "", {.status = kUnreadable, .code = kTemperatureUnsupported}});
    return boards;
}

void PrintAllAdaptersBoardTemperature(CsvLog& log, const std::vector<BoardTemperatureEntry>& boards) {
    PrintAdapterOnChipThermalTemperatureHeader(log);
    for (const auto& [model, serial_number, reading] : boards)
        put(log, base::format("%s %9s %13s %7d %12d %s\n", reading.time, model.c_str(), serial_number.c_str(),
                              reading.temperature, high_alarm(), kStatusTexts[reading.status]));
}

int StartMonitoringTemperatureForAllHBAs() {
    auto round = [](CsvLog& log) {
        // The boards are read in XML mode too, although nothing is printed then. The round returns
        // 0 whatever the readings say, so a bad temperature does not show in the status of the
        // run.
        const std::vector<BoardTemperatureEntry> boards = ReadTemperatureAllAdapters();
        if (!command.xml()) PrintAllAdaptersBoardTemperature(log, boards);
        return 0;
    };
    return run_monitor({
        .name = "StartMonitoringTemperatureForAllHBAs",
        .port = nullptr,
        .pace = pace_of(kTemperatureSettings),
        .pauses = Pauses::NotAfterLast,
        .round = round,
    });
}

void XML_EmitHBAThermalTempInfo(const SDMDevice& port, const ThermalTemperatureInfo& reading) {
    xml_line("\t\t<Statistics PortID=\"%s\"", base::to_text(port.port_id()).c_str());
    xml_line("\t\tTimeStamp=\"%s\"", reading.time);
    xml_line("\t\tTemperature=\"%d.%d\"", reading.temperature, reading.fraction);
    // Only good, too low and too high keep their own text here; the mailbox, buffer and read
    // errors all become "Error (Unknown)".
    xml_line("\t\tStatus=\"%s\"/>",
             reading.status <= kTooHigh ? kStatusTexts[reading.status] : "Error (Unknown)");
}

void PrintAdapterOnChipThermalTemperature(const SDMDevice& port, const ThermalTemperatureInfo& reading) {
    dkmoDiagnosticsPrint(base::format("%s %3d %15d %36s\n", reading.time, port.DeviceNumber,
                                      reading.temperature, kStatusTexts[reading.status]));
}

// Each sample writes its column names again, so the log alternates between names and values.
// Unlike the screen row, this one keeps the fraction.
void SaveAdapterOnChipThermalTemperatureToFile(const ThermalTemperatureInfo& reading, CsvLog& log) {
    log.write("WWPN,Temperature,Time\n");
    log.write(base::format("%s,%d.%d,%s\n", base::hex_pairs(reading.WWPN).c_str(), reading.temperature,
                           reading.fraction, reading.time));
}

}  // namespace

ThermalTemperatureInfo GetAdapterOnChipThermalTemperature(const SDMDevice& port) {
    // The code starts as unsupported, so a port without a monitor, which is not read at all, ends
    // up as kUnreadable without a log message.
    ThermalTemperatureInfo reading = {.code = kTemperatureUnsupported};
    port.port().store(reading.WWPN);
    // A failed read is only logged. What the user sees follows from the code in the reading, so
    // the judgement has to come after the read.
    if (u32 status = is_monitored(port) ? read_board_temperature(port, reading) : SDM_OK)
        CoreLogMessage(kDebug, "ReadTemperatureAllAdapters: SDGetBoardTemp returned 0x%x (%s)...", status,
                       SDGetErrorString(status));
    reading.status = status_of(reading);
    base::set_field(reading.time, sample_time());
    return reading;
}

int CreateThreadForHBAGetBoardTemp() {
    return run_worker({"CreateThreadForHBAGetBoardTemp"}, StartMonitoringTemperatureForAllHBAs);
}

int StartQueryAdapterOnChipThermalTemperature(SDMDevice& port) {
    auto begin = [&](CsvLog& log) {
        if (!command.xml()) PrintHBAHeader(port);
        // In XML mode the header is written only when there is a log file. Without one, put would
        // send the table to the screen, into the middle of the XML.
        if (!command.xml() || log) PrintAdapterOnChipThermalTemperatureHeader(log);
    };
    auto round = [&](CsvLog& log) {
        const ThermalTemperatureInfo reading = GetAdapterOnChipThermalTemperature(port);
        SaveAdapterOnChipThermalTemperatureToFile(reading, log);
        if (command.xml())
            XML_EmitHBAThermalTempInfo(port, reading);
        else
            PrintAdapterOnChipThermalTemperature(port, reading);
        // This is the code of the read, not the judged status: a temperature beyond a threshold
        // was still read properly and returns 0.
        return reading.code;
    };
    return run_monitor({
        .name = "StartQueryAdapterOnChipThermalTemperature",
        .port = &port,
        .pace = pace_of(kTemperatureSettings),
        .pauses = Pauses::NotAfterFirst,
        .begin = begin,
        .round = round,
    });
}
