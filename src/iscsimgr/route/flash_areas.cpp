#include "iscsimgr/route/flash_areas.h"

#include <memory>

#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
u32 item_of(FlashArea area) {
    return area == FlashArea::PrimaryFirmware     ? PASSTHRU_FW_IMAGE1
           : area == FlashArea::SecondaryFirmware ? PASSTHRU_FW_IMAGE2
                                                  : PASSTHRU_BOOTCODE_IMAGE;
}

// The item word under which the low-level library finds a firmware image.
u32 cvutil_GetDevRawFlashOffset(const Slot& port, FlashArea area) {
    constexpr u32 kSecondaryFirmwareAddress = 0x140000;
    if (port.converged()) return item_of(area);
    return area == FlashArea::PrimaryFirmware ? PASSTHRU_FW_IMAGE1 + primary_firmware_address(port.hbaModel)
                                              : kSecondaryFirmwareAddress;
}
}  // namespace

Status cvutil_GetFLASH(const Slot& port, FlashArea area, std::vector<u8>& head) {
    auto record = std::make_unique<DataPassthruRecord>();
    record->areaType = area == FlashArea::PrimaryFirmware ? 1 : 2;  // a read numbers them otherwise
    record->dataLen = kLargestItem;
    record->TypeOffset = by_route(
        port, [&] { return item_of(area); }, [&] { return cvutil_GetDevRawFlashOffset(port, area); });
    if (Status status = fetch_passthru(port, *record))
        return FAIL(status, kErrors, "cvutil_GetFLASH: ioctl failed, rc = %x\n", status);
    if (record->areaType != 1 && record->areaType != 2 && record->areaType != 5)
        return FAIL(ISCSI_INVALID_REQUEST, kErrors, "cvutil_GetFLASH() failed, invalid area type = 0x%x\n",
                    record->areaType);
    head.assign(std::begin(record->data), std::end(record->data));
    TRACE(kDetails, "Exit: cvutil_GetFLASH: ret = %x\n", ISCSI_OK);
    return ISCSI_OK;
}

Status cvutil_setFlashImage(const Slot& port, FlashArea area, base::Bytes image) {
    const Status status = in_chunks(static_cast<u32>(image.size()), Commit::AtEnd, [&](const Chunk& chunk) {
        return send_passthru(port, static_cast<u32>(area), item_of(area) + chunk.offset, chunk.options,
                             image.subspan(chunk.offset, chunk.length));
    });
    if (status != ISCSI_OK) return FAIL(status, kErrors, "cvutil_setFlashImage: ioctl failed.\n");
    TRACE(kDetails, "Exit: cvutil_setFlashImage: ret = %x\n", status);
    return status;
}

}  // namespace iscsi
