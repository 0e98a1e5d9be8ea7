#include "sim/machine/chip/port.h"

#include "base/checksum.h"
#include "base/converged.h"
#include "base/maker.h"
#include "base/text.h"
#include "sim/machine/chip/boot.h"
#include "sim/machine/chip/nvram.h"

namespace sim {

base::Mac mac_of(const FcFunction& port) {
    base::Mac mac;
    std::copy_n(port.port_name.bytes.begin() + 2, mac.bytes.size(), mac.bytes.begin());
    return mac;
}

std::vector<u8> new_port_nvram(const ChipFacts& chip, const FcFunction* port) {
    auto image = new_nvram(places_of(chip, 0).nvram.size);
    set_variable(image, kSubvendorVariable, chip.subvendor);
    set_variable(image, kSubdeviceVariable, chip.subdevice);
    if (port) {
        for (u32 i = 0; i < 8; ++i) {
            set_variable(image, kPortNameVariable + i, port->port_name.bytes[i]);
            set_variable(image, kNodeNameVariable + i, port->node_name.bytes[i]);
        }
        if (converged_function(port->device).protocol == Protocol::Fcoe)
            for (u32 place : {64, 352}) base::store_bytes(image, place, mac_of(*port).bytes);
    }
    set_checksum(image);
    return image;
}

std::vector<u8> new_vpd(const ChipFacts& chip, Vpd form) {
    auto version = [](const std::string& text, const char* pattern) {
        auto [major, minor, sub, build] = version_numbers(text);
        return base::format(pattern, major, minor, sub);
    };
    // Updates store new versions in the length that stands here.
    const std::string date = chip.serial.substr(std::min<std::size_t>(3, chip.serial.size()), 4);
    std::vector<std::pair<const char*, std::string>> keywords = {
        {"PN", base::format("P%04X-01", chip.subdevice)},
        {"EC", date},
        {"SN", chip.serial},
        {"MN", base::format("%04X", MakerPciVendorId)},
        {"V0", "PW=15W"},
        {"V1", version(chip.efi, "%02u.%02u")},
        {"V2", date},
        {"V3", version(chip.firmware, "%02u.%02u.%02u")},
        {"V4", version(chip.bios, "%02u.%02u")},
        {"V5", version(chip.fcode, "%02u.%02u")},
        {"FN", base::format("%04X%04X", chip.subvendor, chip.subdevice)},
        {"YA", "N/A"},
        {"RM", version(chip.multiboot, "%02u%02u%02u")},
    };
    if (chip.subvendor == VornVendorId)
        keywords.push_back({"VV", version(chip.multiboot, "FFV%02u.%02u.%02u")});

    if (form == Vpd::Short) keywords.resize(4);

    std::string text = "\x82\x2C";
    text += '\0';
    text += base::format("%-44.44s", chip.description.c_str());
    std::string fields;
    for (const auto& [keyword, value] : keywords) {
        fields += keyword;
        fields += static_cast<char>(value.size());
        fields += value;
    }
    fields += "RV\x01";
    fields += '\0';
    text += '\x90';
    text += static_cast<char>(fields.size() & 0xFF);
    text += static_cast<char>(fields.size() >> 8);
    text += fields;
    text.back() = static_cast<char>(-base::sum8(base::bytes_of(text)));
    text += '\x78';
    auto bytes = base::bytes_of(text);
    return {bytes.begin(), bytes.end()};
}

std::vector<u8> new_transceiver(const ChipFacts& chip, const FcFunction& port) {
    std::vector<u8> memory(512);
    base::MutableBytes identity = base::MutableBytes(memory).first(256), readings(identity.data() + 256, 256);

    const bool ethernet = converged_function(port.device).protocol == Protocol::Fcoe;
    constexpr u8 kSfp = 0x03, kSerialIdOnly = 0x04, kLc = 0x07, kTenGigabitShortRange = 0x10;
    base::store_bytes(identity, 0,
                      std::array<u8, 4>{kSfp, kSerialIdOnly, kLc, ethernet ? kTenGigabitShortRange : u8{0}});
    if (!ethernet) {
        constexpr u8 kShortDistance = 0x40, kShortwaveLaser = 0x40, kMultimode = 0x0C, kUpTo800 = 0x54,
                     kUpTo1600 = 0x70, kUpTo3200 = 0x68;
        const u8 speeds = chip.family == "tamber"   ? kUpTo3200
                          : chip.family == "orvell" ? kUpTo1600
                                                    : kUpTo800;
        base::store_bytes(identity, 7,
                          std::array<u8, 4>{kShortDistance, kShortwaveLaser, kMultimode, speeds});
    }
    identity[11] = 0x01;                                                     // 8B/10B
    base::store_bytes(identity, 12, std::array<u8, 6>{85, 0, 0, 0, 15, 7});  // 8.5 Gb/s; lengths in 10 m
    base::store_text(identity, 20, base::format("%-16.16s", port.transceiver.c_str()));
    base::store_bytes(identity, 37, MakerOuiTable[0]);
    base::store_text(identity, 40, base::format("%-16s%-4s", "SFP-850SR", "A"));
    identity[60] = 850 >> 8;
    identity[61] = 850 & 0xFF;
    identity[63] = base::sum8(identity.first(63));
    identity[65] = 0x1A;  // signals: loss, fault, disable
    base::store_text(
        identity, 68,
        base::format("%-16s%-8s", ("SFP" + chip.serial.substr(0, 12) + char('A' + port.port)).c_str(),
                     "250101"));
    base::store_bytes(identity, 92, std::array<u8, 3>{0x68, 0xF0, 0x01});  // calibrated inside, all readings
    identity[95] = base::sum8(identity.subspan(64, 31));
    base::store_text(identity, 96, base::format("%-16.16s", port.transceiver.c_str()));

    // Alarm high and low, warning high and low, then the reading.
    struct Quantity {
        u16 limits[4], reading;
    };
    constexpr Quantity kQuantities[] = {
        {{90 << 8, static_cast<u16>(-10 * 256), 85 << 8, static_cast<u16>(-5 * 256)},
         38 << 8},                              // 1/256 degree
        {{36300, 29700, 34650, 31350}, 33000},  // 0.1 mV
        {{7500, 1000, 6250, 1250}, 3600},       // 2 uA
        {{14125, 1580, 11220, 1995}, 5600},     // 0.1 uW sent
        {{14125, 300, 11220, 630}, 4400},       // and received
    };
    auto store = [&](u32 at, u16 value) {
        readings[at] = static_cast<u8>(value >> 8);
        readings[at + 1] = static_cast<u8>(value);
    };
    u32 at = 0;
    for (const Quantity& quantity : kQuantities) {
        for (u32 i = 0; i < 4; ++i) store(at * 8 + i * 2, quantity.limits[i]);
        store(96 + at * 2, quantity.reading);
        ++at;
    }
    store(68, 0x3F80);                                           // receive power: 1.0 times the reading
    for (u32 slope : {76u, 80u, 84u, 88u}) store(slope, 0x100);  // the other readings too
    readings[95] = base::sum8(readings.first(95));
    return memory;
}

}  // namespace sim
