// Numbers and texts in raw buffers: files, flash, VPD, replies. Nothing here trusts an offset or a length.
//
// Two ways to stay inside: ask first with part(), and give the caller's own "not valid" status when it
// answers nothing; or just load, and let one catch of OutOfView at the entry of the parser give that status.
#pragma once
#include <algorithm>
#include <cstring>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/types.h"

namespace base {

using Bytes = std::span<const u8>;
using MutableBytes = std::span<u8>;

// An access outside its buffer.
struct OutOfView : std::out_of_range {
    OutOfView() : std::out_of_range("access outside the buffer") {}
};

inline bool holds(Bytes view, u64 offset, u64 length) {
    return offset <= view.size() && length <= view.size() - offset;
}

inline std::optional<Bytes> part(Bytes view, u64 offset, u64 length) {
    if (!holds(view, offset, length)) return std::nullopt;
    return view.subspan(offset, length);
}
inline std::optional<MutableBytes> part(MutableBytes view, u64 offset, u64 length) {
    if (!holds(view, offset, length)) return std::nullopt;
    return view.subspan(offset, length);
}

namespace detail {
template <typename T, bool kBigEndian>
T load(Bytes view, u64 offset) {
    if (!holds(view, offset, sizeof(T))) throw OutOfView();
    T value = 0;
    for (std::size_t i = 0; i < sizeof(T); ++i)
        value = static_cast<T>(value | static_cast<T>(static_cast<T>(view[offset + i])
                                                      << (8 * (kBigEndian ? sizeof(T) - 1 - i : i))));
    return value;
}
template <typename T, bool kBigEndian>
void store(MutableBytes view, u64 offset, T value) {
    if (!holds(view, offset, sizeof(T))) throw OutOfView();
    for (std::size_t i = 0; i < sizeof(T); ++i)
        view[offset + i] = static_cast<u8>(value >> (8 * (kBigEndian ? sizeof(T) - 1 - i : i)));
}
}  // namespace detail

inline u8 load_u8(Bytes view, u64 offset) { return detail::load<u8, false>(view, offset); }
inline u16 load_le16(Bytes view, u64 offset) { return detail::load<u16, false>(view, offset); }
inline u32 load_le32(Bytes view, u64 offset) { return detail::load<u32, false>(view, offset); }
inline u64 load_le64(Bytes view, u64 offset) { return detail::load<u64, false>(view, offset); }
inline u16 load_be16(Bytes view, u64 offset) { return detail::load<u16, true>(view, offset); }
inline u32 load_be32(Bytes view, u64 offset) { return detail::load<u32, true>(view, offset); }
inline u64 load_be64(Bytes view, u64 offset) { return detail::load<u64, true>(view, offset); }

inline void store_u8(MutableBytes view, u64 offset, u8 value) {
    detail::store<u8, false>(view, offset, value);
}
inline void store_le16(MutableBytes view, u64 offset, u16 value) {
    detail::store<u16, false>(view, offset, value);
}
inline void store_le32(MutableBytes view, u64 offset, u32 value) {
    detail::store<u32, false>(view, offset, value);
}
inline void store_le64(MutableBytes view, u64 offset, u64 value) {
    detail::store<u64, false>(view, offset, value);
}
inline void store_be16(MutableBytes view, u64 offset, u16 value) {
    detail::store<u16, true>(view, offset, value);
}
inline void store_be32(MutableBytes view, u64 offset, u32 value) {
    detail::store<u32, true>(view, offset, value);
}

// Copies a text or bytes into the view; what does not fit is refused whole.
inline void store_bytes(MutableBytes view, u64 offset, Bytes data) {
    if (!holds(view, offset, data.size())) throw OutOfView();
    std::copy(data.begin(), data.end(), view.begin() + static_cast<std::ptrdiff_t>(offset));
}
inline Bytes bytes_of(std::string_view text) {
    return {reinterpret_cast<const u8*>(text.data()), text.size()};
}
inline void store_text(MutableBytes view, u64 offset, std::string_view text) {
    store_bytes(view, offset, bytes_of(text));
}

// The characters at an offset, at most `length`, up to the first NUL.
inline std::string text_at(Bytes view, u64 offset, u64 length) {
    if (!holds(view, offset, length)) throw OutOfView();
    auto text = reinterpret_cast<const char*>(view.data() + offset);
    return std::string(text, strnlen(text, length));
}

// Place of the first occurrence of a text, from an offset on.
inline std::optional<std::size_t> find(Bytes view, std::string_view text, u64 from = 0) {
    std::string_view content(reinterpret_cast<const char*>(view.data()), view.size());
    std::size_t at = content.find(text, from);
    return at == content.npos ? std::nullopt : std::optional(at);
}

// A record as it lies in a file or flash. Its numbers are little-endian, like the hosts that the system runs
// on.
template <typename Record>
Record load_record(Bytes view, u64 offset = 0) {
    static_assert(std::is_trivially_copyable_v<Record>);
    if (!holds(view, offset, sizeof(Record))) throw OutOfView();
    Record record;
    std::memcpy(&record, view.data() + offset, sizeof record);
    return record;
}

// A record that a library or driver filled, as raw bytes and back.
template <typename Record>
Bytes bytes_of_record(const Record& record) {
    static_assert(std::is_trivially_copyable_v<Record>);
    return {reinterpret_cast<const u8*>(&record), sizeof(record)};
}

// Text in a field of fixed width, which need not end with NUL.
template <std::size_t N>
std::string field_text(const char (&field)[N]) {
    return std::string(field, strnlen(field, N));
}
template <std::size_t N>
std::string field_text(const u8 (&field)[N]) {
    return std::string(reinterpret_cast<const char*>(field),
                       strnlen(reinterpret_cast<const char*>(field), N));
}
// Stores a text in such a field: cut to leave room for the NUL, the rest zero.
template <std::size_t N>
void set_field(char (&field)[N], std::string_view text) {
    std::size_t length = std::min(text.size(), N - 1);
    std::memset(field, 0, N);
    std::memcpy(field, text.data(), length);
}

}  // namespace base
