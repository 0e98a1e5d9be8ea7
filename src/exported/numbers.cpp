#include "hbacli/numbers.h"

#include <bit>
#include <cstdlib>
#include <cstring>

#include "base/bytes.h"
#include "base/checksum.h"
#include "base/cli_status.h"
#include "base/guard.h"
#include "base/names.h"
#include "base/text.h"
#include "core/board/device.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"

namespace {
using base::hex_digit, base::is_space;
bool is_hex(char c) { return hex_digit(c) >= 0; }

int write_pairs(const u8* bytes, std::size_t count, char* out, int size) {
    return base::guarded(-1, [&] {
        if (!bytes || !out || size <= 0) return -1;
        std::string text = base::lower(base::hex_pairs({bytes, count}, ""));
        std::snprintf(out, static_cast<std::size_t>(size), "%s", text.c_str());
        return static_cast<int>(std::strlen(out));
    });
}

// The digits from the start on; a number that is too large keeps its low bits.
u64 leading_hex(const char* text) {
    u64 value = 0;
    for (; is_hex(*text); text++) value = value << 4 | static_cast<u64>(hex_digit(*text));
    return value;
}
}  // namespace

int WWNatoi(const char* text, u8* name8) {
    return base::guarded(kOutOfMemory, [&] {
        return text && read_typed_name(text, {name8, 8}) ? 0 : kHbaNotGiven;
    });
}
int PortIDatoi(const char* text, u8* id3) {
    return base::guarded(kOutOfMemory, [&] {
        return text && read_typed_name(text, {id3, 3}) ? 0 : kPortIdInvalid;
    });
}
int GetStringWWN(const u8* name8, char* out, int size) { return write_pairs(name8, 8, out, size); }
int GetStringPortID(const u8* id3, char* out, int size) { return write_pairs(id3, 3, out, size); }

int CheckNumber(const char* text) {
    if (!text) return -1;
    std::optional<u64> number = *text ? base::parse_number(text) : 0;
    return number && *number <= INT32_MAX ? static_cast<int>(*number) : -1;
}
int CheckLunID(const char* text) { return static_cast<i16>(CheckNumber(text)); }

int ValidateBinaryString(const char* text) { return text && !text[std::strspn(text, "01")] ? 0 : -1; }

int bin2dec(const char* text) {
    if (ValidateBinaryString(text) != 0) {
        VTCXLogMessage(kDebug, "Binary should has only 1 and 0!");
        return -1;
    }
    u32 value = 0;
    for (std::size_t rest = std::strlen(text); rest > 0; --rest, ++text) {
        value = value << 1 | (*text == '1');
        VTCXLogMessage(kDebug, "%d*%d + ", *text == '1', rest <= 32 ? 1 << (rest - 1) : 0);
    }
    return static_cast<int>(value);
}

int ValidateHexInput(const char* text, char* out, int most) {
    return base::guarded(kOutOfMemory, [&]() -> int {
        if (!text || !out || most < 0 || std::strlen(text) > static_cast<std::size_t>(most))
            return kOptionUnrecognized;
        if (most == 0) return kOutOfMemory;
        std::string digits;
        for (const char* c = text; *c; c++) {
            if (is_hex(*c))
                digits += *c;
            else if ((*c | 0x20) == 'x' && c != text && c[-1] == '0')
                digits.pop_back();
            else
                return kOptionUnrecognized;
        }
        std::strncpy(out, digits.c_str(), static_cast<std::size_t>(most));  // full, it has no NUL
        return 0;
    });
}

int CheckHexNumber(const char* text) {
    if (!text || !*text) return -1;
    for (const char* c = text; *c; c++)
        if (!is_hex(*c) && ((*c | 0x20) != 'x' || c == text || c[-1] != '0')) return -1;
    return 0;
}

int FillDataPattern(const char* text, u8* out8) {
    return base::guarded(-1, [&] { return text && read_data_pattern(text, {out8, 8}) ? 0 : -1; });
}

int BuildHexStr(const char* text, u8* out, int length) {
    if (!text || length <= 0) return -1;
    *out = static_cast<u8>(leading_hex(std::string(text, strnlen(text, length == 1 ? 1 : 2)).c_str()));
    return 0;
}

u32 hexToDec(const char* text) {
    u32 value = 0;
    for (; text && *text; text++) {
        if (is_space(*text)) continue;
        if (!is_hex(*text)) return 0;
        value = value << 4 | static_cast<u32>(hex_digit(*text));
    }
    return value;
}

long HexToLong(const char* text) {
    while (is_space(*text)) text++;
    bool negative = *text == '-';
    if (*text == '-' || *text == '+') text++;
    u64 value = leading_hex(text);
    return static_cast<long>(negative ? -value : value);
}
long hexToDec2(const char* text) { return HexToLong(text); }

u64 HexToULong64(const char* text) {
    if (text) return leading_hex(text);
    VTCXLogMessage(kDebug, "NULL parameter input!");
    return 0;
}
u32 HexToULong(const char* text) { return static_cast<u32>(HexToULong64(text)); }

long TrimHexString(const char* text) {
    return base::guarded(-1, [&]() -> long {
        if (!text) return -1;
        std::string digits = text;
        bool is_hexadecimal = std::erase(digits, 'x') != 0;
        VTCXLogMessage(kDebug, "TrimHexString: pTemp=%s", digits.c_str());
        VTCXLogMessage(kDebug, "TrimHexString: len=%zu maxLen=%zu", digits.size(), std::strlen(text));
        if (!is_hexadecimal) return std::atoi(text);
        VTCXLogMessage(kDebug, "TrimHexString: hex");
        return HexToLong(digits.c_str());
    });
}

char* DecToHex(int value, char* out) {
    std::snprintf(out, 3, "%02X", value < 0 ? 0u : static_cast<u32>(value) & 0xFF);
    return out;
}

int int2hex(u32 value, char* out, int size) {
    return size > 0 ? std::snprintf(out, static_cast<std::size_t>(size), "%X", value) : 0;
}

char* itoa(int value, char* out, int base) {
    return base::guarded(nullptr, [&]() -> char* {
        std::string digits;
        for (int rest = value; base > 1 && rest >= 0 && (rest > 0 || digits.empty()); rest /= base) {
            int next = rest % base;
            digits.insert(digits.begin(),
                          static_cast<char>(base == 16 && next > 9 ? 'a' + next - 10 : '0' + next));
        }
        std::memcpy(out, digits.c_str(), digits.size() + 1);
        return out;
    });
}

char* ConvertAsciiStrToHexStr(char* out, const char* text, int, int) {
    return base::guarded(nullptr, [&]() -> char* {
        if (!out || !text) return nullptr;
        std::string digits = base::hex_pairs(base::bytes_of(text), "");
        std::memcpy(out, digits.c_str(), digits.size() + 1);
        return out + digits.size();
    });
}

float intBitsToFloat(u32 bits) {
    constexpr u32 kExponent = 0x7F800000,
                  kLargest = 0x7F7FFFFF;  // infinities and NaNs become the largest number
    return std::bit_cast<float>((bits & kExponent) == kExponent ? (bits & 0x80000000) | kLargest : bits);
}

int getVersion(char* text) {
    return base::guarded(0, [&] {
        if (!text) return 0;
        u32 sum = 0;
        for (std::string_view part : base::tokens(text, " .\t\n"))
            sum += static_cast<u32>(std::atoi(std::string(part).c_str()));
        if (sum == 0) std::strcpy(text, "N/A");
        return static_cast<int>(sum);
    });
}

int swapData(int value, int) { return __builtin_bswap16(static_cast<u16>(value)); }
int swapshort(int value) { return static_cast<i16>(swapData(value, 0)); }
int swapint(int value) { return static_cast<int>(__builtin_bswap32(static_cast<u32>(value))); }

int Chg_Endian(u8* buffer, int length) {
    std::reverse(buffer, buffer + length);
    return length / 2;
}

int GetMSB(u32 value) { return value ? std::bit_width(value) - 1 : 0; }
int Sign(int value) { return (value > 0) - (value < 0); }

int findbit(int value, int bit, int sixteen) {
    if (bit < 0 || bit > (sixteen ? 15 : 7)) return -1;
    int found = value >> bit & 1;
    VTCXLogMessage(kDebug, "findbit: Bit %d is %d", bit, found);
    return found;
}

u32 bit_set(u32 word, int bit) { return word | 1u << (bit & 31); }
u32 bit_clr(u32 word, int bit) { return word & ~(1u << (bit & 31)); }
u32 bit_tst(u32 word, int bit) { return word & 1u << (bit & 31); }
u32 ReverseBits(u32 value, int highest) {
    return highest < 0 ? value : value ^ static_cast<u32>((u64{2} << (highest & 31)) - 1);
}

namespace {
// How the log names the steps of a checksum.
struct SumNames {
    const char *start, *bytes, *result, *bytes_end = "";
};

template <typename Word>
Word checksum(u8* buffer, int length, int index, int store, Word (*sum)(base::Bytes), const SumNames& names) {
    if (!buffer || length < 0 || index < 0) return 0;
    base::MutableBytes data(buffer, static_cast<std::size_t>(length));
    auto field = base::part(data, static_cast<u64>(index), sizeof(Word));
    if (!field) return 0;
    auto log_field = [&] {
        for (int at = index; at < index + int{sizeof(Word)}; ++at)
            VTCXLogMessage(kDebug, "%s: pBuff[%d]: 0x%x%s", names.bytes, at, buffer[at], names.bytes_end);
    };
    VTCXLogMessage(kDebug, "%s:  Check sum idx = %d", names.start, index);
    log_field();
    std::fill(field->begin(), field->end(), u8{0});
    log_field();
    Word value = static_cast<Word>(-sum(data));
    VTCXLogMessage(kDebug, "%s: Checksum = 0x%x", names.result, value);
    if (store) std::memcpy(field->data(), &value, sizeof value);  // little-endian, as all hosts of the system
    return value;
}
}  // namespace

u8 ComputeChecksum8(u8* buffer, int length, int index, int store) {
    return checksum<u8>(buffer, length, index, store, base::sum8,
                        {"ComputeChecksum8", "ComputeDataChecksum", "ComputeDataChecksum", "\n"});
}
u16 ComputeChecksum16(u8* buffer, int length, int index, int store) {
    return checksum<u16>(buffer, length, index, store, base::sum16,
                         {"ComputeChecksum16", "ComputeChecksum16", "ComputeChecksum16"});
}
u32 ComputeChecksum32(u8* buffer, int length, int index, int store) {
    return checksum<u32>(buffer, length, index, store, base::sum32,
                         {"ComputeChecksum32", "ComputeDataChecksum", "ComputeChecksum32"});
}

u32 CoreCalcLunSize(u64 last_block, u32 block_size) { return size_in_mib(last_block, block_size); }
