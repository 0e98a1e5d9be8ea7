// The PCI subsystem of a board, which names it, and the boards that are exceptions in flash updates.
#pragma once
#include "base/maker.h"
#include "core/board/device.h"

struct Subsystem {
    u16 vendor, device;
    bool operator==(const Subsystem&) const = default;
};
inline Subsystem pci_subsystem(const SDMDevice& port) {
    return {port.DeviceChipProperty.SubVendorID, port.DeviceChipProperty.SubSystemID};
}

constexpr Subsystem BiosUpdateBlockedSubsystems[] = {{MakerPciVendorId, 0x02B0}, {KeshVendorId, 0x0B30}};
constexpr Subsystem EdcAdapterSubsystem = {MakerPciVendorId, 0x010F};  // its image holds PHY firmware, too
constexpr Subsystem ChipNameSuffixSubsystem = {VornVendorId, 0x0C20};  // boot code knows its chip as "6440S"
