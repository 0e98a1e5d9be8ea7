// The text that describes a board configuration region, field by field:
//
//     ; comment
//     DEVICE_ID_A [0-FFFFh] = 9115
//     FLAG_A [0-1] = 1
//
// The upper bound gives a field's width: each of its hexadecimal digits is 1, 3, 7 or F. Values are
// hexadecimal.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "flash_update.h"

struct DATFILE_ENTRY_T {
    std::string ID;
    std::string range;
    uint32_t bits;
    uint32_t byteOffset;  // in the region; items follow each other without gaps
    uint32_t bitOffset;
    uint32_t value;

    bool is(std::string_view kind) const { return ID.starts_with(kind); }
};

CVFU_STATUS parseBoardConfigBuffer(std::string_view text, std::vector<DATFILE_ENTRY_T>& entries);
