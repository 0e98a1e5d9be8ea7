#include "nicmgr/backend/sd/transceiver.h"

#include <bit>

#include "nicmgr/backend/sd/ports.h"
#include "nicmgr/ground/trace.h"

using namespace base::transceiver;

namespace {
// CNA_DMI_ENVIRONMENT is five of these, in the order of the quantities.
struct SensorBlock {
    CNA_BOOLEAN valid;
    Level level;
    u8 reserved[2];
    Sensor sensor;
};
constexpr const char* kSensorNames[] = {"Temp", "Voltage", "TxBias", "TxPower", "RxPower"};

template <std::size_t N>
void copySFPString(char (&field)[N], const char* name, Place place, const Image& pages) {
    std::string text = base::text_at(pages, place.offset, place.length);
    text.erase(text.find_last_not_of(' ') + 1);
    base::set_field(field, text);
    LOG_DEBUG("TransceiverDMIData::Media::%s=%s", name, field);
}
}  // namespace

CNA_STATUS sdGetTransceiverDMIData(Port& port, Image& pages) {
    if (port.accessMode != AccessMode::Sd) return CNA_STATUS_NOT_SUPPORTED;
    if (CNA_STATUS status = sdGetOwnFunction(port)) {
        LOG_ERROR("sdGetOwnFunction() failed with error %u:%s", WITH_TEXT(status));
        return status;
    }
    pages = {};
    const u32 status = sdSDGetSFPData(port.device->handle(), 0, pages.data(), static_cast<u32>(pages.size()));
    if (status) LOG_ERROR("Error reading SFP Port Diagnostic data: %u:%s", WITH_FC_TEXT(status));
    return status ? CNA_STATUS_NO_TRANSCEIVER : CNA_STATUS_OK;
}

CNA_DMI_MEDIA media_of(const Image& pages) {
    CNA_DMI_MEDIA media{};
    copySFPString(media.Vendor, "Vendor", kVendorName, pages);
    copySFPString(media.PartNumber, "PartNumber", kPartNumber, pages);
    copySFPString(media.Revision, "Revision", kRevision, pages);
    copySFPString(media.SerialNumber, "SerialNumber", kSerialNumber, pages);
    base::store_bytes(media.VendorOUI, 0, kVendorOui.in(pages));
    media.IsCorvaneSFP = is_makers_own(pages);
    const auto type = std::ranges::find_if(EthernetTypeTbl,
                                           [&](const Code& row) { return row.code & pages[kEthernetCodes]; });
    if (type != std::end(EthernetTypeTbl)) {
        base::set_field(media.MediaType, type->label);
        media.Speed = 10000;
    }
    LOG_DEBUG("TransceiverDMIData::Media::MediaType=%s, Speed=%u", media.MediaType, media.Speed);
    return media;
}

CNA_DMI_ENVIRONMENT sensors_of(const Image& pages) {
    if (!has_diagnostics(pages)) return {};
    SensorBlock blocks[std::size(kQuantities)];
    for (std::size_t i = 0; i < std::size(blocks); ++i) {
        const Quantity quantity = kQuantities[i];
        const Calibration calibration =
            is_internally_calibrated(pages) ? kUncalibrated : external_calibration(pages, quantity);
        LOG_DEBUG("TransceiverDMIData::Sensor::%s slope=%.03f", kSensorNames[i], calibration.slope());
        LOG_DEBUG("TransceiverDMIData::Sensor::%s offset=%.03f", kSensorNames[i], calibration.offset());
        const Sensor sensor = read_sensor(pages, quantity, calibration);
        blocks[i] = {
            CNA_TRUE, has_alarm_flags(pages) ? flagged_level(pages, quantity) : level_of(sensor), {}, sensor};
    }
    return std::bit_cast<CNA_DMI_ENVIRONMENT>(blocks);
}
