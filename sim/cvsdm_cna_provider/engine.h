// The FCoE bridge engine of a card. Its record tells `version`, whether it runs its `golden` image, how many
// kinds of `logs` it keeps, the type of its last `panic` (0: none) and the length of its parameters
// (`replylen`).
#pragma once
#include "base/outside/vestra.h"
#include "sim/machine/machine.h"

namespace sdm {

sim::Record* engine_of(sim::Session& session, const sim::Port& port);  // null on other cards

// What it answers to a request for information other than its parameters; nothing when it has no such block.
std::optional<std::vector<u8>> engine_block(const sim::Record& engine, u32 type, u32 context);
std::vector<u8> ethernet_counters(u64 readings);  // of a converged card: they grow from reading to reading

}  // namespace sdm
