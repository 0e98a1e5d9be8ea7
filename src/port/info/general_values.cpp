#include "port/info/general_values.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/board/vpd.h"
#include "core/model/host_info.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/model/version_gates.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "port/info/aliases.h"
#include "port/info/port_text.h"
#include "port/info/temperature.h"
#include "port/regions/image_version.h"

namespace {

Value temperature_text(const SDMDevice& port, Form form) {
    if (form == Form::Xml) return std::nullopt;
    ThermalTemperatureInfo reading;
    switch (GetAdapterAsicBoardTemperature(port, reading)) {
        case 0:
            return form == Form::Text ? base::format("%d ", reading.temperature)
                                      : base::format("%d.%d", reading.temperature, reading.fraction);
        case kHbaNotFound:  // a chip without any
            return form == Form::Text ? std::nullopt : Value("N/A");
        case kHbaFeatureUnsupported:
            return "N/A";
        case kTemperatureMailboxFailed:
            return "Fw mailbox failed";
        case kTemperatureMailboxUnsupported:
            return "Fw mailbox unsupported";
        default:
            return "Unknown";
    }
}

// The boot code that runs: one of three kinds, under its own name.
void boot_code_version(const SDMDevice& port, Form form, const std::string& version, GeneralInfo& info) {
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    const Chip& chip = chip_of(port);
    bool has_efi = form == Form::Text ? chip.update_class() >= 1 : !chip.loop_era;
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
    const Chip& chip = chip_of(port);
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
    if (!isTamberHBA(port) && !isDreminHBA(port)) {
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
    const Chip& chip = chip_of(port);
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
    if (!isPCIExpressHBA(port)) return;
    auto width = [](u16 word) { return GetPCIWidthString(word >> 4 & 0x3F); };
    auto speed = [](u16 word) { return GetPCISpeedString(word & 0xF); };
    info.pcie_max_width = width(pci.PcieLinkCap);
    info.pcie_width = width(pci.PcieLinkStat);
    info.pcie_max_speed = speed(pci.PcieLinkCap);
    info.pcie_speed = speed(pci.PcieLinkStat);
}

}  // namespace

GeneralInfo collect_board(SDMDevice& port, Form form) {
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    GeneralInfo info;
    info.host_name = OSSGetHostName();
    info.model = model_text(port);
    info.description = port.Description;
    info.adapter_alias = GetAdapterAlias(port, Alias::Adapter);
    info.serial_number = GetAdapterSerialNo(&port);
    if (info.serial_number->empty()) info.serial_number = GetAdapterSerialNoFromAPIs(&port);
    info.driver = base::field_text(node.DriverVersion);
    if (form == Form::Text) info.driver = CleanStr(*info.driver);
    info.firmware = running_firmware(port);
    pci_values(port, form, info);
    return info;
}

GeneralInfo collect(SDMDevice& port, Form form) {
    const DEVICEPORTPROPERTY& link = port.DevicePortProperty;
    bool text = form == Form::Text;
    GeneralInfo info = collect_board(port, form);
    info.instance = std::to_string(port.DeviceNumber);
    info.id = *info.instance + "-" + *info.model;
    info.port_alias = GetAdapterAlias(port, Alias::Port);
    (isVirtualPortHBA(port) ? info.virtual_port : info.board_port) = std::to_string(shown_port_number(port));
    info.node = base::to_text(port.node());
    info.name = base::to_text(port.port());
    if (text ? chip_of(port).enode_mac : isFCoECNA(port))
        info.mac = base::hex_pairs(GetDeviceMacAddress(port).bytes, ":");
    info.port_id = base::to_text(port.port_id());
    std::string boot_code = CleanStr(base::field_text(port.DeviceNodeProperty.OptionRomVersion));
    boot_code_version(port, form, boot_code, info);
    flash_versions(port, form, boot_code, info);
    further_firmware(port, form, info);

    bool direct = link.ConnectionMode == 1, loop = link.ConnectionMode == 2;
    info.connection = direct ? (text ? "Point to Point" : "Point To Point") : loop ? "Loop" : "Unknown";
    info.port_type = direct ? "NPort" : loop ? "NLPort" : "Unidentified";
    info.speed = text && link.PortSpeed == 3 ? "Auto" : speed_text(link.PortSpeed);
    info.targets = std::to_string(port.Targets->size());
    info.temperature = temperature_text(port, form);
    info.status = GetAdapterStatus(port);
    return info;
}

std::string flash_image_version(const SDMDevice& port) {
    std::string version;
    return read_image_version(port, version) == 0 ? version : "N/A";
}
