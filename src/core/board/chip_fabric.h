// What each chip can do on the fabric: further columns to the rows of chip_table.h.
#pragma once
#include "core/board/board.h"

// Link speeds towards one target are codes whose hexadecimal digits spell Gb/s. Those that the menus offer:
enum OfferedSpeeds : u8 { k1Gb = 1, k2Gb = 2, k4Gb = 4, k8Gb = 8, k10Gb = 16, k16Gb = 32 };

struct ChipFabric {
    u8 code;
    u32 fastest;  // the largest speed code that it takes
    bool takes_10_gb;
    u8 offered, offered_with_all;  // in the page of one port, and in that of all ports
    bool single_targets_with_all;  // that page lets its targets be chosen
};

// clang-format off
namespace fabric_columns {
constexpr bool o = false, X = true;
constexpr u8 to4 = k1Gb | k2Gb | k4Gb, to8 = to4 | k8Gb, to10 = to8 | k10Gb, to16 = to8 | k16Gb, from2 = to16 & ~k1Gb;
constexpr ChipFabric kRows[] = {  // a row holds up to the next one
    {  0,    0, o, from2, from2, o},
    { 10,  0x4, o, to4,   from2, X},
    { 12,  0x8, o, to8,   to8,   X},
    { 13,  0x4, o, to4,   from2, o},
    { 14,  ~0u, X, from2, from2, o},
    { 15, 0x10, X, to10,  to10,  X},
    { 16,  ~0u, X, from2, from2, o},
    { 17, 0x10, X, to10,  to10,  X},
    { 18,  ~0u, X, from2, from2, o},
    { 21, 0x16, o, to16,  to16,  X},
    { 22,  ~0u, X, from2, from2, o},
    { 24, 0x16, o, to16,  to16,  X},
    { 25, 0x32, o, from2, to16,  X},
    { 26, 0x10, X, to10,  to10,  X},
    {100,  ~0u, X, from2, from2, X},
};
}  // namespace fabric_columns
// clang-format on

inline const ChipFabric& chip_fabric(const SDMDevice& port) {
    return std::ranges::upper_bound(fabric_columns::kRows, chip_traits(port).code, {}, &ChipFabric::code)[-1];
}
