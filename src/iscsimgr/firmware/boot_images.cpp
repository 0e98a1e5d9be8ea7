#include "iscsimgr/firmware/boot_images.h"

#include "base/host.h"
#include "base/rom.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/records/boot_code.h"
#include "iscsimgr/route/flash_areas.h"
#include "iscsimgr/route/flash_regions.h"

namespace iscsi {

namespace {
using namespace std::chrono_literals;

// Goes through the chain, and never beyond the place that the flash has for it.
class FlashChain {
  public:
    explicit FlashChain(Slot& port) : port_(port) {
        if (!port.converged()) return;
        FlashLayoutTableEntry region;
        GetGen2FlashLayoutEntry(port, kRegionIscsiBoot, region);
        item_ = PASSTHRU_RAW_FLASH;
        start_ = region.begin_address;
        room_ = region.size;
    }

    // On to the next image; after the last one there is none.
    Status next() {
        offset_ += header.imageLength;
        const Status missing = offset_ == 0 ? ISCSI_NO_BOOT_CODE : ISCSI_BAD_BOOT_CHECKSUM;
        if (room_ - offset_ < kBootHeaderSize) return missing;
        u8 head[kBootHeaderSize];
        if (Status status = read_item(port_, item_, head, start_ + offset_))
            return FAIL(ISCSI_FAILED, kErrors,
                        "cvutil_GetBootcodeHeaderByTypeOrPosition: get passthru failed, rc = %x\n", status);
        const auto found = cvutil_getBootcodeHeaderVals(head);
        if (!found || found->imageLength > room_ - offset_)
            return FAIL(missing, kErrors, "cvutil_GetBootCodeImage: get bootcode header failed\n");
        header = *found;
        return ISCSI_OK;
    }

    Status cvutil_GetBootCodeImage(std::vector<u8>& image) const {
        image.assign(header.imageLength, 0);
        const Status status = in_chunks(header.imageLength, Commit::Never, [&](const Chunk& chunk) {
            const Status read = read_item(port_, item_, std::span(image).subspan(chunk.offset, chunk.length),
                                          start_ + offset_ + chunk.offset);
            if (!feature2(ISCSI_FEATURE2_NO_FLASH_PAUSE)) base::host::wait(100ms);
            return read;
        });
        if (status == ISCSI_OK) return ISCSI_OK;
        return FAIL(port_.converged() ? status : ISCSI_FAILED, kErrors, "Error in getting full bios...%d\n",
                    status);
    }

    BootcodeHeaderVals header = {};

  private:
    Slot& port_;
    u32 item_ = PASSTHRU_BOOTCODE_IMAGE, start_ = 0, room_ = kBootCodeRoom;
    u32 offset_ = 0;
};
}  // namespace

Status checksum_boot_code(Slot& port) {
    std::vector<u8> image;
    for (FlashChain chain(port); !chain.header.last;) {
        if (Status status = chain.next()) return status;
        // A multiboot update fits FCode and EFI images to the adapter, and gives only the BIOS a new
        // checksum.
        if (port.converged() && chain.header.codeType != base::kRomBios) continue;
        if (Status status = chain.cvutil_GetBootCodeImage(image)) return status;
        if (Status status = cvutil_bootCodeCheckSum(image)) return status;
    }
    return ISCSI_OK;
}

Status erase_boot_code(const Slot& port) {
    return cvutil_setFlashImage(port, FlashArea::BootCode, std::vector<u8>(0x10000));
}

void cvutil_GetBootcodeVersion(Slot& port, BootcodeInfo& info) {
    TRACE(kDetails, "Enter: cvutil_GetBootcodeVersion\n");
    FlashChain chain(port);
    const BootcodeHeaderVals& header = chain.header;
    do {
        if (header.last || chain.next() != ISCSI_OK) return;
    } while (header.codeType != base::kRomBios && header.codeType != base::kRomEfi);

    info.CodeType = header.codeType == base::kRomBios ? ISCSI_BOOT_CODE_BIOS : ISCSI_BOOT_CODE_EFI;
    info.MajorVersion = header.revisionHigh;
    info.MinorVersion = header.revisionLow;
    if (header.codeType == base::kRomBios) {
        TRACE(kDetails, "cvutil_GetBootcodeVersion-Searching for full Version String\n");
        std::vector<u8> image;
        if (chain.cvutil_GetBootCodeImage(image) == ISCSI_OK)
            base::set_field(info.VersionText, boot_version_text(image));
        TRACE(kDetails, "cvutil_GetBootcodeVersion-Full Version String=%s\n", info.VersionText);
    }
    TRACE(kDetails, "Exit: cvutil_GetBootcodeVersion, statusRet = %#x\n", ISCSI_OK);
}

Status get_boot_versions(Slot& port, IscsiBootVersions& versions) {
    FlashLayoutTableEntry region;
    if (Status status = GetGen2FlashLayoutEntry(port, kRegionIscsiBoot, region)) return status;
    std::vector<u8> chain(std::min(region.size, kBootCodeRoom));
    if (Status status = read_from_region(port, kRegionIscsiBoot, 0, chain))
        return FAIL(status, kErrors, "Error Reading iSCSI Boot Region in Flash, status=0x%x\n", status);
    return list_boot_versions(chain, versions);
}

}  // namespace iscsi
