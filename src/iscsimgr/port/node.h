// A port as its host sees it: its driver, its place among the card's ports, its SCSI host.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/properties.h"

namespace iscsi {

Status get_driver_property(const Slot& port, HbaDriverProperty& driver);

// Also renews the slot's DevicePath and PCI_ID.
Status get_node_property(Slot& port, HbaNodeProperty& node);

// Of a port of the card; a negative number means this one.
Status get_network_mac(Slot& port, i32 number, u8* mac);

}  // namespace iscsi
