#include "base/vpd.h"

#include "base/checksum.h"
#include "base/cli_status.h"

namespace base {

std::optional<VpdItem> VpdWalk::next() {
    constexpr u64 kHead = 3;  // tag and 16-bit length, or two letters and an 8-bit length
    while (holds(image_, at_, kHead) && image_[at_] != kVpdEnd) {
        u8 tag = image_[at_];
        u64 data = at_ + kHead;
        if (tag == kVpdReadOnly || tag == kVpdWritable || tag == 0) {  // the keywords behind come one by one
            at_ = data;
            continue;
        }
        bool identifier = tag == kVpdIdentifier;
        u64 length = identifier ? load_le16(image_, at_ + 1) : image_[at_ + 2];
        auto content = part(image_, data, length);
        broken_ = !content;
        if (broken_) break;
        auto name = reinterpret_cast<const char*>(image_.data() + at_);
        at_ = data + length;
        return VpdItem{{name, identifier ? 0u : 2u}, data, *content};
    }
    return std::nullopt;
}

std::optional<VpdItem> find_vpd_item(Bytes image, std::string_view keyword) {
    VpdWalk walk(image);
    auto item = walk.next();
    while (item && item->name != keyword) item = walk.next();
    return item;
}

std::optional<u8> vpd_sum(Bytes image) {
    const auto checksum = find_vpd_item(image, "RV");
    if (!checksum || checksum->data.empty()) return std::nullopt;
    return sum8(image.first(checksum->offset + 1));
}

std::optional<std::string> search_vpd_text(Bytes image, std::string_view keyword) {
    constexpr std::size_t kLongest = 79;
    const auto found = find(image, keyword);
    if (!found) return std::nullopt;
    const Bytes rest = image.subspan(*found + keyword.size());  // length and text
    return rest.empty() ? "" : text_at(rest, 1, std::min({std::size_t{rest[0]}, kLongest, rest.size() - 1}));
}

VpdSection read_only_section(Bytes image) {
    constexpr u64 kHead = 3;  // a tag and 16 bits of length
    VpdSection section;
    if (!holds(image, 0, kHead)) return section;
    const u64 head = kHead + load_le16(image, 1);
    if (!holds(image, head, kHead)) return section;
    section.end = head + kHead + load_le16(image, head + 1);
    VpdWalk walk(image, head + kHead);
    while (walk.place() < section.end) {
        auto item = walk.next();
        if (!item) break;
        section.items.push_back(*item);
    }
    section.whole = section.end < image.size() && !walk.broken();
    return section;
}

bool IsBlankVpd(Bytes image) {
    return !image.empty() && (image[0] == 0xFF || image[0] == 0x00) &&
           std::ranges::all_of(image, [&](u8 byte) { return byte == image[0]; });
}

bool has_vpd_tag(Bytes image, u8 tag) { return std::ranges::find(image, tag) != image.end(); }

int UpdateVpdField(MutableBytes image, std::string_view keyword, std::string_view text, VpdChecksum rule) {
    if (!has_vpd_tags(image)) return kVpdReadFailed;
    std::vector<VpdItem> items;
    VpdWalk walk(image);
    while (auto item = walk.next()) items.push_back(*item);
    return walk.broken() ? kVpdCorrupted : UpdateVpdItems(image, items, keyword, text, rule);
}

int UpdateVpdItems(MutableBytes image, std::span<const VpdItem> items, std::string_view keyword,
                   std::string_view text, VpdChecksum rule) {
    if (std::ranges::find(items, keyword, &VpdItem::name) == items.end()) return kVpdKeywordNotFound;
    const auto checksum = std::ranges::find_if(
        items, [](const VpdItem& item) { return item.name == "RV" && !item.data.empty(); });
    if (checksum == items.end() && rule == VpdChecksum::Needed) return kVpdCorrupted;

    for (const VpdItem& item : items) {
        if (item.name != keyword) continue;
        std::string padded(text);
        padded.resize(item.data.size());
        store_text(image, item.offset, padded);
    }
    if (checksum != items.end())
        store_u8(image, checksum->offset, static_cast<u8>(-sum8(image.first(checksum->offset))));
    return kSuccess;
}

}  // namespace base
