// Records as the bytes that go to a driver and come back.
#pragma once
#include "base/bytes.h"

namespace iscsi {

template <typename Record>
base::MutableBytes room_of(Record& record) {
    static_assert(std::is_trivially_copyable_v<Record> && !std::is_pointer_v<Record>);
    return {reinterpret_cast<u8*>(&record), sizeof record};
}

// Fields of two records that have the same width.
template <typename To, typename From>
void copy_field(To& to, const From& from) {
    static_assert(sizeof to == sizeof from);
    std::memcpy(static_cast<void*>(&to), &from, sizeof to);
}

// A text into a caller's buffer: cut to leave room for the terminator, the rest zero.
inline void give_text(char* buffer, std::size_t size, std::string_view text) {
    if (size == 0) return;
    std::memset(buffer, 0, size);
    text.copy(buffer, size - 1);
}

}  // namespace iscsi
