#include "hbacli/vpd.h"

#include "base/cli_status.h"
#include "base/guard.h"
#include "base/text.h"
#include "core/board/vpd.h"
#include "core/runtime/at_work.h"
#include "fc/info/vpd.h"

namespace {

constexpr u64 kHead = 3;  // a tag and 16 bits of length, or two letters and 8

template <typename Byte>
std::span<Byte> given(Byte* image, int size) {
    return {image, image && size > 0 ? static_cast<std::size_t>(size) : 0};
}

bool is_among(std::string_view name, std::initializer_list<std::string_view> names) {
    return std::ranges::count(names, name) != 0;
}

// Items, and the tags between them that VpdWalk steps over. Ends when `item` or `tag` answers false.
template <typename OnItem, typename OnTag>
bool walk_all(base::Bytes image, OnItem item, OnTag tag) {
    u64 at = 0;
    while (at < image.size() && image[at] != base::kVpdEnd) {
        if (image[at] == base::kVpdReadOnly || image[at] == base::kVpdWritable || image[at] == 0) {
            if (!tag(image[at])) return false;
            at += kHead;
            continue;
        }
        auto found = base::VpdWalk(image, at).next();
        if (!found || !item(*found)) return false;
        at = found->offset + found->data.size();
    }
    return at >= image.size() || tag(base::kVpdEnd);
}

bool printField(const base::VpdItem& item) {
    const std::string text = base::text_at(item.data, 0, item.data.size());
    if (item.name.empty())
        std::printf(" 0x%02X  \"%s\"\n", base::kVpdIdentifier, text.c_str());
    else if (is_among(item.name, {"RV", "RW"}))
        std::printf(" \"%2.2s\"  %02X\n", std::string(item.name).c_str(),
                    item.data.empty() ? 0 : item.data[0]);
    else
        std::printf(" \"%2.2s\"  \"%s\"\n", std::string(item.name).c_str(), text.c_str());
    return true;
}

// Numbers of two characters, with one between them.
void normalise_version(base::MutableBytes data, std::size_t numbers) {
    std::string old(data.begin(), data.end()), text;
    old.resize(3 * numbers);
    for (std::size_t i = 0; i < numbers; ++i)
        text += base::format(i ? ".%02d" : "%02d", std::atoi(old.substr(3 * i, 2).c_str()));
    text.resize(data.size());
    base::store_text(data, 0, text);
}

}  // namespace

void DumpVpd(const uint8_t* image, int size) {
    const base::Bytes bytes = given(image, size);
    for (std::size_t i = 0; i < bytes.size(); ++i) std::printf(i % 16 == 15 ? "%02X\n" : "%02X ", bytes[i]);
    if (bytes.size() % 16 != 0) std::printf("\n");
}

void printTags(const uint8_t* image, int size) {
    const base::Bytes bytes = given(image, size);
    u64 at = 0;
    while (base::holds(bytes, at, kHead) && bytes[at] != base::kVpdEnd) {
        const u8 tag = bytes[at];
        const bool large =
            tag == base::kVpdIdentifier || tag == base::kVpdReadOnly || tag == base::kVpdWritable;
        const u16 length = large ? base::load_le16(bytes, at + 1) : bytes[at + 2];
        if (large) std::printf(" 0x%02X  %04X\n", tag, length);
        at += kHead + length;
    }
    if (at < bytes.size() && bytes[at] == base::kVpdEnd) std::printf(" 0x%02X\n", base::kVpdEnd);
}

void printVdp2(const uint8_t* image, int size) {
    base::guarded([&] {
        walk_all(given(image, size), printField,
                 [](u8 tag) { return !tag || std::printf(" 0x%02X\n", tag) > 0; });
    });
}

void printVdp(const uint8_t* image, int size) {
    base::guarded([&] {
        for (const std::string& line : vpd_lines(given(image, size), false)) std::puts(line.c_str());
    });
}

int parseVPD(uint8_t* image, int size) {
    const base::MutableBytes bytes = given(image, size);
    auto normalise = [&](const base::VpdItem& item) {
        const base::MutableBytes data = bytes.subspan(item.offset, item.data.size());
        if (item.name.empty())
            printVdp(&bytes[item.offset - kHead], static_cast<int>(kHead + data.size()));
        else if (is_among(item.name, {"V1", "V4", "V5"}))
            normalise_version(data, 2);
        else if (is_among(item.name, {"V3", "RM", "V9"}))
            normalise_version(data, 3);
        else
            return is_among(item.name, {"EC", "MN", "YA", "RV", "CC", "PN", "SN", "V0", "V2"});
        return true;
    };
    auto known = [](u8 tag) { return tag == base::kVpdReadOnly || tag == base::kVpdEnd; };
    return base::guarded(kOutOfMemory,
                         [&] { return walk_all(bytes, normalise, known) ? kSuccess : kVpdReadFailed; });
}

int getSerialNoFromVPD(const uint8_t* image, int size, char* serial, int serial_size) {
    if (!serial || serial_size <= 0) return kVpdBufferMissing;
    if (!image) return kVpdReadFailed;
    const base::Bytes bytes = given(image, size);
    if (verifyVpdStartTag(bytes) || verifyVpdEndTag(bytes)) return kVpdCorrupted;
    if (auto item = base::find_vpd_item(bytes, "SN"))
        std::snprintf(serial, static_cast<std::size_t>(serial_size), "%.*s",
                      static_cast<int>(item->data.size()), reinterpret_cast<const char*>(item->data.data()));
    return kSuccess;
}

int checkVpdCheckSum(SDMDevice* port) {
    return at_work([&]() -> int {
        if (!port) return kVpdReadFailed;
        std::vector<u8> image;
        return read_vpd(*port, image) == SDM_OK ? verifyVpdChecksum(image) : kVpdKeywordNotFound;
    });
}
