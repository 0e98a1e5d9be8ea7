// The regions of Tamber's two image sets. The updates have tables of their own, in which
// the trunking firmware has the code that files give it.
#include "hbacli/flash.h"

#include "base/guard.h"
#include "core/board/board.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "flash/multiboot/status_records.h"
#include "port/regions/access.h"

using namespace flash::multiboot;

namespace {

using Codes = std::span<const u32>;

constexpr u32 kStatusRegions[] = {kRegionPrimaryImageStatus, kRegionSecondaryImageStatus};
constexpr u32 kPrimaryImages[] = {kRegionSignature,   kRegionFcBoot,          kRegionTamberMpiFirmware,
                                  kRegionXtbFirmware, kRegionPrimaryTrunking, kRegionFcFirmware};
constexpr u32 kSecondaryImages[] = {kRegionSecondarySignature, kRegionSecondaryFcBoot,
                                    kRegionTamberMpiFirmware,  kRegionXtbFirmware,
                                    kRegionSecondaryTrunking,  kRegionSecondaryFcFirmware};
constexpr u32 kPrimaryVpd[] = {kRegionVpd0, kRegionVpd1, kRegionVpd2, kRegionVpd3};
constexpr u32 kSecondaryVpd[] = {kRegionSecondaryVpd0, kRegionSecondaryVpd1, kRegionSecondaryVpd2,
                                 kRegionSecondaryVpd3};

void fill(const char* name, std::span<u32> sequence, std::initializer_list<Codes> groups,
          bool clears = true) {
    if (clears) std::ranges::fill(sequence, 0);
    std::size_t next = 0;
    for (Codes group : groups)
        for (u32 code : group)
            if (next < sequence.size()) sequence[next++] = code;
    for (std::size_t i = 0; i < sequence.size(); ++i)
        VTCXLogMessage(kDebug, "%s: %zu: 0x%x", name, i, sequence[i]);
}

}  // namespace

void InitImageStatusFlashUpdateSequence(uint32_t* sequence, uint32_t count) {
    fill(__func__, {sequence, count}, {kStatusRegions});
}

void InitTamberFlashUpdateSequence(uint32_t* sequence, uint32_t count) {
    fill(__func__, {sequence, count}, {kPrimaryImages, kPrimaryVpd});
}

void InitTamberSecuredOnlineFlashUpdateSequence(uint32_t* sequence, uint32_t count, uint16_t, int imageSet) {
    if (imageSet == kPrimarySet)
        return fill(__func__, {sequence, count}, {kPrimaryImages, kStatusRegions, kPrimaryVpd});
    if (imageSet == kSecondarySet)
        return fill(__func__, {sequence, count}, {kSecondaryImages, kStatusRegions, kSecondaryVpd});
    VTCXLogMessage(kDebug, "InitTamberSecuredOnlineFlashUpdateSequence: Uninitialize!");
    fill(__func__, {sequence, count}, {});
}

// Both sets have their versions in the primary VPD.
void InitTamberVpdUpdateSequence(uint32_t* sequence, uint32_t count, uint16_t, int imageSet) {
    const bool is_a_set = imageSet == kPrimarySet || imageSet == kSecondarySet;
    fill(__func__, {sequence, count}, {is_a_set ? kPrimaryVpd : kSecondaryVpd}, false);
}

uint32_t GetTamberFlashImageILTRegion(uint32_t region, int imageSet) {
    flash::LogScope log(kEngineLogs);
    if (imageSet != kPrimarySet && region == kRegionXtbFirmware) return kRegionSecondaryXtbFirmware;
    if (imageSet != kPrimarySet && region == kRegionTamberMpiFirmware) return kRegionSecondaryMpiFirmware;
    return GetActualRegionToUpdate(region, imageSet);
}

int isSecuredFlashUpdateSupported(SDMDevice* port) {
    const BackgroundTurn turn;
    constexpr int kFirstSecuredChip = 25;
    const bool supported = base::guarded(false, [port] {
        FlashLayout layout;
        return port && CoreGetKXPType(*port) >= kFirstSecuredChip &&
               read_flash_layout(*port, layout) == SDM_OK && layout.size_of(kRegionPrimaryImageStatus);
    });
    VTCXLogMessage(kDebug, "isSecuredFlashUpdateSupported: uSecuredFlashUpdateSupport=%d", supported);
    return supported;
}
