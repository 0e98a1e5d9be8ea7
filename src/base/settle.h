// What a failed write has left. It can have arrived all the same, or have been cut in the midst of the old
// content, which is then written once more. Each way to an adapter has one function that writes, and it ends
// here.
#pragma once
#include <functional>

#include "base/bytes.h"

namespace base {

// Both wait for a busy adapter, by base/patience.h: so all tries together wait as long as one write does.
// They answer whether they succeeded.
using ReadBack = std::function<bool(MutableBytes present)>;
using WriteOld = std::function<bool(Bytes old)>;

// Whether the adapter has the fresh content. When not, it has the old one again, if any of this was possible.
bool has_arrived(Bytes old, Bytes fresh, const ReadBack& read, const WriteOld& write);

}  // namespace base
