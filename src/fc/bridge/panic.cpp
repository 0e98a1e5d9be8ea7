#include "fc/bridge/panic.h"

#include "base/host.h"
#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "fc/bridge/engine.h"
#include "fc/bridge/logs.h"
#include "port/bridge/access.h"
#include "port/bridge/counters.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

using base::format;

struct VestraPanicLogEntry {
    u32 flag, type;
    u32 epc, cause, status;
    u32 registers[32];
    u32 preset, entries, entry_size, head;
    u32 unused;
};
static_assert(sizeof(VestraPanicLogEntry) == 168);

constexpr const char* kExceptions[32] = {"Int",    "Mod", "TLBL", "TLBS", "AdEL", "AdES", "IBE",      "DBE",
                                         "Sys",    "Bp",  "RI",   "CpU",  "Ov",   "Tr",   "Res",      "FPE",
                                         "IS1",    "CEU", "C2E",  "Res",  "Res",  "Res",  "Res",      "WATCH",
                                         "MCheck", "Res", "Res",  "Res",  "Res",  "Res",  "CacheErr", "Res"};
constexpr const char* kRegisters[32] = {"zero", "at", "v0", "v1", "a0", "a1", "a2", "a3", "t0", "t1", "t2",
                                        "t3",   "t4", "t5", "t6", "t7", "s0", "s1", "s2", "s3", "s4", "s5",
                                        "s6",   "s7", "t8", "t9", "k0", "k1", "gp", "sp", "fp", "ra"};

// The counters behind the log entries. What lies between these blocks is not shown.
constexpr struct {
    u64 offset, size;
    int blocks;  // one for each port
    const FieldTable& (*table)();
    const char* title;
    const char* before = nullptr;
} kSnapshot[] = {
    {0, 1528, 1, ASICPortStatTable, "ASIC Statistics Details"},
    {1528, 64, 2, EthernetLIFStatTable, "Ethenet LIF Statistics Details (Port %d)", "Ethernet LIF Port 0:\n"},
    {1656, 64, 2, FCLIFStatTable, "FC LIF Statistics Details (Port %d)"},
    {1912, 64, 1, CPU_LIF_StatTable, "CPU LIF Statistics Details"},
    {3576, 192, 2, FCPortStatTable, "FC Port Statistics Details (Port %d)"},
    {3960, 408, 2, EthernetPortStatTable, "Ethenet Port Statistics Details (Port %d)"},
    {4776, 408, 2, NSL_PORT_StatTable, "NSL LIF Statistics Details (Port %d)"},
};

VestraPanicLogEntry BuildPanicLogEntryList(base::Bytes block) {
    return block.size() < sizeof(VestraPanicLogEntry) ? VestraPanicLogEntry{}
                                                      : base::load_record<VestraPanicLogEntry>(block);
}

int with_panic_log(const SDMDevice& port, const std::function<int(base::Bytes)>& show) {
    const VestraReply reply = engine_information(port, kVestraPanicLog);
    if (reply.Status) return report_about_engine(kEnginePanicLogFailed, "Error getting panic log of", port);
    return show(reply.Data);
}

std::string kind_of(const VestraPanicLogEntry& panic) {
    constexpr u32 kSolicited = 1, kException = 2;
    if (panic.type & kSolicited) return format("Solicited Panic(0x%x)", panic.type);
    if (panic.type & kException) return format("CPU Exception(%s)", kExceptions[panic.cause >> 2 & 0x1F]);
    return "Unknown Exception";
}

void print_registers(const VestraPanicLogEntry& panic) {
    dkmoPrint("Registers:");
    dkmoPrint(format("EPC   :  0x%x", panic.epc));
    dkmoPrint(format("Cause :  0x%x", panic.cause));
    dkmoPrint(format("Status:  0x%x", panic.status));
    for (std::size_t i = 0; i < std::size(kRegisters); i++)
        dkmoPrint(format("%s = 0x%x", kRegisters[i], panic.registers[i]));
}

void print_snapshot(base::Bytes snapshot) {
    for (const auto& row : kSnapshot) {
        if (row.before) dkmoPrint(row.before);
        for (int number = 0; number < row.blocks; number++) {
            const auto block =
                base::part(snapshot, row.offset + static_cast<u64>(number) * row.size, row.size);
            if (!block) return;
            print_title(format(row.title, number));
            print_field_table(row.table(), *block);
        }
    }
}

}  // namespace

int PrintPanicLogData(base::Bytes block) {
    const std::string rule(39, '-');
    for (const std::string& line :
         {rule, std::string("Panic Log"), base::host::time_text("%a %b %e %H:%M:%S %Y\n"), rule})
        dkmoPrint(line);
    const VestraPanicLogEntry panic = BuildPanicLogEntryList(block);
    if (panic.entries == 0) {
        dkmoPrint("No panic log data found!");
        return kEnginePanicLogEmpty;
    }
    dkmoPrint("Type is " + kind_of(panic));
    print_registers(panic);

    dkmoPrint("Panic Log Details:");
    const base::Bytes rest = block.subspan(sizeof panic);
    LogRing{rest, panic.entries, panic.entry_size, panic.head}.print();
    const u64 log_size = u64{panic.entries} * panic.entry_size;
    if (log_size <= rest.size()) print_snapshot(rest.subspan(log_size));
    return kSuccess;
}

int GetVestraPanicLog(SDMDevice& port) { return with_panic_log(port, PrintPanicLogData); }

int DisplayVestraPanicLogData(SDMDevice& engine) {
    return with_panic_log(engine, [&](base::Bytes block) {
        XmlDocument document;
        XmlPort element(&engine);
        return command.xml() ? int{kSuccess} : PrintPanicLogData(block);
    });
}

int PrintVestraPanicLogList(SDMDevice& engine) {
    return with_panic_log(engine, [&](base::Bytes block) {
        const VestraPanicLogEntry panic = BuildPanicLogEntryList(block);
        print_rule();
        print_model(engine);
        print_rule();
        dkmoPrint(format("HBA Instance                     : %d", engine.DeviceNumber));
        dkmoPrint(format("Panic Log Type                   : %d", panic.type));
        dkmoPrint(format("Number of Entries                : %d", panic.entries));
        return kSuccess;
    });
}
