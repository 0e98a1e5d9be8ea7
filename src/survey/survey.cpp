/*
 * Runs the full report over the adapters: over the whole list, or for the one port that a key
 * locates. Both ways first make sure that there is something to report, and only then open a
 * document, in which each section keeps its own status. The host's part comes first, then each
 * port goes to the text or the XML routine, as command.xml() decides.
 */
#include "survey/survey.h"

#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/prompt.h"
#include "fc/info/general.h"
#include "report/host.h"
#include "report/report.h"
#include "report/version.h"
#include "report/xml.h"

namespace {

void show_host() {
    if (command.xml()) return XML_EmitSysGenInfo();
    ShowHostInfo();
    DisplayCorvaneDevices();
}

void show_port(SDMDevice& port) {
    command.xml() ? XML_EmitAllInfoForThisOneDevice(port) : AllInfoForThisOneDevice(port);
}

}  // namespace

// False only if all three marks meet: ioctl, one of the two k marks, and one of the two vm marks.
// An ioctl driver without a vm mark still counts as having settings.
bool has_persistent_settings(const SDMDevice& port) {
    auto is = [&](const char* mark) { return isCurrDriverType(&port, mark); };
    return !(is("ioctl") && (is("-k") || is(".k")) && (is("-vm") || is("vmw")));
}

int DisplayAllInformation() {
    if (GetMyDeviceList().empty()) return report_no_adapters();
    const XmlDocument document(XmlDocument::kEachWithItsStatus);
    show_host();
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port)) continue;
        show_port(*port);
        if (command.bMenu) press_enter_to_continue();
    }
    return kSuccess;
}

int display_all_information(const PortKey& key) {
    SDMDevice* port = locate_port(key);
    if (!port) return kHbaNotFound;
    const XmlDocument document(XmlDocument::kEachWithItsStatus);
    if (!command.xml()) DisplayVersion();
    show_host();
    // In text such a port is shown when it is asked for by key; the loop over all ports passes it
    // over in both outputs.
    if (!command.xml() || !isFCOeHBA(*port)) show_port(*port);
    return kSuccess;
}
