#include "cli/dispatch.h"

#include "cli/help.h"
#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/ports.h"
#include "report/report.h"

namespace {

SDMDevice* selected_port() {
    if (command.bSearchByDevWWPN) return FindDeviceInDeviceListByDeviceWWPN(command.deviceWWPortName);
    if (command.bSearchByDevNumber)
        return FindDeviceInDeviceListByDeviceNumber(static_cast<u32>(command.deviceNumber));
    return nullptr;
}

}  // namespace

int run_command(const Command& row) {
    if (row.refuses & kForeignDrivers &&
        (DetectLinuxSysFSDriver() || DetectLinuxIOCTLModuleDriver() || DetectLinuxVmWareDriver()))
        return report(120, "This feature is not supported with current driver!");
    if (row.run && !row.port) return row.run();
    if (row.run && command.bAllHBA)
        return GetMyDeviceList().empty() ? report(8, "No compatible HBA(s) found in current system !")
                                         : row.run();

    SDMDevice* port = selected_port();
    if (!port) return report(8, "Unable to locate the specified HBA!");
    if (row.refuses & kVirtualPorts && isVirtualPortHBA(port))
        return report(286,
                      "Option is not available with virtual port HBA (" + base::to_text(port->port()) + ")!");
    return row.port(*port);
}

int ProcessArg() {
    if (command.bParseErr) {
        if (!command.xml()) ProcessHelpArg();
        return 134;
    }
    bool known = false;
    for (const Command& row : commands()) {
        if (!(command.*row.flag) || !(row.run || row.port)) continue;
        if (row.operation == -1 || row.operation == command.g_CmdOperation) return run_command(row);
        known = true;
    }
    return known ? report(136, "Option is currently disabled!") : 134;
}
