// The firmware of a port: its start, its settings as they run and as they are stored, its two images.
#pragma once
#include "sim/machine/iscsi/port.h"

namespace sim::iscsi {

using Block = std::array<u8, 768>;
constexpr u32 kBlockAddress = 80, kBlockAddressState = 86, kBlockMask = 96, kBlockGateway = 112,
              kBlockAlias = 144, kBlockName = 256, kBlockIpv6States = 546;

// Sessions end; the port takes over its stored settings and logs in to its stored targets.
void start_firmware(Port& port);
u32 reset(Port& port, Exchange& exchange);  // the whole chip

// `uptime` seconds where the record tells them, else since the start.
u64 uptime_ms(const Port& port);
u32 tell_uptime(Port& port, Command& command);

Block running_block(Port& port);
u32 write_running_block(Port& port, u32 offset, base::Bytes data);
u32 get_address_block(Port& port, Exchange& exchange);
u32 set_address_block(Port& port, Exchange& exchange);
u32 disable_address_block(Port& port, Exchange& exchange);

// The defaults are what a new card holds.
ExtInitFwRecord default_settings(Port& port);
u32 restore_defaults(Port& port, Exchange& exchange);

u32 copy_firmware(Port& port, Exchange& exchange);

}  // namespace sim::iscsi

namespace sim {
void restart_iscsi_ports(Session& session, const Record& card);  // after a reset by any road
}
