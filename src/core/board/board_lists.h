// Lists behind predicates of core/board/board.h, each named after its predicate.
#pragma once
#include <initializer_list>

#include "base/maker.h"
#include "base/phy_boards.h"

// By PCI device id, for what only some of a chip's ids have, or an id without a chip in chips.cpp. Whatever
// holds for all ids of a chip is a field of its entry there.
enum class ChipList : u8 {
    CoreGetKXP32GbType,    // 32 Gb, with MPI and XTB firmware in -i
    CoreGetCNAType,        // converged, or with a bridge engine
    CoreIsDremin,          // told apart from the other chips of Tamber
    isFCoECNA,             // FC functions of converged adapters
    isKXP6530,             // cannot be managed
    isPCIExpressHBA,       // -i lists the bus width and speed
    IsQoSSupportedDevice,  // quality of service for virtual ports
};

struct ChipListRow {
    ChipList list;
    std::initializer_list<u16> devices;
};

constexpr ChipListRow ChipLists[] = {
    {ChipList::CoreGetKXP32GbType, {0x6120, 0x6320}},
    {ChipList::CoreGetCNAType, {0x9510, 0x9110, 0x9120, 0x9135, 0x9835, 0x9160}},
    {ChipList::CoreIsDremin, {0x6320}},
    {ChipList::isFCoECNA, {0x9105, 0x9110, 0x9120, 0x9135, 0x9150, 0x9160}},
    {ChipList::isKXP6530, {0x6530}},
    {ChipList::isPCIExpressHBA,
     {0x7720, 0x6540, 0x6620, 0x6625, 0x9510, 0x9110, 0x9120, 0x9135, 0x6110, 0x9150, 0x9160, 0x6120, 0x6210,
      0x6330, 0x6450, 0x6320, 0x6530}},
    {ChipList::IsQoSSupportedDevice,
     {0x6620, 0x9110, 0x6110, 0x9135, 0x9150, 0x9160, 0x6120, 0x6210, 0x6330, 0x6450, 0x6320, 0x6830}},
};

// By PCI subsystem ids. The rows of a list stand together; the first one that fits answers.
enum class BoardList : u8 {
    isRAVONHBA,
    isCrovexAdapter,
    isNorletRackholdHBA,
    isVornBladeServerHBA,
    isZunderMezzHBA,
    isMezzHBA,
    isOXA8GMezzHBA,
    isVKR4GAdapter,
    isVitesseEDCUpdateSupported,
    isOstrikHBA,
    isCalvorHBA,
    isPelmarHBA,
    isVornTolvaneHBA,
    isMelvaneFeatureUnSupportedAdapters,
    is16GN4FCOnlyHBA,
    hasSingleBIOSChip,
    isSingleBIOSChipOEM,
    isJesmontHBA,
    isTamber16GHBA,
    isDremin16GHBA,
    isEDCUpdateSupported,
    isAlwaysUpdatedWithAllPorts,
    CoreGetKXP16GbLustroType
};

constexpr u16 AnyVendor = 0;

struct BoardListRow {
    BoardList list;
    u16 vendor;
    u16 first, last, step;  // subsystem ids
    u8 answer;

    constexpr bool has(u16 subsystem_vendor, u16 subsystem) const {
        return (vendor == AnyVendor || subsystem_vendor == vendor) && subsystem >= first &&
               subsystem <= last && (subsystem - first) % step == 0;
    }
};

constexpr BoardListRow BoardLists[] = {
    {BoardList::isRAVONHBA, MakerPciVendorId, 0x0200, 0x020C, 1, 1},
    {BoardList::isRAVONHBA, MakerPciVendorId, 0x0210, 0x0217, 1, 2},
    {BoardList::isRAVONHBA, MakerPciVendorId, 0x021A, 0x021A, 1, 2},
    {BoardList::isRAVONHBA, MakerPciVendorId, 0x021C, 0x021C, 1, 2},
    {BoardList::isCrovexAdapter, CrovexVendorId, 0x0E00, 0x0E02, 1, 1},
    {BoardList::isNorletRackholdHBA, MakerPciVendorId, 0x0240, 0x0247, 1, 1},
    {BoardList::isVornBladeServerHBA, VornVendorId, 0x0C00, 0x0C01, 1, 1},
    {BoardList::isVornBladeServerHBA, MakerPciVendorId, 0x0250, 0x0254, 1, 1},
    {BoardList::isZunderMezzHBA, MakerPciVendorId, 0x0270, 0x0270, 1, 1},
    {BoardList::isZunderMezzHBA, KeshVendorId, 0x0B00, 0x0B00, 1, 1},
    {BoardList::isMezzHBA, MakerPciVendorId, 0x0270, 0x0275, 1, 1},
    {BoardList::isMezzHBA, KeshVendorId, 0x0B00, 0x0B00, 1, 1},
    {BoardList::isMezzHBA, MakerPciVendorId, 0x0280, 0x028A, 1, 2},
    {BoardList::isMezzHBA, MakerPciVendorId, 0x028C, 0x028C, 1, 2},
    {BoardList::isMezzHBA, MakerPciVendorId, 0x028E, 0x028E, 1, 2},
    {BoardList::isMezzHBA, KeshVendorId, 0x0B10, 0x0B15, 1, 2},
    {BoardList::isMezzHBA, TarvoVendorId, 0x0D10, 0x0D11, 1, 2},
    {BoardList::isMezzHBA, VornVendorId, 0x0C10, 0x0C10, 1, 2},
    {BoardList::isMezzHBA, VornVendorId, 0x0C12, 0x0C14, 1, 3},
    {BoardList::isMezzHBA, MakerPciVendorId, 0x0260, 0x0268, 1, 4},
    {BoardList::isMezzHBA, CrovexVendorId, 0x0E00, 0x0E02, 1, 4},
    {BoardList::isMezzHBA, KeshVendorId, 0x0B20, 0x0B21, 1, 4},
    {BoardList::isMezzHBA, MakerPciVendorId, 0x0258, 0x025A, 1, 5},
    {BoardList::isOXA8GMezzHBA, AnyVendor, 0x0A10, 0x0A10, 1, 1},
    {BoardList::isOXA8GMezzHBA, MakerPciVendorId, 0x0280, 0x0280, 1, 2},
    {BoardList::isOXA8GMezzHBA, MakerPciVendorId, 0x0281, 0x0281, 1, 3},
    {BoardList::isOXA8GMezzHBA, MakerPciVendorId, 0x0282, 0x0282, 1, 4},
    {BoardList::isOXA8GMezzHBA, MakerPciVendorId, 0x028A, 0x028A, 1, 5},
    {BoardList::isOXA8GMezzHBA, OxaVendorId, 0x0A11, 0x0A11, 1, 6},
    {BoardList::isOXA8GMezzHBA, MakerPciVendorId, 0x0283, 0x0283, 1, 7},
    {BoardList::isVKR4GAdapter, MakerPciVendorId, 0x0292, 0x0292, 1, 1},
    {BoardList::isVitesseEDCUpdateSupported, MakerPciVendorId, 0x010F, 0x010F, 1, 1},
    {BoardList::isOstrikHBA, MakerPciVendorId, 0x0290, 0x0290, 1, 1},
    {BoardList::isCalvorHBA, KeshVendorId, 0x0B28, 0x0B28, 1, 1},
    {BoardList::isPelmarHBA, KeshVendorId, 0x0B2A, 0x0B2A, 1, 1},
    {BoardList::isVornTolvaneHBA, VornVendorId, 0x0C20, 0x0C20, 1, 1},
    {BoardList::isMelvaneFeatureUnSupportedAdapters, MakerPciVendorId, 0x02A0, 0x02A3, 1, 1},
    {BoardList::isMelvaneFeatureUnSupportedAdapters, KeshVendorId, 0x0B2C, 0x0B2C, 1, 1},
    {BoardList::is16GN4FCOnlyHBA, MakerPciVendorId, 0x02A8, 0x02A8, 1, 1},
    {BoardList::is16GN4FCOnlyHBA, KeshVendorId, 0x0B2E, 0x0B2E, 1, 1},
    {BoardList::hasSingleBIOSChip, OxaVendorId, 0x0A20, 0x0A20, 1, 1},
    {BoardList::hasSingleBIOSChip, SingleBiosVendorId1, 0x0F01, 0x0F01, 1, 1},
    {BoardList::hasSingleBIOSChip, SingleBiosVendorId2, 0x0F11, 0x0F11, 1, 1},
    {BoardList::hasSingleBIOSChip, VornVendorId, 0x0C20, 0x0C20, 1, 2},
    {BoardList::hasSingleBIOSChip, SingleBiosVendorId1, 0x0F02, 0x0F02, 1, 2},
    {BoardList::hasSingleBIOSChip, OxaVendorId, 0x0A21, 0x0A21, 1, 1},
    {BoardList::hasSingleBIOSChip, SingleBiosVendorId1, 0x0F03, 0x0F03, 1, 1},
    {BoardList::hasSingleBIOSChip, MakerPciVendorId, 0x0200, 0x0208, 1, 3},
    {BoardList::hasSingleBIOSChip, MakerPciVendorId, 0x0250, 0x0254, 1, 3},
    {BoardList::hasSingleBIOSChip, MakerPciVendorId, 0x0258, 0x025A, 1, 3},
    {BoardList::hasSingleBIOSChip, KeshVendorId, 0x0B34, 0x0B34, 1, 3},
    {BoardList::hasSingleBIOSChip, CrovexVendorId, 0x0E00, 0x0E00, 1, 3},
    {BoardList::hasSingleBIOSChip, KeshVendorId, 0x0B35, 0x0B35, 1, 3},
    {BoardList::hasSingleBIOSChip, KeshVendorId, 0x0B36, 0x0B36, 1, 3},
    {BoardList::isSingleBIOSChipOEM, OxaVendorId, 0x0A20, 0x0A21, 1, 12},
    {BoardList::isSingleBIOSChipOEM, SingleBiosVendorId3, 0x0F21, 0x0F21, 1, 12},
    {BoardList::isSingleBIOSChipOEM, SingleBiosVendorId1, 0x0F01, 0x0F01, 1, 12},
    {BoardList::isSingleBIOSChipOEM, SingleBiosVendorId2, 0x0F11, 0x0F11, 1, 12},
    {BoardList::isSingleBIOSChipOEM, VornVendorId, 0x0C20, 0x0C21, 1, 12},
    {BoardList::isJesmontHBA, MakerPciVendorId, 0x0110, 0x0110, 1, 1},
    {BoardList::isTamber16GHBA, MakerPciVendorId, 0x0170, 0x0176, 1, 1},
    {BoardList::isTamber16GHBA, MakerPciVendorId, 0x0178, 0x017B, 1, 1},
    {BoardList::isTamber16GHBA, MakerPciVendorId, 0x02A2, 0x02A3, 1, 1},
    {BoardList::isTamber16GHBA, MakerPciVendorId, 0x02A8, 0x02A8, 1, 1},
    {BoardList::isDremin16GHBA, AnyVendor, 0x0178, 0x017B, 1, 1},
    {BoardList::isEDCUpdateSupported, MakerPciVendorId, kFirstPhyBoard, kLastPhyBoard, kPhyBoardStep, 1},
    {BoardList::isAlwaysUpdatedWithAllPorts, TarvoVendorId, 0x0D20, 0x0D20, 1, 1},
    {BoardList::CoreGetKXP16GbLustroType, MakerPciVendorId, 0x0152, 0x0152, 1, 1},
};
