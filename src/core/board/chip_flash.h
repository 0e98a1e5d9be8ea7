// How the flash of each chip is updated, and the boards that are exceptions in that.
#pragma once
#include <algorithm>

#include "base/maker.h"
#include "core/board/board.h"
#include "core/board/factory_family.h"

enum class FlashUpdateMethod : int {
    Regions = 1,
    Bios = 2,
    DaskenBios = 3,
    OldestBios = 4,
    WrongHost = 5,
    UnknownChip = 6,
    Unsupported = 7,
    ExpressRegions = 8,  // 2 Gb PCI Express
    Kallor = 9,
    R7V = 10,
    Orvell = 11,
    Breska = 12,
    Tamber = 13,
    WrongDriver = 120,
};

struct ChipFlash {
    // What VMware's own driver does not let happen.
    enum InBox : u8 { kAllWorks, kNoUpdate, kNoUpdateOrSave };
    // The versions that decide whether the wizard updates an adapter.
    enum Compared : u8 { kBios, kComponents, kComponentsThenImage, kImage };

    u8 last_code;  // the row holds from the one before it up to this chip type code
    FlashUpdateMethod method;
    u8 model_types[2];      // of the words --65xx to --94xx that select it; 0: none
    FactoryFamily factory;  // the switch that selects it for an image file
    bool factory_regions;   // and for the binary file of one region
    InBox in_box;
    Compared compared;
    bool version_block;  // the firmware region tells the version of the whole image
    bool crbinit;        // tells the version of its register table
    bool spares_san;     // is not reset while the host boots from it
};

// clang-format off
namespace chip_flash_columns {
using enum FlashUpdateMethod;
using enum ChipFlash::InBox;
using enum ChipFlash::Compared;
constexpr bool o = false, X = true;
constexpr auto none = kNoFactoryFamily;

constexpr ChipFlash ChipFlashTable[] = {
    //                                                                                     version block
    //                                                                                     |  CRBInit
    // code method       model   factory         regions                                   |  |  SAN boot
    {  0, Unsupported,    {},     none,           o, kAllWorks,       kBios,                o, o, o},
    {  1, OldestBios,     {},     none,           o, kAllWorks,       kBios,                o, o, o},
    {  4, Bios,           {},     none,           o, kAllWorks,       kBios,                o, o, o},
    {  5, ExpressRegions, {},     none,           o, kAllWorks,       kBios,                o, o, o},
    {  7, DaskenBios,     {},     none,           o, kAllWorks,       kBios,                o, o, o},
    {  9, Regions,        {},     none,           o, kAllWorks,       kComponents,          o, o, o},
    { 10, Regions,        {},     none,           o, kAllWorks,       kComponents,          X, o, o},
    { 11, Regions,        {4},    none,           o, kAllWorks,       kComponents,          X, o, o},
    { 12, Regions,        {5},    kFactoryJ9,     o, kNoUpdateOrSave, kComponentsThenImage, X, o, o},
    { 13, Regions,        {},     none,           o, kNoUpdate,       kComponentsThenImage, o, o, o},
    { 14, Unsupported,    {},     none,           o, kNoUpdate,       kBios,                o, o, o},
    { 15, Kallor,         {1},    none,           o, kNoUpdateOrSave, kImage,               o, o, X},
    { 16, UnknownChip,    {},     kFactoryR7V,    o, kNoUpdate,       kImage,               o, o, X},
    { 17, R7V,            {2},    kFactoryR7V,    X, kNoUpdate,       kImage,               o, X, X},
    { 18, UnknownChip,    {},     kFactoryR7V,    o, kNoUpdate,       kImage,               o, X, X},
    { 20, UnknownChip,    {},     none,           o, kNoUpdate,       kImage,               o, X, X},
    { 21, Orvell,         {3},    kFactoryOrvell, X, kNoUpdate,       kImage,               o, X, X},
    { 23, UnknownChip,    {},     none,           o, kNoUpdate,       kImage,               o, X, X},
    { 24, Orvell,         {3},    kFactoryOrvell, X, kNoUpdate,       kImage,               o, X, X},
    { 25, Tamber,         {7, 8}, kFactoryTamber, X, kNoUpdate,       kImage,               o, X, X},
    { 26, Breska,         {},     kFactoryBreska, o, kNoUpdate,       kImage,               o, X, X},
    {255, UnknownChip,    {},     none,           o, kNoUpdate,       kImage,               o, X, X},
};
}  // namespace chip_flash_columns
// clang-format on

inline const ChipFlash& chip_flash(const SDMDevice& port) {
    return *std::ranges::lower_bound(chip_flash_columns::ChipFlashTable, CoreGetKXPType(&port), {},
                                     &ChipFlash::last_code);
}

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
constexpr Subsystem SameSlotCheckSubsystem = {TarvoVendorId, 0x0D20};  // several boards share a serial number
