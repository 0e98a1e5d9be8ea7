// Host programs collect requests before they have them carried out.
#include "hbacli/qos.h"

#include <utility>

#include "cli/commands/qos.h"
#include "core/runtime/at_work.h"
#include "core/runtime/per_command.h"

namespace {
PerCommand<std::vector<UservPortQoSParameters>> g_ParsingvPortList;
PerCommand<std::vector<FabricPriority>> g_ParsingVSANList;
}  // namespace

int BuildUservPortQoSParameters(const UservPortQoSParameters* request) {
    return at_work([&] {
        if (!request) return kInputMissing;
        g_ParsingvPortList->push_back(*request);
        return kSuccess;
    });
}

int UpdateVirtualPorts(SDMDevice* port) {
    return at_work([&] {
        return port ? UpdateVirtualPorts(std::exchange(*g_ParsingvPortList, {})) : report_no_such_port();
    });
}

int ParseVSANQoSParameters(const char* vf, const char* number, const char* pri, const char* priority) {
    return at_work([&]() -> int {
        if (!vf || !number || !pri || !priority) return kInputMissing;
        const Refusal bad = read_fabric_group(vf, number, pri, priority, *g_ParsingVSANList);
        return bad ? bad->status : kSuccess;
    });
}

int UpdateVirtualFabrics(SDMDevice* port) {
    return at_work([&] {
        return port ? UpdateVirtualFabrics(*port, std::exchange(*g_ParsingVSANList, {}))
                    : report_no_such_port();
    });
}
