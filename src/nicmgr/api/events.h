// Events for the handlers that a host has registered.
#pragma once
#include "nicmgr/diagnostics.h"

// Held while handlers run, so that none runs once it has been taken off the list. A thread may nest it. It
// comes before all other locks: handlers call the library.
class [[nodiscard]] EventLock {
  public:
    EventLock();
    ~EventLock();
    EventLock(const EventLock&) = delete;
    EventLock& operator=(const EventLock&) = delete;

    static bool owned_by_this_thread();
};

// The handlers run on this thread, in the order of their registration.
void broadcast(CNA_EVENT& event);
