#include "fc/info/general.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/port_state.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "port/info/general_info.h"
#include "port/info/port_text.h"
#include "report/fields.h"
#include "report/report.h"

namespace {

std::string port_line(SDMDevice& port) {
    if (isFCOeHBA(port)) return "  FCoE Engine";
    return base::format("  %s %2d WWPN %s (HBA instance %2d) %s", isVirtualPortHBA(port) ? "vPort" : "Port ",
                        shown_port_number(port), base::to_text(port.port()).c_str(), port.DeviceNumber,
                        GetAdapterStatus(port).c_str());
}

int show_general_info(SDMDevice& port) {
    const XmlPort element(nullptr);
    return command.xml() ? XML_EmitHBAGenInfo(port) : PrintHBAGenInfos(port);
}
constexpr PortDisplay kGeneralInfo = {show_general_info, "Unable to retrieve HBA information (Instance %d)!"};

int show_board_information(SDMDevice& port) {
    const XmlPort element(nullptr);
    return command.xml() ? XML_EmitHBAInformation(port) : PrintHBAInformation(port);
}
constexpr PortDisplay kBoardInformation = {show_board_information, kGeneralInfo.failure};

}  // namespace

int DisplayCorvaneDevices() {
    if (command.xml()) return 0;
    if (GetMyDeviceList().empty()) {
        dkmoPrint(kNoAdaptersText);
        return kHbaNotFound;
    }
    int adapters = 0;
    const SDMDevice* previous = nullptr;
    for (const auto& port : GetMyDeviceList()) {
        if (!previous || !same_board(*previous, *port)) {
            ++adapters;
            dkmoPrint("HBA Model " + model_text(*port) + " (SN " + GetAdapterSerialNo(port.get()) + "):");
        }
        dkmoPrint(port_line(*port));
        previous = port.get();
    }
    VTCXLogMessage(kDebug, "Total adapter with dual port : %d",
                   static_cast<int>(GetMyDeviceList().size()) - adapters);
    dkmoPrint(kRule);
    dkmoPrint(base::format("Total Corvane HBA(s) : %d\n", adapters));
    return 0;
}

int DisplayAllHBAGeneralInfo() { return display_all_ports(kGeneralInfo); }
int display_general_info(const PortKey& port) { return display_port(kGeneralInfo, port); }
int display_board_information(int instance) {
    return display_port(kBoardInformation, static_cast<u32>(instance));
}
