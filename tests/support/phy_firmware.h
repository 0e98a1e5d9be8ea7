// Files for the PHY: its firmware, in Intel HEX, and its settings.
#pragma once
#include "base/checksum.h"
#include "base/names.h"

inline std::string hex_line(u16 address, std::vector<u8> data, u8 type = 0) {
    data.insert(data.begin(), {static_cast<u8>(data.size()), static_cast<u8>(address >> 8),
                               static_cast<u8>(address), type});
    data.push_back(static_cast<u8>(-base::sum8(data)));
    return ":" + base::hex_pairs(data, "") + "\r\n";
}
inline const std::string kLastHexLine = hex_line(0, {}, 1);

// Blocks of 64 bytes, all of one value, which the simulated PHY then reports as its versions.
inline std::string phy_firmware(int blocks, u8 version) {
    std::string text;
    for (int half = 0; half < 2 * blocks; ++half)
        text += hex_line(static_cast<u16>(0x400 + 32 * half), std::vector<u8>(32, version));
    return text + kLastHexLine;
}

// The global NVRAM, which has them; `board` is a subsystem id, or 0.
inline std::string global_nvram(const std::string& settings, const std::string& board) {
    std::string text =
        "Signature [\"4\"] = \"KXP \"\nReserved [0-4294967295] = 0\nEDC settings [0-65535] = " + settings +
        "\nsubsystem device ID [0-65535] = " + board + "\n";
    for (int at = 12; at < 510; at += 2) text += "Reserved [0-65535] = 0\n";
    return text + "checksum [0-65535] = 1234\n";
}
