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
    bool broken() const { return broken_; }  // it ended at such an item

  private:
    Bytes image_;
    u64 at_ = 0;
    bool broken_ = false;
};

// All bytes are 0xFF, or all are 0.
bool IsBlankVpd(Bytes image);

// Replaces the text of a keyword, which keeps its length: the new one is cut, or filled up with zeros. The
// checksum is renewed. An image that is refused stays as it was.
// 0; 160 no start or end tag; 161 no checksum, or a length that leads out of the image; 164 no such keyword.
enum class VpdChecksum { Needed, IfThere };
int UpdateVpdField(MutableBytes image, std::string_view keyword, std::string_view text,
                   VpdChecksum rule = VpdChecksum::Needed);

}  // namespace base
