/*
 * Puts a board's NVRAM back to default settings, taken either from the boot code in its own flash
 * or from a definition file. Both ways first read the current NVRAM, build an image, and write it
 * with the board's identity preserved. RestoreNVRAMDefault yields a bare status, which restore
 * turns into the message for the user, for one port or for each in turn. No check that fails lets
 * the write begin.
 */
#include "fc/nvram/images/defaults.h"

#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/model/version_gates.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "core/runtime/writing.h"
#include "fc/nvram/images/definition.h"
#include "fc/nvram/told.h"
#include "port/nvram/write.h"
#include "port/regions/access.h"

namespace {

constexpr std::string_view BiosDefaultsMarker = "MEKXP ";  // the image begins with its "KXP "
constexpr char kRestoring[] = "Restoring default settings on HBA instance  %d - %s. Please wait...";

constexpr Message kFailures[] = {
    {kImageNotForHba, "Adapter subsystem vendor/device id mismatched (HBA instance %u - %s)!"},
    {kOutOfMemory, "Unable to allocate memory!"},
    {kDriverUnsupported, "Option is currently disabled with this OS/driver!"},
    {kHbaFeatureUnsupported, "Option is unsupported with selected HBA (Instance %d - %s)!"},
};

// Takes the size of the wanted region from the flash layout. If the layout lacks that region, the
// size of the largest one is used: with regions of 0x20000 and 0x80000 that is 0x80000. With an
// empty layout the 256 KiB set at the start remain.
int read_boot_code(const SDMDevice& port, std::vector<u8>& boot_code) {
    const FlashRegionCode region = chip_of(port).nvram.boot_code;
    u32 size = 0x40000;  // on the early chips, which have no layout
    if (region != kRegionWholeFlash) {
        FlashLayout layout;
        if (u32 status = read_flash_layout(port, layout)) {
            VTCXLogMessage(
                kDebug, "RestoreNVRAMDefault: Unable to get the OptionROM layout of HBA port %d (0x%x) (%s)!",
                port.DeviceNumber, status, SDGetErrorString(status));
            return kOutOfMemory;  // as it always was
        }
        // The empty case has to be kept apart: the argument of value_or is evaluated even when it
        // is not needed, and std::ranges::max must not be given an empty range.
        if (layout.regions.empty())
            VTCXLogMessage(kDebug, "RestoreNVRAMDefault: No valid region found (%d)!!", 0);
        else
            size = layout.size_of(region).value_or(
                std::ranges::max(layout.regions, {}, &FlashLayout::Region::size).size);
    }
    return read_flash_region(port, region, size, boot_code) == SDM_OK ? kSuccess : kFlashRegionReadFailed;
}

int RestoreNVRAMDefault(SDMDevice& port) {
    const bool on_request = chip_of(port).nvram_size == kSmallNvram || isDaskenAdapter(port);
    // Chips with the small NVRAM and Dasken adapters restore their defaults only when this
    // preference is set.
    if (on_request && !VTCXPreferenceGetKeyValue("node.hba.nvram.setdefault.enable"))
        return kHbaFeatureUnsupported;
    if (chip_of(port).nvram.inbox_driver &&
        isVMwareSpecificInboxDriver(CleanStr(base::field_text(port.DeviceNodeProperty.DriverVersion))))
        return kDriverUnsupported;
    // A failure here gets a code of its own, because restore takes kNvramReadFailed to mean that
    // the write was done and only reading it back failed.
    if (read_nvram(port, NvramSet::Current) != SDM_OK) return kNvramPreserveFailed;

    std::vector<u8> boot_code;
    if (int status = read_boot_code(port, boot_code)) return status;
    const auto marker = base::find(boot_code, BiosDefaultsMarker);
    // Skips the "ME" of the marker: found at 0x100, the image starts at 0x102 and runs for the
    // chip's NVRAM size. Without a marker there is no image, and the restore ends as one that does
    // not fit this HBA.
    const auto defaults =
        marker ? base::part(base::Bytes(boot_code), *marker + 2, chip_of(port).nvram_size) : std::nullopt;
    if (!defaults) return kImageNotForHba;
    const NvramImage image(port, *defaults);
    // An image for another subsystem is turned down before the user is told to wait and before
    // anything is written.
    if (SubsystemIds(image) != SubsystemIds(port)) {
        CoreLogMessage(kDebug, "RestoreNVRAMDefault: subsystem device/vendor id mismatched!");
        return kImageNotForHba;
    }
    announce(port, kRestoring);
    return updateNVRam(port, image, Preserve::Identity);
}

Told restore(SDMDevice& port) {
    const int status = RestoreNVRAMDefault(port);
    if (status == kSuccess && IsNoRebootRequired())
        return {
            status,
            about(port,
                  "HBA Parameters Restore Defaults Complete. Changes have been saved to HBA instance %u.")};
    if (status == kSuccess)
        return {status,
                about(port,
                      "HBA Parameters Restore Defaults Complete. Changes have been saved to HBA instance %u "
                      "and a reboot is required."),
                true};
    if (status == kNvramReadFailed) return written_but_not_read(port);
    // Has to come before the general answers below, since it replaces the status with
    // kNvramUpdateFailed and gives a text of its own.
    if (status == kNvramPreserveFailed && !sound_nvram(port))  // and the board has no address to begin with
        return {kNvramUpdateFailed, not_to_be_changed(port).text};
    if (find_message(kFailures, status)) return told_by(kFailures, status, port);
    // Statuses without a text in kFailures, such as a failed read of the flash region, all end as
    // kDefaultsRestoreFailed.
    return {kDefaultsRestoreFailed,
            about(port, "Unable to restore defaults settings on this HBA (Instance %u)!")};
}

}  // namespace

int RestoreDefaultNVRAM(SDMDevice& port) {
    if (isVirtualPortHBA(port)) return report_virtual_port(port);
    const WritingAdapter writing;
    return report(restore(port));
}

int RestoreNVRAMDefaultAllHBAs() {
    const Tally tally = tell_each_port([](SDMDevice& port) {
        Told told = isVirtualPortHBA(port) ? ignored_virtual_port(port) : restore(port);
        // Here each success asks for a reboot, even where restore found that none is required.
        told.reboot |= told.status() == kSuccess;
        return told;
    });
    // One failure decides the result: three ports done and one failed still give
    // kDefaultsRestoreFailed. kHbaNotFound means that nothing failed and nothing was done.
    if (tally.has_failed()) return kDefaultsRestoreFailed;
    return tally.done > 0 ? kSuccess : kHbaNotFound;
}

int load_default_definition(SDMDevice& port, std::string& path) {
    if (!isAdapterSupported(&port)) return kHbaNotSupported;
    const WritingAdapter writing;
    if (read_nvram(port, NvramSet::Current) != SDM_OK) return kNvramPreserveFailed;
    const SubsystemIds ids(port);
    const Definition found = FindNVRAMDir(port, ids);
    // Set before the file is opened, so the caller can name the path when the file is missing or
    // corrupted.
    path = found.path;
    const NvramFile file(path);
    if (file.status == kFileOpenFailed) {
        VTCXLogMessage(kDebug, "LoadNVRAMDefaultToSpecificHBA: Default NVRAM file not found!");
        return kFileOpenFailed;
    }
    if (file.status) {
        VTCXLogMessage(kDebug, "LoadNVRAMDefaultToSpecificHBA: NVRAM file %s is corrupted!", path.c_str());
        return kFileCorrupted;
    }
    // Built from the port alone, without a defaults part as above; the lines of the file are then
    // applied to it. If that fails, nothing is written.
    NvramImage image(port);
    if (int status = updateNvramBuffer(file.lines, ids, found.check, image)) return status;
    announce(port, kRestoring);
    return updateNVRam(port, image, Preserve::Identity);
}
