#include "fc/persist/boot/display.h"

#include "core/board/board.h"
#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/prompt.h"
#include "fc/persist/boot/change.h"
#include "port/info/port_text.h"
#include "port/walk/told.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

constexpr char kWideRule[] = "---------------------------------------";
constexpr char kColumnRule[] = "----------------------------     ------";

std::string name_text(const RecordName& name) { return base::to_text(name.wwn()); }

void print_switch(const char* name, bool on) {
    dkmoPrint(std::string(name) + (on ? ": Enabled" : ": Disabled"));
}

void PrintBootDeviceInfo(SDMDevice& port, const HBAParameters& settings) {
    const bool efi = has_efi_boot_layout(), has_primary = !settings.BootPortName.wwn().empty();
    PrintHBAHeader(port);
    dkmoPrint("Boot Device Settings:");
    dkmoPrint(kWideRule);
    if (efi && !has_primary) print_switch("Enable Selective LUN    ", settings.EnableSelectiveLUN);
    if (efi) print_switch("Enable Selective Logging", settings.EnableSelectiveLogin);
    if (!efi) print_switch("Selectable Boot", settings.EnableSelectableBoot);
    if (has_fabric_boot_lun(port) && (!efi || has_primary))
        print_switch("Enable Fabric Assigned LUN",
                     efi ? settings.EnableFabricAssignBootLun != 0 : settings.EnableFabricAssignBootLun == 1);

    for (std::size_t i = 0; i < (efi ? 1 : std::size(kBootSlots)); ++i) {
        const BootSlot& slot = kBootSlots[i];
        dkmoPrint(i == 0 || has_primary ? kWideRule : kColumnRule);
        dkmoPrint(base::format("(%-11s) Boot Port Name        LUN", kBootSlotNames[i]));
        dkmoPrint(kColumnRule);
        dkmoPrint(base::format("%s            %4d", name_text(settings.*slot.port_name).c_str(),
                               settings.*slot.lun));
    }
}

void xml_switches(const HBAParameters& settings, bool efi) {
    if (efi)
        xml_line("\t\t<BootParam EnableSelectiveLogin=\"%u\" EnableSelectiveLUN=\"%u\" />",
                 settings.EnableSelectiveLogin, settings.EnableSelectiveLUN);
    else
        xml_line("\t\t<BootParam EnableSelectableBoot=\"%u\" />", settings.EnableSelectableBoot);
}

void XML_2_PrintBootDeviceInfo(const HBAParameters& settings) {
    const XmlElement element("BootDeviceInfo");
    const bool efi = has_efi_boot_layout();
    xml_switches(settings, efi);
    xml_line("\t\t<BootDevice TargetWWPN=\"%s\" LUNID=\"%u\" %s/>", name_text(settings.BootPortName).c_str(),
             settings.BootLunNumber, settings.BootPortName.wwn().empty() ? "" : " ");
    if (efi) return;
    for (const BootSlot& slot : std::span(kBootSlots).subspan(1))
        xml_line("\t\t<%sBootDevice TargetWWPN=\"%s\" LUNID=\"%u\"  />", slot.label,
                 name_text(settings.*slot.port_name).c_str(), settings.*slot.lun);
}

void show(SDMDevice& port, const HBAParameters& settings) {
    const XmlPort element(&port);
    command.xml() ? XML_PrintBootDeviceInfo(settings) : PrintBootDeviceInfo(port, settings);
}

// In the document of one port, a port without the feature is a success with a message; a failed read is none.
int report_unavailable(const SDMDevice& port, int status, const std::string& why) {
    if (!command.xml()) return report(status, why);
    const XmlDocument document;
    const XmlPort element(&port);
    XML_PrintBootDeviceUnsupport();
    xml_status({status != kHbaNotSupported, why.substr(0, 255)});
    return status;
}

void pass_over(const std::string& why) { command.xml() ? XML_PrintBootDeviceUnsupport() : dkmoPrint(why); }

int show_one_of_all(SDMDevice& port) {
    HBAParameters settings;
    const auto status = static_cast<int>(GetBootDeviceInfo(port, settings));
    status == kSuccess ? show(port, settings) : report_in_place({status, parameters_unreadable(port)});
    return status;
}

}  // namespace

void XML_PrintBootDeviceInfo(const HBAParameters& settings) {
    if (command.bXmlOutPut2) return XML_2_PrintBootDeviceInfo(settings);
    xml_switches(settings, g_bIsIA64Host);
    const RecordName node = settings.BootPortName.wwn().empty() ? RecordName() : settings.BootNodeName;
    xml_line("\t\t<BootDevice TargetWWNN=\"%s\" TargetWWPN=\"%s\" LUNID=\"%u\" />", name_text(node).c_str(),
             name_text(settings.BootPortName).c_str(), settings.BootLunNumber);
}

void XML_PrintBootDeviceUnsupport() {
    const XmlElement element(command.bXmlOutPut2 ? "BootDeviceInfo" : "BootDevice");
    xml_line("\t\t<Param EnableSelectableBoot=\"Unsupported\" />");
    xml_line("\t\t<BootDevice TargetWWPN=\"Unsupported\" LUNID=\"Unsupported\" />");
}

int ViewSingleAdapterBootDevices(SDMDevice& port) {
    if (!isAdapterSupported(&port))
        return report_unavailable(port, kHbaNotSupported,
                                  about(port, "Boot device feature is disabled on this OS (Instance %d)!"));
    HBAParameters settings;
    if (const u32 status = GetBootDeviceInfo(port, settings))
        return report_unavailable(
            port, static_cast<int>(status),
            "Unable to retrieve HBA parameters of HBA WWPN " + base::to_text(port.port()) + "!");
    const XmlFrame document;
    show(port, settings);
    return kSuccess;
}

int ViewAllAdaptersAllBootDevices() {
    const XmlDocument document;
    int status = kSuccess;
    for (const auto& port : GetMyDeviceList()) {
        if (isVirtualPortHBA(*port) || isFCOeHBA(*port)) {
            pass_over(ignored_virtual_port(*port).text);
            continue;
        }
        if (isAdapterSupported(port.get()))
            status = show_one_of_all(*port);
        else
            pass_over(unsupported_adapter(*port));
        if (command.bMenu) press_enter_to_continue();
    }
    if (status != kSuccess) xml_status({status, kNoAdaptersText});
    return status;
}
