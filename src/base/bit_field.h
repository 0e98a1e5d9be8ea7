// A setting that shares its byte of a flash record with others.
#pragma once
#include "base/bytes.h"

namespace base {

struct BitField {
    u16 byte;
    u8 lowest = 0, width = 8;

    u8 get(Bytes record) const { return static_cast<u8>((load_u8(record, byte) & mask()) >> lowest); }
    void set(MutableBytes record, u32 value) const {  // bits that do not fit are dropped
        store_u8(record, byte,
                 static_cast<u8>((load_u8(record, byte) & ~mask()) | (value << lowest & mask())));
    }
    u32 mask() const { return ((1u << width) - 1) << lowest; }
};

}  // namespace base
