#include "base/vpd.h"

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
        if (!content) break;
        auto name = reinterpret_cast<const char*>(image_.data() + at_);
        at_ = data + length;
        return VpdItem{{name, identifier ? 0u : 2u}, data, *content};
    }
    return std::nullopt;
}

}  // namespace base
