// Time that only waits pass: a program with clock.cpp in it never sleeps.
#pragma once
#include "base/types.h"

u64 seconds_waited();
