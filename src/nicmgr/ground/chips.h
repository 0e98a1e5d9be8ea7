// Chip families by PCI device id, as this interface has always told them: the lists are not those of
// base/converged.h.
#pragma once
#include "base/types.h"

enum DeviceId : u16 {
    kR7Nic = 0x0100,
    kKallorNic = 0x8000,
    kKallorFcoe = 0x9110,
    kR7VNic = 0x9115,
    kR7VFcoe = 0x9120,
    kOrvellNic = 0x9130,
    kOrvellFcoe = 0x9135,
    kBreskaNic = 0x9145,
    kBreskaFcoe = 0x9150,
};

constexpr bool isKallorDevice(u16 id) { return id == kKallorNic || id == kKallorFcoe; }
constexpr bool isR7VDevice(u16 id) { return id == kR7Nic || id == kR7VNic || id == kR7VFcoe || id == 0x9125; }
constexpr bool isOrvellDevice(u16 id) {
    return id == kOrvellNic || id == kOrvellFcoe || id == 0x9140 || id == 0x8033;
}
constexpr bool isBreskaDevice(u16 id) {
    return id == kBreskaNic || id == kBreskaFcoe || id == 0x9155 || id == 0x9160;
}
constexpr bool isR7VGenerationDevice(u16 id) { return isR7VDevice(id) || isOrvellDevice(id); }
