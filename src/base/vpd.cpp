#include "base/vpd.h"

#include <vector>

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

bool IsBlankVpd(Bytes image) {
    return !image.empty() && (image[0] == 0xFF || image[0] == 0x00) &&
           std::ranges::all_of(image, [&](u8 byte) { return byte == image[0]; });
}

int UpdateVpdField(MutableBytes image, std::string_view keyword, std::string_view text, VpdChecksum rule) {
    if (!std::ranges::count(image, kVpdIdentifier) || !std::ranges::count(image, kVpdEnd))
        return kVpdReadFailed;
    std::vector<VpdItem> found;
    std::optional<u64> checksum;
    VpdWalk walk(image);
    while (auto item = walk.next()) {
        if (item->name == keyword)
            found.push_back(*item);
        else if (item->name == "RV" && !item->data.empty() && !checksum)
            checksum = item->offset;
    }
    if (walk.broken()) return kVpdCorrupted;
    if (found.empty()) return kVpdKeywordNotFound;
    if (!checksum && rule == VpdChecksum::Needed) return kVpdCorrupted;

    for (const VpdItem& item : found) {
        std::string padded(text);
        padded.resize(item.data.size());
        store_text(image, item.offset, padded);
    }
    if (checksum) store_u8(image, *checksum, static_cast<u8>(-sum8(image.first(*checksum))));
    return kSuccess;
}

}  // namespace base
