#include "sim/machine/chip/fields.h"

#include <algorithm>

#include "base/text.h"

namespace sim {

std::vector<Field> without_gaps(std::vector<Field> fields, u32 size, u8 widest) {
    auto begin = [](const Field& field) { return u64{field.byte} * 8 + field.bit; };
    std::sort(fields.begin(), fields.end(),
              [&](const Field& a, const Field& b) { return begin(a) < begin(b); });
    std::vector<Field> all;
    u64 at = 0;
    auto fill_to = [&](u64 end) {
        while (at < end) {
            u64 bits = at % 8 ? 8 - at % 8 : std::min<u64>(widest, end - at);
            bits = std::min(bits, end - at);
            if (at % 8 == 0 && bits > 8) bits -= bits % 8;
            all.push_back(
                {static_cast<u32>(at / 8), static_cast<u8>(at % 8), static_cast<u8>(bits), "Reserved"});
            at += bits;
        }
    };
    for (Field& field : fields) {
        fill_to(begin(field));
        at += field.bits;
        all.push_back(std::move(field));
    }
    fill_to(u64{size} * 8);
    return all;
}

std::string template_text(base::Bytes image, const std::vector<Field>& fields, Radix radix) {
    const char* pattern = radix == Radix::Decimal ? "%s [0-%u] = %u\n" : "%s [0-%Xh] = %X\n";
    std::string text;
    for (const Field& field : fields) {
        const u32 highest = static_cast<u32>((u64{1} << field.bits) - 1);
        text += base::format(pattern, field.name.c_str(), highest,
                             load_field(image, field.byte, field.bit, field.bits));
    }
    return text;
}

}  // namespace sim
