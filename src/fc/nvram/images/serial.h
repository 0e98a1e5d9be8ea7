// Programs a board's serial number into a port's name, over a fresh image from the board's own definition
// file.
#pragma once
#include <optional>
#include <string>

#include "port/templates/builders.h"

struct NovramOptions {
    std::optional<u32> serial;  // without one, the number of the board's VPD
    u32 date_code = 0;
    bool multi_port = false;
};

// Thirteen characters: three of any kind, a date code of four, then a00000 to u97151.
enum class SerialFault { None, TooShort, TooLong, BadLetter, BadDigits, TooLarge };
SerialFault validateSerialNumber(const std::string& text, NovramOptions& options);

int programAdapterNOVRAM(SDMDevice& port, const NovramOptions& options);

// The same encoding in the port name of any image.
void updateNOVRAMBuffer(NvramImage& image, const SerialNumber& serial);
