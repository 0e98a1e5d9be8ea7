// What the grammars of all monitors have in common.
#pragma once
#include "cli/arguments.h"
#include "port/worker/settings.h"

// The pairs from word `first` on. Each good one is stored, also behind one that is refused.
Refusal read_monitor_settings(std::size_t first, const MonitorSettings& settings);
