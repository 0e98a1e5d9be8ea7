// PCI vital product data (VPD): the text that identifies a board, then keywords of two letters with their
// texts.
#pragma once
#include <string>
#include <vector>

#include "base/bytes.h"

namespace base {

constexpr u8 kVpdIdentifier = 0x82, kVpdReadOnly = 0x90, kVpdWritable = 0x91, kVpdEnd = 0x78;

struct VpdItem {
    std::string_view name;  // "SN"; empty: the identifier
    u64 offset;             // of the data in the image
    Bytes data;
};

// Goes through an image, or through what stands in it from a place on.
class VpdWalk {
  public:
    explicit VpdWalk(Bytes image, u64 start = 0) : image_(image), at_(start) {}

    // Nothing at the end tag, at the end of the image, and at an item that reaches beyond it.
    std::optional<VpdItem> next();
    bool broken() const { return broken_; }  // it ended at such an item
    u64 place() const { return at_; }        // where the next one begins

  private:
    Bytes image_;
    u64 at_;
    bool broken_ = false;
};

// The first item with a name.
std::optional<VpdItem> find_vpd_item(Bytes image, std::string_view keyword);

// The sum of all bytes up to the checksum, which makes it 0; nothing without a checksum.
std::optional<u8> vpd_sum(Bytes image);

// The text behind the first place where the keyword's letters stand, be it in another text: so damaged data
// give what they can, too. At most 79 characters.
std::optional<std::string> search_vpd_text(Bytes image, std::string_view keyword);

// The keywords of the section behind the identifier; the last one may reach into what follows.
struct VpdSection {
    std::vector<VpdItem> items;
    u64 end = 0;         // as the section's length says
    bool whole = false;  // no length leads out of the image
};
VpdSection read_only_section(Bytes image);

// All bytes are 0xFF, or all are 0.
bool IsBlankVpd(Bytes image);

// Any byte of the right value counts.
bool has_vpd_tag(Bytes image, u8 tag);
inline bool has_vpd_tags(Bytes image) {
    return has_vpd_tag(image, kVpdIdentifier) && has_vpd_tag(image, kVpdEnd);
}

// Replaces the text of a keyword, which keeps its length: the new one is cut, or filled up with zeros. The
// checksum is renewed. An image that is refused stays as it was.
// 0; 160 no start or end tag; 161 no checksum, or a length that leads out of the image; 164 no such keyword.
enum class VpdChecksum { Needed, IfThere };
int UpdateVpdField(MutableBytes image, std::string_view keyword, std::string_view text,
                   VpdChecksum rule = VpdChecksum::Needed);
// The same in those items alone: 0, 161 no checksum, 164 no such keyword.
int UpdateVpdItems(MutableBytes image, std::span<const VpdItem> items, std::string_view keyword,
                   std::string_view text, VpdChecksum rule = VpdChecksum::Needed);

}  // namespace base
