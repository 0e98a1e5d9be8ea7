#include "iscsimgr/firmware/boot_rom.h"

#include "iscsimgr/records/boot_code.h"
#include "iscsimgr/records/download_header.h"
#include "iscsimgr/route/flash_areas.h"

namespace iscsi {

Status cvutil_UpdateiSCSIROM(const Slot& port, const ImageFile& file) {
    constexpr Status kNoRomFile = 11;  // callers know the bare number
    // To the low-level library, this item's words would be addresses at the start of a converged chip's
    // flash.
    if (port.converged() && port.isTDRAPIMode) return ISCSI_WRONG_MODEL;
    if (!file.content)
        return FAIL(kNoRomFile, kErrors, "cvutil_UpdateiSCSIROM: bad filename = %s\n", file.path);
    std::vector<u8> image = *file.content;
    if (image.empty() || image.size() > kBootRomRoom)
        return FAIL(kNoRomFile, kErrors, "cvutil_UpdateiSCSIROM: %s rom file has bad length: %zu!\n",
                    file.path, image.size());
    if (port.converged() ? !cut_to_converged_chain(image, traits_of(port.hbaModel).device)
                         : !is_boot_rom_for(port.hbaModel, image))
        return FAIL(ISCSI_FILE_ERROR, kErrors,
                    "cvutil_UpdateiSCSIROM: %s rom file has bad addr value: 0x%x!\n", file.path,
                    image.size() < 4 ? 0 : base::load_be32(image, 0));

    const Status status = in_chunks(static_cast<u32>(image.size()), Commit::AtEnd, [&](const Chunk& chunk) {
        return write_item(port, PASSTHRU_ROM + chunk.offset,
                          std::span(image).subspan(chunk.offset, chunk.length), 0, chunk.options);
    });
    if (status == ISCSI_OK) return ISCSI_OK;
    return FAIL(ISCSI_FILE_ERROR, kErrors, "cvutil_UpdateiSCSIROM: passthru failed, rc = %x\n", status);
}

}  // namespace iscsi
