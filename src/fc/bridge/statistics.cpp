#include "fc/bridge/statistics.h"

#include "base/text.h"
#include "core/runtime/command.h"
#include "fc/bridge/engine.h"
#include "port/bridge/access.h"
#include "port/bridge/counters.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

struct CounterPage {
    VestraInfo block;
    u32 context;  // of number 0; that of number 1 follows it
    const FieldTable& (*table)();
    const char* title;  // as they always were spelt
    int failed;
    const char* subject;
};

constexpr CounterPage kAsic = {kVestraAsicCounters,         0,
                               ASICPortStatTable,           "ASIC Port Statistics Monitoring Details",
                               kEngineAsicStatisticsFailed, "ASIC statistics"},
                      kCpu = {kVestraLifCounters,          6,
                              CPU_LIF_StatTable,           "CPU Monitoring Details",
                              kEngineAsicStatisticsFailed, "CPU statistics"},
                      kEthernetPort = {kVestraPortCounters,
                                       0,
                                       EthernetPortStatTable,
                                       "Ethenet Port Statistics Details (Port %d)",
                                       kEngineEthStatisticsFailed,
                                       "Ethernet statistics"},
                      kEthernetLif = {kVestraLifCounters,         0,
                                      EthernetLIFStatTable,       "Ethenet LIF Statistics Details (Port %d)",
                                      kEngineEthStatisticsFailed, "Ethernet statistics"},
                      kFcPort = {kVestraPortCounters,       4,
                                 FCPortStatTable,           "FC Port Statistics Details (Port %d)",
                                 kEngineFcStatisticsFailed, "FC statistics"},
                      kFcLif = {kVestraLifCounters,
                                2,
                                FCLIFStatTable,
                                "FCt LIF Statistics Details (Port %d)",
                                kEngineFcStatisticsFailed,
                                "FC statistics"},
                      kNslPort = {kVestraPortCounters,        2,
                                  NSL_PORT_StatTable,         "NSL Port Statistics Details (Port %d)",
                                  kEngineNslStatisticsFailed, "Network Interface statistics (NSL)"};

int show(const CounterPage& page, const SDMDevice& port, int number = 0) {
    auto fail = [&](int status) {
        return report_about_engine(status, base::format("Error getting %s of", page.subject), port);
    };
    const SDMDevice* way = port_to_ask_engine(port, number);
    if (!way) return fail(kHbaNotFound);
    const VestraReply reply = engine_information(*way, page.block, page.context + (number != 0));
    if (reply.Status) return fail(page.failed);

    XmlDocument document;
    XmlElement adapter("\t<HBA>", "     </HBA> ");  // opened in the one form, closed in the other
    command.xml() ? xml_port_line("\t", port) : print_title(base::format(page.title, number));
    print_field_table(page.table(), reply.Data);
    return kSuccess;
}

}  // namespace

int GetVestraStatisticsASIC(SDMDevice& port) { return show(kAsic, port); }
int GetVestraStatisticsCPU(SDMDevice& port) { return show(kCpu, port); }
int GetVestraStatisticsNSL(SDMDevice& port, int number) { return show(kNslPort, port, number); }

int GetVestraStatisticsEthernet(SDMDevice& port, bool lif, int number) {
    return show(lif ? kEthernetLif : kEthernetPort, port, number);
}

int GetVestraStatisticsFC(SDMDevice& port, bool lif, int number) {
    return show(lif ? kFcLif : kFcPort, port, number);
}
