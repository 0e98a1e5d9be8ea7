// The firmware's block of port settings, and the three records that show parts of it.
#pragma once
#include <array>

#include "base/outside/iscsi_driver.h"
#include "iscsimgr/boot.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/settings.h"

namespace iscsi {

using InitBlock = std::array<u8, 768>;

// As a writer leaves a block that was cut. Any other holds settings, also without its signature.
bool is_erased(const InitBlock& block);

// Towards the block, all bytes that the record does not show stay as they are.
void to_record(const Slot& port, const InitBlock& block, InitFwControlBlock& record);
void to_block(const Slot& port, const InitFwControlBlock& record, InitBlock& block);
void to_record(const Slot& port, const InitBlock& block, AddressControlBlock& record);
void to_block(const Slot& port, const AddressControlBlock& record, InitBlock& block);
void to_record(const InitBlock& block, BootcodeDhcpSettings& record);
void to_block(BootcodeDhcpSettings& record, InitBlock& block);  // cuts the record's second length, too

// The boot code's DHCP options are those of the stored block, whatever the running one says. An erased block
// has none.
u16 with_boot_options(u16 running_options, const InitBlock& stored);

// Whether a port runs with all that `fresh` was to change in `old`. The states of the addresses are the
// firmware's own, and a lease takes the place of an address of all ones, its mask and its gateway.
bool has_taken(const InitBlock& running, const InitBlock& old, const InitBlock& fresh);

// A port needs an address unless it gets one by DHCP, which the firmware wants marked with all ones.
Status check_address(const Slot& port, InitFwControlBlock& record);
Status check_address(const Slot& port, AddressControlBlock& record);

void cvutil_InitFwExtToSdm(const ExtInitFwRecord& defaults, InitFwControlBlock& record);

}  // namespace iscsi
