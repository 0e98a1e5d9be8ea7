// Monitors and tests run on a thread of their own, one at a time, while their caller waits. A signal does not
// cut them off: it asks them to end, so that they leave adapter, terminal, log file and document in order.
#pragma once
#include <chrono>
#include <functional>
#include <optional>

struct Creator {
    const char* name;      // in front of its log lines
    bool is_test = false;  // keeps g_DiagState: running, then finished
};

// The worker's status; an exception that it throws comes out here. The terminal gets its modes back.
int run_worker(const Creator& creator, const std::function<int()>& work);

// For the worker.
// After all that was printed is out; further keys are dropped. When nobody reads the output any more, that is
// like the abort key.
std::optional<int> pressed_key(int abort_key, bool is_endless = false);
bool rest(std::chrono::seconds length);  // false, at once, when the process is to end
bool interrupted();                      // the process is to end

// For whoever ends the process: returns when no worker runs, and none will start.
void stop_worker();
