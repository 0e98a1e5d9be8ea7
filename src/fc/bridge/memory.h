// Reading and changing the engine's memory, for those who debug its firmware.
#pragma once
#include <vector>

#include "core/board/device.h"

struct UserConfig {
    u32 address = 0x80000000;
    u32 size = 2048;
    u32 value = 0xEF;  // of the byte to change
    u32 offset = 10;   // and its place in the range
};

// A range as it was read, which alone can be written: never more bytes, and to no other place.
struct EngineMemory {
    u32 address = 0;
    std::vector<u8> bytes;
};

// These show the bytes, and say what goes wrong.
int VestraReadMemory(const SDMDevice& port, u32 address, u32 size, EngineMemory& kept);
int ModifyVestraMemoryBuf(EngineMemory& kept, u32 value, u32 offset);
int VestraWriteMemory(const SDMDevice& port, const EngineMemory& kept);

// Reads the range and writes it back, with `modify` with one byte changed.
int VestraWriteMemoryCmdLine(const SDMDevice& port, const UserConfig& settings, bool modify);
