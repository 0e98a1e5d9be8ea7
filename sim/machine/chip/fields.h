// Images made of named fields, packed from the lowest bit on. The same fields are the lines of the text
// templates that describe such an image.
#pragma once
#include <string>
#include <vector>

#include "base/bytes.h"

namespace sim {

struct Field {
    u32 byte;
    u8 bit, bits;
    std::string name;
};

inline u32 load_field(base::Bytes image, u32 byte, u8 bit, u8 bits) {
    u64 value = 0;
    for (u32 i = 0; i * 8 < u32{bit} + bits; ++i) value |= u64{base::load_u8(image, byte + i)} << (8 * i);
    return static_cast<u32>((value >> bit) & ((u64{1} << bits) - 1));
}

// Changes the field's own bits only.
inline void store_field(base::MutableBytes image, u32 byte, u8 bit, u8 bits, u32 value) {
    for (u32 i = 0; i < bits; ++i) {
        u32 at = bit + i;
        u8 mask = static_cast<u8>(1u << (at % 8));
        u8 old = base::load_u8(image, byte + at / 8);
        base::store_u8(image, byte + at / 8, static_cast<u8>(value >> i & 1 ? old | mask : old & ~mask));
    }
}

// All bits of an image as fields in their order: those given, and reserved ones of at most `widest` bits
// between them. Whole bytes are kept together.
std::vector<Field> without_gaps(std::vector<Field> fields, u32 size, u8 widest);

// The text template of an image, a line for each field: "Name [0-highest value] = value".
enum class Radix : u8 { Decimal, Hexadecimal };
std::string template_text(base::Bytes image, const std::vector<Field>& fields, Radix radix);

}  // namespace sim
