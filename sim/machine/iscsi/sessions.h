// Making and ending sessions, and SCSI commands over them.
#pragma once
#include "sim/machine/iscsi/entries.h"
#include "sim/machine/iscsi/network.h"

namespace sim::iscsi {

// The login is tried at once, unless the entry is disabled.
void write_entry(Port& port, u32 id, base::Bytes entry);
void free_entry(Port& port, u32 id);
std::optional<RamDdbRecord> default_entry(const Port& port, bool ipv6);

u32 set_entry(Port& port, Command& command);
u32 tell_default_entry(Port& port, Command& command);
u32 end_session(Port& port, Command& command);
u32 log_out(Port& port, Exchange& exchange);

u32 tell_entry_state(Port& port, Exchange& exchange);
u32 tell_session_address(Port& port, Exchange& exchange);
u32 pass_scsi(Port& port, Exchange& exchange);

}  // namespace sim::iscsi
