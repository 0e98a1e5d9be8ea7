#include "port/targets/target_display.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/chip_reports.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/prompt.h"
#include "port/info/port_text.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

constexpr TargetFrames kWholeDocument = {true, true, true}, kPortSection = {false, true, true};

std::string no_link_speeds(const SDMDevice& port) {
    return base::format("This feature is not supported on this HBA (Instance %d - %s)!", port.DeviceNumber,
                        model_text(port).c_str());
}

}  // namespace

int PrintTargetInformation(SDMDevice& port, TargetForm form) {
    PrintHBAHeader(port);
    if (form == TargetForm::LinkSpeed && chip_reports(port).target_speeds < TargetSpeeds::Text) {
        dkmoPrint(no_link_speeds(port));
        return kHbaFeatureUnsupported;
    }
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

int XML_EmitDeviceTargetInfo(const SDMDevice& port, TargetFrames frames, bool withStatus, TargetForm form) {
    const bool served = form == TargetForm::Full || chip_reports(port).target_speeds == TargetSpeeds::Always;
    xml_open_section(&port, frames.withMainHeader, frames.withHBA);
    for (std::size_t i = 0; served && i < port.Targets->size(); ++i) {
        refresh_target(port, i);
        XML_EmitSingleTargetInfo(port, *(*port.Targets)[i], {false, false, frames.withTarget}, form);
    }
    xml_close_section(false, frames.withHBA);
    if (!served)
        XML_EmitStatusMessage(1, no_link_speeds(port).c_str(), 0, false, false);
    else if (withStatus)
        XML_EmitStatusMessage(0, nullptr, 0, false, false);
    if (frames.withMainHeader) XML_EmitMainFooter();
    return served ? kSuccess : kHbaFeatureUnsupported;
}

// A document about one target has always ended without a status block.
void XML_EmitSingleTargetInfo(const SDMDevice& port, const SDMTarget& target, TargetFrames frames, TargetForm form) {
    xml_open_section(&port, frames.withMainHeader, frames.withHBA);
    if (frames.withTarget) XML_EmitTargetHeader(&target);
    XML_EmitPrintSingleTargetInfo(port, target, form);
    if (frames.withTarget) XML_EmitTargetFooter();
    xml_close_section(false, frames.withHBA);
    if (frames.withMainHeader) XML_EmitMainFooter();
}

void XML_EmitTargetInfo(const SDMDevice& port, bool withMainHeader, bool withHBA, TargetForm form) {
    if (withMainHeader) XML_EmitMainHeader();
    XML_EmitHBAHeaderFooter(&port, withHBA, false);
    for (const auto& target : *port.Targets) XML_EmitPrintSingleTargetInfo(port, *target, form);
    XML_EmitHBAHeaderFooter(nullptr, false, withHBA);
}

int DisplayAllHBATargetInfo(TargetForm form) {
    if (command.xml()) XML_EmitMainHeader();
    int status = 0;
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(port.get())) continue;
        if (command.xml()) {
            status = XML_EmitDeviceTargetInfo(*port, kPortSection, false, form);
        } else {
            status = PrintTargetInformation(*port, form);
            if (command.bMenu) press_enter_to_continue();
        }
    }
    // This block tells the status itself, and always in the same words.
    const char* message = status ? "No compatible HBA(s) found in current system !" : nullptr;
    if (command.xml()) XML_EmitStatusMessage(status, message, 0, false, true);
    return status;
}

int display_targets(SDMDevice& port, TargetForm form) {
    return command.xml() ? XML_EmitDeviceTargetInfo(port, kWholeDocument, true, form)
                         : PrintTargetInformation(port, form);
}

int display_targets(const PortKey& key, TargetForm form) {
    SDMDevice* port = locate_port(key);
    return port ? display_targets(*port, form) : kHbaNotFound;
}

int PrintATarget(SDMDevice& port, const SDMTarget& target, TargetForm form) {
    if (command.xml()) {
        XML_EmitSingleTargetInfo(port, target, kWholeDocument, form);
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
        const bool by_names = std::holds_alternative<base::Wwn>(port_key) && std::holds_alternative<base::Wwn>(key);
        return by_names ? shown : refreshed;
    }
    return report(kNoDevices, target_not_found(key));
}
