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

Status cvutil_CopyFLASHFWImage(const Slot& port, FlashArea to) {
    const u32 option = to == FlashArea::PrimaryFirmware;
    const Answer answer = OSD_ioctl(port, {INT_CC_COPY_FW_FLASH, 0, base::bytes_of_record(option)});
    const bool refused =
        answer.header.Status == kCopyRefused || cvutil_CheckVendorSpecificStat(answer.header) == kCopyRefused;
    return answer.status != ISCSI_OK && refused ? kCopyRefused : answer.status;
}

// The driver copies the image that has just been written; where it cannot, the file is written once more.
Status fill_other_image(const Slot& port, FlashArea other, base::Bytes image) {
    const Status status = cvutil_CopyFLASHFWImage(port, other);
    return status == ISCSI_OK || status == kCopyRefused ? status : write_area(port, other, image);
}
}  // namespace

Status update_both_firmware_images(const Slot& port, base::Bytes image) {
    // A file that is too long would fail in the one image, and then spoil the other too.
    if (!is_firmware_for(port.hbaModel, image) || image.size() > firmware_room(port.hbaModel))
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "cvutil_UpdateFlash: validate header failed\n");

    const Status status = write_area(port, FlashArea::PrimaryFirmware, image);
    if (status == ISCSI_OK) return fill_other_image(port, FlashArea::SecondaryFirmware, image);
    if (status == ISCSI_INVALID_PARAMETER) return status;
    if (write_area(port, FlashArea::SecondaryFirmware, image) != ISCSI_OK) return ISCSI_FILE_ERROR;
    return fill_other_image(port, FlashArea::PrimaryFirmware, image);
}

Status update_boot_code(Slot& port, std::vector<u8>& image) {
    HbaChipProperty chip{};
    if (get_chip_property(port, chip) != ISCSI_OK) return ISCSI_MINUS_ONE;
    if (Status status = fit_boot_code(image, {port.hbaModel, chip.SubVendorID, chip.BoardID, chip.BoardName}))
        return FAIL(status, kErrors, "cvutil_flashCorvaneFW: checksum failed, rc = %x\n", status);
    // An image "for any 76xx" passes that check on a converged adapter too, which has no such area.
    if (port.converged() || image.size() > kBootCodeRoom)
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors,
                    "cvutil_UpdateFlash: validate bootcode header failed.\n");
    if (Status status = write_area(port, FlashArea::BootCode, image)) return status;
    return checksum_boot_code(port);
}

}  // namespace iscsi
