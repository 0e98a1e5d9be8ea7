#include "nicmgr/api/events.h"

#include <vector>

#include "nicmgr/ground/state.h"

namespace {
struct Consumer {
    u32 event;
    CNA_EVENT_HANDLER handler;
    bool operator==(const Consumer&) const = default;
};

std::vector<Consumer>& consumers() { return for_the_process<std::vector<Consumer>>(); }
bool is_registered(const Consumer& consumer) { return std::ranges::count(consumers(), consumer) > 0; }

std::recursive_mutex running_handlers;
thread_local int depth = 0;
}  // namespace

EventLock::EventLock() {
    running_handlers.lock();
    ++depth;
}

EventLock::~EventLock() {
    --depth;
    running_handlers.unlock();
}

bool EventLock::owned_by_this_thread() { return depth > 0; }

void broadcast(CNA_EVENT& event) {
    const EventLock lock;
    if (!gLibLoaded) return;
    for (const Consumer& consumer : std::vector(consumers()))  // a handler may change the list
        if (consumer.event == event.EventID && is_registered(consumer)) consumer.handler(&event);
}

CNA_STATUS cnaRegisterForEvent(CNA_UINT32 eventID, CNA_EVENT_HANDLER handler) {
    return exported([&] {
        const EventLock lock;
        if (!gLibLoaded) return CNA_STATUS_MUTEX;
        if (!handler) return CNA_STATUS_BAD_PARAMETER;
        if (!is_registered({eventID, handler})) consumers().push_back({eventID, handler});
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaUnRegisterForEvent(CNA_UINT32 eventID, CNA_EVENT_HANDLER handler) {
    return exported([&] {
        const EventLock lock;
        if (!gLibLoaded) return CNA_STATUS_MUTEX;
        return std::erase(consumers(), Consumer{eventID, handler}) ? CNA_STATUS_OK : CNA_STATUS_NOT_FOUND;
    });
}

CNA_STATUS cnaBroadCastEvent(CNA_EVENT* event) {
    if (!event) return CNA_STATUS_BAD_PARAMETER;
    base::guarded([&] { broadcast(*event); });
    return cnaFreeMem(event);
}
