#include "flash/lib/vpd.h"

#include "base/cli_status.h"
#include "base/converged.h"
#include "base/text.h"
#include "base/vpd.h"
#include "flash/lib/variant.h"

static_assert(sizeof(_cvfu_vpd_entry) == 213 && sizeof(_cvfu_vpd_info) == 6396);

namespace flash {

namespace {

// Keywords keep their lengths: one of another length stays as it is.
CVFU_STATUS set_keyword(base::MutableBytes image, std::string_view name, std::string_view text) {
    base::VpdSection section = base::read_only_section(image);
    if (!base::has_vpd_tags(image) || !section.whole) return CVFU_VPD_INVALID;
    std::erase_if(section.items, [&](const base::VpdItem& item) {
        if (item.offset >= section.end) return true;  // its data would lie behind the section
        if (item.name != name || item.data.size() == text.size()) return false;
        cvfuLogMessage(kDebug,
                       "UpdateVpdField: tag [%s] FOUND but not updated as field size may not change (without "
                       "fixing code)",
                       std::string(name).c_str());
        return true;
    });
    const int status = base::UpdateVpdItems(image, section.items, name, text);
    return status == kVpdKeywordNotFound ? CVFU_VPD_READ : status ? CVFU_VPD_CORRUPT : CVFU_SUCCESS;
}

// Some boards keep the image version as "FFV04.02.11", in a keyword of "V" and a capital letter.
constexpr std::string_view kVersionMark = "FFV";
std::optional<std::string> version_keyword(base::Bytes image) {
    for (auto at = base::find(image, kVersionMark, 3); at; at = base::find(image, kVersionMark, *at + 1)) {
        char letter = static_cast<char>(image[*at - 2]);
        if (image[*at - 1] > 2 && image[*at - 3] == 'V' && letter >= 'A' && letter <= 'Z')
            return std::string{'V', letter};
    }
    return std::nullopt;
}

// The version of the whole image has one of three places.
CVFU_STATUS set_image_version(base::MutableBytes image, Family family, const MultibootVersions& versions) {
    auto text = [&versions](const char* pattern) {
        return base::format(pattern, versions.NewMultibootVersionMajor, versions.NewMultibootVersionMinor,
                            versions.NewMultibootVersionSubMinor);
    };
    std::string digits = text("%02d%02d%02d");
    if (set_keyword(image, "RM", digits) == CVFU_SUCCESS) return CVFU_SUCCESS;
    bool may_have_v9 = family == Family::Orvell || family == Family::Breska;
    if (may_have_v9 && set_keyword(image, "V9", digits) == CVFU_SUCCESS) return CVFU_SUCCESS;
    if (auto keyword = version_keyword(image)) return set_keyword(image, *keyword, text("FFV%02d.%02d.%02d"));
    cvfuLogMessage(kDebug, "UpdateR7VVpdRegion: No Flash Image Version tag found (both checked)");
    return CVFU_VPD_INVALID;
}

CVFU_STATUS set_versions(base::MutableBytes image, u32 device, const MultibootVersions& v) {
    auto two = [](int major, int minor) { return base::format("%02d.%02d", major, minor); };
    bool is_fc = variant::kVpdShowsFcVersions || cvfuIsFCDevice(static_cast<int>(device));
    const char* firmware = v.NewRiscFwVersionMajor > 99 ? "%03d.%03d.%03d" : "%02d.%02d.%02d";
    const struct {
        const char* keyword;
        std::string text;
    } rows[] = {
        {"V1", two(v.NewEFIVersionMajor, v.NewEFIVersionMinor)},
        {"V3", base::format(firmware, v.NewRiscFwVersionMajor, v.NewRiscFwVersionMinor,
                            v.NewRiscFwVersionSubMinor)},
        {"V4", is_fc ? two(v.NewBiosVersionMajor, v.NewBiosVersionMinor)
                     : two(v.NewFCoEBiosVersionMajor, v.NewFCoEBiosVersionMinor)},
        {"V5", is_fc ? two(v.NewFCodeVersionMajor, v.NewFCodeVersionMinor)
                     : two(v.NewFCoEFCodeVersionMajor, v.NewFCoEFCodeVersionMinor)},
    };
    for (const auto& row : rows) {
        CVFU_STATUS status = set_keyword(image, row.keyword, row.text);
        if (status == CVFU_VPD_READ)
            cvfuLogMessage(kDebug, "UpdateR7VVpdRegion: %s field does not exist and not updated",
                           row.keyword);
        else if (status)
            return status;
    }
    return set_image_version(image, converged_function(device).family, v);
}

}  // namespace

VpdUpdate update_vpd(const Port& port, u32 device, u32 region, u32 size, const MultibootVersions& versions,
                     base::MutableBytes written) {
    if (region != kRegionAdapterVpd && region != kRegionVpd0 && region != kRegionVpd1) {
        cvfuLogMessage(kDebug, "UpdateR7VVpdRegion: Detected invalid region number, iRegionNo=0x%X", region);
        return {CVFU_FLASH_DIFFERS};
    }
    std::vector<u8> image(size);
    if (CVFU_STATUS status = port.read_listed(region, image)) return {status};
    if (base::IsBlankVpd(image)) return {CVFU_VPD_BLANK};
    if (!base::has_vpd_tags(image)) return {CVFU_VPD_CORRUPT};
    std::vector<u8> before = image;
    if (CVFU_STATUS status = set_versions(image, device, versions)) return {status};
    if (CVFU_STATUS status = port.write(region, image)) {
        cvfuLogMessage(kDebug, "UpdateR7VVpdRegion: Unable to flash VPD (0x%X).", status);
        // The write may have erased the region, and with it the serial number of the board.
        bool is_lost = false;
        if (CVFU_STATUS refused = port.write(region, before)) {
            cvfuLogMessage(kError, "UpdateR7VVpdRegion: Unable to restore VPD (0x%X).", refused);
            std::vector<u8> left(size);
            is_lost = port.read(region, left) || (left != before && left != image);
        }
        return {status, is_lost};
    }
    if (!written.empty()) base::store_bytes(written, 0, image);
    cvfuLogMessage(kDebug, "UpdateAndRestoreR7VVPD: R7V VPD updated successfully");
    return {CVFU_SUCCESS};
}

}  // namespace flash

using namespace flash;

int cvfuIsBlankVpd(const uint8_t* pVpdBuffer, int iVpdSize) {
    return base::IsBlankVpd(given(pVpdBuffer, iVpdSize));
}

CVFU_STATUS cvfuVerifyVpdStartTag(const uint8_t* pVpdBuffer, uint32_t vpdSize) {
    return base::has_vpd_tag(given(pVpdBuffer, vpdSize), base::kVpdIdentifier) ? CVFU_SUCCESS
                                                                               : CVFU_VPD_CORRUPT;
}

CVFU_STATUS cvfuVerifyVpdEndTag(const uint8_t* pVpdBuffer, uint32_t* ETPos, uint32_t vpdSize) {
    base::Bytes image = given(pVpdBuffer, vpdSize);
    auto end = std::find(image.begin(), image.end(), base::kVpdEnd);
    if (end == image.end()) return CVFU_VPD_CORRUPT;
    if (ETPos) *ETPos = static_cast<u32>(end - image.begin());
    return CVFU_SUCCESS;
}

CVFU_STATUS cvfuUpdateVpdField(uint8_t* pVpdBuffer, int iVpdSize, const char* pVpdTag, const char* pFieldData,
                               int iFieldDataLen) {
    if (!pVpdBuffer || iVpdSize <= 2 || iFieldDataLen < 0) return CVFU_VPD_INVALID;
    return status(CVFU_VPD_INVALID, [&] {
        return set_keyword({pVpdBuffer, static_cast<std::size_t>(iVpdSize)},
                           std::string_view(pVpdTag).substr(0, 2),
                           {pFieldData, static_cast<std::size_t>(iFieldDataLen)});
    });
}

CVFU_STATUS cvfuFindEmbeddedFFVTag(const uint8_t* vpdBuffer, int iVpdSize, char* altTag) {
    return status(CVFU_VPD_INVALID, [&]() -> CVFU_STATUS {
        auto keyword = version_keyword(given(vpdBuffer, iVpdSize));
        if (!keyword) return CVFU_VPD_INVALID;
        std::memcpy(altTag, keyword->c_str(), 3);
        return CVFU_SUCCESS;
    });
}

const char* cvfuGetVPDFieldDescripton(const char* pVpdTag) {
    constexpr struct {
        char tag[3];
        const char* description;
    } kRows[] = {
        {"PN", "Part Number"},
        {"00", "Description"},
        {"CC", "Custom Card Identification"},
        {"EC", "Engineering Date Code"},
        {"SN", "Serial Number"},
        {"V0", "Misc. Information"},
        {"V2", "Manufacturing Date Code"},
        {"MN", "Manufacturing Id"},
        {"RV", "Checksum & Reserved"},
        {"V1", "EFI Driver Version"},
        {"V3", "Firmware Version"},
        {"V4", "BIOS Version"},
        {"V5", "FCode Version"},
        {"YA", "Asset Tag"},
        {"RW", "Remaining RW Data"},
        {"RM", "Flash Image Version"},
        {"FF", "Flash Image Version"},
        {"V9", "Flash Image Version"},
        {"FN", "FRU Number"},
        {"FC", "FC Code"},
    };
    for (const auto& row : kRows)
        if (std::strncmp(pVpdTag, row.tag, 2) == 0) return row.description;
    return "UNKNOWN";
}

int cvfuIsVPDTagAlreadyDiscovered(const _cvfu_vpd_info* pVPDInfo, const char* pVPDTag) {
    u32 entries = std::min<u32>(pVPDInfo->NumEntries, std::size(pVPDInfo->Entries));
    for (u32 i = 0; i < entries; ++i)
        if (std::strncmp(pVPDInfo->Entries[i].Tag, pVPDTag, sizeof pVPDInfo->Entries[i].Tag) == 0) return 1;
    return 0;
}

// Adds an entry while there is room.
static void add_entry(_cvfu_vpd_info& info, std::string_view tag, std::string_view data) {
    if (info.NumEntries >= std::size(info.Entries)) return;
    _cvfu_vpd_entry& entry = info.Entries[info.NumEntries++];
    base::set_field(entry.Tag, tag);
    std::size_t length = std::min(data.find('\0'), std::min(data.size(), sizeof entry.FieldData - 1));
    std::copy_n(data.begin(), length, entry.FieldData);
    base::set_field(entry.Description, cvfuGetVPDFieldDescripton(entry.Tag));
}

CVFU_STATUS cvfuGetVPDInfoFromBuf(const uint8_t* vpdBuffer, uint32_t vpdSize, _cvfu_vpd_info* pVPDInfo) {
    if (cvfuVerifyVpdStartTag(vpdBuffer, vpdSize)) {
        cvfuLogMessage(kError, "cvfuGetVPDInfoFromBuf() : No start tag found");
        return CVFU_VPD_CORRUPT;
    }
    if (cvfuVerifyVpdEndTag(vpdBuffer, nullptr, vpdSize)) {
        cvfuLogMessage(kError, "cvfuGetVPDInfoFromBuf() : No end tag found");
        return CVFU_VPD_CORRUPT;
    }
    return status(CVFU_VPD_CORRUPT, [&]() -> CVFU_STATUS {
        base::Bytes image(vpdBuffer, vpdSize);
        auto text = [](base::Bytes data) {
            return std::string_view(reinterpret_cast<const char*>(data.data()), data.size());
        };
        _cvfu_vpd_info& info = *pVPDInfo = {};
        u64 name_length = base::holds(image, 0, 3) ? std::min<u64>(base::load_le16(image, 1), 255) : 0;
        add_entry(info, "00", text(base::part(image, 3, name_length).value_or(base::Bytes())));
        for (const base::VpdItem& item : base::read_only_section(image).items)
            add_entry(info, item.name, text(item.data));
        if (cvfuIsVPDTagAlreadyDiscovered(&info, "RM") || cvfuIsVPDTagAlreadyDiscovered(&info, "V9"))
            return CVFU_SUCCESS;
        for (u32 i = 0; i < info.NumEntries; ++i) {
            std::string data = base::field_text(info.Entries[i].FieldData);
            if (info.Entries[i].Tag[0] != 'V' || !data.starts_with(kVersionMark)) continue;
            data.resize(11);  // "FFV04.02.11"
            add_entry(info, "RM", data.substr(3, 2) + data.substr(6, 2) + data.substr(9, 2));
            break;
        }
        return CVFU_SUCCESS;
    });
}

static CVFU_STATUS update_for_host(void* port, u32 row, u32 device, const MultibootVersions* versions,
                                   int region, int size, u8* written) {
    const DEVICE_UPDATE_FUNCTIONS* host = host_at(row);
    if (!host || !versions || size < 0) return host ? CVFU_INVALID_PARAMETER : CVFU_UNKNOWN_DEVICE;
    return status(CVFU_VPD_INVALID, [&] {
        base::MutableBytes copy(written, written ? static_cast<std::size_t>(size) : 0);
        return update_vpd(Port(port, *host), device, static_cast<u32>(region), static_cast<u32>(size),
                          *versions, copy)
            .status;
    });
}
CVFU_STATUS cvfuUpdateR7VVpdRegion(void* portID, uint32_t dufIndex, uint32_t deviceID,
                                   const MultibootVersions* pVersions, int iRegionNo, int iVpdSize,
                                   uint8_t* pReturnVpdForRestore) {
    return update_for_host(portID, dufIndex, deviceID, pVersions, iRegionNo, iVpdSize, pReturnVpdForRestore);
}
CVFU_STATUS cvfuUpdateAndRestoreR7VVPD(void* portID, uint32_t dufIndex, uint32_t deviceID,
                                       const MultibootVersions* pVersions, int iVpdSize) {
    return update_for_host(portID, dufIndex, deviceID, pVersions, kRegionAdapterVpd, iVpdSize, nullptr);
}
CVFU_STATUS cvfuUpdateAndRestoreOrvellVPD(void* portID, uint32_t dufIndex, uint32_t deviceID,
                                          const MultibootVersions* pVersions, int iRegionNo, int iVpdSize) {
    return update_for_host(portID, dufIndex, deviceID, pVersions, iRegionNo, iVpdSize, nullptr);
}
