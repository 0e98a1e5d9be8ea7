/*
 * Sends an image to the adapter and records whether a reboot is needed for it to take effect.
 * updateNVRam() reads both stored images, merges the port's own values into the new one, calls
 * write_nvram() and reads the result back. write_nvram() completes the names, chooses between
 * reset and waiting, and after an error checks whether the image got there all the same.
 */
#include "port/nvram/write.h"

#include "base/cli_status.h"
#include "base/settle.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"
#include "core/runtime/writing.h"
#include "flash/multiboot/fc_flash.h"
#include "port/nvram/san_boot.h"
#include "port/regions/access.h"

namespace {

// Begins as true, so that a reboot is asked for until a write has said otherwise.
PerCommand<bool> reboot_required(true);

u32 send(const SDMDevice& port, base::Bytes image, bool wait_for_reboot) {
    constexpr i32 kWholeImage = 3;
    if (u32 status = check_nothing_waits(port.DeviceHandle)) return status;
    return SDUpdateNVRam(port.DeviceHandle, wait_for_reboot, kWholeImage, const_cast<u8*>(image.data()),
                         static_cast<u32>(image.size()));
}

// After a failed write of `image` over `old`. A damaged image is not written once more.
bool has_arrived(SDMDevice& port, const NvramImage& old, const NvramImage& image) {
    const bool arrived = base::has_arrived(
        old.bytes(), image.bytes(),
        [&](base::MutableBytes present) {
            if (flash::when_ready([&] { return read_nvram(port, NvramSet::Current); }) != SDM_OK)
                return false;
            base::store_bytes(present, 0, held_nvram(port).bytes());
            return true;
        },
        [&](base::Bytes content) {
            // Sends without a reset. When `old` is damaged, nothing is sent and the answer is
            // still true.
            return !old.is_sound() || flash::when_ready([&] { return send(port, content, true); }) == SDM_OK;
        });
    if (!arrived) read_nvram(port, NvramSet::Current);  // the record may hold what was cut
    return arrived;
}

}  // namespace

u32 write_nvram(SDMDevice& port, NvramImage& image, bool never_reset) {
    const WritingAdapter writing;
    if (!make_writable(port, image)) return SDM_INVALID_PARAMETER;
    const bool wait_for_reboot = never_reset || may_boot_from_san(port);
    set_reboot_required(wait_for_reboot);

    // After make_writable(), which may change names and so the sum.
    ComputeNVRAMDataChecksum(image.bytes());
    // A copy, because has_arrived() reads the port again and so renews what the record holds.
    const NvramImage old = held_nvram(port);
    const u32 status = send(port, image.bytes(), wait_for_reboot);
    if (status == SDM_OK || !has_arrived(port, old, image)) return status;
    VTCXLogMessage(kDebug, "write_nvram: written in spite of 0x%x (%s)", status, SDGetErrorString(status));
    set_reboot_required(true);  // it may be the reset that failed
    return SDM_OK;
}

int updateNVRam(SDMDevice& port, NvramImage image, Preserve what, bool never_reset) {
    const WritingAdapter writing;
    // What the record holds may be old, or zeros from a read that failed when the port was listed.
    for (NvramSet which : {NvramSet::Initial, NvramSet::Current}) {
        if (u32 status = read_nvram(port, which)) {
            VTCXLogMessage(kDebug, "updateNVRam: SDGetNVRam failed (0x%x - %s)!", status,
                           SDGetErrorString(status));
            return kNvramPreserveFailed;
        }
    }
    // Needs both reads above, since it takes the port's values from the record.
    PreserveNvramData(port, image, what);
    // Without a sound old image no address was carried over, so a converged adapter must have one
    // in the new image or in its board configuration. Otherwise nothing is written.
    if (!sound_nvram(port) && isFCoECNA(port) && !settle_address(port, image)) return kNvramPreserveFailed;
    if (u32 status = write_nvram(port, image, never_reset)) {
        VTCXLogMessage(kDebug, "updateNVRam: SDUpdateNVRam failed (0x%x - %s)!", status,
                       SDGetErrorString(status));
        return kNvramUpdateFailed;
    }
    // The last argument is the flag that write_nvram() has just set, so this read cannot move
    // ahead of the write.
    return read_nvram(port, NvramSet::Current, !IsNoRebootRequired()) == SDM_OK ? kSuccess : kNvramReadFailed;
}

bool IsNoRebootRequired() { return !*reboot_required; }
void set_reboot_required(bool required) { *reboot_required = required; }
