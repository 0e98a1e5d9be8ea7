// PCI vital product data (VPD): the text that identifies a board, then keywords of two letters with their
// texts.
#pragma once
#include "base/bytes.h"

namespace base {

constexpr u8 kVpdIdentifier = 0x82, kVpdReadOnly = 0x90, kVpdWritable = 0x91, kVpdEnd = 0x78;

struct VpdItem {
    std::string_view name;  // "SN"; empty: the identifier
    u64 offset;             // of the data in the image
    Bytes data;
};

// Goes through an image, or through the keywords of one part of it.
class VpdWalk {
  public:
    explicit VpdWalk(Bytes image) : image_(image) {}

    // Nothing at the end tag, at the end of the image, and at an item that reaches beyond it.
    std::optional<VpdItem> next();

  private:
    Bytes image_;
    u64 at_ = 0;
};

}  // namespace base
