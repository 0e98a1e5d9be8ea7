// SCSI devices by the first byte of their INQUIRY data: qualifier in bits 5-7, device type in bits 0-4.
#pragma once
#include <string>

#include "core/board/device.h"

constexpr int getPerQualType(int byte) { return (byte & 0xE0) >> 5; }
constexpr int getDeviceType(int byte) { return byte & 0x1F; }

const char* getLUNTypeString(u32 type);  // "SBC-2 Direct access block device (e.g. magnetic disk)"
std::string GetDeviceTypeStr(const SDMTarget& target);  // "Disk ", with its blank
