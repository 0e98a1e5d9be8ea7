// The target entries in a port's RAM.
#pragma once
#include "sim/machine/iscsi/port.h"

namespace sim::iscsi {

constexpr u32 kEntryFree = 0, kEntryIdle = 1, kEntryDiscovering = 2, kEntryLoggedIn = 4, kEntryFailed = 6;

struct Entry {
    u32 id, state;
    std::array<u8, 512> slot;
};
using Entries = std::map<u32, Entry>;  // those in use, by id

u32 log_in(const Port& port, const Entry& entry);  // the state that it comes to

Entries entries_in_ram(const Port& port);
void keep_entries(const Port& port, const Entries& entries);

// Each slot of the flash that is in use becomes the entry of its number, and logs in.
void load_stored_entries(Port& port);

RamDdbRecord ram_entry(const Port& port, u32 id);
u32 read_entry(Port& port, Command& command);
u32 tell_ram_entry(Port& port, Exchange& exchange);

u32 tell_discovered_node(Port& port, Exchange& exchange);
u32 tell_discovered_portal(Port& port, Exchange& exchange);

}  // namespace sim::iscsi
