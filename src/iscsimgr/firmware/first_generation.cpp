#include "iscsimgr/firmware/first_generation.h"

#include "iscsimgr/firmware/boot_images.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/chip.h"
#include "iscsimgr/records/boot_code.h"
#include "iscsimgr/records/download_header.h"
#include "iscsimgr/route/flash_areas.h"

namespace iscsi {

namespace {
constexpr Status kCopyRefused = 11;  // callers know the bare number

Status write_area(const Slot& port, FlashArea area, base::Bytes image) {
    const Status status = cvutil_setFlashImage(port, area, image);
    if (status != ISCSI_OK) TRACE(kErrors, "cvutil_UpdateFlash: set flash image failed\n");
    return status;
}

// Such as from an update that failed with the secondary one.
bool has_primary_image(const Slot& port, base::Bytes image) {
    const u32 start = port.isTDRAPIMode ? primary_firmware_address(port.hbaModel) : 0;
    std::vector<u8> present(image.size());
    return read_long_item(port, PASSTHRU_FW_IMAGE1, start, present) == ISCSI_OK &&
           std::ranges::equal(present, image);
}

// The driver copies the primary image, or tells that it does not.
Status cvutil_CopyFLASHFWImage(const Slot& port) {
    const u32 to_secondary = 0;
    const Answer answer = OSD_ioctl(port, {INT_CC_COPY_FW_FLASH, 0, base::bytes_of_record(to_secondary)});
    const bool refused =
        answer.header.Status == kCopyRefused || cvutil_CheckVendorSpecificStat(answer.header) == kCopyRefused;
    return answer.status != ISCSI_OK && refused ? kCopyRefused : answer.status;
}
}  // namespace

Status update_both_firmware_images(const Slot& port, base::Bytes image) {
    // A file that is too long would fail in the one image, and then spoil the other too.
    if (!is_firmware_for(port.hbaModel, image) || image.size() > firmware_room(port.hbaModel))
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "cvutil_UpdateFlash: validate header failed\n");

    // At each moment one image may be the only one that the adapter can start: the secondary until the
    // primary is whole, and then the primary.
    Status status = ISCSI_OK;
    if (!has_primary_image(port, image)) status = write_area(port, FlashArea::PrimaryFirmware, image);
    if (status != ISCSI_OK) status = write_area(port, FlashArea::PrimaryFirmware, image);
    if (status != ISCSI_OK) return status == ISCSI_INVALID_PARAMETER ? status : ISCSI_FILE_ERROR;

    status = cvutil_CopyFLASHFWImage(port);
    if (status == ISCSI_OK || status == kCopyRefused) return status;
    return write_area(port, FlashArea::SecondaryFirmware, image);
}

Status update_boot_code(Slot& port, std::vector<u8>& image) {
    HbaChipProperty chip{};
    if (get_chip_property(port, chip) != ISCSI_OK) return ISCSI_MINUS_ONE;
    if (Status status =
            fit_boot_code(image, {port.hbaModel, chip.SubVendorID, chip.BoardID, port.OEMModelStr}))
        return FAIL(status, kErrors, "cvutil_flashCorvaneFW: checksum failed, rc = %x\n", status);
    // An image "for any 76xx" passes that check on a converged adapter too, which has no such area.
    if (port.converged() || image.size() > kBootCodeRoom)
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors,
                    "cvutil_UpdateFlash: validate bootcode header failed.\n");
    if (Status status = write_area(port, FlashArea::BootCode, image)) return status;
    return checksum_boot_code(port);
}

}  // namespace iscsi
