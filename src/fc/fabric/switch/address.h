// A switch's IP address is set through the fabric, by a port of this host that is attached to it.
#pragma once
#include <array>
#include <optional>
#include <string>

#include "base/names.h"
#include "hbacli/switch.h"

using Ipv4Address = std::array<u8, 4>;

// Four decimal numbers from 0 to 255. The shorter and the hexadecimal forms that a login takes are refused: a
// switch that has got another address than was meant cannot be reached any more.
std::optional<Ipv4Address> switch_address(const std::string& text);
std::string to_text(const Ipv4Address& address);

struct SwitchAddresses {
    Ipv4Address address{}, mask{}, gateway{};
};

// The last scan of the fabric tells which port that is.
SwitchCallStatus SwitchSetIPAddress(const base::Wwn& switch_name, const SwitchAddresses& wanted);
SwitchCallStatus CommitSwitchConfiguration(u32 handle);
