// Events for the handlers that a host has registered. Handlers run one at a time, and may call the library.
#pragma once
#include <functional>

#include "nicmgr/diagnostics.h"

// `work` when no other thread runs handlers; meanwhile none begins to. Who runs them already may nest it.
void in_turn_of_handlers(const std::function<void()>& work);

// Whoever keeps others from the adapters does not wait for his turn, for a handler may be waiting for an
// adapter: his event goes to the thread that runs them.
void broadcast(CNA_EVENT& event);

// This thread runs a handler, or a handler may be waiting for it.
bool must_not_wait_for_handlers();
