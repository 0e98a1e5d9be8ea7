#include "flash/multiboot/status_records.h"

#include "base/checksum.h"
#include "base/flash_regions.h"
#include "flash/lib/host.h"
#include "flash/lib/log.h"

namespace flash::multiboot {

namespace {
constexpr std::size_t kGeneration = 1, kChecksum = 8, kSignature = 12;
constexpr u32 kStatusSignature = 0xFACEFADE;
constexpr u16 kErasedGeneration = 0xFFFF;  // never given: counting starts again
}  // namespace

u32 GetActualRegionToUpdate(u32 region, int set) {
    constexpr std::pair<u32, u32> kTwins[] = {{kRegionFcFirmware, kRegionSecondaryFcFirmware},
                                              {kRegionFcBoot, kRegionSecondaryFcBoot},
                                              {kRegionTrunkingFirmware, kRegionPrimaryTrunking},
                                              {kRegionSignature, kRegionSecondarySignature}};
    u32 actual = region;
    for (auto [primary, secondary] : kTwins)
        if (set != kPrimarySet && region == primary) actual = secondary;
    trace("GetActualRegionToUpdate: region 0x%x of set %d is 0x%x", region, set, actual);
    return actual;
}

ImageStatusHeader::ImageStatusHeader(base::Bytes region) {
    if (auto record = base::part(region, 0, bytes_.size())) base::store_bytes(bytes_, 0, *record);
    trace("isImageStatusRegionValid: return %d", is_valid());
}

bool ImageStatusHeader::is_valid() const {
    return base::load_le32(bytes_, kSignature) == kStatusSignature && base::sum32(bytes_) == 0;
}

u16 ImageStatusHeader::generation() const { return is_valid() ? base::load_le16(bytes_, kGeneration) : 0; }

void ImageStatusHeader::set(bool active, u16 generation) {
    const bool was_valid = is_valid();
    if (!was_valid)
        cvfuLogMessage(kError, "resetImageStatusHeader: curChkSum = 0x%x",
                       base::load_le32(bytes_, kChecksum));
    bytes_[0] = static_cast<u8>((bytes_[0] & ~1) | active);
    base::store_le16(bytes_, kGeneration, generation);
    base::store_le32(bytes_, kSignature, kStatusSignature);
    base::store_le32(bytes_, kChecksum, 0);
    const u32 checksum = -base::sum32(bytes_);
    base::store_le32(bytes_, kChecksum, checksum);
    trace("calcImageStatusChecksum: Image Status Mask=0x%x", bytes_[0]);
    trace("calcImageStatusChecksum: Generation Number=%d", generation);
    trace("calcImageStatusChecksum: realchecksum=0x%X", checksum);
    if (!was_valid) cvfuLogMessage(kError, "resetImageStatusHeader: newChkSum = 0x%x", checksum);
}

ImageSet StatusRecords::set_to_write() const {
    if (primary.is_active() != secondary.is_active())
        return primary.is_active() ? kSecondarySet : kPrimarySet;
    const bool both_valid = primary.is_valid() && secondary.is_valid();
    return both_valid && primary.generation() > secondary.generation() ? kSecondarySet : kPrimarySet;
}

void StatusRecords::activate(ImageSet set) {
    ImageStatusHeader& written = set == kPrimarySet ? primary : secondary;
    ImageStatusHeader& other = set == kPrimarySet ? secondary : primary;
    auto log_reset = [this](const ImageStatusHeader& record) {
        if (record.is_valid()) return;
        cvfuLogMessage(kError, "resetImageStatusHeader: Image Region Set=%d",
                       &record == &primary ? kPrimarySet : kSecondarySet);
    };
    u32 next = std::max(written.generation(), other.generation()) + 1u;
    if (next >= kErasedGeneration) next = other.generation() + 1u;  // not the one that the other has
    if (next >= kErasedGeneration) next = 1;
    log_reset(written);
    written.set(true, static_cast<u16>(next));
    log_reset(other);
    other.set(false, std::min(other.generation(), static_cast<u16>(next - 1)));
}

}  // namespace flash::multiboot
