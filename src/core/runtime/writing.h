// "This adapter is being written": its flash, NVRAM or PHY, or the driver's configuration.
//
// A signal that would end the process waits for the end of the scope, as exit() does, and no further one is
// begun; only a second signal does not wait. Ctrl-Z waits for it, too. So let a scope cover all that belongs
// to one adapter, the VPD and the message that tells the outcome included, and no question to the user.
// Scopes nest.
//
// Of all processes of the host only one is in such a scope, and the others wait. So begin it before reading
// what is to be changed. When they cannot be held off, the outermost scope throws, and nothing is changed.
#pragma once
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/adapter_writes.h"

// Lets the network library undo what was cut, before anything is read from an adapter. What it leaves belongs
// to adapters that are away, or that it cannot reach: these are not written (port/regions/access.h).
// Who only reads does not wait for another writer, who may be at an update for half an hour.
std::vector<std::string> finish_cut_writes(base::file::Turn turn = base::file::Turn::Awaited);

struct CannotHoldOthersOff : std::runtime_error {
    CannotHoldOthersOff() : runtime_error(base::no_adapters_lock()) {}
};
const std::optional<std::string>& why_not_written();  // for documents that end while it passes

class WritingAdapter {
  public:
    WritingAdapter();  // does not return when the process is about to end

  private:
    std::optional<base::UncutWrite> uncut_;
};
