#include "flash/update/methods.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/subsystem.h"
#include "core/model/board_ports.h"
#include "core/model/host_info.h"
#include "core/model/version_gates.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "flash/update/firmware_region.h"
#include "flash/update/option_rom.h"
#include "flash/update/running_set.h"
#include "port/regions/access.h"
#include "port/templates/builders.h"

using Method = FlashUpdateMethod;
namespace multiboot = flash::multiboot;

namespace {

bool is_bios_update_blocked(const SDMDevice& port) {
    const Subsystem ids = pci_subsystem(port);
    if (std::ranges::count(BiosUpdateBlockedSubsystems, ids) == 0) return false;
    VTCXLogMessage(kDebug, "Disable BIOS update on KESH B1192C/KESH B1193 (0x%04x/0x%04x)", ids.vendor,
                   ids.device);
    return true;
}

multiboot::Adapter adapter_of(const SDMDevice& port, Subsystem ids) {
    std::vector<int> ports;
    for (const SDMDevice* listed : ports_of_board(&port)) ports.push_back(GetPortIndex(listed));
    return {.flash = flash_of(port),
            .boot_rules = flash::kEngineRules,
            .instance = port.DeviceNumber,
            .device = port.DeviceChipProperty.DeviceID,
            .subsystem_vendor = ids.vendor,
            .subsystem_device = ids.device,
            .chip_revision = GetAdapterChipRevision(&port),
            .model = base::field_text(port.DeviceNodeProperty.Model),
            .shown_model = model_text(port),
            .ports = std::move(ports),
            .takes_phy_firmware = isEDCUpdateSupported(port) != 0};
}

std::string firmware_failed_text(const SDMDevice& port) {
    return base::format("Unable to update firmware on selected HBA (Instance %u - %s)!", port.DeviceNumber,
                        model_text(port).c_str());
}

UpdateResult update_firmware_alone(const SDMDevice& port, const DataFile& file, u32 region, bool no_reset) {
    progress().begin("Updating Adapter FC FW... ");
    UpdateResult result = XMFGFlashRegionUpdate(port, file, region, no_reset);
    if (is_updated(result.status)) return {result.status, firmware_updated_text(port)};
    if (result.status != kUnreadableFile) show_step(result.message);
    result.message = firmware_failed_text(port);
    return result;
}

// The other set's firmware would never run.
UpdateResult update_running_firmware(const SDMDevice& port, const DataFile& file, bool no_reset) {
    const auto set = find_running_set(port);
    if (!set) return {kFlashRegionReadFailed, firmware_failed_text(port)};
    return update_firmware_alone(
        port, file, *set == multiboot::kPrimarySet ? kRegionFcFirmware : kRegionSecondaryFcFirmware,
        no_reset);
}

UpdateResult update_tamber(const SDMDevice& port, const multiboot::Request& request,
                           bool make_primary_active) {
    const multiboot::Adapter adapter = adapter_of(port, SubsystemIds(port));
    if (VTCXPreferenceGetKeyValue("node.hba.secured.flash.enable") && CheckFlashUpdateCapabilities(port))
        return update_tamber_online(adapter, request);  // chooses the set for itself
    return update_tamber_offline(adapter, request, make_primary_active);
}

UpdateResult update(Method method, const SDMDevice& port, const DataFile& file,
                    const UpdateOptions& options) {
    const u32 region = options.region;
    // These have words of their own for a file that could not be read.
    if (method == Method::Orvell && (region == kRegionFcFirmware || region == kRegionFcoeFirmware))
        return update_firmware_alone(port, file, region, options.no_reset);
    if (method == Method::Tamber && region == kRegionFcFirmware)
        return update_running_firmware(port, file, options.no_reset);
    if (method == Method::Bios || method == Method::DaskenBios || method == Method::OldestBios)
        return DoStdBiosUpdate(port, file, region);

    if (auto refusal = refuse_unread(file)) return *refusal;
    const multiboot::Request request = {.file = file.path(),
                                        .image = file.bytes(),
                                        .region = region,
                                        .no_reset = options.no_reset,
                                        .progress = progress()};
    auto adapter = [&] { return adapter_of(port, pci_subsystem(port)); };
    switch (method) {
        case Method::Regions:
        case Method::ExpressRegions:
            return OptionROMRegionUpdate(port, file, region);
        case Method::Kallor:
            return update_kallor(adapter(), request);
        case Method::R7V:
            return update_r7v(adapter(), request);
        case Method::Orvell:
            return update_orvell(adapter(), request);
        case Method::Breska:
            return update_breska(adapter(), request);
        case Method::Tamber:
            return update_tamber(port, request, options.only_primary);
        default:
            throw std::logic_error("this method writes nothing");
    }
}

}  // namespace

bool has_vmware_inbox_driver(const SDMDevice& port) {
    return isVMwareSpecificInboxDriver(CleanStr(base::field_text(port.DeviceNodeProperty.DriverVersion)));
}

FlashUpdateMethod doKXPCheckForOptionROM(const SDMDevice& port) {
    if (!isAdapterSupported(&port)) return Method::Unsupported;
    const ChipFlash& chip = chip_of(port).flash;
    const bool is_itanium = isHostSystemType("IA64") || isHostSystemType("ia64");
    if (chip.method == Method::Bios && (is_itanium || is_bios_update_blocked(port))) return Method::WrongHost;
    if (chip.method == Method::DaskenBios && is_itanium) return Method::WrongHost;
    if (chip.method == Method::Regions && chip.in_box == ChipFlash::kNoUpdateOrSave &&
        has_vmware_inbox_driver(port))
        return Method::WrongDriver;
    return chip.method;
}

int disableOptionROMCmdOnHBA(const SDMDevice& port) {
    return isAdapterSupported(&port) ? static_cast<int>(CheckAdapterFlashUpdateStatus(&port, true))
                                     : kFlashUpdateUnsupported;
}

UpdateResult run_method(Method method, const SDMDevice& port, const DataFile& file,
                        const UpdateOptions& options) {
    return show_update(port, options.among_all, [&] { return update(method, port, file, options); });
}
