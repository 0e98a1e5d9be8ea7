/*
 * Finds out whether the host starts from a disk behind an adapter, so that the writer of an NVRAM
 * image knows whether it may reset the board. The question goes from the board to its ports, and
 * for each port to the FC settings first and then, where the chip has it, to the iSCSI flags in
 * flash. Each answer carries a second flag for settings that could not be read, and the two public
 * questions differ only in how they take that doubt. The search ends at the first port that is
 * configured.
 */
#include "port/nvram/san_boot.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/log.h"
#include "port/nvram/boot_settings.h"
#include "port/regions/access.h"

namespace {

struct SanBoot {
    bool configured = false;
    bool certain = true;  // all settings that were needed could be read
};

// Logs an option, as `label` and its state.
bool is_on(const char* label, i32 option) {
    VTCXLogMessage(kDebug, "GetFCBootConfigInfo: %s %s", label, option ? "Enabled" : "Disabled");
    return option != 0;
}

// Without a boot device, these options make the boot code take whatever it finds.
bool boots_from_any_device(const HBAParameters& settings) {
    bool any = is_on("Enable Selective Login=", settings.EnableSelectiveLogin);
    if (has_efi_boot_layout()) {
        // Logged only: this option does not make the answer true. Below, `|=` is used because `||`
        // would skip the log lines after the first option that is on.
        is_on("Enable Selective LUN=", settings.EnableSelectiveLUN);
    } else {
        any |= is_on("Enable Selectable Boot:", settings.EnableSelectableBoot);
        any |= is_on("EnableFabricAssignBootLun:", settings.EnableFabricAssignBootLun);
    }
    return any;
}

bool has_present_target(const SDMDevice& port) {
    VTCXLogMessage(kDebug, "GetFCBootConfigInfo: HBA instance %d is configured to boot from any device%s.",
                   port.DeviceNumber, port.Targets->empty() ? " but no device currently attached" : "");
    // One target must be both configured and online. An empty list gives false.
    return std::ranges::any_of(*port.Targets, [](const auto& target) {
        return (target->TargetAgentFlags & kTargetConfigured) && (target->TargetFlags & kTargetOnline);
    });
}

bool has_boot_device(const HBAParameters& settings) {
    log_boot_slots("GetFCBootConfigInfo: ", settings);
    // The EFI layout has only its first slot looked at, the other layout all of them. A slot
    // counts as used when its port name is not empty.
    for (const BootSlot& slot : std::span(kBootSlots, has_efi_boot_layout() ? 1 : std::size(kBootSlots))) {
        if ((settings.*slot.port_name).wwn().empty()) continue;
        VTCXLogMessage(kDebug, "GetFCBootConfigInfo: %s boot entry is configured", slot.label);
        return true;
    }
    return false;
}

// By the image that the adapter was started with, for that is what the running host depends on.
SanBoot ask_fc_boot(SDMDevice& port) {
    HBAParameters settings;
    SanBoot boot;
    // The read must come first, as held_nvram() shows what it brought. An image that was read but
    // is not sound leaves the answer uncertain too.
    boot.certain = GetBootDeviceInfo(port, settings, NvramSet::Initial) == SDM_OK &&
                   held_nvram(port, NvramSet::Initial).is_sound();
    // A disabled BIOS settles the matter as a certain no, whatever boot devices are entered. It is
    // not trusted in a doubtful image, nor asked for in the EFI layout.
    if (boot.certain && !has_efi_boot_layout() && !is_on("Enable BIOS=", !settings.DisableBIOS)) return boot;
    const bool any_device = boot.certain && boots_from_any_device(settings);
    // A boot device counts even when the image is doubtful, whereas the options for any device
    // count only in a certain one and with a target present.
    boot.configured = has_boot_device(settings) || (any_device && has_present_target(port));
    VTCXLogMessage(kDebug, "GetFCBootConfigInfo: bIsBootDeviceConfigured=%d", boot.configured);
    return boot;
}

SanBoot ask_port(SDMDevice& port) {
    SanBoot boot = ask_fc_boot(port);
    if (boot.configured || !chip_of(port).nvram.iscsi_boot) return boot;
    u8 mode = 0;
    // `&=` keeps a doubt from the FC settings even when the flash can be read. If it cannot,
    // `mode` is still 0, so the port is not configured but uncertain.
    boot.certain &= GetiSCSIBootConfigInfo(port, mode) == kSuccess;
    boot.configured = mode != 0;
    return boot;
}

void log_port(const char* before, const SDMDevice& port, const char* after = "") {
    VTCXLogMessage(kDebug, "IsConfigureToBootFromSAN: %sHBA %d %s Port %d %s%s", before, port.DeviceNumber,
                   model_text(port).c_str(), GetPortIndex(&port), base::to_text(port.port()).c_str(), after);
}

SanBoot ask_board(SDMDevice& port) {
    // Stands for configured and certain, without reading any settings, so such a chip is treated
    // as one that must not be reset.
    if (chip_of(port).nvram.never_reset) return {true};
    SanBoot boot = ask_port(port);
    for (SDMDevice* other : ports_of_board(&port)) {
        if (boot.configured) break;
        // Passes over the port already asked, and any other entry with the same port index.
        if (isVirtualPortHBA(*other) || GetPortIndex(other) == GetPortIndex(&port)) continue;
        log_port("Found ", *other);
        const SanBoot answer = ask_port(*other);
        // One doubtful port makes the whole board doubtful: {false, false} followed by {false,
        // true} stays {false, false}.
        boot = {answer.configured, boot.certain && answer.certain};
        if (boot.configured) log_port("", *other, " is configured with BFS");
    }
    return boot;
}

SanBoot ask_san_boot(SDMDevice& port) {
    VTCXLogMessage(kDebug, "IsConfigureToBootFromSAN: Enter...");
    log_port("", port);
    const SanBoot boot = ask_board(port);
    VTCXLogMessage(kDebug, "IsConfigureToBootFromSAN: bIsCfgBootFromSAN=%d", boot.configured);
    return boot;
}

}  // namespace

// Doubt counts as no here and as yes in may_boot_from_san(): for {false, false} this gives false
// and the other true.
bool IsConfigureToBootFromSAN(SDMDevice& port) { return ask_san_boot(port).configured; }
bool may_boot_from_san(SDMDevice& port) {
    const SanBoot boot = ask_san_boot(port);
    return boot.configured || !boot.certain;  // a reset on a guess could take the host's system disk away
}
bool GetFCBootConfigInfo(SDMDevice& port) { return ask_fc_boot(port).configured; }

int GetiSCSIBootConfigInfo(const SDMDevice& port, u8& mode) {
    constexpr u64 kFirstFlags = 944, kPortBlock = 1024;
    constexpr u16 kHighestMode = 4;
    if (!chip_of(port).nvram.iscsi_boot || !isFCoECNA(port)) {
        VTCXLogMessage(kDebug, "Error unsupported HBA!");
        return kHbaFeatureUnsupported;
    }
    std::vector<u8> region;
    if (int status = GetOptionROMRegionData(port, region, kRegionIscsiParameters)) return status;

    // Stays in force for a port number outside 1 to 4: its high byte 0xFF is above the highest
    // mode, so the result is 4 and the port counts as booting over iSCSI.
    u16 flags = 0xFF00;  // the mode is the high byte
    if (const int number = GetPortIndex(&port); number >= 1 && number <= 4) {
        // Each port has a block of 1024 bytes: port 1 is at 944, port 3 at 944 + 2048 = 2992.
        const u64 place = kFirstFlags + kPortBlock * static_cast<u64>(number - 1);
        if (!base::holds(region, place, sizeof flags)) return kFlashRegionReadFailed;
        flags = base::load_le16(region, place);
    } else {
        VTCXLogMessage(kDebug, "GetiSCSIBootConfigInfo: physicalPort value out of range 1..4");
    }
    if (flags >> 8 > kHighestMode)
        VTCXLogMessage(kDebug, "GetiSCSIBootConfigInfo: Invalid mode  pBootInfo->ISCSIFlags = 0x%4.4x",
                       flags);
    // Flags 0x0301 give mode 3. Flags 0x0700 are logged as invalid and give 4, not an error.
    mode = static_cast<u8>(std::min<u16>(flags >> 8, kHighestMode));
    return kSuccess;
}
