#include "tests/support/clock.h"

#include "base/outside/simhost.h"

static u64 now = 0;

const SimHost* simhost() {
    static const SimHost host = [] {
        SimHost clock = {};
        clock.version = 1;
        clock.now_us = [](int) { return now; };
        clock.real_us = [](u64) { return u64{0}; };
        clock.waited = [](u64 since, u64 length) { now = since + length; };
        return clock;
    }();
    return &host;
}

u64 seconds_waited() { return now / 1'000'000; }
