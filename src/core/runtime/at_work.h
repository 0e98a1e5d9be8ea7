// The engine is at work for the host program: a command runs, or a page of the menus.
#pragma once
#include <mutex>

#include "base/borrowed.h"

// Held by every exported entry that uses the device model. While it is held, a signal leaves the model alone;
// once a signal has come, its holder does not return to the host any more. Scopes nest.
class AtWork {
  public:
    AtWork();
    ~AtWork();
    AtWork(const AtWork&) = delete;
    AtWork& operator=(const AtWork&) = delete;
};

// Such an entry, which lets no exception out: it says what happened and fails.
int at_work(const base::Borrowed<int()>& body);

// The event thread looks at the adapters only while nobody else uses the device model: when the engine is not
// at work, or waits for the user. So pages need no lock, and a refresh frees nothing that the thread reads.
class WaitingForUser {
  public:
    WaitingForUser();
    ~WaitingForUser();
    WaitingForUser(const WaitingForUser&) = delete;
    WaitingForUser& operator=(const WaitingForUser&) = delete;
};
std::unique_lock<std::mutex> try_background_turn();  // does not wait; false when it is not its turn

// For the signal handling. The first may be called in a handler; after the second no work begins any more,
// and it is false when some is under way.
void keep_workers_from_returning();
bool take_over_idle_engine();
