// Cards: which chip serves a function, what the description tells of that chip, what writes and resets bring
// about.
#pragma once
#include "sim/machine/machine.h"

namespace sim {

// A port's chip, and where in its file the port's own data lie.
struct PortChip {
    const Record& card;
    u32 number;  // of the chip on the card
    Chip& chip;
    PortPlaces places;
};
PortChip chip_of(Session& session, const Record& function);  // an fcport, nic or iscsi record

ChipFacts facts_of(Description& description, const Record& card, u32 chip);

// Data written to the flash over any road: the ports show the versions that it brought.
void write_flash(Session& session, const PortChip& chip, u64 offset, base::Bytes data);
// The same by a driver, which erases first: behind the end of a write that a fault cuts, the place is blank.
void replace_flash(Session& session, const PortChip& chip, u64 offset, base::Bytes data);
void flash_was_written(Session& session, const PortChip& chip, u64 offset, u64 size);  // in place

// After a reset the ports run what the flash holds and have taken over their settings.
void reset_chip(Session& session, const PortChip& chip);

}  // namespace sim

extern "C" void sim_reboot(const char* card);  // resets all chips of a card, as a restart of the host does
