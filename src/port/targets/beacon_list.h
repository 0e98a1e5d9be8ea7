// The targets whose beacons the user wants, each with a word: how it is to flash. Commands and menus fill the
// list; the command that uses it empties it. A parser fills it only in the operation that it chooses, so that
// a refused line leaves nothing behind.
#pragma once
#include <list>

#include "port/targets/lookup.h"

struct BeaconTargetEntry {
    u16 index = 0;                                   // its place on the command line, or its number in a menu
    base::Wwn adapter_port_name, adapter_node_name;  // zeros when it was added without a port
    base::PortId adapter_port_id;
    base::Wwn node_name, port_name;
    base::PortId port_id;
    u32 option_value = 0;  // the word as a hexadecimal number: a speed code
    std::string option_text;
    bool by_port_id = false;
};

extern std::list<BeaconTargetEntry> g_BeaconTargetList;  // in the order of adding

void AddTargetToBeaconTargetList(const SDMDevice* port, const TargetKey& target, const std::string& option,
                                 u16 index);

// By the target's port name; the first such entry.
BeaconTargetEntry* FindTargetInBeaconList(const base::Wwn& target);
BeaconTargetEntry* FindDeviceInFlashDeviceBeaconList(const base::Wwn& target);  // without log lines
void UpdateEntryInBeaconTargetList(const SDMDevice* port, const base::Wwn& target, const std::string& option);
void DeleteBeaconEntryInBeaconTargetList(const base::Wwn& target);

inline int CountTargetInBeaconList() { return static_cast<int>(g_BeaconTargetList.size()); }
void FreeBeaconTargetList();
