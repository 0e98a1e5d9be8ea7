// Where things lie in the flash of a converged adapter. Its layout table is read once and kept in the slot,
// in an order of the library's own, which the flash-update library is shown.
#pragma once
#include "base/flash_regions.h"
#include "iscsimgr/route/items.h"

namespace iscsi {

Status updateGen2FlashLayoutTable(Slot& port);
void forget_layout(Slot& port);

// All rows; one whose region the adapter lacks is zero, and all are when the table cannot be read.
std::span<const FlashLayoutTableEntry> GetGen2FlashLayoutTable(Slot& port);

// ISCSI_INVALID_PARAMETER when the adapter has no such region.
Status GetGen2FlashLayoutEntry(Slot& port, u32 region_code, FlashLayoutTableEntry& region);
Status cvutil_GetDCBXPortRegion(Slot& port, FlashLayoutTableEntry& region);

// The kept form of a table's entries as they come from the flash.
std::array<FlashLayoutTableEntry, kLayoutRows> layout_by_index(u32 model, base::Bytes table);

}  // namespace iscsi
