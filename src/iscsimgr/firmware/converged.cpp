#include "iscsimgr/firmware/converged.h"

#include "base/host.h"
#include "iscsimgr/firmware/flash_host.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/chip.h"
#include "iscsimgr/route/flash_regions.h"

namespace iscsi {

namespace {
constexpr std::chrono::milliseconds kAfterChunk{100};

// The check takes no length and believes the header's.
bool is_bare_firmware(base::Bytes file) {
    return file.size() >= sizeof(sFlashSectionHeader) &&
           base::load_record<sFlashSectionHeader>(file).Length <= file.size() &&
           cvfuValidateR7VFirmwareBuffer(file.data());
}

Status write_raw(const Slot& port, u32 address, base::Bytes file) {
    std::vector<u8> words(file.begin(), file.end());
    words.resize((words.size() + 3) / 4 * 4);
    return in_chunks(static_cast<u32>(words.size()), Commit::Sectors, [&](const Chunk& chunk) {
        const Status status =
            write_item(port, PASSTHRU_RAW_FLASH, std::span(words).subspan(chunk.offset, chunk.length),
                       address + chunk.offset, chunk.options);
        base::host::wait(kAfterChunk);
        return status;
    });
}

Status read_back_raw(const Slot& port, u32 address, base::Bytes file) {
    u32 differences = 0;
    std::vector<u8> flash;
    const Status status = in_chunks(static_cast<u32>(file.size()), Commit::Never, [&](const Chunk& chunk) {
        flash.resize(chunk.length);
        if (Status failed = read_item(port, PASSTHRU_RAW_FLASH, flash, address + chunk.offset)) return failed;
        base::host::wait(kAfterChunk);
        for (u32 i = 0; i < chunk.length; ++i) differences += flash[i] != file[chunk.offset + i];
        return ISCSI_OK;
    });
    if (status != ISCSI_OK) return status;
    TRACE(differences ? kErrors : kDetails, "\n\n**** Differences Found In Flash Write=%d\n\n", differences);
    return differences ? ISCSI_FLASH_DIFFERS : ISCSI_OK;
}

Status rewrite_region(Slot& port, u8 code, u32 size) {
    std::vector<u8> content(size);
    if (Status status = cvutil_GetFlashInRegion(port, code, content))
        return FAIL(
            ISCSI_PASSTHRU_FAILED, kErrors,
            "SDTestNVRAMFlashWrite: Unable to Read Flash, Region=0x%x, Buff Size=0x%x, ReturnCode=0x%X, "
            "ErrorMessage=%s\n",
            code, size, status, status_text(status));
    const Place region = region_place(port, code);
    if (Status status = region.write(content)) {
        settle(status, region, content, content);  // the test has failed, whatever it comes to
        return FAIL(
            status, kErrors,
            "SDTestNVRAMFlashWrite: Unable to Update Flash, Region=0x%x, Buff Size=0x%x, ReturnCode=0x%X, "
            "ErrorMessage=%s\n",
            code, size, status, status_text(status));
    }
    TRACE(kDetails, "SDTestNVRAMFlashWrite: Region=0x%x, Buff Size=0x%x read and written\n", code, size);
    return ISCSI_OK;
}
}  // namespace

Status update_converged(Slot& port, base::Bytes image, IscsiUpdateProgress progress) {
    const u32 revision = chip_revision(port, "cvutil_FlashiSCSIFW");
    const int size = static_cast<int>(image.size());
    FlashPortId id(port);
    const CVFU_STATUS valid = cvfuValidateFirmwareImage(port.DeviceID, port.SubSystemID, port.SubVendorID,
                                                        revision, size, image.data());
    if (valid == CVFU_SUCCESS)
        return cnaCVFUStatusToIscsiMgrStatus(
            cvfuUpdateFirmwareImage2(id, port.DeviceID, static_cast<int>(revision), port.SubSystemID,
                                     port.SubVendorID, board_name(port).c_str(), size, image.data(),
                                     reinterpret_cast<CVFU_UPDATE_STATUS_HANDLER>(progress)));

    // Bare firmware does not say which chip it is for, and the check below is the 9320's.
    if (is_third_generation(port.hbaModel)) return cnaCVFUStatusToIscsiMgrStatus(valid);
    FlashLayoutTableEntry region;
    GetGen2FlashLayoutEntry(port, revision < kR7vC0 ? kRegionOldNicFirmware : kRegionNicFirmware, region);
    if (image.size() >= region.size || !is_bare_firmware(image)) return cnaCVFUStatusToIscsiMgrStatus(valid);
    if (Status status = write_raw(port, region.begin_address, image)) return status;
    return read_back_raw(port, region.begin_address, image);
}

Status compare_flash_with(Slot& port, base::Bytes image) {
    const u32 revision = chip_revision(port, "SDValidateCardFlashiSCSIBuffer");
    FlashPortId id(port);
    // Under the name that an update writes into the boot code.
    return cnaCVFUStatusToIscsiMgrStatus(cvfuPostValidateFirmwareImage(
        id, port.DeviceID, port.SubSystemID, port.SubVendorID, revision, board_name(port).c_str(),
        static_cast<int>(image.size()), image.data()));
}

Status test_flash_write(Slot& port, u8 region_code) {
    if (region_code == kRegionWholeFlash)
        return FAIL(ISCSI_NOT_SUPPORTED, kErrors, "SDTestNVRAMFlashWrite: region=0xFF not supported YET..\n");
    if (!port.converged())
        return FAIL(ISCSI_WRONG_MODEL, kErrors, "SDTestNVRAMFlashWrite: not supported prior to r7v\n");
    if (Status status = updateGen2FlashLayoutTable(port))
        return FAIL(status, kErrors, "SDTestNVRAMFlashWrite: Get FLT failed with error %u\n", status);

    std::optional<Status> result;
    for (const FlashLayoutTableEntry& region : std::array(port.layout)) {
        if (region.size == 0 || (region_code != kRegionNone && region.region_code != region_code)) continue;
        const Status status = rewrite_region(port, region.region_code, region.size);
        if (result.value_or(ISCSI_OK) == ISCSI_OK) result = status;
    }
    return result.value_or(ISCSI_INVALID_PARAMETER);  // the adapter has no such region
}

}  // namespace iscsi
