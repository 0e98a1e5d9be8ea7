// A port's tests, its counters and its bridging, by the keys of its record:
//     link       an external loopback passes, and bridging has a peer, only while it is up
//     beacon     on or off
//     counters   its first counters; another, number n from 1, is (instance + 1) << 32 | n until it is
//     cleared dcbx       a file with the data of every answer about TLVs; none: the firmware refuses
#pragma once
#include "base/outside/iscsi_network.h"
#include "sim/machine/iscsi/port.h"

namespace sim::iscsi {

u32 run_test(Port& port, Exchange& exchange);
u32 run_loopback(Port& port, Command& command);

std::vector<u8> counter_block(const Port& port);  // as long as the model's
u32 tell_counter_block(Port& port, Exchange& exchange);
u32 tell_counters(Port& port, Command& command);
u32 clear_counters(Port& port, Exchange& exchange);
std::array<u64, 8> driver_counters(Port& port);
u32 clear_driver_counters(Port& port, Exchange& exchange);

u32 tell_dcbx(Port& port, Exchange& exchange);

}  // namespace sim::iscsi
