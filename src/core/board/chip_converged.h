// What the chips of converged adapters have beside their FCoE function, by the type codes of chip_table.h.
#pragma once
#include "base/converged.h"
#include "base/flash_regions.h"
#include "core/board/board.h"

struct ConvergedChip {
    int code;
    Family family;
    FlashRegionCode mpi_firmware;  // of the processor on the Ethernet side; kRegionNone: it is not shown
    u8 mpi_version_at;             // major, minor and sub-minor in that region
    bool has_iscsi_class;          // else all storage traffic has one class of service
    bool shows_groups;             // the share of each priority group, not that of the storage traffic alone
};

// clang-format off
inline constexpr ConvergedChip kConvergedChips[] = {
    {15, Family::Kallor, kRegionMpiFirmware, 17, false, false},
    {17, Family::R7V,    kRegionNone,         0, false, false},
    {21, Family::Orvell, kRegionNicFirmware,  4, true,  true},
    {26, Family::Breska, kRegionNicFirmware,  4, true,  false},
};
// clang-format on

// Null for all other chips.
inline const ConvergedChip* converged_chip(const SDMDevice& port) {
    for (const ConvergedChip& chip : kConvergedChips)
        if (chip.code == CoreGetKXPType(&port)) return &chip;
    return nullptr;
}
