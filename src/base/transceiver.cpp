#include "base/transceiver.h"

#include <bit>
#include <cmath>
#include <limits>

namespace base::transceiver {
namespace {

constexpr std::string_view TransceiverMarker = "CORVAN";
constexpr u16 kMonitoringType = 92, kEnhancedOptions = 93;
constexpr u16 kRxPowerTerms = 312;                     // five floats, the highest power first
constexpr u16 kAlarmFlags = 368, kWarningFlags = 372;  // two bits for each quantity: high, low

struct Source {
    u16 value;
    u16 thresholds;   // high alarm, low alarm, high warning, low warning
    u16 calibration;  // slope in 256ths, offset in counts
    bool is_signed;
    double counts_per_unit;
};
constexpr Source kSources[] = {
    {352, 256, 340, true, 256},     // Quantity::Temperature
    {354, 264, 344, false, 10000},  // Voltage
    {356, 272, 332, false, 500},    // TxBias
    {358, 280, 336, false, 10000},  // TxPower
    {360, 288, 0, false, 10000},    // RxPower
};
const Source& source_of(Quantity quantity) { return kSources[static_cast<u8>(quantity)]; }

constexpr float kLargest = std::numeric_limits<float>::max();

// What is no number, as in an erased module, counts as the largest one.
float load_float(const Image& image, u64 offset) {
    float number = std::bit_cast<float>(load_be32(image, offset));
    return std::isfinite(number) ? number : std::copysign(kLargest, number);
}

}  // namespace

bool is_makers_own(const Image& image) {
    return text_at(image, kVendorSpecific.offset, TransceiverMarker.size()) == TransceiverMarker;
}
bool has_diagnostics(const Image& image) { return image[kMonitoringType] & 0x40; }
bool is_internally_calibrated(const Image& image) { return image[kMonitoringType] & 0x20; }
bool has_alarm_flags(const Image& image) { return image[kEnhancedOptions] & 0x80; }

Calibration external_calibration(const Image& image, Quantity quantity) {
    Calibration calibration;
    if (quantity == Quantity::RxPower) {
        for (u64 i = 0; i < calibration.terms.size(); ++i)
            calibration.terms[i] = load_float(image, kRxPowerTerms + sizeof(float) * (4 - i));
    } else {
        const u16 at = source_of(quantity).calibration;
        calibration.terms[0] = static_cast<i16>(load_be16(image, at + 2));
        calibration.terms[1] = load_be16(image, at) / 256.0f;
    }
    return calibration;
}

Sensor read_sensor(const Image& image, Quantity quantity, const Calibration& calibration) {
    const Source& source = source_of(quantity);
    auto at = [&](u64 offset) {
        const u16 word = load_be16(image, offset);
        const double count = source.is_signed ? static_cast<i16>(word) : word;
        double sum = 0;
        for (auto term = calibration.terms.rbegin(); term != calibration.terms.rend(); ++term)
            sum = sum * count + *term;
        return static_cast<float>(std::clamp<double>(sum / source.counts_per_unit, -kLargest, kLargest));
    };
    const u64 limits = source.thresholds;
    return {at(source.value), at(limits), at(limits + 2), at(limits + 4), at(limits + 6)};
}

Level level_of(const Sensor& sensor) {
    if (sensor.value >= sensor.high_alarm) return Level::HighAlarm;
    if (sensor.value <= sensor.low_alarm) return Level::LowAlarm;
    if (sensor.value >= sensor.high_warning) return Level::HighWarning;
    if (sensor.value <= sensor.low_warning) return Level::LowWarning;
    return Level::Normal;
}

Level flagged_level(const Image& image, Quantity quantity) {
    const u32 high = 0x8000 >> (2 * static_cast<u8>(quantity)), low = high >> 1;
    const u16 alarms = load_be16(image, kAlarmFlags), warnings = load_be16(image, kWarningFlags);
    if (alarms & high) return Level::HighAlarm;
    if (alarms & low) return Level::LowAlarm;
    if (warnings & high) return Level::HighWarning;
    if (warnings & low) return Level::LowWarning;
    return Level::Normal;
}

}  // namespace base::transceiver
