#include "port/targets/target_display.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/prompt.h"
#include "port/info/port_text.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

int port_element(const SDMDevice& port, TargetForm form) {
    XmlPort element(&port);
    if (form == TargetForm::LinkSpeed && chip_of(port).reports.target_speeds != TargetSpeeds::Always)
        return kHbaFeatureUnsupported;
    for (std::size_t i = 0; i < port.Targets->size(); ++i) {
        refresh_target(port, i);
        const SDMTarget& target = *(*port.Targets)[i];
        XmlTarget target_element(&target);
        XML_EmitPrintSingleTargetInfo(port, target, form);
    }
    return 0;
}

// Each port that is refused has a status block behind its element. The last block tells the last port's
// status itself, and always in the same words.
int all_ports_as_xml(TargetForm form) {
    const XmlDocument document;
    int status = 0;
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port)) continue;
        status = port_element(*port, form);
        if (status) xml_status_in_place({1, unsupported_feature(*port)});
    }
    if (status) xml_status({status, kNoAdaptersText});
    return status;
}

}  // namespace

int PrintTargetInformation(SDMDevice& port, TargetForm form) {
    PrintHBAHeader(port);
    if (form == TargetForm::LinkSpeed && chip_of(port).reports.target_speeds < TargetSpeeds::Text)
        return report_unsupported_feature(port);
    const TargetList& targets = *port.Targets;
    if (targets.empty()) dkmoPrint(no_targets(port));
    int status = kNoDevices;
    for (std::size_t i = 0; i < targets.size(); ++i) {
        refresh_target(port, i);
        status = PrintSingleTargetInformation(port, *targets[i], form);
        pause_listing(i + 1, targets.size());
    }
    return status;
}

int XML_EmitDeviceTargetInfo(const SDMDevice& port, TargetForm form) {
    XmlDocument document;
    return port_element(port, form) ? report_unsupported_feature(port) : 0;
}

// A document about one target has always ended without a status block.
void XML_EmitSingleTargetInfo(const SDMDevice& port, const SDMTarget& target, TargetForm form) {
    const XmlFrame document;
    const XmlPort port_names(&port);
    const XmlTarget target_names(&target);
    XML_EmitPrintSingleTargetInfo(port, target, form);
}

void XML_EmitTargetInfo(const SDMDevice& port, TargetForm form) {
    XmlPort element(&port);
    for (const auto& target : *port.Targets) XML_EmitPrintSingleTargetInfo(port, *target, form);
}

int DisplayAllHBATargetInfo(TargetForm form) {
    if (command.xml()) return all_ports_as_xml(form);
    int status = 0;
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port)) continue;
        status = PrintTargetInformation(*port, form);
        if (command.bMenu) press_enter_to_continue();
    }
    return status;
}

int display_targets(SDMDevice& port, TargetForm form) {
    return command.xml() ? XML_EmitDeviceTargetInfo(port, form) : PrintTargetInformation(port, form);
}

int display_targets(const PortKey& key, TargetForm form) {
    SDMDevice* port = locate_port(key);
    return port ? display_targets(*port, form) : kHbaNotFound;
}

int PrintATarget(SDMDevice& port, const SDMTarget& target, TargetForm form) {
    if (command.xml()) {
        XML_EmitSingleTargetInfo(port, target, form);
        return 0;
    }
    PrintHBAHeader(port);
    return PrintSingleTargetInformation(port, target, form);
}

int DisplaySpecificTargetInfo(SDMDevice& port, const TargetKey& key, TargetForm form) {
    const SDMTarget* target = FindTargetInTargetList(port, key);
    return target ? PrintATarget(port, *target, form) : report(kNoDevices, target_not_found(key));
}

int display_target(const PortKey& port_key, const TargetKey& key) {
    SDMDevice* port = locate_port(port_key);
    if (!port) return kHbaNotFound;
    if (port->Targets->empty()) return report(kNoDevices, no_targets(*port));
    for (std::size_t i = 0; i < port->Targets->size(); ++i) {
        const int refreshed = static_cast<int>(refresh_target(*port, i));
        const SDMTarget& target = *(*port->Targets)[i];
        if (!is_named(target, key)) continue;
        const int shown = PrintATarget(*port, target, TargetForm::Full);
        // Only with two port names does the status tell of the target; else it is the library's.
        const bool by_names =
            std::holds_alternative<base::Wwn>(port_key) && std::holds_alternative<base::Wwn>(key);
        return by_names ? shown : refreshed;
    }
    return report(kNoDevices, target_not_found(key));
}
