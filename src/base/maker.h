// The maker's vendor ids, address prefixes, names and versions, and the vendor ids of boards made for others.
#pragma once
#include <array>

#include "base/types.h"

// PCI vendor id of all functions from the R7V line on, and subsystem vendor id of the maker's own boards.
constexpr u16 MakerPciVendorId = 0xC04A;

// Subsystem vendor ids of boards made for others.
constexpr u16 KeshVendorId = 0x4B53;
constexpr u16 VornVendorId = 0x56E7;
constexpr u16 OxaVendorId = 0x0A5D;
constexpr u16 TarvoVendorId = 0x7A56;
constexpr u16 CrovexVendorId = 0xC50E;
constexpr u16 SingleBiosVendorId1 = 0x5B11;
constexpr u16 SingleBiosVendorId2 = 0x5B12;
constexpr u16 SingleBiosVendorId3 = 0x5B13;

// The NIC chip line: PCI vendor id of R7 chips, subsystem vendor id of own R7 boards, and the upper half of
// the section signatures 0x40760000 to 0x40760003 in flash images.
constexpr u16 NicChipVendorId = 0x4076;

// The maker's address prefixes; all own ports carry the first. Port names hold its first two bytes at 2
// and 3.
constexpr std::array<std::array<u8, 3>, 5> MakerOuiTable = {{
    {0xB4, 0xC0, 0x4A},
    {0xB4, 0xC0, 0x4B},
    {0xB4, 0xC0, 0x4C},
    {0xB4, 0xC0, 0x4D},
    {0xB4, 0xC0, 0x4E},
}};

// Names and versions shown to users.
#define APP_NAME "Corvane Brevan"
#define APP_DESCRIPTION "Corvane FC/FCoE Common Library"
#define MAKER_NAME "Corvane Corporation"
struct Version {
    int major, minor, sub, build;
    constexpr int number() const { return major << 24 | minor << 16 | sub << 8 | build; }
};
constexpr Version AppVersion = {2, 0, 0, 1};
#define XML_SCHEMA_VERSION "2.0"
#define AGENT_VERSION "1.00.1280-22"
constexpr Version FailoverApiVersion = {3, 0, 1, 9};

#define BRIDGE_CHIP_FAMILY "VSTRA"  // in the firmware files of the FCoE bridge engine
