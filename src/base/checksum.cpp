#include "base/checksum.h"

#include <zlib.h>

namespace base {

namespace {
template <typename Word>
Word sum(Bytes data) {
    Word total = 0;
    std::size_t whole = data.size() / sizeof(Word) * sizeof(Word);
    for (std::size_t i = 0; i < whole; i += sizeof(Word)) {
        Word word;
        std::memcpy(&word, data.data() + i, sizeof(Word));  // the system runs on little-endian hosts only
        total = static_cast<Word>(total + word);
    }
    Word last = 0;
    for (std::size_t i = whole; i < data.size(); ++i)
        last = static_cast<Word>(last | static_cast<Word>(Word{data[i]} << (8 * (i - whole))));
    return static_cast<Word>(total + last);
}
}  // namespace

u8 sum8(Bytes data) {
    u32 total = 0;
    for (u8 byte : data) total += byte;
    return static_cast<u8>(total);
}
u16 sum16(Bytes data) { return sum<u16>(data); }
u32 sum32(Bytes data) { return sum<u32>(data); }
u32 crc32(Bytes data) { return static_cast<u32>(::crc32_z(0, data.data(), data.size())); }

}  // namespace base
