#include "port/info/general_info.h"

#include "core/runtime/command.h"
#include "port/info/general_values.h"
#include "port/info/port_text.h"

namespace {

// -i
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

// -i -x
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

// -i -x2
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

// The older, shorter page.
constexpr Field<GeneralInfo> kShortText[] = {
    {"Host Name", &GeneralInfo::host_name},
    {"HBA Model", &GeneralInfo::model},
    {"Device KXP ID", &GeneralInfo::chip},
    {"Chip Revision", &GeneralInfo::revision},
    {"HBA Description", &GeneralInfo::description},
    {"HBA Alias", &GeneralInfo::adapter_alias},
    {"Serial Number", &GeneralInfo::serial_number},
    {"Driver Version", &GeneralInfo::driver},
    {"Running Firmware Version", &GeneralInfo::firmware},
    {"Flash Image Version", &GeneralInfo::flash_image},
    {"PCI Bus Number", &GeneralInfo::pci_bus},
    {"PCI Device Number", &GeneralInfo::pci_device},
    {"PCI Function Number", &GeneralInfo::pci_function},
};

constexpr Field<GeneralInfo> kShortXml[] = {
    {"<HBA Model", &GeneralInfo::model},
    {"Alias", &GeneralInfo::adapter_alias},
    {"SerialNumber", &GeneralInfo::serial_number},
    {"DriverVersion", &GeneralInfo::driver},
    {"DriverFirmwareVersion", &GeneralInfo::firmware},
};

}  // namespace

int PrintHBAGenInfos(SDMDevice& port) {
    dkmoPrint(kRule);
    print_fields(kText, collect(port, Form::Text));
    return 0;
}

int XML_EmitHBAGenInfo(SDMDevice& port) {
    if (command.bXmlOutPut2) {
        xml_line("\t\t<GeneralInfo Instance=\"%d\"", port.DeviceNumber);
        xml_fields(kXml2, collect(port, Form::Xml2));
    } else {
        xml_line("\t\t<GeneralInfo Port=\"%d\"", port.DeviceNumber);
        xml_fields(kXml, collect(port, Form::Xml));
    }
    return 0;
}

int PrintHBAInformation(SDMDevice& port) {
    GeneralInfo info = collect_board(port, Form::Text);
    info.flash_image = flash_image_version(port);
    dkmoPrint(kRule);
    print_fields(kShortText, info);
    return 0;
}

int XML_EmitHBAInformation(SDMDevice& port) {
    const XmlElement element("HBAGeneralInfo");
    xml_fields(kShortXml, collect_board(port, Form::Xml), "/>");
    return 0;
}
