// Setting the speed that a port uses towards a target ("adDMA"); port/targets/link_speed.h reads it.
#pragma once
#include <map>
#include <optional>

#include "core/board/device.h"

// Who gets a speed code, by port names. Without a port every port does, and without a target those that have
// no code of their own.
struct SpeedFor {
    base::Wwn target, port = {};
    auto operator<=>(const SpeedFor&) const = default;
};
using LinkSpeeds = std::map<SpeedFor, u32>;
inline const SpeedFor kEveryOtherTarget;
std::optional<u32> wanted_speed(const LinkSpeeds& speeds, const SDMDevice& port, const SDMTarget& target);

std::optional<u32> parse_link_speed(const std::string& gigabits);  // "16" is 0x16
u32 gigabits_of(u32 code);                                         // 0 when it is no speed

bool has_no_link_speeds(const SDMDevice& port);  // of the converged families that refuse all of this

// The commands. A target for which nothing is asked keeps its speed.
int SetFCTargetLinkSpeedSelectedTargets(const SDMDevice& port, const LinkSpeeds& speeds);
int SetFCTargetLinkSpeedAllTargets(const SDMDevice& port, const LinkSpeeds& speeds);
int SetFCTargetLinkSpeedAllTargetsAllHBAs(const LinkSpeeds& speeds);

int DisplayAllFCTargetLinkSpeedsAllHBAs();
