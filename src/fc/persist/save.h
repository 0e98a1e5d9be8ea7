// Takes targets over to the driver as the commands marked them: bound or not, under which id, with which
// LUNs.
//
// The marks are TargetNewMultipathControl (0x40: not configured), TargetBindFlags (1: unbound), the target
// id, and LunNewData where TargetAgentFlags has kTargetLunsEdited. All results are 0, or -1 when the log says
// why.
#pragma once
#include <functional>

#include "fc/persist/tables.h"

constexpr u16 kTargetLunsEdited = 0x40;
constexpr u32 kBound = 0, kUnbound = 1;  // TargetBindFlags

// Marks a target's LUNs as an entry has them, and as preferred. Without an entry they stay the driver's.
void take_lun_selection(SDMTarget& target, const FOEXTERNALLUNDATAENTRY* entry);

// What becomes of a stored target that is away: it stays as the function leaves it, or goes when that answers
// false.
using Keeps = std::function<bool(FOPORTSUMMARYENTRY& away)>;

// For the driver's next start: all of it, or nothing. kStoreIsFull when the driver has no room for more.
constexpr int kStoreIsFull = -2;
int SaveLinuxDeviceConfiguration(const SDMDevice& port, const Keeps& keeps = {});

// No command needs the following.

// In the tables that the driver works with now, or in those of its next start.
int UpdateDeviceConfiguration(const SDMDevice& port, TableSource source);

// Both, for each port up to the first failure. The device list is then built anew.
int ApplyDeviceConfiguration();

// Gives a target the id of another, which gets its own. The device list is then built anew.
int CoreTargetDeviceReplacement(const SDMDevice& port, const SDMTarget& old_target,
                                const SDMTarget& new_target);
