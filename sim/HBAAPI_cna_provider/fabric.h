// What the fabric answers to common transport requests: its name server, its configuration server, and the
// switches' own address settings.
#pragma once
#include "sim/machine/machine.h"

namespace sim {

// The answer to a request that leaves through a port; nothing when the port has no fabric.
std::optional<std::vector<u8>> ask_fabric(Session& session, const Port& port, base::Bytes request);

}  // namespace sim
