// The frame of the failover driver's exported calls.
#pragma once
#include "base/guard.h"
#include "base/outside/sdm.h"

template <typename Work>
u32 driver_call(Work work) {
    return base::guarded(u32{SDM_DRIVER_MEMORY}, u32{SDM_FILE_ERROR}, [&]() -> u32 { return work(); });
}
