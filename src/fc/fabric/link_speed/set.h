// Setting the speed that a port uses towards a target ("adDMA"); port/targets/link_speed.h reads it.
#pragma once
#include <map>

#include "core/board/device.h"

// Speed codes by the target's port name. That of kEveryOtherTarget is for those without one of their own.
using LinkSpeeds = std::map<base::Wwn, u32>;
inline const base::Wwn kEveryOtherTarget;

std::optional<u32> parse_link_speed(const std::string& gigabits);  // "16" is 0x16
u32 gigabits_of(u32 code);                                         // 0 when it is no speed

// On the adapter, then in the alias files. 0, kLinkSpeedInvalid, kLinkSpeedSetFailed, kLinkSpeedSaveFailed.
int SetFCTargetADDMA(const SDMDevice& port, const SDMTarget& target, u32 code);

bool has_no_link_speeds(const SDMDevice& port);  // of the converged families that refuse all of this

// The commands. A target for which nothing is asked keeps its speed.
int SetFCTargetLinkSpeedSelectedTargets(const SDMDevice& port, const LinkSpeeds& speeds);
int SetFCTargetLinkSpeedAllTargets(const SDMDevice& port, const LinkSpeeds& speeds);
int SetFCTargetLinkSpeedAllTargetsAllHBAs(const LinkSpeeds& speeds);

int DisplayAllFCTargetLinkSpeedsAllHBAs();
