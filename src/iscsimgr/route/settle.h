// Writes that lose nothing. A call can fail when its data have arrived, and it can break off in the midst of
// what was there. Afterwards the place has the new content or the old one, and the status tells which. Only
// images that a repeated update heals are written otherwise.
#pragma once
#include <functional>

#include "base/bytes.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// A place in an adapter's flash or NVRAM, by the way that leads to it.
struct Place {
    std::function<Status(base::MutableBytes)> read;
    std::function<Status(base::Bytes)> write;
};

// The result of a write that has ended with `status`. A good status stands.
Status settle(Status status, const Place& place, base::Bytes old, base::Bytes fresh);

Status replace(const Place& place, base::Bytes old, base::Bytes fresh);
// For who does not know the old content. Where it cannot be read, a failed write is repeated.
Status replace(const Place& place, base::Bytes fresh);

// Repeats a call while the low-level library is busy; the driver's requests wait by themselves.
Status when_ready(const std::function<Status()>& call);

}  // namespace iscsi
