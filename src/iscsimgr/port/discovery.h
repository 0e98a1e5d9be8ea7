// Finding the ports that the drivers serve. A port keeps its slot from scan to scan, by its MAC address.
#pragma once
#include "base/outside/iscsi_driver.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

void OSD_InitialOSCheck(const std::string& driver);  // is this a VMkernel?

// Scans, unless the last scan is at most five seconds old. Fails only when it does for every driver.
Status OSD_LoadLib();
void forget_scan();

// By which its slot knows a port; none when the card has lost its addresses.
base::Mac known_address(const DriverHBAPortalData& portal);

Status count_ports(const Slot& port, u32& count);  // of this one's driver
Status OSD_GetVMWareOSDevName(const Slot& port, std::string& name);

}  // namespace iscsi
