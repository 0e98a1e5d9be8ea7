/*
 * Runs the link status monitor of a port and the single reset of its counters. StartGetLinkStatus
 * keeps one LinkSampling for the whole run and gives run_monitor its callbacks: begin logs the
 * host details, round takes a sample, logs it and shows it, and on_key sets flags for the samples
 * that follow. Whether the port counts as FCoE is settled once and selects both the sampling
 * function and the layout. The printers, the XML and the log share shown(), so an unread counter
 * looks the same in each.
 */
#include "fc/monitor/link_status.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/version_gates.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "fc/monitor/link_samples.h"
#include "port/info/port_text.h"
#include "port/worker/monitor.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

constexpr const char* kLegend[] = {
    "Link Status",
    "-------------------------------------------",
    "General keyboard shortcuts:\n      R     - Reset current\n      C     - Refresh current\n      T     - "
    "Refresh total\n"
    "      ENTER - Cancel the current task",
    "-------------------------------------------",
};
// The widths match the row pattern in PrintLinkStatusResult and have to change with it. The last
// line also serves the FCoE report as a rule between its two tables.
constexpr const char* kFcColumns[] = {
    "Port Name               Link     Sync     Signal   Invalid  Seq Proto Invalid",
    "                        Failure  Loss     Loss     CRC      Error     Trans Word",
    "----------------------- -------- -------- -------- -------- --------- ----------",
};
constexpr const char* kFcoeColumns[] = {
    "Port Name               Link     VirtLink  Symbol   Frame",
    "                        Failure  Failure   Error    Check",
    "----------------------- -------- --------- -------- --------",
};

void print_lines(std::span<const char* const> lines) {
    for (const char* line : lines) dkmoPrint(line);
}

// An entry that was not read gives N/A, so that its zeros are not taken for a clean link. An
// absent target does count as read here and shows 0.
std::string shown(const LinkStatusEntry& entry, u32 counter) {
    return entry.is_read() ? std::to_string(counter) : "N/A";
}

// The port name and six counters, in the order that all FC rows have.
std::string fc_row(const char* pattern, const LinkStatusEntry& entry) {
    // The pattern must have exactly seven string conversions, one for the name and six for the
    // counters; widths and separators are free, which lets tables and the log share this function.
    const LinkStatusEntry::Counters& c = entry.counters;
    return base::format(pattern, base::hex_pairs(entry.acPortWWN).c_str(),
                        shown(entry, c.LinkFailureCount).c_str(), shown(entry, c.LossOfSyncCount).c_str(),
                        shown(entry, c.LossOfSignalCount).c_str(), shown(entry, c.InvalidCRCCount).c_str(),
                        shown(entry, c.PrimitiveSeqProtocolErrorCount).c_str(),
                        shown(entry, c.InvalidTransmissionWordCount).c_str());
}

void PrintLinkStatusResult(SDMDevice& port, const LinkStatusList& list) {
    PrintHBAHeader(port);
    print_lines(kLegend);
    print_lines(kFcColumns);
    for (const LinkStatusEntry& entry : list)
        dkmoDiagnosticsPrint(fc_row("%s %8s %8s %8s %8s %9s %10s\n", entry));
}

void PrintFCoELinkStatusResult(SDMDevice& port, const LinkStatusList& list) {
    PrintHBAHeader(port);
    print_lines(kLegend);
    print_lines(kFcoeColumns);
    // The list must not be empty. GetFCoELinkStatus puts the port first, and that entry alone has
    // the FCoE columns.
    const LinkStatusEntry& own = *list.begin();
    const LinkStatusEntry::Counters& c = own.counters;
    // Loss of sync fills the VirtLink column, sequence protocol errors the symbol errors and
    // invalid CRC the frame checks.
    dkmoDiagnosticsPrint(base::format(
        "%s %8s %8s %9s %9s\n", base::hex_pairs(own.acPortWWN).c_str(),
        shown(own, c.LinkFailureCount).c_str(), shown(own, c.LossOfSyncCount).c_str(),
        shown(own, c.PrimitiveSeqProtocolErrorCount).c_str(), shown(own, c.InvalidCRCCount).c_str()));
    // Without targets the second table, which has the FC columns, is left out together with its
    // heading.
    if (!own.pNext) return;
    dkmoPrint(kFcColumns[2]);
    print_lines(kFcColumns);
    for (const LinkStatusEntry* entry = own.pNext; entry; entry = entry->pNext)
        dkmoDiagnosticsPrint(fc_row("%s %8s %8s %9s %8s %10s %10s\n", *entry));
}

void XML_EmitLinkStatusResult(const LinkStatusList& list, bool fcoe) {
    for (const LinkStatusEntry& entry : list) {
        const LinkStatusEntry::Counters& c = entry.counters;
        xml_line("\t\t<LinkStatus PortName=\"%s(%s)\"", entry.acDevType,
                 base::hex_pairs(entry.acPortWWN).c_str());
        auto attribute = [&](const char* name, u32 counter) {
            xml_line("\t\t%s=\"%s\"", name, shown(entry, counter).c_str());
        };
        attribute("LinkFailure", c.LinkFailureCount);
        // Only the port's own entry gets the FCoE names; its targets keep the FC ones, as in the
        // text tables.
        if (fcoe && base::same_word(entry.acDevType, "Port")) {
            attribute("VirtLinkFailure", c.LossOfSyncCount);
            attribute("SymbolError", c.PrimitiveSeqProtocolErrorCount);
            attribute("FrameCheck", c.InvalidCRCCount);
        } else {
            attribute("SyncLoss", c.LossOfSyncCount);
            attribute("SignalLoss", c.LossOfSignalCount);
            attribute("InvalidCRC", c.InvalidCRCCount);
        }
        // Ends the element that the PortName line opened, so it has to stay the last attribute.
        xml_line("\t\tTimeStamp=\"%s\"/>", entry.acTimeStamp);
    }
}

// Writes the column names with each sample, so they recur in the log. The row pattern must keep
// the order of these names, and its leading comma separates the time from the port name.
void SaveLinkStatusToLogFile(const LinkStatusList& list, CsvLog& log) {
    log.write(
        "Date Time,fc-WWPN,fc-Link Failure Counts,fc-Loss of Sync,fc-Loss of Signal,fc-Invalid CRC,"
        "fc-PrimSeqProtocol Error,fc-Invalid Trans Word,\n");
    for (const LinkStatusEntry& entry : list)
        log.write(entry.acLogTime + fc_row(",%s,%s,%s,%s,%s,%s,%s\n", entry));
}

// A chip whose FCoE counters depend on the firmware qualifies only if the running version supports
// them; other FCoE adapters qualify at once.
bool counts_as_fcoe(const SDMDevice& port) {
    return isFCoECNA(port) && (!chip_of(port).reports.fcoe_counters_by_firmware ||
                               isFCoELinkStatsSupport(running_firmware(port)));
}

void obey(int key, SDMDevice& port, LinkSampling& sampling, bool endless) {
    const std::string letter = base::lower(std::string(1, static_cast<char>(key)));
    if (letter != "r" && letter != "c" && letter != "t") return;
    // R makes later samples count from the baselines. In a run with a set number of rounds this
    // survives C and T; in an endless one either key ends it. After R and then C in an endless
    // run, one sample shows the difference and the following ones the counters as read.
    sampling.reset = letter == "r" || (sampling.reset && !endless);
    sampling.refresh_current = letter == "c";
    sampling.refresh_total = letter == "t";
    // Each of the three keys resets the statistics too, and a failure is only logged.
    ResetLinkStatus(port);
    // Emptied so that the next sample, which sees refresh_total, can store new baselines; existing
    // ones would not be overwritten.
    if (sampling.refresh_total) sampling.baselines.clear();
}

int StartGetLinkStatus(SDMDevice& port) {
    const bool fcoe = counts_as_fcoe(port);
    const Pace pace = pace_of(kLinkStatusSettings);
    // Shared by reference between round and on_key, so it has to outlive the run_monitor call and
    // cannot move into round, where each sample would start anew.
    LinkSampling sampling;
    auto round = [&](CsvLog& log) {
        const LinkStatusList list = fcoe ? GetFCoELinkStatus(port, sampling) : GetLinkStatus(port, sampling);
        SaveLinkStatusToLogFile(list, log);
        if (command.xml())
            XML_EmitLinkStatusResult(list, fcoe);
        else if (fcoe)
            PrintFCoELinkStatusResult(port, list);
        else
            PrintLinkStatusResult(port, list);
        // The result is 0 whatever the sample holds: a port that could not be read appears as N/A
        // and is not returned as an error.
        return 0;
    };
    if (!command.xml()) PrintUserDataForLinkStatus();
    const int status = run_monitor({
        .name = "StartGetLinkStatus",
        .port = &port,
        .pace = pace,
        .pauses = Pauses::UnlessOnlyOne,
        .begin = [&](CsvLog& log) { log.write(DisplayAdapterHostInfo(port)); },
        .round = round,
        .on_key = [&](int key) { obey(key, port, sampling, pace.rounds == 0); },
    });
    dkmoPrint("");  // this monitor ends with two empty lines
    return status;
}

}  // namespace

int CreateThreadForLinkStatus(SDMDevice& port) {
    return run_worker({"CreateThreadForLinkStatus"}, [&] { return StartGetLinkStatus(port); });
}

int StartResetLinkStatus(SDMDevice& port) {
    // The library's status only goes into the message; the caller gets kLinkStatusResetFailed
    // instead.
    if (u32 error = ResetLinkStatus(port))
        return report(kLinkStatusResetFailed,
                      base::format("Unable to reset link status of this HBA (Instance %u - %s)!",
                                   port.DeviceNumber, SDGetErrorString(error)));
    return report(kSuccess, base::format("Link status of HBA %d has been reset.", port.DeviceNumber));
}
