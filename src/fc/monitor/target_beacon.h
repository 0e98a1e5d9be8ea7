// `-tb`: the activity lights of the targets in the beacon list flicker, because each is sent an INQUIRY a
// second.
#pragma once
#include "port/targets/beacon_list.h"

// Marks the port's targets that are in the list, and takes the mode from their word. 0, or why there are
// none, which the user is told.
int UpdateTargetBeaconControlFlag(SDMDevice& port);
// The run; afterwards no target is marked and the list is empty. 0
int CreateThreadForTargetBeacon(SDMDevice& port);
void StartResetTargetBeacon(const SDMDevice& port);  // takes the marks of the listed targets away

// One round, which ends at the first target that does not answer. The library's status.
u32 FlashTargetLED(const SDMDevice& port);
u32 SetTargetBeaconOn(
    const SDMDevice& port);  // over the marked targets instead; kHbaNotFound when there is none

// Pages about the marks.
enum BeaconStatus { kTargetBeaconOff, kTargetBeaconOn, kTargetBeaconUnknown };
BeaconStatus QueryTargetBeaconStatus(const SDMTarget& target);
int DisplayTargetBeaconingSpecificHBA(const SDMDevice& port);  // the last target's
void PrintTargetInBeaconList(const SDMDevice& port);
inline int ResetTargetBeaconInfo() { return 0; }  // a target keeps nothing of its beacon
