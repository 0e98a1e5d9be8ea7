// Sums that images, regions and records carry. A range "sums to zero" when its checksum word is right.
#pragma once
#include "base/bytes.h"

namespace base {

u8 sum8(Bytes data);
u16 sum16(Bytes data);  // little-endian words; an odd last byte counts as a word of its own
u32 sum32(Bytes data);  // little-endian words; up to three last bytes count as a shorter word
u32 crc32(Bytes data);  // as zlib and gzip

}  // namespace base
