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

// Those who poll look at the adapters only while nobody else uses the device model: when the engine is not at
// work, or waits for the user. So pages need no lock, and a refresh frees nothing that a poll reads. The turn
// is a scope like AtWork, so that an alarm's callback may ask the engine about the adapter.
class BackgroundTurn {
  public:
    BackgroundTurn();
    explicit BackgroundTurn(std::try_to_lock_t);  // for a loop, whose end the one at work may be waiting for
    ~BackgroundTurn();
    BackgroundTurn(const BackgroundTurn&) = delete;
    BackgroundTurn& operator=(const BackgroundTurn&) = delete;
    explicit operator bool() const { return held_; }

  private:
    bool held_ = true;
};

class WaitingForUser {
  public:
    WaitingForUser();
    ~WaitingForUser();
    WaitingForUser(const WaitingForUser&) = delete;
    WaitingForUser& operator=(const WaitingForUser&) = delete;
};

// For the signal handling. The first may be called in a handler; after the second no work begins any more,
// and it is false when some is under way.
void keep_workers_from_returning();
bool take_over_idle_engine();
