// The primary FCF VLAN of a converged adapter's port, shown and changed.
#pragma once
#include "core/board/device.h"
#include "core/runtime/parameters.h"
#include "port/nvram/fcf.h"

enum FcfParameter : std::size_t { kSelectionEnable, kVlanId };
inline const Parameter UserFCFParamEntry[] = {
    {"SelectionEnable", "SE", 0, 1, "Discovery enable value must be 0-1!"},
    {"VlanId", "VI", 0, kHighestVlanId, "Invalid VLAN id value!"},
};

int DisplayFCFPrimaryVLanIdSettings(SDMDevice& port);
int SetFCFPrimaryVLanIdSettings(SDMDevice& port, const UserParameters& given);
