// The ports of one board: they share a serial number, a flash part and its updates.
#pragma once
#include <string>

#include "core/model/ports.h"

// The listed ports with the port's serial number, in list order; virtual ports and engine entries count. A
// port without a serial number stands alone.
std::vector<SDMDevice*> ports_of_board(const SDMDevice* port);
bool same_board(const SDMDevice& a, const SDMDevice& b);
int GetNumberOfPortsOnThisHBA(const SDMDevice* port);
bool QueryHBAType(const SDMDevice* port);  // more than one
SDMDevice* FindAdapterPortMultiPortHBA(
    const SDMDevice* port);  // the board's first other port; null when none

// Its physical ports that the host has, in list order; a guest may have the others. Those of a board without
// a serial number are told by their place on the PCI bus.
std::vector<SDMDevice*> physical_ports_of(const SDMDevice& port);
// The one that has this number on the board, null when the host does not have it.
const SDMDevice* port_of_board(const SDMDevice& port, int number);
// Whether it told its chip, and so which port of its board it is.
inline bool has_place(const SDMDevice& port) { return port.DeviceChipProperty.DeviceID != 0; }
// The order in which the ports of a board stand for what they share: those that answer, odd numbers first.
bool comes_before(const SDMDevice& port, const SDMDevice& other);

// Older boards of other makers have no serial number in common; their ports are told by the subsystem ids.
int GetPortIndexOEM(const SDMDevice* port);  // 0, 1, 0, 1 ... in list order
int GetNumberOfPortsOEMHBA(const SDMDevice* port);

// Whether a flash update goes through this port.
enum class UpdatePort : u32 {
    Yes = 1,           // it holds the board's flash
    ThroughFirst = 2,  // another port answers Yes
    SecondPair = 3,    // as Yes, on the further ports of a four-port board
    ThroughThird = 4,  // another port answers SecondPair
    WrongHost = 5,     // not on this kind of host
    NotSupported = 6,
    BridgeEngine = 7,  // no FC port
};
UpdatePort CheckAdapterFlashUpdateStatus(const SDMDevice* port, bool allPorts);
UpdatePort CheckPortUpdateOption(const SDMDevice* port, bool allPorts);

// The port of the host's through which a port's flash chip is written, and whether it is this one. Whatever
// writes the flash of all adapters asks here, so that each chip is written once.
SDMDevice& FindSDMDeviceToUpdateFlash(SDMDevice& port);
bool holds_board_flash(const SDMDevice& port);

// After a flash update: the new versions of the port and of the others that share its chip. 0, 8 without a
// port, 9 when they cannot be read.
int UpdateHBADeviceNodeProperty(const SDMDevice* port);
int UpdateOtherPortDeviceNodeProperty(const SDMDevice* port, const DEVICENODEPROPERTY& properties);

// Peculiarities of boards made for others, applied to each listed port.
bool updateModelStrForSingleBIOSHBA(SDMDevice* port);
int UpdateHBAVersionForOEM(SDMDevice* port);
