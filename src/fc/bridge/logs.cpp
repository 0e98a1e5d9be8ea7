#include "fc/bridge/logs.h"

#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "fc/bridge/engine.h"
#include "port/bridge/access.h"
#include "report/fields.h"
#include "report/report.h"

namespace {

// By their ids.
constexpr struct {
    const char *key, *name;
} kLogKinds[] = {
    {"node.vestra.logs.debug.enable", "Debug"},
    {"node.vestra.logs.learn.enable", "Learn"},
    {"node.vestra.logs.fcingress.enable", "FC ACL Ingress"},
    {"node.vestra.logs.fcegress.enable", "FC ACL Egress"},
    {"node.vestra.logs.ethernetingress.enable", "Eth ACL Ingress"},
    {"node.vestra.logs.ethernetegress.enable", "Eth ACL Egress"},
    {"node.vestra.logs.mgmtmsgsent.enable", "Mgmt Msgs Sent"},
    {"node.vestra.logs.mgmtmsgrecd.enable", "Mgmt Msgs Recd"},
    {"node.vestra.logs.linkevents.enable", "Link Events"},
    {"node.vestra.logs.dcx.enable", "DCX"},
};

constexpr u64 kBlockHead = 4;  // of the table: the number of logs; of a log: its oldest entry

bool FindEntryInEnabledLogList(int id, const std::string* name = nullptr) {
    return std::ranges::any_of(BuildEnableLogsList(), [&](const EnabledLogEntry& kind) {
        return kind.id == id && (!name || base::same_word(*name, kind.name));
    });
}

int report_unknown_log(const SDMDevice& port, int id) {
    return report_about_engine(kEngineLogUnknown,
                               base::format("Unable to find matching Log ID (Log id=%d) in database of", id),
                               port);
}

LogRing ring_of(const VestraLogTableEntry& log, base::Bytes block) {
    if (block.size() < kBlockHead) return {{}, 0, 0, 0};
    return {block.subspan(kBlockHead), log.entries, log.entry_size, base::load_le16(block, 0)};
}

void PrintSpecificLogData(const VestraLogTableEntry& log, base::Bytes block) {
    const std::string rule(39, '-');
    dkmoPrint(rule);
    dkmoPrint(base::format("LogID=%d LogName=%s", log.id, log.name.c_str()));
    dkmoPrint(rule);
    if (!ring_of(log, block).print()) dkmoPrint("No data");
}

// In the order of their places, the empty ones too.
void XML_EmitPrintSpecificLogData(const VestraLogTableEntry& log, std::vector<u8> block) {
    block.resize(kVestraLargestTransfer);
    XmlElement logs("FCoELogs");
    xml_line("\t\t<LogID ID=\"%d\"", log.id);
    xml_line("\t\tLogName=\"%s\"/>", log.name.c_str());
    const LogRing ring = ring_of(log, block);
    for (std::size_t number = 0; number < ring.readable(); number++) {
        const std::string text = ring.entry(number);
        xml_line("\t\t<Entry  No=\"%zu\"", number);
        xml_line("\t\tInfo=\"%s\"/>", text.empty() ? "No Data" : text.c_str());
    }
}

}  // namespace

std::size_t LogRing::readable() const {
    return entry_size == 0 ? 0 : std::min(entries, area.size() / entry_size);
}

std::string LogRing::entry(u64 number) const {
    return std::string(base::trim(base::text_at(area, number * entry_size, std::min<u64>(entry_size, 255))));
}

bool LogRing::print() const {
    const u64 count = readable(), oldest = head < count ? head : 0;
    bool any = false;
    for (u64 i = 0; i < count; i++) {
        const std::string text = entry((oldest + i) % count);
        if (text.empty()) continue;
        dkmoPrint(text);
        any = true;
    }
    return any;
}

std::vector<EnabledLogEntry> BuildEnableLogsList() {
    std::vector<EnabledLogEntry> enabled;
    for (int id = 0; id < std::ssize(kLogKinds); id++)
        if (VTCXPreferenceGetKeyValue(kLogKinds[id].key)) enabled.push_back({kLogKinds[id].name, id});
    return enabled;
}

VestraLogTable BuildLogTableEntryList(base::Bytes block) {
    constexpr u64 kRowSize = 28, kIdAt = 0, kEntriesAt = 2, kEntrySizeAt = 4, kNameAt = 8, kNameSize = 15;
    VestraLogTable logs;
    const u16 count = block.size() < kBlockHead ? 0 : base::load_le16(block, 0);
    while (logs.size() < count) {
        const auto row = base::part(block, kBlockHead + logs.size() * kRowSize, kRowSize);
        if (!row) break;
        logs.push_back({base::load_le16(*row, kIdAt), base::load_le16(*row, kEntriesAt),
                        base::load_le16(*row, kEntrySizeAt),
                        std::string(base::trim(base::text_at(*row, kNameAt, kNameSize)))});
    }
    return logs;
}

int GetVestraLogEntryLayout(const SDMDevice& port, VestraLogTable& logs) {
    const VestraReply reply = engine_information(port, kVestraLogTable);
    if (reply.Status)
        return report_about_engine(kEngineLogLayoutFailed, "Error getting log entry layout of", port);
    logs = BuildLogTableEntryList(reply.Data);
    return kSuccess;
}

int ListVestraLogEntryLayOut(SDMDevice& port) {
    VestraLogTable logs;
    if (const int status = GetVestraLogEntryLayout(port, logs)) return status;
    print_rule();
    print_model(port);
    for (const VestraLogTableEntry& log : logs) {
        if (!FindEntryInEnabledLogList(log.id, &log.name)) continue;
        print_rule();
        dkmoPrint(base::format("Log ID                           : %d", log.id));
        dkmoPrint(base::format("Log Name                         : %s", log.name.c_str()));
        dkmoPrint(base::format("Number of Entries                : %d", log.entries));
    }
    return kSuccess;
}

int PrintVestraLogDataPerLogID(const SDMDevice& port, const VestraLogTable& logs, int id, bool with_port) {
    const auto log = std::ranges::find(logs, id, &VestraLogTableEntry::id);
    if (log == logs.end()) return report_unknown_log(port, id);
    const VestraReply reply = engine_information(port, kVestraLog, log->id);
    if (reply.Status)
        return report_about_engine(kEngineLogReadFailed,
                                   base::format("Error getting log data (Log ID %d) of", id), port);
    if (reply.Data.empty()) return report(kEngineNoData, "No Data");

    std::optional<XmlDocument> document;
    std::optional<XmlPort> element;
    if (with_port) {
        document.emplace();
        element.emplace(&port);
    }
    command.xml() ? XML_EmitPrintSpecificLogData(*log, reply.Data) : PrintSpecificLogData(*log, reply.Data);
    return kSuccess;
}

int DisplayVestraLogDataPerLogID(SDMDevice& port, int id, bool with_port) {
    VestraLogTable logs;
    if (const int status = GetVestraLogEntryLayout(port, logs)) return status;
    return FindEntryInEnabledLogList(id) ? PrintVestraLogDataPerLogID(port, logs, id, with_port)
                                         : report_unknown_log(port, id);
}
