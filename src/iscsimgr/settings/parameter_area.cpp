#include "iscsimgr/settings/parameter_area.h"

#include "base/checksum.h"
#include "base/soundness.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
constexpr u32 kChecksum = 2046;

// An erased NVRAM has lost the card's addresses, too.
Status check_not_lost(const Slot& port, base::Bytes area) {
    if (port.converged() || !base::is_erased(area)) return ISCSI_OK;
    return FAIL(ISCSI_INVALID_INIT_DATA, kErrors,
                "The adapter's NVRAM is erased, and stays as it is. %s loads a saved copy.\n",
                port.isTDRAPIMode ? "IFTDRSet7xxxNVRamData" : "SDSetDataPassthru");
}

Status read_nvram_image(const Slot& port, std::vector<u8>& nvram) {
    nvram.resize(nvram_places(port.hbaModel).size);
    return cvutil_GetHBA_NVRAM(port, nvram, 0);
}

// The firmware renews the checksum last, so a value has not arrived without it.
Status replace_value(const Slot& port, const Parameter& parameter, const ParameterLines& lines) {
    const auto read = [&](base::MutableBytes present) {
        std::vector<u8> nvram;
        if (Status status = read_nvram_image(port, nvram)) return status;
        const bool shows_checksum = nvram.size() > kChecksum;  // of a 7610's, the driver gives a quarter
        if (!shows_checksum || base::sum16(nvram) != 0) return ISCSI_FAILED;
        return cvutil_GetHBA_NVRAM(port, present, parameter.offset);
    };
    const auto write = [&](base::Bytes value) {
        return status_of(write_nvram(port, parameter.offset, value), {.not_sent = lines.not_sent,
                                                                      .not_done = lines.not_done,
                                                                      .refused = ISCSI_MAILBOX_FAILED,
                                                                      .unread = lines.unread});
    };
    std::vector<u8> old(parameter.value.size());
    if (Status status = cvutil_GetHBA_NVRAM(port, old, parameter.offset)) return status;
    return replace({read, write}, old, parameter.value);
}

Status store_one_by_one(const Slot& port, std::span<const Parameter> parameters,
                        const ParameterLines& lines) {
    std::vector<u8> nvram;
    if (Status status = read_nvram_image(port, nvram)) return status;
    if (Status status = check_not_lost(port, nvram)) return status;
    Status first_failure = ISCSI_OK;
    for (const Parameter& parameter : parameters) {
        const Status status = replace_value(port, parameter, lines);
        if (first_failure == ISCSI_OK) first_failure = status;
    }
    return first_failure;
}

Place image_place(Slot& port) {
    if (port.converged()) return region_place(port, kRegionIscsiParameters);
    return {[&](base::MutableBytes present) { return cvutil_GetHBA_NVRAM(port, present, 0); },
            [&](base::Bytes image) {
                return tdr::Set7xxxNVRamData(port, 0, 0, static_cast<u32>(image.size()), image.data());
            }};
}
}  // namespace

Status store_parameters(Slot& port, std::span<const Parameter> parameters, const ParameterLines& lines) {
    if (takes_single_parameters(port)) return store_one_by_one(port, parameters, lines);

    const Place place = image_place(port);
    ParameterImage old;
    if (Status status = place.read(old)) return FAIL(status, kErrors, lines.not_read, status);
    if (Status status = check_not_lost(port, old)) return status;
    ParameterImage image = base::is_erased(old) ? ParameterImage{} : old;  // nobody has set any yet
    for (const auto& [offset, value] : parameters) base::store_bytes(image, offset, value);
    const u16 checksum = cvutil_bufferCheckSum(image);
    TRACE(kDetails, lines.checksums, base::load_le16(image, kChecksum), checksum);
    base::store_le16(image, kChecksum, checksum);
    if (Status status = replace(place, old, image)) return FAIL(status, kErrors, lines.not_written, status);
    return ISCSI_OK;
}

u16 cvutil_bufferCheckSum(const ParameterImage& image) {
    return static_cast<u16>(-base::sum16(std::span(image).first(kChecksum)));
}

}  // namespace iscsi
