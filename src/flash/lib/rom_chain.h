// Chains of PCI expansion-ROM images, back to back: the boot code of an adapter, in flash and in files.
#pragma once
#include <optional>

#include "base/bytes.h"
#include "flash_update.h"

namespace flash {

enum CodeType : u8 { kBios = 0, kFcode = 1, kPxe = 2, kEfi = 3 };

struct RomImage {
    std::size_t offset;  // in the chain
    base::Bytes bytes;
    Pci_Data_t data;

    bool is_last() const { return data.indicator & 0x80; }
};

// A driver image of a known code type that lies whole in the chain.
std::optional<RomImage> rom_image(base::Bytes chain, std::size_t offset = 0);

// Goes through a chain:
//     RomWalk walk(chain);
//     while (auto image = walk.next()) ...
//     if (!walk.complete()) ...   // something else stands where an image was due
class RomWalk {
  public:
    explicit RomWalk(base::Bytes chain) : chain_(chain) {}
    std::optional<RomImage> next();
    bool complete() const { return complete_; }         // the last image was reached
    std::size_t position() const { return position_; }  // behind the images seen

  private:
    base::Bytes chain_;
    std::size_t position_ = 0;
    bool complete_ = false;
};

// The layout table's locator, which some chains have directly behind their last image. A chain without an end
// passes: it has failed elsewhere.
bool has_good_locator(base::Bytes chain);

}  // namespace flash

// Texts for logs; empty for any other value.
const char* TypeString(u8 code_type);
const char* IdentityString(u16 device);
