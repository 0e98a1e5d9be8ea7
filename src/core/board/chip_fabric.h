// What a chip can do on the fabric.
#pragma once
#include "base/types.h"

// Link speeds towards one target are codes whose hexadecimal digits spell Gb/s. Those that the menus offer:
enum OfferedSpeeds : u8 {
    kSpeed1Gb = 1,
    kSpeed2Gb = 2,
    kSpeed4Gb = 4,
    kSpeed8Gb = 8,
    kSpeed10Gb = 16,
    kSpeed16Gb = 32
};
constexpr u8 kUpTo4Gb = kSpeed1Gb | kSpeed2Gb | kSpeed4Gb, kUpTo8Gb = kUpTo4Gb | kSpeed8Gb,
             kUpTo10Gb = kUpTo8Gb | kSpeed10Gb, kUpTo16Gb = kUpTo8Gb | kSpeed16Gb,
             kFrom2Gb = kUpTo16Gb & ~kSpeed1Gb;

struct ChipFabric {
    u32 fastest = 0;  // the largest speed code that it takes
    bool takes_10_gb = false;
    u8 offered = kFrom2Gb, offered_with_all = kFrom2Gb;  // in the page of one port, and in that of all ports
    bool single_targets_with_all = false;                // that page lets its targets be chosen
};
