// The engine is at work for the host program: a command runs, or a page of the menus.
#pragma once
#include <functional>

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
int at_work(const std::function<int()>& body);

// For the signal handling. The first may be called in a handler; after the second no work begins any more,
// and it is false when some is under way.
void keep_workers_from_returning();
bool take_over_idle_engine();
