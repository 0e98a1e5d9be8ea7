#include "port/regions/image_version.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/board/vpd.h"
#include "core/runtime/log.h"
#include "port/regions/access.h"

std::optional<ImageVersion> getMBImageVersionInFirmware(base::Bytes block) {
    VTCXLogMessage(kDebug, "isCorrectFirmwareMBImage: signatureid = 0x%x", base::load_le32(block, 0));
    if (base::text_at(block, 0, 4) != "VMBV") {
        VTCXLogMessage(kDebug, "isCorrectFirmwareMBImage: No signature found!");
        return std::nullopt;
    }
    const auto version = base::load_record<ImageVersion>(block, 4);
    VTCXLogMessage(kDebug, "getMBImageVersionInFirmware: pImageVer = %d.%02d.%02d", version[0], version[1],
                   version[2]);
    return version;
}

int getMBImageVersionInFirmwareFromAdapter(const SDMDevice& port, ImageVersion& version) {
    constexpr u32 kBlock = 0x3FFC0;  // in the firmware region; the chip keeps a copy at this flash address
    version = {};
    if (isVirtualPortHBA(port)) return kVportUnsupported;
    if (!chip_of(port).flash.version_block) return kSuccess;

    std::vector<u8> firmware;
    GetOptionROMRegionData(port, firmware, kRegionFcFirmware);
    std::array<u8, kVersionBlockSize> block = {};
    if (auto found = base::part(base::Bytes(firmware), kBlock, block.size())) {
        base::store_bytes(block, 0, *found);
    } else if (u32 status = SDGetOptionRomOffset(port.DeviceHandle, 0, block.data(), block.size(), kBlock)) {
        VTCXLogMessage(kDebug,
                       "getMBImageVersionInFirmwareFromAdapter: SDGetOptionRomOffset failed 0x%x (%s)",
                       status, SDGetErrorString(status));
        return kFlashRegionReadFailed;
    }
    version = getMBImageVersionInFirmware(block).value_or(ImageVersion{});
    return kSuccess;
}

static int RetrieveFirmwareMBImageVersionFromAdapter(const SDMDevice& port, std::string& text) {
    ImageVersion version;
    const int status = getMBImageVersionInFirmwareFromAdapter(port, version);
    text = status == kSuccess ? base::format("%d.%02d.%02d", version[0], version[1], version[2]) : "";
    return status;
}

int read_image_version(const SDMDevice& port, std::string& text) {
    return chip_of(port).image_version ? vpd_image_version(port, text)
                                       : RetrieveFirmwareMBImageVersionFromAdapter(port, text);
}

int vpd_image_version(const SDMDevice& port, std::string& digits,
                      const std::array<const char*, 3>& keywords) {
    int status = kSuccess;
    for (const char* keyword : keywords) {
        digits.clear();
        status = retrieveSpecificVpdField(port, keyword, digits);
        if (status == kSuccess) break;
        VTCXLogMessage(kDebug, "Unable to retrieve VPD field %s (%d)", keyword, status);
    }
    std::erase_if(digits, [](char letter) { return !base::is_digit(letter); });
    return status;
}
