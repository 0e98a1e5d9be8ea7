// A switch's IP address is set through the fabric, by a port of this host that is attached to it.
#pragma once
#include <string>

#include "base/names.h"
#include "hbacli/switch.h"

struct SwitchAddresses {
    std::string address, mask, gateway;
};

// What users type must pass this: the request cuts a mistyped number to a byte.
bool is_switch_address(const std::string& text);

// The last scan of the fabric tells which port that is.
SwitchCallStatus SwitchSetIPAddress(const base::Wwn& switch_name, const SwitchAddresses& wanted);
SwitchCallStatus CommitSwitchConfiguration(u32 handle);
