// The NVRAM of a first-generation card: nvram/<card>.bin.
#pragma once
#include "sim/machine/iscsi/port.h"

namespace sim::iscsi {

std::vector<u8> card_nvram(const Port& port);
void keep_card_nvram(const Port& port, base::Bytes image);

// The firmware renews the checksum at the end of a write. A converged chip gives its board record, and
// nothing else.
u32 read_nvram(Port& port, Command& command);
u32 write_nvram(Port& port, Command& command);

}  // namespace sim::iscsi
