/*
 * Holds the small conversions for unified images: the MD5 of a range of bytes, versions to and
 * from their packed form, section types and string offsets to text, and the XOR over the strings.
 * None of them keeps state between calls.
 */
#include "nicmgr/romimage/format.h"

#include <nettle/md5.h>

#include <cstdio>

#include "base/text.h"

namespace nic {

Digest md5_of(base::Bytes data) {
    md5_ctx context;
    md5_init(&context);
    // An empty range may have a null pointer, which is not passed on.
    if (!data.empty()) md5_update(&context, data.size(), data.data());
    Digest digest;
    md5_digest(&context, digest.size(), digest.data());
    return digest;
}

// Each number is read as C reads it: "0x" is hexadecimal, a leading 0 octal.
std::optional<u32> string2version(std::string_view text) {
    std::vector<std::string> parts = base::split(text.substr(0, text.find('\0')), '.');
    if (parts.size() < 3) return std::nullopt;
    // Drops what follows the digits, so "30b" counts as 30.
    parts[2].erase(std::ranges::find_if_not(parts[2], base::is_digit), parts[2].end());
    if (parts[0].empty() || parts[1].empty() || parts[2].empty()) return std::nullopt;
    auto number = [&](int part) { return static_cast<u32>(std::strtoul(parts[part].c_str(), nullptr, 0)); };
    // "4.9.530" becomes 0x04090212.
    return (number(0) & 0xFF) << 24 | (number(1) & 0xFF) << 16 | (number(2) & 0xFFFF);
}

std::string version2string(u32 version) {
    // The last number is padded to three places, as in "4.9.  5", which string2version refuses.
    return base::format("%d.%d.%3i", version >> 24, version >> 16 & 0xFF, version & 0xFFFF);
}

const char* getSectionString(sectionType type) {
    // In the order of sectionType, whose value is the index.
    constexpr const char* sectionTypeStrings[] = {"product table", "crbinit0", "crbinit1",    "crbinit2",
                                                  "brdcfg",        "pegtune",  "bootld",      "firmware",
                                                  "vpd",           "pxe",      "string table"};
    return type < DIR_SECT_INVALID ? sectionTypeStrings[type] : "";
}

void scrambleStringSect(base::MutableBytes strings, u32 key) {
    for (u8& byte : strings) byte ^= static_cast<u8>(key);
}

std::optional<std::string> lookupString(base::Bytes strings, u32 offset) {
    // kNone, for an absent string, lies past the end and gives nothing.
    if (offset >= strings.size()) return std::nullopt;
    return base::text_at(strings, offset, strings.size() - offset);
}

void warn(const char* operation, const std::string& message) {
    std::printf("WARNING : %s() -- %s\n", operation, message.c_str());
}

void complain(const char* operation, const std::string& message) {
    std::printf("ERROR : %s() -- %s\n", operation, message.c_str());
}

}  // namespace nic
