// Where things lie in the flash of a converged adapter. Its layout table is read once and kept in the slot,
// in an order of the library's own.
#pragma once
#include "base/flash_regions.h"
#include "iscsimgr/route/items.h"

namespace iscsi {

// Rows of the kept table that are asked for by number.
enum LayoutIndex : u32 {
    kParametersIndex = 0,
    kInitBlockIndex = 2,
    kTargetsIndex = 3,
    kChapIndex = 4,
    kFirmwareIndex = 6,  // on 9320: of chip revision 0x54
    kBootCodeIndex = 9,
    kVpdIndex = 20,
    kBoardConfigIndex = 25,
    kNewFirmwareIndex = 44,  // 9320 of chip revision 0x58
};

Status updateGen2FlashLayoutTable(Slot& port);
void forget_layout(Slot& port);

// All rows; one whose region the adapter lacks is zero, and all are when the table cannot be read.
std::span<const FlashLayoutTableEntry> GetGen2FlashLayoutTable(Slot& port);

// ISCSI_INVALID_PARAMETER when the adapter has no such region.
Status GetGen2FlashLayoutEntryByIndex(Slot& port, u32 index, FlashLayoutTableEntry& region);
u32 getRegionIndex(Slot& port, u32 region_code);  // one that the other calls refuse, when there is none

Status cvutil_GetDCBXPortRegion(Slot& port, FlashLayoutTableEntry& region);

// The kept form of a table's entries as they come from the flash.
std::array<FlashLayoutTableEntry, kLayoutRows> layout_by_index(u32 model, base::Bytes table);

}  // namespace iscsi
