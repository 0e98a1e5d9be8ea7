#include "iscsimgr/records/boot_code.h"

#include "base/checksum.h"
#include "base/maker.h"
#include "base/rom.h"
#include "base/text.h"
#include "iscsimgr/ground/models.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
constexpr u16 kRomSignature = 0xAA55, kAny76xx = 0x76FF;
constexpr u32 kBlock = 512;
// In a ROM header, and in the PCI data structure.
constexpr u32 kModelDigit = 11, kBoardKind = 20, kDataPointer = 24, kSubsystemVendor = 32;
constexpr u32 kDeviceId = 6, kHeaderValuesEnd = 22, kBoardName = 32, kBiosLevel = 60;

struct Image {
    base::MutableBytes bytes;
    BootcodeHeaderVals header;

    bool is_bios() const { return header.codeType == base::kRomBios; }
    base::MutableBytes data() const { return bytes.subspan(header.pciDataStructure); }
    // From this level on, a BIOS for the 7620 runs the 7630 as well.
    bool serves_7630() const { return data()[kBiosLevel] >= 0x68; }
};

// The header values lie in an image's first bytes, and no image is shorter than a block: what is read and
// changed below lies inside.
std::optional<BootcodeHeaderVals> header_within(base::Bytes image) {
    if (!base::holds(image, kDataPointer, 2) || base::load_le16(image, 0) != kRomSignature)
        return std::nullopt;
    const u16 place = base::load_le16(image, kDataPointer);
    const auto data = base::part(image, place, kHeaderValuesEnd);
    if (!data) return std::nullopt;
    return BootcodeHeaderVals{place,
                              base::load_le16(*data, 16) * kBlock,
                              base::load_le16(*data, 4),
                              base::load_le16(*data, kDeviceId),
                              (*data)[20],
                              (*data)[19],
                              (*data)[18],
                              ((*data)[21] & 0x80) != 0};
}

// Empty unless the chain is whole.
std::vector<Image> images_of(base::MutableBytes file) {
    std::vector<Image> images;
    while (images.empty() || !images.back().header.last) {
        const auto header = cvutil_getBootcodeHeaderVals(file);
        if (!header || header->imageLength > file.size()) return {};
        images.push_back({file.first(header->imageLength), *header});
        file = file.subspan(header->imageLength);
    }
    return images;
}

bool cvutil_checkBootcodeHeaderVals(const Image& image, u32 model) {
    const BootcodeHeaderVals& header = image.header;
    const char* fault = nullptr;
    if (header.codeType != base::kRomBios && header.codeType != base::kRomEfi)
        fault = "Wrong boot image type, not BIOS.";
    else if (header.deviceId == model || (!image.is_bios() && header.deviceId == kAny76xx))
        return true;
    else if (!image.is_bios() || header.deviceId != ISCSI_MODEL_7620 || model != ISCSI_MODEL_7630)
        fault = "Wrong boot image type, deviceID.";
    else if (!image.serves_7630())
        fault = "Wrong boot image type 7630 version required.";
    if (fault) TRACE(kChecks, "cvutil_checkBootcodeHeaderVals: %s\n", fault);
    return !fault;
}

// Each edit says whether it has changed the image.

bool cvutil_modifyVendorID(const Image& image, const BootCodeTarget& adapter) {
    if (!image.is_bios() || base::load_le16(image.bytes, kSubsystemVendor) == adapter.subsystem_vendor)
        return false;
    base::store_le16(image.bytes, kSubsystemVendor, adapter.subsystem_vendor);
    return true;
}

bool cvutil_modifyBoardModel(const Image& image, const BootCodeTarget& adapter) {
    constexpr u16 kMezzanineBoard = 4;
    if (!image.is_bios() || adapter.board_id != kMezzanineBoard) return false;
    base::store_text(image.data(), kBoardName, std::string(1, adapter.board_name.c_str()[0]) + "MC");
    return true;
}

bool cvutil_modifyForNewBootcode(const Image& image, const BootCodeTarget& adapter) {
    if (image.is_bios() && adapter.model == ISCSI_MODEL_7630 && image.serves_7630()) {
        image.bytes[kModelDigit] = '3';
        image.bytes[kBoardKind] = '-';
        base::store_text(image.data(), kBoardName, adapter.board_name.substr(0, 63) + '\0');
        TRACE(kDetails, "cvutil_modifyForNewBootcode: bios image modified.\n");
    } else if (image.header.deviceId == kAny76xx) {
        TRACE(kDetails, "cvutil_modifyForNewBootcode: fcode image modified.\n");
    } else {
        return false;
    }
    base::store_le16(image.data(), kDeviceId, static_cast<u16>(adapter.model));
    return true;
}

// Like the header values, but anywhere in what is left, and with the structure's own mark.
std::optional<BootcodeHeaderVals> GetPCIHeaderAndData(base::Bytes rest) {
    const auto header = header_within(rest);
    const auto data = header ? base::part(rest, header->pciDataStructure, 32) : std::nullopt;
    return data && base::find(*data, "PCIR") == 0 ? header : std::nullopt;
}
}  // namespace

std::optional<BootcodeHeaderVals> cvutil_getBootcodeHeaderVals(base::Bytes image) {
    TRACE(kDetails, "Enter: cvutil_getBootcodeHeaderVals\n");
    const auto header = header_within(image.first(std::min<std::size_t>(image.size(), kBootHeaderSize)));
    if (!header || header->imageLength == 0) {
        TRACE(kChecks, "cvutil_getBootcodeHeaderVals: Header is not for bootcode.\n");
        return std::nullopt;
    }
    TRACE(kDetails, "Exit: cvutil_getBootcodeHeaderVals ret = %x\n", ISCSI_OK);
    return header;
}

Status cvutil_bootCodeCheckSum(base::Bytes image) {
    const auto header = cvutil_getBootcodeHeaderVals(image);
    if (!header || header->imageLength > image.size())
        return FAIL(ISCSI_BAD_BOOT_CHECKSUM, kChecks,
                    "cvutil_bootCodeCheckSum: Header shows wrong or bad image.\n");
    return base::sum8(image.first(header->imageLength)) == 0 ? ISCSI_OK : ISCSI_BAD_BOOT_CHECKSUM;
}

Status fit_boot_code(std::vector<u8>& file, const BootCodeTarget& adapter) {
    const std::vector<Image> images = images_of(file);
    // Each image on its own, too: two faults may make up for each other, and an edit would hide one.
    if (base::sum8(file) != 0 ||
        std::ranges::any_of(images, [](const Image& image) { return base::sum8(image.bytes) != 0; }))
        return FAIL(ISCSI_BAD_BOOT_CHECKSUM, kChecks, "cvutil_bootCodeCheckSumFile: bad checksum\n");
    if (images.empty()) {
        TRACE(kChecks, "cvutil_ValidateBootcodeHeader: bootcode header vals failed.\n");
        return FAIL(ISCSI_MINUS_ONE, kChecks,
                    "cvutil_modifyForNewBootcode: Header shows wrong or bad image\n");
    }
    // An EFI image may be for all models of the first generation, and tells nothing of a BIOS beside it.
    const bool by_bios = is_first_generation(adapter.model) && std::ranges::any_of(images, &Image::is_bios);
    if (std::ranges::none_of(images, [&](const Image& image) {
            return (image.is_bios() || !by_bios) && cvutil_checkBootcodeHeaderVals(image, adapter.model);
        }))
        return FAIL(ISCSI_WRONG_IMAGE, kChecks, "cvutil_modifyVendorID: correct image not found.\n");

    bool changed = false;
    for (const Image& image : images)
        for (auto edit : {cvutil_modifyVendorID, cvutil_modifyBoardModel, cvutil_modifyForNewBootcode}) {
            if (!edit(image, adapter)) continue;
            image.bytes.back() = static_cast<u8>(-base::sum8(image.bytes.first(image.bytes.size() - 1)));
            changed = true;
        }
    if (changed) file.resize(&images.back().bytes.back() + 1 - file.data());
    return ISCSI_OK;
}

bool cut_to_converged_chain(std::vector<u8>& file, u16 device) {
    base::RomWalk chain(file);
    bool is_for_device = false;
    while (const auto image = chain.next()) {
        if (image->code == base::kRomBios && base::sum8(image->bytes) != 0) return false;
        is_for_device |= image->vendor == MakerPciVendorId && image->device == device;
    }
    if (chain.complete()) file.resize(chain.position());
    return chain.complete() && is_for_device;
}

std::string boot_version_text(base::Bytes image) {
    constexpr std::string_view kMarker = "$$CVVER$$";
    const auto marker = base::find(image, kMarker);
    if (!marker) return "";
    const std::size_t start = std::min(*marker + kMarker.size() + 1, image.size());
    return base::text_at(image, start, std::min<std::size_t>(79, image.size() - start));
}

Status list_boot_versions(base::Bytes chain, IscsiBootVersions& versions) {
    for (std::size_t at = 0; at < chain.size();) {
        const auto header = GetPCIHeaderAndData(chain.subspan(at));
        if (!header) return FAIL(ISCSI_FAILED, kErrors, "GetPCIHeaderAndData() failed\n");
        const std::string version = base::format("%.2d.%.2d", header->revisionHigh, header->revisionLow);
        if (header->codeType == base::kRomBios)
            base::set_field(versions.Bios, version);
        else if (header->codeType == base::kRomFcode)
            base::set_field(versions.FCode, version);
        else if (header->codeType == base::kRomEfi)
            base::set_field(versions.Efi, version);
        else
            TRACE(kDetails, "PCI Boot codetype [%u] not handled\n", header->codeType);
        if (header->last || header->imageLength == 0) break;
        at += header->imageLength;
    }
    return ISCSI_OK;
}

}  // namespace iscsi
