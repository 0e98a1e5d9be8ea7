// The memory of an optical transceiver (SFF-8472): page A0h tells what the module is, page A2h what it
// measures. Offsets count through both pages; numbers have their most significant byte first.
#pragma once
#include <array>

#include "base/bytes.h"

namespace base::transceiver {

using Image = std::array<u8, 512>;

struct Place {
    u16 offset, length;
    Bytes in(const Image& image) const { return Bytes(image).subspan(offset, length); }
};
constexpr Place kVendorName{20, 16}, kVendorOui{37, 3}, kPartNumber{40, 16}, kRevision{56, 4},
    kSerialNumber{68, 16}, kVendorSpecific{96, 32};

// Bytes of flags: the standards that the module meets.
constexpr u16 kEthernetCodes = 3, kFcLinkLength = 7, kFcTechnology = 8, kFcMedia = 9, kFcSpeed = 10;

// Bits of kEthernetCodes, all of 10 Gb/s.
struct Code {
    u8 code;
    const char* label;
};
constexpr Code EthernetTypeTbl[] = {{0x10, "10G Base-SR"}, {0x20, "10G Base-LR"}, {0x40, "10G Base-LRM"}};

bool is_makers_own(const Image& image);
bool has_diagnostics(const Image& image);
bool is_internally_calibrated(const Image& image);
bool has_alarm_flags(const Image& image);

// In degrees Celsius, volts, milliamperes, milliwatts and milliwatts.
enum class Quantity : u8 { Temperature, Voltage, TxBias, TxPower, RxPower };
constexpr Quantity kQuantities[] = {Quantity::Temperature, Quantity::Voltage, Quantity::TxBias,
                                    Quantity::TxPower, Quantity::RxPower};

// A polynomial over the counts that the module reports: terms[i] is the factor of count^i. All quantities but
// the received power have an offset and a slope alone.
struct Calibration {
    std::array<float, 5> terms{};
    float offset() const { return terms[0]; }
    float slope() const { return terms[1]; }
};
constexpr Calibration kUncalibrated{{0, 1, 0, 0, 0}};
Calibration external_calibration(const Image& image, Quantity quantity);  // the constants in the module

struct Sensor {
    float value, high_alarm, low_alarm, high_warning, low_warning;
};
Sensor read_sensor(const Image& image, Quantity quantity, const Calibration& calibration);

enum class Level : u8 { HighAlarm = 1, HighWarning, Normal, LowWarning, LowAlarm };
Level level_of(const Sensor& sensor);                        // a value on a threshold is beyond it
Level flagged_level(const Image& image, Quantity quantity);  // as the module's own flags tell

}  // namespace base::transceiver
