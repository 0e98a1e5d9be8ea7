#include "port/nvram/boot_settings.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/host_info.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "hbacli/nvram.h"

int g_MacOSXi386 = 0;

namespace {

using enum NvramVariable;

constexpr struct {
    const char* name;
    i32 HBAParameters::*field;
    NvramVariable variable;
} kEfiOptions[] = {
    {"EnableSelectiveLogin", &HBAParameters::EnableSelectiveLogin, SelectiveLogin},
    {"EnableAltBootDevice", &HBAParameters::EnableAltBootDevice, AltBootDevice},
    {"EnableBootOrderList", &HBAParameters::EnableBootOrderList, BootOrderList},
    {"EnableSelectiveLUN", &HBAParameters::EnableSelectiveLUN, SelectiveLun},
    {"ForceWorldLogin", &HBAParameters::ForceWorldLogin, WorldLogin},
};

void load_efi_options(const char* firmware, const NvramImage& image, HBAParameters& parameters) {
    for (const auto& option : kEfiOptions) {
        parameters.*option.field = static_cast<i32>(image.get(option.variable));
        VTCXLogMessage(kDebug, "GetBootDeviceInfo (%s): %s = %d", firmware, option.name,
                       parameters.*option.field);
    }
}

void load_slot(const BootSlot& slot, const NvramImage& image, HBAParameters& parameters) {
    parameters.*slot.port_name = image.name(slot.name_variable);
    parameters.*slot.lun = static_cast<i32>(image.get(slot.lun_variable));
}

// What EFI firmware does not look at. Its hosts may set it all the same, for a board that is to move.
void load_bios_choices(const SDMDevice& port, const NvramImage& image, HBAParameters& parameters) {
    parameters.EnableSelectableBoot = static_cast<i32>(image.get(SelectableBoot));
    if (has_fabric_boot_lun(port))
        parameters.EnableFabricAssignBootLun = static_cast<i32>(image.get(FabricAssignedBootLun));
    load_alternate_boot_devices(image, parameters);
}

void load_bios_boot_settings(const SDMDevice& port, const NvramImage& image, HBAParameters& parameters) {
    VTCXLogMessage(kDebug, "GetBootDeviceInfo: Retrieving current UEFI Boot settings of HBA %d...",
                   port.DeviceNumber);
    load_efi_options("UEFI", image, parameters);
    VTCXLogMessage(kDebug, "GetBootDeviceInfo: Retrieving current BIOS Boot settings of HBA %d...",
                   port.DeviceNumber);
    parameters.DisableBIOS = static_cast<i32>(image.get(DisableBios));
    load_slot(kBootSlots[0], image, parameters);
}

void store_efi_boot_settings(NvramImage& image, const HBAParameters& parameters) {
    image.set_name(BootName, (image.is_large() ? parameters.BootPortName : parameters.BootNodeName).wwn());
    if (!image.is_large()) image.set_name(EfiBootPortName, parameters.BootPortName.wwn());
    for (const auto& option : kEfiOptions)
        if (option.variable != WorldLogin || image.is_large())
            image.set(option.variable, static_cast<u8>(parameters.*option.field));
    image.set(BootLun, static_cast<u32>(parameters.BootLunNumber));
    VTCXLogMessage(kDebug, "SetBootDeviceInfo: Enable Selective Login=%d", parameters.EnableSelectiveLogin);
    VTCXLogMessage(kDebug, "SetBootDeviceInfo: Enable Selective LUN=%d", parameters.EnableSelectiveLUN);
}

void store_bios_boot_settings(const SDMDevice& port, NvramImage& image, const HBAParameters& parameters) {
    image.set(SelectableBoot, static_cast<u8>(parameters.EnableSelectableBoot));
    if (has_fabric_boot_lun(port))
        image.set(FabricAssignedBootLun, static_cast<u8>(parameters.EnableFabricAssignBootLun));
    for (const BootSlot& slot : kBootSlots) {
        image.set_name(slot.name_variable, (parameters.*slot.port_name).wwn());
        image.set(slot.lun_variable, static_cast<u32>(parameters.*slot.lun));
    }
}

std::string name_text(const RecordName& name) { return base::to_text(name.wwn()); }

}  // namespace

bool has_efi_boot_layout() { return isHostSystemType("ia64") || g_MacOSXi386; }

bool has_fabric_boot_lun(const SDMDevice& port) {
    return !isMezzHBA(port) && !isMelvaneFeatureUnSupportedAdapters(port);
}

void load_efi_boot_settings(const NvramImage& image, HBAParameters& parameters) {
    load_efi_options("EFI", image, parameters);
    load_slot(kBootSlots[0], image, parameters);
    if (image.is_large()) return;
    parameters.BootNodeName = image.name(BootName);
    parameters.BootPortName = image.name(EfiBootPortName);
}

void load_alternate_boot_devices(const NvramImage& image, HBAParameters& parameters) {
    for (const BootSlot& slot : std::span(kBootSlots).subspan(1)) load_slot(slot, image, parameters);
}

u32 GetBootDeviceInfo(SDMDevice& port, HBAParameters& parameters, NvramSet which) {
    VTCXLogMessage(kDebug, "GetBootDeviceInfo: enter...");
    const u32 status = read_nvram(port, which);
    const NvramImage image = held_nvram(port, which);
    if (has_efi_boot_layout()) {
        VTCXLogMessage(kDebug, "GetBootDeviceInfo (EFI): Retrieving current EFI Boot settings of HBA %d...",
                       port.DeviceNumber);
        load_efi_boot_settings(image, parameters);
    } else {
        load_bios_boot_settings(port, image, parameters);
    }
    load_bios_choices(port, image, parameters);
    if (image.is_large() || !has_efi_boot_layout()) {  // these store no node name
        const SDMTarget* target = port.Targets->find(parameters.BootPortName.wwn());
        parameters.BootNodeName = target ? target->node() : base::Wwn();
        if (target)
            VTCXLogMessage(kDebug, "GetBootDeviceInfo: HBA %d - BootNodeName=%s", port.DeviceNumber,
                           base::hex_pairs(target->node().bytes, "").c_str());
    }
    VTCXLogMessage(kDebug, "GetBootDeviceInfo: Boot Port Name = %s",
                   name_text(parameters.BootPortName).c_str());
    VTCXLogMessage(kDebug, "GetBootDeviceInfo: Boot Node Name = %s",
                   name_text(parameters.BootNodeName).c_str());
    VTCXLogMessage(kDebug, "GetBootDeviceInfo: Boot LUN number = %d", parameters.BootLunNumber);
    PrintStructBootParamsInfo(port, parameters);
    return status;
}

int GetAdapterBootDeviceInfo(SDMDevice& port, HBAParameters& parameters) {
    constexpr int kAsked = 90;
    if (!isAdapterSupported(&port)) return kHbaNotSupported;
    if (GetBootDeviceInfo(port, parameters) != SDM_OK)
        VTCXLogMessage(kDebug, "Unable to retrieve HBA parameters of HBA WWPN %s!",
                       base::to_text(port.port()).c_str());
    return kAsked;
}

int SetBootDeviceInfo(SDMDevice& port, const HBAParameters& parameters) {
    const WritingAdapter writing;
    std::optional<NvramImage> own = read_sound_nvram(port);
    if (!own) return kNvramPreserveFailed;
    NvramImage& image = *own;
    image.set(Changed, 1);
    store_bios_boot_settings(port, image, parameters);
    if (has_efi_boot_layout()) store_efi_boot_settings(image, parameters);  // over the primary device
    VTCXLogMessage(kDebug, "SetBootDeviceInfo: BootLUN ID=%d", parameters.BootLunNumber);

    const int status = updateNVRam(port, image, Preserve::Identity);
    VTCXLogMessage(kDebug, "SetBootDeviceInfo: DisableReset flag = %d", !IsNoRebootRequired());
    VTCXLogMessage(kDebug, "SetBootDeviceInfo:  updateNVRam() returns %d", status);
    return status;
}

void log_boot_slots(const char* prefix, const HBAParameters& parameters) {
    for (const BootSlot& slot : kBootSlots) {
        VTCXLogMessage(kDebug, "%s%s Boot Port Name=%s", prefix, slot.label,
                       name_text(parameters.*slot.port_name).c_str());
        VTCXLogMessage(kDebug, "%s%s %sLUN ID=%d", prefix, slot.label, &slot == kBootSlots ? "" : "Boot ",
                       parameters.*slot.lun);
    }
}

void PrintStructBootParamsInfo(const SDMDevice& port, const HBAParameters& parameters) {
    auto log = [](const char* line) { VTCXLogMessage(kDebug, "%s", line); };
    VTCXLogMessage(kDebug, "PrintStructBootParamsInfo: Boot Device Settings of HBA %d - %s",
                   port.DeviceNumber, model_text(port).c_str());
    if (has_efi_boot_layout()) {
        log(parameters.EnableSelectiveLogin ? "Enable Selective Login= Enabled"
                                            : "Enable Selective Login= Disabled");
        log(parameters.EnableSelectiveLUN ? "Enable Selective LUN: Enabled"
                                          : "Enable Selective LUN= Disabled");
    } else {
        log(parameters.EnableSelectableBoot ? "Enable Selectable Boot: Enabled"
                                            : "Enable Selectable Boot= Disabled");
        VTCXLogMessage(kDebug, "PrintStructBootParamsInfo: EnableFabricAssignBootLun= %s",
                       parameters.EnableFabricAssignBootLun == 1 ? "Enabled" : "Disabled");
        log(parameters.DisableBIOS ? "Enable BIOS= Disabled" : "Enable BIOS= Enabled");
    }
    log_boot_slots("", parameters);
}
