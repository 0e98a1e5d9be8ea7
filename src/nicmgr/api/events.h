// Events for the handlers that a host has registered.
#pragma once
#include "nicmgr/diagnostics.h"

// The handlers run on this thread, in the order of their registration, under the process lock.
void broadcast(CNA_EVENT& event);
