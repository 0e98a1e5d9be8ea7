#include "flash/lib/board_text.h"

#include <bit>
#include <cstdlib>

#include "base/checksum.h"
#include "base/soundness.h"
#include "base/text.h"
#include "flash/lib/host.h"

namespace flash {

namespace {

constexpr std::size_t kLongestName = 63, kLongestBound = 19;

void refuse(const char* reason, std::string_view line) {
    cvfuLogMessage(kError, "parseBoardConfigBuffer() - %s for item '%s'", reason, std::string(line).c_str());
}

// Bits of a field, from the upper bound of its range; nothing for a digit that leaves a gap.
std::optional<u32> width_of(std::string_view bound, std::string_view line) {
    std::string digits(bound);
    if (!digits.ends_with('h')) digits = base::format("%lXh", std::strtoul(digits.c_str(), nullptr, 10));
    u32 bits = 0;
    for (std::size_t i = 0; i + 1 < digits.size(); ++i) {
        u32 width = digits[i] == '1'   ? 1
                    : digits[i] == '3' ? 2
                    : digits[i] == '7' ? 3
                    : digits[i] == 'F' ? 4
                                       : 0;
        if (width == 0 || digits.size() > kLongestBound) {
            cvfuLogMessage(kError,
                           "parseBoardConfigBuffer() - unexpected char in upper range [%1.1s] for item '%s'",
                           &digits[i], std::string(line).c_str());
            return std::nullopt;
        }
        bits += width;
    }
    return bits;
}

bool parse_line(std::string_view line, DATFILE_ENTRY_T& entry) {
    std::size_t open = line.find('[');
    if (open == line.npos) return refuse("missing '[' marker", line), false;
    std::string_view name = base::trim_end(line.substr(0, open));
    if (name.empty()) {
        cvfuLogMessage(kError, "parseBoardConfigBuffer() - %s",
                       open == 0 ? "missing missing ID" : "blank ID");
        return false;
    }
    entry.ID = name.substr(0, kLongestName);

    std::size_t close = line.find(']', open);
    if (close == line.npos) return refuse("missing ']' marker", line), false;
    entry.range = line.substr(open + 1, close - open - 1).substr(0, kLongestName);
    if (!entry.range.starts_with("0-")) return refuse("invalid range, expected 0-xxxxx", line), false;
    auto bits = width_of(std::string_view(entry.range).substr(2), line);
    if (!bits) return false;
    entry.bits = *bits;

    std::size_t equals = line.find('=', close);
    if (equals == line.npos) return refuse("missing '=' marker", line), false;
    std::string value(base::trim(line.substr(equals + 1)));
    if (value.empty()) return refuse("missing VALUE", line), false;
    entry.value = static_cast<u32>(std::strtoul(value.c_str(), nullptr, 16));
    return true;
}

}  // namespace

}  // namespace flash

CVFU_STATUS parseBoardConfigBuffer(std::string_view text, std::vector<DATFILE_ENTRY_T>& entries) {
    entries.clear();
    u32 byte = 0, bit = 0;
    for (const std::string& line : base::split(text.substr(0, text.find('\0')), '\n')) {
        std::string_view content = base::trim(line);
        if (content.empty() || content[0] == ';') continue;
        DATFILE_ENTRY_T entry = {"", "", 0, byte, bit, 0};
        if (!flash::parse_line(line, entry)) {
            entries.clear();
            return CVFU_INVALID_IMAGE;
        }
        byte += entry.bits / 8;
        bit += entry.bits % 8;
        if (bit > 7) {  // what is left of the field is not carried over
            ++byte;
            bit = 0;
        }
        entries.push_back(entry);
    }
    return CVFU_SUCCESS;
}

namespace flash {

namespace {

bool is_for_adapter(const std::vector<DATFILE_ENTRY_T>& entries, u32 device, u32 subsystem) {
    auto agrees = [](const DATFILE_ENTRY_T& entry, const char* what, u32 own) {
        if (entry.value == own)
            cvfuLogMessage(kInfo, "cvfuUpdateBoardConfigData() - match %s 0x%X for %s", what, own,
                           entry.ID.c_str());
        else
            cvfuLogMessage(kInfo, "cvfuUpdateBoardConfigData() - mismatch %s 0x%X for %s entry=0x%X", what,
                           own, entry.ID.c_str(), entry.value);
        return entry.value == own;
    };
    bool device_found = false, subsystem_found = false;
    for (const DATFILE_ENTRY_T& entry : entries) {
        if (entry.is("SUBVEND_SUBDEV_")) subsystem_found |= agrees(entry, "ssidsvid", subsystem);
        if (entry.is("DEVICE_ID_")) device_found |= agrees(entry, "deviceID", device);
    }
    return device_found && subsystem_found;
}

void log_entries(const std::vector<DATFILE_ENTRY_T>& entries) {
    cvfuLogMessage(kInfo, "ID                            Range           Bits  ByteOffset  BitOffset  Value");
    cvfuLogMessage(
        kInfo, "============================  ==============  ====  ==========  =========  ================");
    for (const DATFILE_ENTRY_T& entry : entries)
        cvfuLogMessage(kInfo, "%-28.28s  %-14.14s  %4u  %10s        0x%1X  %16X", entry.ID.c_str(),
                       entry.range.c_str(), entry.bits, base::format("0x%X", entry.byteOffset).c_str(),
                       entry.bitOffset, entry.value);
}

// Whole bytes and words, and up to 4 bits within a byte. False for a field of any other form or outside the
// region.
bool store_field(base::MutableBytes region, const DATFILE_ENTRY_T& entry, u32 value, bool words_only) {
    bool whole = entry.bitOffset == 0 && (entry.bits == 32 || entry.bits == 16 || entry.bits == 8);
    if (words_only && entry.bits != 32) return false;
    if (!base::holds(region, entry.byteOffset, whole ? entry.bits / 8 : 1)) return false;
    if (whole) {
        for (u32 i = 0; i < entry.bits / 8; ++i)
            base::store_u8(region, entry.byteOffset + i, cvfuHLPR_GetByte0(value >> (8 * i)));
        return true;
    }
    if (words_only || entry.bits > 4 || entry.bits + entry.bitOffset > 8) return false;
    u32 mask = (1u << entry.bits) - 1;
    u8& byte = region[entry.byteOffset];
    byte = static_cast<u8>((byte & ~(mask << entry.bitOffset)) | (value & mask) << entry.bitOffset);
    return true;
}

// Changes the region's fields in memory. The adapter keeps its addresses and ids; nothing may be left out.
CVFU_STATUS apply(const std::vector<DATFILE_ENTRY_T>& entries, const char* caller, bool words_only,
                  base::MutableBytes region) {
    CVFU_STATUS result = CVFU_SUCCESS;
    std::optional<u32> checksum;
    for (const DATFILE_ENTRY_T& entry : entries) {
        if (entry.is("MAC_ADDRESS_") || entry.is("SUBVEND_SUBDEV_") || entry.is("DEVICE_ID_")) continue;
        bool is_checksum = entry.is("CHECKSUM");
        if (is_checksum) checksum = entry.byteOffset;
        if (store_field(region, entry, is_checksum ? 0 : entry.value, words_only)) continue;
        cvfuLogMessage(kError, "%s: skip overwrite past end of region buffer", caller);
        result = CVFU_INVALID_IMAGE;
    }
    if (!checksum) {
        cvfuLogMessage(kError, "%s: CHECKSUM entry not found", caller);
        return CVFU_INVALID_IMAGE;
    }
    if (result) return result;
    // Off a word boundary the field's bytes count in two words, each at another place.
    u32 missing = cvfuHLPR_Sum32(region.data(), static_cast<u32>(region.size() / 4));
    base::store_le32(region, *checksum, std::rotr(missing, static_cast<int>(8 * (*checksum % 4))));
    if (base::sum32(region.first(region.size() / 4 * 4)) == 0) return CVFU_SUCCESS;
    cvfuLogMessage(kError, "%s: CHECKSUM entry cannot hold the checksum", caller);
    return CVFU_INVALID_IMAGE;
}

void log_unknown_device(const char* caller, u32 device) {
    cvfuLogMessage(kError, "%s: deviceID %4.4x not found in CVFU", caller, device);
}

// `subsystem` has the device id above the vendor id. Without it the text's ids are not looked at, and only
// 32-bit fields are taken.
CVFU_STATUS change_board(const Port& port, u32 device, std::optional<u32> subsystem, std::string_view text,
                         const char* caller) {
    std::vector<DATFILE_ENTRY_T> entries;
    if (CVFU_STATUS status = parseBoardConfigBuffer(text, entries)) {
        cvfuLogMessage(kError, "%s() parseBoardConfigBuffer() failed with error %u", caller, status);
        return status;
    }
    if (entries.empty()) {
        if (!subsystem) log_unknown_device(caller, device);  // what a replacement says of an empty text
        return CVFU_INVALID_IMAGE;
    }
    log_entries(entries);
    if (subsystem && !is_for_adapter(entries, device, *subsystem)) {
        cvfuLogMessage(kError, "%s() ssid/svid/deviceid match failed", caller);
        return CVFU_WRONG_IMAGE;
    }
    std::vector<u8> region;
    if (CVFU_STATUS status = port.make_room(kRegionBoardConfig, region, caller, "BOARD_CONFIG"))
        return status;
    if (CVFU_STATUS status = port.read(kRegionBoardConfig, region)) {
        cvfuLogMessage(kError, "%s() cvfuReadFlashRegion( 0x71 ) failed with status=%u", caller, status);
        return status;
    }
    if (!base::is_sound(kRegionBoardConfig, region)) {
        cvfuLogMessage(kError, "%s() BOARD_CONFIG is damaged: first load a saved copy of region 0x71",
                       caller);
        return CVFU_NOT_COMBINED;
    }
    if (CVFU_STATUS status = apply(entries, caller, !subsystem, region)) return status;
    if (CVFU_STATUS status = port.write(kRegionBoardConfig, region)) {
        cvfuLogMessage(kError, "%s() cvfuWriteFlashRegion( 0x71 ) failed with status=%u", caller, status);
        return status;
    }
    cvfuLogMessage(kDebug, "%s() cvfuWriteFlashRegion sucess", caller);
    return CVFU_SUCCESS;
}

CVFU_STATUS change_for_host(void* port, int device, std::optional<u32> subsystem, int size, const char* text,
                            const char* caller) {
    if (!port || !text) return CVFU_INVALID_PARAMETER;
    const DEVICE_UPDATE_FUNCTIONS* host = find_host(static_cast<u32>(device));
    if (!host) {
        log_unknown_device(caller, static_cast<u32>(device));
        return CVFU_UNKNOWN_DEVICE;
    }
    return status(
        CVFU_INVALID_IMAGE,
        [&] {
            return change_board(Port(port, *host), static_cast<u32>(device), subsystem,
                                {text, static_cast<std::size_t>(std::max(size, 0))}, caller);
        },
        caller);
}

}  // namespace

}  // namespace flash

CVFU_STATUS cvfuUpdateBoardConfigData(void* portID, int deviceID, int subsysDeviceID, int subsysVendorID,
                                      int bufSize, const char* datBuf) {
    u32 subsystem = static_cast<u32>(subsysDeviceID) * 0x10000u + static_cast<u32>(subsysVendorID);
    return flash::change_for_host(portID, deviceID, subsystem, bufSize, datBuf, "cvfuUpdateBoardConfigData");
}
CVFU_STATUS cvfuReplaceBoardConfigData(void* portID, int deviceID, int bufSize, const char* datBuf) {
    return flash::change_for_host(portID, deviceID, std::nullopt, bufSize, datBuf,
                                  "cvfuReplaceBoardConfigData");
}
