#include "port/nvram/write.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"
#include "core/runtime/writing.h"
#include "port/nvram/san_boot.h"

namespace {

PerCommand<bool> reboot_required(true);

// A write can fail when the image is in place already. Nobody must take that port for unchanged.
bool has_arrived(SDMDevice& port, const NvramImage& image) {
    auto is_held = [&] { return std::ranges::equal(held_nvram(port).bytes(), image.bytes()); };
    return !is_held() && read_nvram(port, NvramSet::Current) == SDM_OK && is_held();
}

}  // namespace

u32 write_nvram(SDMDevice& port, NvramImage& image, bool never_reset) {
    constexpr i32 kWholeImage = 3;
    const WritingAdapter writing;
    if (!make_writable(port, image)) return SDM_INVALID_PARAMETER;
    const SanBoot boot = never_reset ? SanBoot{true} : ask_san_boot(port);
    // A reset on a guess could take the host's system disk away.
    const bool wait_for_reboot = boot.configured || !boot.certain;
    set_reboot_required(wait_for_reboot);

    ComputeNVRAMDataChecksum(image.bytes());
    const u32 status = SDUpdateNVRam(port.DeviceHandle, wait_for_reboot, kWholeImage, image.bytes().data(),
                                     static_cast<u32>(image.bytes().size()));
    if (status == SDM_OK || !has_arrived(port, image)) return status;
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
    PreserveNvramData(port, image, what);
    if (!sound_nvram(port) && isFCoECNA(port) && !settle_address(port, image)) return kNvramPreserveFailed;
    if (u32 status = write_nvram(port, image, never_reset)) {
        VTCXLogMessage(kDebug, "updateNVRam: SDUpdateNVRam failed (0x%x - %s)!", status,
                       SDGetErrorString(status));
        return kNvramUpdateFailed;
    }
    return read_nvram(port, NvramSet::Current, !IsNoRebootRequired()) == SDM_OK ? kSuccess : kNvramReadFailed;
}

bool IsNoRebootRequired() { return !*reboot_required; }
void set_reboot_required(bool required) { *reboot_required = required; }
