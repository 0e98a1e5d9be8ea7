#include "cli/dispatch.h"

#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/ports.h"
#include "fc/persist/refusals.h"

namespace {

bool has_refused_driver(unsigned refuses) {
    return (refuses & kInBoxDriver && DetectLinuxSysFSDriver()) ||
           (refuses & kIoctlDriver && DetectLinuxIOCTLModuleDriver()) ||
           (refuses & kVmwareDriver && DetectLinuxVmWareDriver());
}

int start(const Operation& operation, const auto& run, auto&... port) {
    const int refused = operation.refuses & kFailoverDriver ? refuse_failover_driver() : kSuccess;
    return refused ? refused : run(port...);
}

int run_for_absent_port(const Operation& operation) {
    const auto* name = std::get_if<base::Wwn>(&*operation.named);
    if (!operation.absent || !name || GetMyDeviceList().empty()) return report_no_such_port();
    return start(operation, operation.absent, *name);
}

int run_for_named_port(const Operation& operation) {
    SDMDevice* port = find_port(*operation.named);
    if (operation.for_engine) port = find_engine(port);
    if (!port) return run_for_absent_port(operation);
    if (!port->HasAnswered && !operation.only_shows) return report_unsupported_option(*port);
    if (operation.refuses & kVirtualPorts && isVirtualPortHBA(*port)) return report_virtual_port(*port);
    if (operation.serves && !operation.serves(*port)) return report_unsupported_option(*port);
    return start(operation, operation.port, *port);
}

}  // namespace

int ProcessArg(const Operation& operation) {
    if (has_refused_driver(operation.refuses)) return report_unsupported_driver();
    if (operation.run) return operation.run();
    if (operation.for_all && operation.all)
        return GetMyDeviceList().empty() ? report_no_adapters() : start(operation, operation.all);
    return operation.named && operation.port ? run_for_named_port(operation) : operation.without_port();
}
