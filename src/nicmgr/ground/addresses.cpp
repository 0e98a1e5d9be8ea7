#include "nicmgr/ground/addresses.h"

#include <bit>

#include "base/guard.h"
#include "base/maker.h"
#include "base/names.h"
#include "base/text.h"
#include "nicmgr/ground/memory.h"

namespace {
using Result = char[256];

template <typename MakeText>
char* into(char* buffer, std::size_t size, MakeText make_text) {
    safeStrCpy(buffer, "", size);
    base::guarded([&] { safeStrCpy(buffer, make_text(), size); });
    return buffer;
}

// The bytes that count.
base::Bytes bytes_of(const CNA_IPADDR& address) {
    return {address.Data, address.Type == CNA_IPADDR_V4 ? 4u : address.Type == CNA_IPADDR_V6 ? 16u : 0u};
}

// The first run of zero groups becomes "::", even when a later one is longer.
std::string ipv6_text(const CNA_IPADDR& address) {
    auto group = [&](int i) { return base::load_be16(address.Data, 2 * i); };
    auto groups = [&](int from, int to) {
        std::string text;
        for (int i = from; i < to; ++i) text += base::format(i == from ? "%x" : ":%x", group(i));
        return text;
    };
    int run = 0;
    while (run < 8 && group(run) != 0) ++run;
    int rest = run;
    while (rest < 8 && group(rest) == 0) ++rest;
    return groups(0, run) + (run < 8 ? "::" : "") + groups(rest, 8) +
           (address.Prefix ? base::format("/%d", address.Prefix) : "");
}

int sign(int difference) { return (difference > 0) - (difference < 0); }
}  // namespace

std::string colon_text(base::Bytes bytes) { return base::lower(base::hex_pairs(bytes, ":")); }
std::string property_text(const CNA_MACADDR& address) {
    return base::lower(base::hex_pairs(address.Data, ""));
}
std::string property_text(const CNA_WWN& wwn) { return base::hex_pairs(wwn.Data); }

std::string text_of(const CNA_IPADDR& address) {
    const u8* b = address.Data;
    if (address.Type == CNA_IPADDR_V4) return base::format("%d.%d.%d.%d", b[0], b[1], b[2], b[3]);
    return address.Type == CNA_IPADDR_V6 ? ipv6_text(address) : "";
}

const char* cnaIPAddrToStr(CNA_IPADDR address) {
    thread_local Result result;
    return into(result, sizeof result, [&] { return text_of(address); });
}

CNA_IPADDR* cnaPrefixLenToIPv4SubNetMask(CNA_UINT8 length, CNA_IPADDR* mask) {
    thread_local CNA_IPADDR own;
    if (!mask) mask = &own;
    *mask = {};
    if (length < 1 || length > 32) return mask;
    mask->Type = CNA_IPADDR_V4;
    base::store_be32(mask->Data, 0, ~u32{0} << (32 - length));
    return mask;
}

CNA_UINT8 cnaSubNetMaskToPrefixLen(CNA_IPADDR mask) {
    int length = 0;
    for (u8 byte : bytes_of(mask)) {
        length += std::countl_one(byte);
        if (byte != 0xFF) break;
    }
    return static_cast<u8>(length);
}

int cnaIPAddrEqual(const CNA_IPADDR* a, const CNA_IPADDR* b) {
    return a && b && a->Type == b->Type && std::ranges::equal(bytes_of(*a), bytes_of(*b));
}

const char* cnaWWNToStr(CNA_WWN wwn) {
    thread_local Result result;
    return into(result, sizeof result, [&] { return text_of(wwn); });
}

char* cnaWWNToPropertyStr(CNA_WWN wwn, char* buffer, CNA_UINT32 size) {
    return into(buffer, size,
                [&] { return base::hex_pairs(base::Bytes(wwn.Data).first(std::min(size / 3, 8u))); });
}

const char* cnaFCADDRToStr(CNA_FCADDR address) {
    thread_local Result result;
    return into(result, sizeof result, [&] { return base::hex_pairs(address.Data, ""); });
}

const char* cnaMACAddrToStr(CNA_MACADDR address) {
    thread_local Result result;
    return into(result, sizeof result, [&] { return text_of(address); });
}

char* cnaMACAddrToPropertyStr(CNA_MACADDR address, char* buffer, CNA_UINT32 size) {
    thread_local char own[13];
    return into(buffer && size >= sizeof own ? buffer : own, sizeof own,
                [&] { return property_text(address); });
}

const char* cnaByteToStr(const CNA_UINT8* bytes, int length) {
    thread_local Result result;
    const std::size_t shown = bytes ? std::clamp<int>(length, 0, sizeof result / 3) : 0;
    return into(result, sizeof result, [&] { return colon_text({bytes, shown}); });
}

const char* cnaTeamModeToStr(CNA_UINT32 mode) {
    constexpr const char* kNames[] = {"BALANCE_RR",    "ACTIVE_BACKUP (FailOver)",
                                      "BALANCE_XOR",   "BROADCAST",
                                      "DYNAMIC_802_3", "BALANCE_TLB",
                                      "BALANCE_ALB",   "STATIC_802_3",
                                      "LOAD_BALANCE"};
    return mode < std::size(kNames) ? kNames[mode] : "ERROR";
}

int cnaStrToMACADDR(const char* text, CNA_MACADDR* address) {
    if (!cleared(address) || !text) return 0;
    const std::string_view all = text;
    if (all == "Not Exist") return 1;
    if (all.size() != 12 && all.size() != 17) return 0;
    const std::size_t step = all.size() == 12 ? 2 : 3;
    CNA_MACADDR parsed{};
    for (std::size_t i = 0, at = 0; i < sizeof parsed.Data; ++i, at += step) {
        const int high = base::hex_digit(all[at]), low = base::hex_digit(all[at + 1]);
        if (high < 0 || low < 0 || (step == 3 && i > 0 && !std::strchr(" -:", all[at - 1]))) return 0;
        parsed.Data[i] = static_cast<u8>(high << 4 | low);
    }
    *address = parsed;
    return 1;
}

int cnaStrToBool(const char* text, CNA_BOOLEAN* value) {
    if (!text || !value) return 0;
    const bool yes = base::same_word(text, "TRUE") || base::same_word(text, "1");
    if (!yes && !base::same_word(text, "FALSE") && !base::same_word(text, "0")) return 0;
    *value = yes;
    return 1;
}

int cnaWWN_CMP(CNA_WWN a, CNA_WWN b) { return sign(std::memcmp(a.Data, b.Data, sizeof a.Data)); }
int cnaMAC_CMP(CNA_MACADDR a, CNA_MACADDR b) { return sign(std::memcmp(a.Data, b.Data, sizeof a.Data)); }

CNA_BOOLEAN cnaIsCorvaneOUI(const CNA_UINT8* address) {
    return address && std::ranges::any_of(MakerOuiTable, [&](const auto& prefix) {
               return std::equal(prefix.begin(), prefix.end(), address);
           });
}
