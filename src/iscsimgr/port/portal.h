// The summary of a port that management tools show first, and the state of its firmware and link.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/properties.h"

namespace iscsi {

// Where a later source fails, the record keeps defaults.
Status get_portal_property(Slot& port, HbaPortalProperty& portal);

std::array<u32, 4> running_firmware(const Slot& port);  // its version; zeros when it does not tell

Status get_firmware_state(const Slot& port, FWSTATEPROPS& state);
Status get_iscsi_mac(const Slot& port, u8* mac);
Status read_address(const Slot& port, base::Mac& address);  // by which its slot is known

void learn_names(Slot& port);               // its model, and SerialNum
void learn_long_serial_number(Slot& port);  // SerialNumV2; once, where it lies in the flash

// Another open port of the same card, by their serial numbers. Open ports of its model that have not told
// theirs are asked, which takes long while one is busy.
Slot* cvutil_GetOtherPortDevice(const Slot& port);

}  // namespace iscsi
