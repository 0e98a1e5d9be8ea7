// The PCI subsystem of a board, which names it, and the boards that are exceptions in flash updates.
#pragma once
#include "base/maker.h"
#include "core/board/device.h"

struct Subsystem {
    u16 vendor, device;
    bool operator==(const Subsystem&) const = default;
};
// As the PCI function tells them, and as the port's NVRAM has them.
inline Subsystem pci_subsystem(const SDMDevice& port) {
    return {port.DeviceChipProperty.SubVendorID, port.DeviceChipProperty.SubSystemID};
}
inline Subsystem nvram_subsystem(const SDMDevice& port) {
    constexpr u32 kVendorVariable = 127, kDeviceVariable = 128;
    auto variable = [&](u32 id) {
        return static_cast<u16>(SDGetVariableValue(port.DeviceHandle, port.DeviceCurrentNVRAM.data(), id));
    };
    return {variable(kVendorVariable), variable(kDeviceVariable)};
}

constexpr Subsystem BiosUpdateBlockedSubsystems[] = {{MakerPciVendorId, 0x02B0}, {KeshVendorId, 0x0B30}};
constexpr Subsystem EdcAdapterSubsystem = {MakerPciVendorId, 0x010F};  // its image holds PHY firmware, too
constexpr Subsystem ChipNameSuffixSubsystem = {VornVendorId, 0x0C20};  // boot code knows its chip as "6440S"
