#include "fc/info/luns.h"

#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/prompt.h"
#include "port/info/port_text.h"
#include "port/targets/target_section.h"
#include "report/fields.h"
#include "report/report.h"

namespace {

void target_element(const SDMDevice& port, const SDMTarget& target, std::span<const SDMLun> luns,
                    const LunWriter& write) {
    XmlTarget element(&target);
    for (const SDMLun& lun : luns) write(port, target, lun);
}

void port_element(const SDMDevice& port, const LunWriter& write) {
    XmlPort element(&port, XmlPort::kBlock);
    for (const auto& target : *port.Targets) target_element(port, *target, target->LunList, write);
}

void lun_element(const LunChoice& choice, const LunWriter& write) {
    XmlPort element(choice.port, XmlPort::kBlock);
    target_element(*choice.port, *choice.target, {choice.lun, 1}, write);
}

void write_lun(const SDMDevice&, const SDMTarget&, const SDMLun& lun) { XML_EmitOnlyThisLunInfo(lun); }

int with_target(const PortKey& port_key, const TargetKey& key,
                const std::function<int(SDMDevice&, SDMTarget&)>& show) {
    SDMDevice* port = locate_port(port_key);
    if (!port) return kHbaNotFound;
    SDMTarget* target = FindTargetInTargetList(*port, key);
    return target ? show(*port, *target) : report(kNoDevices, target_not_found(key));
}

}  // namespace

int display_luns(const PortKey& key) {
    SDMDevice* port = locate_port(key);
    if (!port) return kHbaNotFound;
    if (command.xml()) {
        XML_EmitLunInfo({port});
        return 0;
    }
    if (port->Targets->empty() && std::holds_alternative<base::Wwn>(key))
        return report(kLunNotFound,
                      "LUN(s) not available or offline (HBA WWPN=" + base::to_text(port->port()) + ")!");
    if (port->Targets->empty()) return report(kLunNotFound, no_targets(*port));
    PrintHBAHeader(*port);
    int status = 0;
    for (const auto& target : *port->Targets) status = DisplayTargetLunList(*target);
    return status;
}

int display_luns(const PortKey& port_key, const TargetKey& key) {
    return with_target(port_key, key, [&](SDMDevice& port, SDMTarget& target) {
        if (command.xml()) {
            XML_EmitLunInfo({&port, &target});
            return 0;
        }
        DisplayTargetLunList(target);
        // The line has always stood behind two port names, and behind two numbers.
        if (std::holds_alternative<base::Wwn>(port_key) == std::holds_alternative<base::Wwn>(key))
            dkmoPrint(kRule);
        return 0;
    });
}

int display_lun(const PortKey& port_key, const TargetKey& key, u16 number) {
    return with_target(port_key, key, [&](SDMDevice& port, SDMTarget& target) {
        const SDMLun* lun = find_lun(target, number);
        if (!lun)
            return report(kLunNotFound, base::format("Unable to find the specified LUN (ID=%d)!", number));
        if (command.xml())
            XML_EmitSpecificLunInfo(port, target, *lun);
        else
            DisplayLunList(*lun);
        return 0;
    });
}

int DisplayALLHBAsAllTargetsAllLuns() {
    constexpr int kBack = -8;
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port)) continue;
        DisplaySingleHBAAllLunsByDevNum(port->DeviceNumber);
        press_enter_to_continue();
    }
    return kBack;
}

int DisplayTargetLunList(const SDMTarget& target) {
    if (target.LunList.empty()) {
        dkmoPrint(no_luns(target));
        return kLunNotFound;
    }
    DisplayTargetLUNHeader(target);
    std::size_t shown = 0;
    for (const SDMLun& lun : target.LunList) {
        DisplayLunList(lun);
        pause_listing(++shown, target.LunList.size());
    }
    return 0;
}

void DisplayTargetLUNHeader(const SDMTarget& target) {
    dkmoPrint("Target WWPN " + base::to_text(target.port()) + " PortID " + base::to_text(target.port_id()));
    dkmoPrint(kTargetRule);
}

std::string no_luns(const SDMTarget& target) {
    return "Current target (" + base::to_text(target.port()) + ") has no LUN(s)!";
}

int RetrieveFirstLUNOfTarget(const SDMTarget& target) {
    return target.LunList.empty() ? int{kLunNotFound} : target.LunList[0].LunID;
}

void xml_luns(LunChoice choice, const LunWriter& write) {
    XmlDocument document;
    if (choice.lun)
        lun_element(choice, write);
    else if (choice.target)  // alone without the port's element
        target_element(*choice.port, *choice.target, choice.target->LunList, write);
    else if (choice.port)
        port_element(*choice.port, write);
    else
        for (const auto& port : GetMyDeviceList()) port_element(*port, write);
}

void XML_EmitLunInfo(LunChoice choice) { xml_luns(choice, write_lun); }

void XML_EmitSpecificLunInfo(const SDMDevice& port, const SDMTarget& target, const SDMLun& lun) {
    const XmlFrame document;
    lun_element({&port, &target, &lun}, write_lun);
}
