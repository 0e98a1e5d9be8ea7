// The machine's clock: real time, with a lead that makes up for waits that were cut short.
#pragma once
#include "base/types.h"

namespace sim {

u64 now_us(bool monotonic);
u64 real_length_us(u64 us);              // how long a wait of this length really takes
void have_waited(u64 since_us, u64 us);  // moves the clock on to `since` + `us` if it is behind that

}  // namespace sim
