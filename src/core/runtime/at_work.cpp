#include "core/runtime/at_work.h"

#include <unistd.h>

#include <atomic>
#include <condition_variable>
#include <cstdio>
#include <mutex>
#include <new>
#include <utility>

#include "base/adapter_writes.h"
#include "base/cli_status.h"
#include "base/forks.h"
#include "base/guard.h"
#include "core/runtime/per_command.h"

namespace {

bool has_adapters() { return base::guarded(false, base::AdaptersLock::is_held_here); }

// First come, first served: a test that runs without a pause does not keep the others from their turns.
class Queue {
  public:
    bool take(int (*goes_on)() = nullptr) {
        std::unique_lock lock(guard_);
        Place place;
        *link_to(nullptr) = &place;
        bool has_ended = false;  // asked once: the loop may begin anew at any time
        changed_.wait(lock, [&] {
            has_ended = goes_on && !goes_on();
            return has_ended || (!taken_ && (is_lent_ ? has_adapters() : first_ == &place));
        });
        *link_to(&place) = place.next;
        changed_.notify_all();
        if (has_ended) return false;
        return taken_ = true;
    }
    void give() {
        std::lock_guard lock(guard_);
        taken_ = false;
        changed_.notify_all();
    }
    bool is_taken() const { return taken_ || is_lent_; }  // for a forked child, which has no other thread
    // To those who have the adapters.
    void lend() {
        std::lock_guard lock(guard_);
        taken_ = false;
        is_lent_ = true;
        changed_.notify_all();
    }
    void take_back() {
        std::unique_lock lock(guard_);
        changed_.wait(lock, [&] { return !taken_; });
        taken_ = true;
        is_lent_ = false;
    }
    void wake() {
        std::lock_guard lock(guard_);
        changed_.notify_all();
    }

  private:
    // On the stack of the one who waits: a turn needs no memory.
    struct Place {
        Place* next = nullptr;
    };
    Place** link_to(const Place* place) {
        Place** link = &first_;
        while (*link != place) link = &(*link)->next;
        return link;
    }

    std::mutex guard_;
    std::condition_variable changed_;
    Place* first_ = nullptr;
    bool taken_ = false, is_lent_ = false;
};

thread_local int scopes = 0;

// A child that is forked by the one at work goes on as such. What another thread was changing has no end.
struct Engine {
    std::mutex in_use;  // held by the outermost scope
    Queue turn;         // likewise, but not while it lets others in
    std::atomic<bool> ending = false;
    bool is_torn = false;

    const base::AtForks at_forks{this, [](void* engine) { static_cast<Engine*>(engine)->begin_anew(); }};
    void begin_anew() {
        if (scopes == 0 && turn.is_taken()) is_torn = true;
        new (&in_use) std::mutex;
        new (&turn) Queue;
        ending = false;
        if (scopes == 0) return;
        in_use.lock();
        turn.take();
    }
} engine;

// False when the one at work waits himself: that may be for the adapters, which the caller has.
bool take_engine() {
    if (engine.in_use.try_lock()) return true;
    if (!has_adapters()) return engine.in_use.lock(), true;
    engine.turn.take();
    const bool is_free = engine.in_use.try_lock();
    engine.turn.give();
    if (!is_free) std::fputs("Another command waits for the adapters, or for its user!\n", stderr);
    return is_free;
}
}  // namespace

AtWork::AtWork() : held_(scopes > 0 || take_engine()) {
    if (held_) begin();
}

AtWork::AtWork(std::try_to_lock_t) : held_(scopes > 0 || engine.in_use.try_lock()) {
    if (held_) begin();
}

void AtWork::begin() {
    if (scopes++ == 0) engine.turn.take();
    if (std::exchange(engine.is_torn, false)) begin_anew_in_child();
}

AtWork::~AtWork() {
    if (!held_ || --scopes > 0) return;
    stay_after_signal();
    engine.in_use.unlock();
    engine.turn.give();  // last: who waits for that finds the engine free
}

TurnForOthers::TurnForOthers() {
    if (scopes > 0) engine.turn.give();
}

TurnForOthers::~TurnForOthers() {
    if (scopes > 0) engine.turn.take();
}

TurnForWriter::TurnForWriter() {
    if (scopes > 0) engine.turn.lend();
}

TurnForWriter::~TurnForWriter() {
    if (scopes > 0) engine.turn.take_back();
}

BackgroundTurn::BackgroundTurn() {
    if (scopes++ == 0) engine.turn.take();
}

BackgroundTurn::BackgroundTurn(int (*goes_on)()) : held_(scopes > 0 || engine.turn.take(goes_on)) {
    if (held_) ++scopes;
}

BackgroundTurn::~BackgroundTurn() {
    if (held_ && --scopes == 0) engine.turn.give();
}

int at_work(const base::Borrowed<int()>& body) {
    const AtWork scope;
    if (!scope) return kNotDone;
    return base::guarded(kNotDone, [&]() -> int {
        try {
            return body();
        } catch (const std::bad_alloc&) {
            std::fputs("Unable to allocate memory!\n", stderr);
            return kOutOfMemory;
        } catch (const std::exception& problem) {
            std::fprintf(stderr, "%s\n", problem.what());
            return kNotDone;
        }
    });
}

bool is_anybody_at_work() { return scopes > 0 || !std::unique_lock(engine.in_use, std::try_to_lock); }

void keep_workers_from_returning() { engine.ending = true; }

void stay_after_signal() {
    while (engine.ending) ::pause();
}

void wake_background_turns() { engine.turn.wake(); }

bool take_over_idle_engine() {
    if (!engine.in_use.try_lock()) return false;
    engine.turn.take();
    ++scopes;  // the host's exit handlers run on this thread, and may call the engine
    return true;
}
