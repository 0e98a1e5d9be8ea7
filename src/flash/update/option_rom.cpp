#include "flash/update/option_rom.h"

#include "base/cli_status.h"
#include "base/file.h"
#include "base/rom.h"
#include "base/text.h"
#include "core/board/subsystem.h"
#include "core/model/board_ports.h"
#include "core/runtime/log.h"
#include "flash/update/image_check.h"
#include "port/regions/replace.h"
#include "port/templates/builders.h"

using base::format;
using Stage = UpdateResult::Stage;
using Stop = std::optional<UpdateResult>;

namespace {

constexpr u32 kEdcOffset = 0xC0000, kEdcSize = 0x20000;  // in a whole image

constexpr char kBadChecksum[] = "Multiboot image file has invalid checksum!";

std::string cannot_open(const std::string& file) {
    return "Unable to open boot/multi-boot image file (" + file + ")!";
}

std::string incorrect_image(const SDMDevice& port, const char* reason) {
    return format("Incorrect multiboot image for adapter instance %u (%s)!", port.DeviceNumber, reason);
}

Stop read_layout(const SDMDevice& port, FlashLayout& layout) {
    if (const u32 status = read_flash_layout(port, layout))
        return UpdateResult{kFlashRegionInvalid,
                            flash::multiboot::layout_failure_text(flash_of(port), port.DeviceNumber, status),
                            Stage::File};
    if (layout.regions.empty())
        return UpdateResult{kFlashRegionInvalid, "Specified flash update region is invalid!", Stage::File};
    return {};
}

UpdateResult refusal(int result, const SDMDevice& port, const std::string& file) {
    switch (result) {
        case kSubsystemIdMismatch:
            return misfit(result, incorrect_image(port, "SSDID/SSVID mismatched"));
        case kChecksumMismatch:
        case kFirmwareChecksumInvalid:
        case kMultibootChecksumInvalid:
            return {result, kBadChecksum};
        case kImageHeaderInvalid:
            return misfit(result,
                          "Boot/Multi-boot image file " + file + " does not have valid signature header!");
        case kImageDataInvalid:
            return {result, "Boot/Multi-boot image file " + file + " does not have valid signature data!"};
        case kFirmwareFileMismatch:
        case kFirmwareFileRefused:
            return misfit(result, unacceptable_file(file, "FW", port));
        case kBootFileRefused:
            return misfit(result, unacceptable_file(file, "boot code", port));
        case kFlashFileRefused:
            return misfit(result, unacceptable_file(file, "data", port));
        default:
            return misfit(result, incorrect_image(port, "Invalid SSDID/SSVID"));
    }
}

bool has_several_ports(const SDMDevice& port) { return !chip_of(port).loop_era && QueryHBAType(&port); }

void announce(const SDMDevice& port) {
    show_step(
        flash::multiboot::please_wait_text(port.DeviceNumber, model_text(port), has_several_ports(port)));
}

UpdateResult ended(const SDMDevice& port, bool written, u32 status) {
    if (written) return {kSuccess, flash::multiboot::completion_text(has_several_ports(port), false)};
    return {kFlashUpdateFailed,
            flash::multiboot::write_failure_text(flash_of(port), port.DeviceNumber, status)};
}

bool has_edc_firmware(base::Bytes image) {
    const bool found = base::holds(image, kEdcOffset, 4) && base::text_at(image, kEdcOffset, 4) == "VEDC";
    VTCXLogMessage(kDebug, "OptionROMRegionUpdate: VEDC signature %sfound at offset 0xC0000",
                   found ? "" : "NOT ");
    return found;
}

// A region, and where its content stands in the image.
struct Piece {
    u32 region, offset, size;
    const char* name;  // in the log
};

std::vector<Piece> pieces_of(const FlashLayout& layout, u32 requested, bool with_edc) {
    std::vector<Piece> pieces;
    for (auto [code, size] : layout.regions) {
        if (requested != kRegionWholeFlash) {
            if (code == requested) pieces.push_back({code, 0, size, "ALL"});
        } else if (code == kRegionFcBoot) {
            pieces.push_back({code, 0, size, "PHBIOS_PHFCODE_PHEFI"});
        } else if (code == kRegionFcBootAndFirmware) {
            pieces.push_back({code, 0, size, "PHBIOS_PHFCODE_PHEFI_FW"});
        } else if (code == kRegionFcFirmware) {
            pieces.push_back({code, kFirmwareOffset, size, "FW"});
        } else if (code == kRegionFirmwareExpansion && with_edc) {
            pieces.push_back({code, kEdcOffset, size, "FW_EXP"});
        }
    }
    return pieces;
}

// Of the EDC region only the firmware changes.
u32 write_edc_firmware(const SDMDevice& port, const Piece& piece, base::Bytes content) {
    std::vector<u8> region;
    if (const u32 status = read_flash_region_to_change(port, piece.region, piece.size, region)) return status;
    const std::vector<u8> before = region;
    base::store_bytes(region, 0, content.first(std::min(kEdcSize, piece.size)));
    return replace_flash_region(port, piece.region, before, region);
}

UpdateResult write_pieces(const SDMDevice& port, const std::vector<Piece>& pieces, base::MutableBytes flash) {
    for (const Piece& piece : pieces) {
        const base::MutableBytes content = flash.subspan(piece.offset, piece.size);
        const u32 status = piece.offset == kEdcOffset
                               ? write_edc_firmware(port, piece, content)
                               : flash_of(port).calls.UpdateOptionRomEx(port.DeviceHandle, 0, content.data(),
                                                                        piece.size, piece.region);
        if (status == SDM_OK) continue;
        VTCXLogMessage(kDebug, "OptionROMRegionUpdate: Unable to set SDM_OPT_ROM_REGION_%s (0x%x - %s).\n",
                       piece.name, status, SDGetErrorString(status));
        return ended(port, false, status);
    }
    return ended(port, !pieces.empty(), SDM_OK);
}

UpdateResult bios_refusal(int result, const SDMDevice& port, const std::string& file) {
    switch (result) {
        case kFileSizeIncorrect:
            return {result, "Selected file (" + file + ") appears to be corrupted!"};
        case kHbaTypeUnknown:
            return misfit(result, incorrect_image(port, "Unknown hardware type"));
        case kImageNotForHba:
            return misfit(result, incorrect_image(port, "Invalid SSDID/SSVID"));
        case kChecksumMismatch:
            return {result, kBadChecksum};
        case kFirmwareChecksumInvalid:  // no option ROM at all
            return misfit(result, kBadChecksum);
        default:
            return misfit(result, incorrect_image(port, "SSDID/SSVID mismatched"));
    }
}

Stop validateOptionROMFile(const SDMDevice& port, const DataFile& file, std::vector<u8>& image) {
    if (file.status() == kFileOpenFailed)
        return UpdateResult{kFileOpenFailed, cannot_open(file.path()), Stage::File};
    if (file.status() == kFileReadFailed)
        return UpdateResult{kFileReadFailed, "Unable to read file " + file.path() + " (Read error) !",
                            Stage::File};
    if (file.bytes().size() > kBiosSize)
        return UpdateResult{kFileSizeIncorrect, unacceptable_file(file.path(), "data", port), Stage::File,
                            true};
    image.assign(file.bytes().begin(), file.bytes().end());
    return {};
}

}  // namespace

Stop refuse_unread(const DataFile& file) {
    switch (file.status()) {
        case kSuccess:
            return {};
        case kFileOpenFailed:
            return UpdateResult{kFileOpenFailed, cannot_open(file.path()), Stage::File};
        case kFileCorrupted:  // empty
            return UpdateResult{kOutOfMemory, "Unable to allocate memory for read buffer!", Stage::File};
    }
    return UpdateResult{kFileUnreadable, "Selected file (" + file.path() + ") appears to be corrupted!",
                        Stage::File};
}

UpdateResult OptionROMRegionUpdate(const SDMDevice& port, const DataFile& file, u32 region) {
    std::vector<u8> image(file.bytes().begin(), file.bytes().end());
    FlashLayout layout;
    if (Stop stop = read_layout(port, layout)) return *stop;
    const u32 size = layout.size_of(region).value_or(0);
    if (image.size() > size) return refusal(kFlashFileRefused, port, file.path());
    // What the file does not bring stays as it is.
    std::vector<u8> flash;
    if (const u32 status = read_flash_region_to_change(port, region, size, flash))
        return ended(port, false, status);

    const SubsystemIds ids(port);
    const bool with_edc = ids == EdcAdapterSubsystem && CoreGetKXP8GbType(port);
    int result = validateUpdateMultibootOptionROM({port, ids}, image, region);
    if (with_edc && region == kRegionWholeFlash && !has_edc_firmware(image)) result = kFlashFileRefused;
    if (!is_accepted(result)) return refusal(result, port, file.path());
    const std::vector<Piece> pieces = pieces_of(layout, region, with_edc);
    for (const Piece& piece : pieces)
        if (!base::holds(flash, piece.offset, piece.size))
            return refusal(kFlashFileRefused, port, file.path());

    announce(port);
    base::store_bytes(flash, 0, image);
    return write_pieces(port, pieces, flash);
}

UpdateResult update_in_one_write(const SDMDevice& port, const DataFile& file) {
    FlashLayout layout;
    if (Stop stop = read_layout(port, layout)) return *stop;
    if (Stop stop = refuse_unread(file)) return *stop;
    std::vector<u8> image(file.bytes().begin(), file.bytes().end());
    constexpr u32 kRegion = kRegionWholeFlash;
    const int result = validateUpdateMultibootOptionROM({port, SubsystemIds(port)}, image, kRegion);
    if (result == kSubsystemIdMismatch)
        return misfit(result, format("Incorrect file for HBA instance %u - %s (ssvid or ssvid)!",
                                     port.DeviceNumber, model_text(port).c_str()));
    if (!is_accepted(result)) return refusal(result, port, file.path());
    const u32 size = layout.size_of(kRegion).value_or(0);
    if (image.size() > size) return refusal(kFlashFileRefused, port, file.path());

    announce(port);
    std::vector<u8> flash;
    VTCXLogMessage(kDebug, "doOptionROMUpdate: Preserving data area...");
    if (read_flash_region_to_change(port, kRegion, size, flash) != SDM_OK)
        return {kFlashRegionReadFailed,
                format("Error: Unable to retrieve supported flash region of current adapter (HBA port %u)!\n",
                       port.DeviceNumber)};
    const std::vector<u8> before = flash;
    base::PreserveOptionROMUnusedData(image, flash);
    base::store_bytes(flash, 0, image);
    const u32 status = replace_flash_region(port, kRegion, before, flash, flash::RomWriter::Ex);
    return ended(port, status == SDM_OK, status);
}

UpdateResult DoStdBiosUpdate(const SDMDevice& port, const DataFile& file, u32 region) {
    std::vector<u8> image;
    if (Stop stop = validateOptionROMFile(port, file, image)) return *stop;
    const std::size_t file_size = image.size();
    image.resize(kBiosSize);
    const int result = validateUpdateOptionROM({port, pci_subsystem(port)}, image, file_size, region);
    if (!is_accepted(result)) return bios_refusal(result, port, file.path());

    show_step(flash::multiboot::please_wait_text(port.DeviceNumber, model_text(port), false));
    if (const u32 status = SDUpdateOptionRom(port.DeviceHandle, 0, image.data(), kBiosSize))
        return {static_cast<int>(status),
                flash::multiboot::write_failure_text(flash_of(port), port.DeviceNumber, status)};
    return {kSuccess, format("Flash update complete. Changes have been saved to the HBA instance %u.\n",
                             port.DeviceNumber)};
}
