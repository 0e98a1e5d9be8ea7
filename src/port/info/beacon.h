// The beacon of a port: its LED flashes, so that somebody in front of the machine finds the card.
#pragma once
#include "core/board/device.h"

// Beside SDM_BEACON_ON and SDM_BEACON_OFF; the library's own words for it.
constexpr u32 kNoBeacon = SDM_NOT_SUPPORTED, kBeaconUnknown = SDM_UNKNOWN;

bool has_beacon(const SDMDevice& port);  // that commands switch: none of an R7V port

// The state now, for whoever looks for the card. An R7V port answers for itself.
u32 beacon_to_locate(const SDMDevice& port);

// Asks the adapter. 0 or the library's status.
u32 GetAdapterBeaconStatus(const SDMDevice& port, u32& state);

// Switches it on or off, unless it is already. 0; 242 refused, 243 no beacon or state
// unknown.
u32 UpdateAdapterBeacon(const SDMDevice& port, u32 wanted);

// Switches a beacon that is on or off to its other state. With the outcome in words.
struct BeaconOutcome {
    int status;
    std::string message;
};
BeaconOutcome switch_beacon_over(const SDMDevice& port, u32 state);
constexpr char kNoBeaconText[] = "Beaconing is unsupported with current HBA (Instance %u WWPN %s)!";
