// Tamber adapters hold two sets of images. A status record for each tells which of them the adapter starts.
#pragma once
#include <array>
#include <optional>

#include "base/bytes.h"

namespace flash::multiboot {

enum ImageSet : int { kPrimarySet = 1, kSecondarySet = 2 };

// The region of a set that takes a file's component; some are the same for both.
u32 GetActualRegionToUpdate(u32 region, int set);

// The first bytes of a status region: active bit, generation, checksum, signature.
class ImageStatusHeader {
  public:
    explicit ImageStatusHeader(base::Bytes region);  // one that is too short is not valid

    bool is_valid() const;
    bool is_active() const { return is_valid() && bytes_[0] & 1; }
    u16 generation() const;  // the set with the higher one is newer; 0 when the record is not valid

    // Afterwards the record is valid, whatever it was. Reserved bits stay.
    void set(bool active, u16 generation);
    base::Bytes bytes() const { return bytes_; }

  private:
    std::array<u8, 16> bytes_ = {};
};

struct StatusRecords {
    ImageStatusHeader primary, secondary;

    // For the online update: never the set that runs.
    ImageSet set_to_write() const;
    // Makes a set that has just been written the newest and only active one.
    void activate(ImageSet set);
    bool only_primary_is_active() const { return primary.is_active() && !secondary.is_active(); }
};

}  // namespace flash::multiboot
