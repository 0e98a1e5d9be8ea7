#include "port/general_info.h"

#include "core/aliases.h"
#include "core/board.h"
#include "core/command.h"
#include "core/host_info.h"
#include "core/os.h"
#include "core/port_state.h"
#include "core/ports.h"
#include "core/prefs.h"
#include "core/text.h"
#include "core/version_gates.h"
#include "port/port_text.h"
#include "port/temperature.h"
#include "report/fields.h"

namespace {

enum class Form { Text, Xml, Xml2 };

struct GeneralInfo {
    Value host_name, instance, model, description, id, adapter_alias, virtual_port, board_port, port_alias,
        node, name, mac, port_id, serial_number;
    Value driver, fcode, bios, efi, firmware, mpi, xtb;                              // running
    Value flash_bios, flash_fcode, flash_efi, flash_firmware, flash_mpi, flash_xtb;  // in flash
    Value connection, speed, port_type, targets;
    Value chip, revision, pci_bus, pci_device, pci_function, device, subsystem, subsystem_vendor,
        raw_revision;
    Value pcie_max_width, pcie_width, pcie_max_speed, pcie_speed;
    Value temperature, status;
};

constexpr Field<GeneralInfo> kText[] = {
    {"Host Name", &GeneralInfo::host_name},
    {"HBA Instance", &GeneralInfo::instance},
    {"HBA Model", &GeneralInfo::model},
    {"HBA Description", &GeneralInfo::description},
    {"HBA ID", &GeneralInfo::id},
    {"HBA Alias", &GeneralInfo::adapter_alias},
    {"Virtual Port", &GeneralInfo::virtual_port},
    {"HBA Port", &GeneralInfo::board_port},
    {"Port Alias", &GeneralInfo::port_alias},
    {"Node Name", &GeneralInfo::node},
    {"Port Name", &GeneralInfo::name},
    {"ENode MAC Address", &GeneralInfo::mac},
    {"Port ID", &GeneralInfo::port_id},
    {"Serial Number", &GeneralInfo::serial_number},
    {"Driver Version", &GeneralInfo::driver},
    {"FCode Version", &GeneralInfo::fcode},
    {"BIOS Version", &GeneralInfo::bios},
    {"EFI Version", &GeneralInfo::efi},
    {"Running Firmware Version", &GeneralInfo::firmware},
    {"Running MPI Firmware Version", &GeneralInfo::mpi},
    {"Running XTB Firmware Version", &GeneralInfo::xtb},
    {"Flash BIOS Version", &GeneralInfo::flash_bios},
    {"Flash FCode Version", &GeneralInfo::flash_fcode},
    {"Flash EFI Version", &GeneralInfo::flash_efi},
    {"Flash Firmware Version", &GeneralInfo::flash_firmware},
    {"Flash MPI Firmware Version", &GeneralInfo::flash_mpi},
    {"Flash XTB Firmware Version", &GeneralInfo::flash_xtb},
    {"Actual Connection Mode", &GeneralInfo::connection},
    {"Actual Data Rate", &GeneralInfo::speed},
    {"Device KXP ID", &GeneralInfo::chip},
    {"Chip Revision", &GeneralInfo::revision},
    {"PortType (Topology)", &GeneralInfo::port_type},
    {"Target Count", &GeneralInfo::targets},
    {"PCI Bus Number", &GeneralInfo::pci_bus},
    {"PCI Device Number", &GeneralInfo::pci_device},
    {"PCI Function Number", &GeneralInfo::pci_function},
    {"PCI Device ID", &GeneralInfo::device},
    {"Subsystem Device ID", &GeneralInfo::subsystem},
    {"Subsystem Vendor ID", &GeneralInfo::subsystem_vendor},
    {"KXP Chip Revision", &GeneralInfo::raw_revision},
    {"PCIe Max Bus Width", &GeneralInfo::pcie_max_width},
    {"PCIe Negotiated Width", &GeneralInfo::pcie_width},
    {"PCIe Max Bus Speed", &GeneralInfo::pcie_max_speed},
    {"PCIe Negotiated Speed", &GeneralInfo::pcie_speed},
    {"HBA Temperature (C)", &GeneralInfo::temperature},
    {"HBA Status", &GeneralInfo::status},
};

constexpr Field<GeneralInfo> kXml[] = {
    {"Model", &GeneralInfo::model},
    {"WWNN", &GeneralInfo::node},
    {"WWPN", &GeneralInfo::name},
    {"MACAddress", &GeneralInfo::mac},
    {"PortID", &GeneralInfo::port_id},
    {"SerialNumber", &GeneralInfo::serial_number},
    {"DriverVersion", &GeneralInfo::driver},
    {"FCodeVersion", &GeneralInfo::fcode},
    {"BIOSVersion", &GeneralInfo::bios},
    {"EFIVersion", &GeneralInfo::efi},
    {"FirmwareVersion", &GeneralInfo::firmware},
    {"OptionROMBiosVersion", &GeneralInfo::flash_bios},
    {"OptionROMFCodeVersion", &GeneralInfo::flash_fcode},
    {"OptionROMEFIVersion", &GeneralInfo::flash_efi},
    {"OptionROMFirmwareVersion", &GeneralInfo::flash_firmware},
    {"TargetCount", &GeneralInfo::targets},
    {"PCIBus", &GeneralInfo::pci_bus},
    {"PCIDevice", &GeneralInfo::pci_device},
    {"ActualConnectionMode", &GeneralInfo::connection},
    {"ActualDataRate", &GeneralInfo::speed},
    {"PortType", &GeneralInfo::port_type},
    {"SubsystemVendorID", &GeneralInfo::subsystem_vendor},
    {"SubsystemDeviceID", &GeneralInfo::subsystem},
    {"Status", &GeneralInfo::status},
};

constexpr Field<GeneralInfo> kXml2[] = {
    {"HBAModel", &GeneralInfo::model},
    {"Description", &GeneralInfo::description},
    {"HBAID", &GeneralInfo::id},
    {"HBAAlias", &GeneralInfo::adapter_alias},
    {"VirtualPort", &GeneralInfo::virtual_port},
    {"HBAPort", &GeneralInfo::board_port},
    {"PortAlias", &GeneralInfo::port_alias},
    {"WWNN", &GeneralInfo::node},
    {"WWPN", &GeneralInfo::name},
    {"MACAddress", &GeneralInfo::mac},
    {"PortID", &GeneralInfo::port_id},
    {"SerialNumber", &GeneralInfo::serial_number},
    {"DriverVersion", &GeneralInfo::driver},
    {"FCodeVersion", &GeneralInfo::fcode},
    {"BIOSVersion", &GeneralInfo::bios},
    {"EFIVersion", &GeneralInfo::efi},
    {"RunningFirmwareVersion", &GeneralInfo::firmware},
    {"RunningMPIFirmwareVersion", &GeneralInfo::mpi},
    {"RunningXTBFirmwareVersion", &GeneralInfo::xtb},
    {"FlashBiosVersion", &GeneralInfo::flash_bios},
    {"FlashFCodeVersion", &GeneralInfo::flash_fcode},
    {"FlashEFIVersion", &GeneralInfo::flash_efi},
    {"FlashFirmwareVersion", &GeneralInfo::flash_firmware},
    {"PCIBus", &GeneralInfo::pci_bus},
    {"PCIDevice", &GeneralInfo::pci_device},
    {"ActualConnectionMode", &GeneralInfo::connection},
    {"ActualDataRate", &GeneralInfo::speed},
    {"DeviceKXPID", &GeneralInfo::chip},
    {"ChipRevision", &GeneralInfo::revision},
    {"TargetCount", &GeneralInfo::targets},
    {"PortType", &GeneralInfo::port_type},
    {"SubsystemVendorID", &GeneralInfo::subsystem_vendor},
    {"SubsystemDeviceID", &GeneralInfo::subsystem},
    {"PCIeMaxBusWidth", &GeneralInfo::pcie_max_width},
    {"PCIeMaxBusSpeed", &GeneralInfo::pcie_max_speed},
    {"PCIeNegotiatedWidth", &GeneralInfo::pcie_width},
    {"PCIeNegotiatedSpeed", &GeneralInfo::pcie_speed},
    {"HBATemperature", &GeneralInfo::temperature},
    {"Status", &GeneralInfo::status},
};

std::string two_parts(const u8 (&version)[4]) { return base::format("%d.%02d", version[0], version[1]); }
std::string three_parts(const u8 (&version)[4]) {
    return base::format("%d.%02d.%02d", version[0], version[1], version[2]);
}

Value temperature_text(const SDMDevice& port, Form form) {
    if (form == Form::Xml) return std::nullopt;
    ThermalTemperatureInfo reading;
    switch (GetAdapterAsicBoardTemperature(&port, reading)) {
        case 0:
            return form == Form::Text ? base::format("%d ", reading.temperature)
                                      : base::format("%d.%d", reading.temperature, reading.fraction);
        case 8:  // a chip without any
            return form == Form::Text ? std::nullopt : Value("N/A");
        case 121:
            return "N/A";
        case 603:
            return "Fw mailbox failed";
        case 604:
            return "Fw mailbox unsupported";
        default:
            return "Unknown";
    }
}

// The boot code that runs: one of three kinds, under its own name.
void boot_code_version(const SDMDevice& port, Form form, const std::string& version, GeneralInfo& info) {
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    const ChipTraits& chip = chip_traits(port);
    bool has_efi = form == Form::Text ? chip.update_class >= 1 : !chip.loop_era;
    if (isHostSystemType("ia64"))
        (has_efi ? info.efi : info.bios) = !has_efi           ? version
                                           : node.BIValid & 2 ? two_parts(node.BIEfiVersion)
                                                              : "N/A";
    else
        (isFcodeVersion(version) ? info.fcode : info.bios) = version;
}

// What the flash holds. The first XML schema lists early chips too, with the one version that they know.
void flash_versions(const SDMDevice& port, Form form, const std::string& boot_code, GeneralInfo& info) {
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    const ChipTraits& chip = chip_traits(port);
    bool told = chip.flash_versions == FlashVersions::Told ||
                (form != Form::Text && chip.flash_versions == FlashVersions::XmlOnly);
    if (!told && form != Form::Xml) return;
    auto known = [&](u32 bit, const std::string& version) {
        return told && node.BIValid & bit ? version : "N/A";
    };
    info.flash_bios = boot_code;
    info.flash_fcode =
        known(4, chip.loop_era ? three_parts(node.BIFCodeVersion) : two_parts(node.BIFCodeVersion));
    info.flash_efi = known(2, two_parts(node.BIEfiVersion));
    if (!told || !chip.loop_era) info.flash_firmware = known(1, three_parts(node.BIFwVersion));
}

// Management and transceiver firmware of the newest chips.
void further_firmware(const SDMDevice& port, Form form, GeneralInfo& info) {
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    if (!isTamberHBA(&port) && !isDreminHBA(&port)) {
        if (form == Form::Xml2) info.mpi = info.xtb = "N/A";
        return;
    }
    std::string mpi = three_parts(node.RunningMpiFwVersion);
    info.mpi = mpi.find("255.255") == mpi.npos ? mpi : "Not Running";
    info.xtb = three_parts(node.RunningXtbFwVersion);
    info.flash_mpi = node.BIValid & 32 ? three_parts(node.BIMpiFwVersion) : "N/A";
    info.flash_xtb = node.BIValid & 64 ? three_parts(node.BIXtbFwVersion) : "N/A";
}

void pci_values(const SDMDevice& port, Form form, GeneralInfo& info) {
    const CHIPPROPERTY& pci = port.DeviceChipProperty;
    const ChipTraits& chip = chip_traits(port);
    bool show_ids = VTCXPreferenceGetKeyValue("node.hba.subsystem.display.enable");
    if (form == Form::Text || chip.revisions[0]) info.chip = base::format("KXP%04x", pci.DeviceID);
    if (chip.revisions[0]) info.revision = GetFCChipVersionMappingStr(pci.ChipType, chip);
    info.pci_bus = std::to_string(pci.PciBusNumber);
    info.pci_device = std::to_string(form == Form::Text ? port.pci_device() : pci.PciSlotNumber);
    info.pci_function = std::to_string(port.pci_function());
    info.device = base::format("0x%04x", pci.DeviceID);
    if (form == Form::Text || show_ids) {
        info.subsystem = base::format("0x%04x", pci.SubSystemID);
        info.subsystem_vendor = base::format("0x%04x", pci.SubVendorID);
    }
    if (show_ids) info.raw_revision = base::format("0x%x", pci.ChipType);
    if (!isPCIExpressHBA(&port)) return;
    auto width = [](u16 word) { return GetPCIWidthString(word >> 4 & 0x3F); };
    auto speed = [](u16 word) { return GetPCISpeedString(word & 0xF); };
    info.pcie_max_width = width(pci.PcieLinkCap);
    info.pcie_width = width(pci.PcieLinkStat);
    info.pcie_max_speed = speed(pci.PcieLinkCap);
    info.pcie_speed = speed(pci.PcieLinkStat);
}

GeneralInfo collect(SDMDevice& port, Form form) {
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    const DEVICEPORTPROPERTY& link = port.DevicePortProperty;
    bool text = form == Form::Text;
    GeneralInfo info;
    info.host_name = OSSGetHostName();
    info.instance = std::to_string(port.DeviceNumber);
    info.model = model_text(port);
    info.description = GetAdapterDescription(&port);
    info.id = *info.instance + "-" + *info.model;
    info.adapter_alias = GetAdapterAlias(port, Alias::Adapter);
    info.port_alias = GetAdapterAlias(port, Alias::Port);
    (isVirtualPortHBA(&port) ? info.virtual_port : info.board_port) = std::to_string(shown_port_number(port));
    info.node = base::to_text(port.node());
    info.name = base::to_text(port.port());
    if (text ? chip_traits(port).enode_mac : isFCoECNA(&port))
        info.mac = base::hex_pairs(GetDeviceMacAddress(port).bytes, ":");
    info.port_id = base::to_text(port.port_id());
    info.serial_number = GetAdapterSerialNo(&port);
    if (info.serial_number->empty()) info.serial_number = GetAdapterSerialNoFromAPIs(&port);
    info.driver = CleanStr(base::field_text(node.DriverVersion));
    info.firmware = CleanStr(base::field_text(node.FirmwareVersion));
    std::string boot_code = CleanStr(base::field_text(node.OptionRomVersion));
    boot_code_version(port, form, boot_code, info);
    flash_versions(port, form, boot_code, info);
    further_firmware(port, form, info);

    bool direct = link.ConnectionMode == 1, loop = link.ConnectionMode == 2;
    info.connection = direct ? (text ? "Point to Point" : "Point To Point") : loop ? "Loop" : "Unknown";
    info.port_type = direct ? "NPort" : loop ? "NLPort" : "Unidentified";
    info.speed = text && link.PortSpeed == 3 ? "Auto" : speed_text(link.PortSpeed);
    info.targets = std::to_string(port.Targets->size());
    pci_values(port, form, info);
    info.temperature = temperature_text(port, form);
    info.status = GetAdapterStatus(port);
    return info;
}

}  // namespace

int PrintHBAGenInfos(SDMDevice* port) {
    if (!port) return 0;
    dkmoPrint(kRule);
    print_fields(kText, collect(*port, Form::Text));
    return 0;
}

int XML_EmitHBAGenInfo(SDMDevice* port, bool withMainHeader, bool withHBA) {
    if (!port) return 8;
    if (withMainHeader) XML_EmitMainHeader();
    XML_EmitHBAHeaderFooter(nullptr, withHBA, false);
    if (command.bXmlOutPut2) {
        xml_line("\t\t<GeneralInfo Instance=\"%d\"", port->DeviceNumber);
        xml_fields(kXml2, collect(*port, Form::Xml2));
    } else {
        xml_line("\t\t<GeneralInfo Port=\"%d\"", port->DeviceNumber);
        xml_fields(kXml, collect(*port, Form::Xml));
    }
    XML_EmitHBAHeaderFooter(nullptr, false, withHBA);
    if (withMainHeader) XML_EmitStatusMessage(0, nullptr, 0, false, true);
    return 0;
}
