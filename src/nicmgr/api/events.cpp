#include "nicmgr/api/events.h"

#include <condition_variable>
#include <vector>

#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/state.h"

namespace {
struct Consumer {
    u32 event;
    CNA_EVENT_HANDLER handler;
    bool operator==(const Consumer&) const = default;
};

struct Consumers {
    base::Guard<> guard;
    std::vector<Consumer> list;
} consumers;

template <typename Work>
auto with_consumers(Work work) {
    std::scoped_lock held(consumers.guard);
    return work(consumers.list);
}

bool is_registered(const Consumer& consumer) {
    return with_consumers([&](auto& list) { return std::ranges::count(list, consumer) > 0; });
}

struct Turn {
    std::mutex guard;
    std::condition_variable changed;
    bool taken = false;
    u64 calls = 0;                       // handlers that have returned
    std::vector<CNA_EVENT> handed_over;  // by threads that could not wait
};
base::Renewed<Turn> turn;
thread_local bool t_runs_handlers = false;

// False: another thread runs handlers, and has got the event.
bool take_turn(const CNA_EVENT* event) {
    std::unique_lock held(turn.guard);
    if (turn.taken && event && keeps_others_from_adapters()) {
        turn.handed_over.push_back(*event);
        return false;
    }
    turn.changed.wait(held, [&] { return !turn.taken; });
    return turn.taken = t_runs_handlers = true;
}

void deliver(CNA_EVENT& event) {
    if (!gLibLoaded) return;
    for (const Consumer& consumer : with_consumers([](auto& list) { return list; })) {
        if (consumer.event != event.EventID || !is_registered(consumer)) continue;  // a handler may change it
        consumer.handler(&event);
        std::scoped_lock held(turn.guard);
        ++turn.calls;
        turn.changed.notify_all();
    }
}

class TurnToRun {
  public:
    // The next event that was handed over; without one, the turn has ended.
    std::optional<CNA_EVENT> next() {
        std::scoped_lock held(turn.guard);
        auto& events = turn.handed_over;
        if (events.empty()) return leave(), std::nullopt;
        const CNA_EVENT first = events.front();
        events.erase(events.begin());
        return first;
    }
    ~TurnToRun() {  // a handler may end its thread
        if (!t_runs_handlers) return;
        std::scoped_lock held(turn.guard);
        leave();
    }

  private:
    static void leave() {
        turn.taken = t_runs_handlers = false;
        turn.changed.notify_all();
    }
};

void run_in_turn(const std::function<void()>& work) {
    TurnToRun own;
    work();
    while (auto event = own.next()) deliver(*event);
}

// Returns when no handler runs any more that ran when it was called.
void wait_for_handler() {
    if (must_not_wait_for_handlers()) return;
    std::unique_lock held(turn.guard);
    turn.changed.wait(held, [calls = turn.calls] { return !turn.taken || turn.calls != calls; });
}
}  // namespace

bool must_not_wait_for_handlers() { return t_runs_handlers || keeps_others_from_adapters(); }

void in_turn_of_handlers(const std::function<void()>& work) {
    if (t_runs_handlers) return work();
    take_turn(nullptr);
    run_in_turn(work);
}

void broadcast(CNA_EVENT& event) {
    if (t_runs_handlers) return deliver(event);
    if (take_turn(&event)) run_in_turn([&] { deliver(event); });
}

CNA_STATUS cnaRegisterForEvent(CNA_UINT32 eventID, CNA_EVENT_HANDLER handler) {
    return exported([&] {
        if (!gLibLoaded) return CNA_STATUS_MUTEX;
        if (!handler) return CNA_STATUS_BAD_PARAMETER;
        with_consumers([consumer = Consumer{eventID, handler}](auto& list) {
            if (!std::ranges::count(list, consumer)) list.push_back(consumer);
        });
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaUnRegisterForEvent(CNA_UINT32 eventID, CNA_EVENT_HANDLER handler) {
    return exported([&] {
        if (!gLibLoaded) return CNA_STATUS_MUTEX;
        const auto removed = with_consumers([&](auto& list) {
            return std::erase(list, Consumer{eventID, handler});
        });
        if (!removed) return CNA_STATUS_NOT_FOUND;
        wait_for_handler();
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaBroadCastEvent(CNA_EVENT* event) {
    if (!event) return CNA_STATUS_BAD_PARAMETER;
    base::guarded([&] { broadcast(*event); });
    return cnaFreeMem(event);
}
