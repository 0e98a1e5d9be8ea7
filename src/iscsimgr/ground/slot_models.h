// Questions about the model in a slot.
#pragma once
#include <optional>

#include "iscsimgr/ground/slots.h"

namespace iscsi {

bool cvutil_IsCV7xxxCard(const Slot& port);  // of the first generation

// By a handle of the low-level library. One that no slot holds has no model, and counts as converged.
std::optional<u32> UtilGetModelFromTDRDevice(u32 low_level_handle);
bool UtilIsiSCSIGen2TDRChipSupported(u32 low_level_handle);

}  // namespace iscsi
