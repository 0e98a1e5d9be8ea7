// What a port tells of itself.
#pragma once
#include "sim/machine/iscsi/port.h"

namespace sim::iscsi {

DriverNodeRecord node_record(Port& port);
DriverHBAPortalData portal_record(Port& port);
DriverInfoRecord driver_record(Port& port);
DriverChipRecord chip_record(Port& port);
BoardRecord board_record(Port& port);
FirmwareSystemInfo system_info(Port& port);
INT_FW_DETAIL_INFO firmware_details(Port& port);
INT_FW_INFO firmware_info(Port& port);

u16 ports_of_driver(Port& port);
u32 tell_device_name(Port& port, Exchange& exchange);

// The firmware's state bits, and those of link, speed and DHCP.
u32 state_word(const Port& port);
u32 link_word(const Port& port);
u32 tell_state(Port& port, Command& command);

}  // namespace sim::iscsi
