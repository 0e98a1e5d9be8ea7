// The targets of a port: finding one, and what every user of a target asks first. Null when there is none.
#pragma once
#include <variant>

#include "core/board/device.h"

// Configured by the driver, and online.
inline bool is_present(const SDMTarget& target) {
    return (target.TargetAgentFlags & kTargetConfigured) && (target.TargetFlags & kTargetOnline);
}

// Domain, area and port as one number.
inline u32 port_id_number(const base::PortId& id) {
    return u32{id.bytes[0]} << 16 | base::load_be16(id.bytes, 1);
}

// Reads port id and target id of the port's n-th target anew; the library's status. The record stays as it is
// when the library has none or another target in that place by now.
u32 refresh_target(const SDMDevice& port, std::size_t index);

// A target as the user names it.
using TargetKey = std::variant<base::Wwn, base::PortId>;
bool is_named(const SDMTarget& target, const TargetKey& key);
std::string target_not_found(const TargetKey& key);  // the message

// In one port's list.
SDMTarget* FindTargetInTargetListByPortID(const SDMDevice& port, const base::PortId& id);
SDMTarget* FindTargetInTargetListByWWNN(const SDMDevice& port, const base::Wwn& node_name);
SDMTarget* FindTargetInTargetListByWWPN(const SDMDevice& port, const base::Wwn& port_name);  // refreshed
SDMTarget* FindTargetInTargetList(const SDMDevice& port, const TargetKey& key);              // one of these
SDMTarget* FindTargetInSpecificHBA(const SDMDevice& port, const base::Wwn& node_name,
                                   const base::Wwn& port_name);
// The first whose first LUN is LUN 0; a target without LUNs ends the search.
SDMTarget* FindFirstTargetFromDevice(const SDMDevice& port);

// In all ports.
SDMTarget* FindTargetInAllDeviceList(const base::Wwn& port_name);               // of the first that sees it
SDMTarget* FindTarget(const base::Wwn& node_name, const base::Wwn& port_name);  // of the last
// The listed port with the names of `port`, when it sees the target.
SDMDevice* FindWhichHBAConnected(const SDMDevice& port, const base::Wwn& node_name,
                                 const base::Wwn& port_name);

SDMLun* find_lun(SDMTarget& target, u16 number);

inline int GetDiscTargetCount(const SDMDevice& port) { return static_cast<int>(port.Targets->size()); }
int GetTotalTargetCount();
u16 GetCurrentTargetID(const SDMTarget& target);

std::string no_targets(const SDMDevice& port);  // the message
