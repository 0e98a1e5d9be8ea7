// The engine is at work for the host program: a command runs, or a page of the menus.
#pragma once
#include <mutex>

#include "base/borrowed.h"

// Held by every exported entry that uses the device model. While it is held, a signal leaves the model alone;
// once a signal has come, its holder does not return to the host any more. Scopes nest.
//
// A callback of another library that has the adapters gets none while the one at work waits, maybe for them.
class AtWork {
  public:
    AtWork();
    explicit AtWork(std::try_to_lock_t);  // false while another thread is at work
    ~AtWork();
    AtWork(const AtWork&) = delete;
    AtWork& operator=(const AtWork&) = delete;
    explicit operator bool() const { return held_; }

  private:
    void begin();

    const bool held_ = true;
};

constexpr int kNotDone = 1;  // for a reason that has no status

// Such an entry, which lets no exception out: it says what happened and fails.
int at_work(const base::Borrowed<int()>& body);
bool is_anybody_at_work();

// Those who poll, and hosts that look something up, see the adapters only while nobody else uses the device
// model: when the engine is not at work, or gives them their turn. So pages need no lock, and a refresh frees
// nothing that they read. The turn is a scope like AtWork, so that an alarm's callback may ask the engine
// about the adapter.
class BackgroundTurn {
  public:
    BackgroundTurn();
    // For a loop, whose end the one at work may be waiting for: no turn once `goes_on` answers 0.
    explicit BackgroundTurn(int (*goes_on)());
    ~BackgroundTurn();
    BackgroundTurn(const BackgroundTurn&) = delete;
    BackgroundTurn& operator=(const BackgroundTurn&) = delete;
    explicit operator bool() const { return held_; }

  private:
    bool held_ = true;
};

void wake_background_turns();  // `goes_on` answers 0 now

// While the one at work waits: for the user, for a worker, for the next round of a monitor. Who asked for a
// turn before it ends gets one, however short it is.
class TurnForOthers {
  public:
    TurnForOthers();
    ~TurnForOthers();
    TurnForOthers(const TurnForOthers&) = delete;
    TurnForOthers& operator=(const TurnForOthers&) = delete;
};

// While the one at work may wait for the adapters. Another thread may have them, in a callback of another
// library that asks the engine something: it gets its turn.
class TurnForWriter {
  public:
    TurnForWriter();
    ~TurnForWriter();
    TurnForWriter(const TurnForWriter&) = delete;
    TurnForWriter& operator=(const TurnForWriter&) = delete;
};

// For the signal handling. The first may be called in a handler; after the last no work begins any more,
// and it is false when some is under way.
void keep_workers_from_returning();
void stay_after_signal();  // once one has come, the caller has neither to print nor to return
bool take_over_idle_engine();
