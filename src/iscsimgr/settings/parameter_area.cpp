#include "iscsimgr/settings/parameter_area.h"

#include "base/checksum.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
constexpr u32 kChecksum = 2046;

Status store_one_by_one(const Slot& port, std::span<const Parameter> parameters,
                        const ParameterLines& lines) {
    Status first_failure = ISCSI_OK;
    for (const auto& [offset, value] : parameters) {
        const Status status = status_of(write_nvram(port, offset, value),
                                        {lines.not_sent, lines.not_done, ISCSI_MAILBOX_FAILED, lines.unread});
        if (first_failure == ISCSI_OK) first_failure = status;
    }
    return first_failure;
}

Status write_parameter_image(Slot& port, const ParameterImage& image) {
    if (port.converged()) return cvutil_setFlashInRegion(port, kRegionIscsiParameters, image);
    return tdr::Set7xxxNVRamData(port, 0, 0, sizeof image, image.data());
}
}  // namespace

Status store_parameters(Slot& port, std::span<const Parameter> parameters, const ParameterLines& lines) {
    if (takes_single_parameters(port)) return store_one_by_one(port, parameters, lines);

    ParameterImage image;
    if (Status status = read_parameter_image(port, image))
        return FAIL(status, kErrors, lines.not_read, status);
    for (const auto& [offset, value] : parameters) base::store_bytes(image, offset, value);
    const u16 checksum = cvutil_bufferCheckSum(image);
    TRACE(kDetails, lines.checksums, base::load_le16(image, kChecksum), checksum);
    base::store_le16(image, kChecksum, checksum);
    if (Status status = write_parameter_image(port, image))
        return FAIL(status, kErrors, lines.not_written, status);
    return ISCSI_OK;
}

Status read_parameter_image(Slot& port, ParameterImage& image) {
    if (port.converged()) return read_from_region(port, kRegionIscsiParameters, 0, image);
    return cvutil_GetHBA_NVRAM(port, image, 0);
}

u16 cvutil_bufferCheckSum(const ParameterImage& image) {
    return static_cast<u16>(-base::sum16(std::span(image).first(kChecksum)));
}

}  // namespace iscsi
