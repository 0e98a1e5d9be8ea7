#include "iscsimgr/events/poll.h"

#include <memory>
#include <system_error>

#include "base/guard.h"
#include "base/host.h"
#include "base/thread.h"
#include "iscsimgr/events/reader.h"
#include "iscsimgr/events/shared_queue.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/lock.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/discovery.h"

namespace iscsi {

namespace {
constexpr u32 kShortestInterval = 100;

class Poll {
  public:
    Poll(const Slot& port, u32 interval_ms, AenCallback callback)
        : port_(port), interval_(interval_ms), callback_(callback) {}

    void cvutil_AenPollFunction() {
        t_own = this;
        while (sleep()) base::guarded([&] { pass(); });
        TRACE(kDetails, "Exit: cvutil_AenPollFunction\n");
        change_to(State::Ended);
    }

    void stop() {
        change_to(State::Stopping);
        std::unique_lock held(guard_);
        if (t_own != this && !keeps_others_waiting())
            changed_.wait(held, [&] { return state_ == State::Ended; });
    }

  private:
    enum class State { Running, Stopping, Ended };

    void change_to(State state) {
        std::scoped_lock held(guard_);
        state_ = std::max(state_, state);
        changed_.notify_all();
    }
    bool is_running() {
        std::scoped_lock held(guard_);
        return state_ == State::Running;
    }
    bool sleep() {
        std::unique_lock held(guard_);
        return !base::host::wait_for(changed_, held, interval_, [&] { return state_ != State::Running; });
    }

    bool read(std::span<AenQueueEntry> events, u32& count, u32& overflow, u32& ports) const {
        const Access access;
        if (!access || !port_.is_open) return false;
        if (Status status = g_DisableAENSupport ? ISCSI_OK : read_events(port_, events, count, overflow))
            TRACE(kErrors, "cvutil_AenPollFunction: Count not retrieve AENs, rc = %x\n", status);
        count_ports(port_, ports);
        return true;
    }

    void pass() {
        std::vector<AenQueueEntry> events(kRingSize);
        u32 count = 0, overflow = 0, ports = 0;
        if (!read(events, count, overflow, ports)) return;
        const bool has_news = count != 0 || ports != ports_before_.value_or(ports);
        ports_before_ = ports;
        if (!has_news || !is_running()) return;
        TRACE(kDetails, "cvutil_AenPollFunction: Do callback\n");
        callback_(port_.device(), events.data(), count, count ? overflow : 0, ports, 0);
        TRACE(kDetails, "cvutil_AenPollFunction: Done callback\n");
    }

    static inline thread_local const Poll* t_own = nullptr;  // the one that this thread runs

    const Slot& port_;
    const std::chrono::milliseconds interval_;
    const AenCallback callback_;
    std::optional<u32> ports_before_;

    std::mutex guard_;
    std::condition_variable changed_;
    State state_ = State::Running;
};

// By handle. A thread shares its poll, so that neither a stop nor the end of the process takes it away. A
// forked child has no such threads, and begins without polls.
base::Renewed<std::mutex> g_guard;
base::Renewed<std::array<std::shared_ptr<Poll>, kSlots>> g_polls;

Status prepare(const Slot& port, u32 interval_ms) {
    if (const Status status = enable_events(port, interval_ms);
        status && status != ISCSI_EVENTS_ENABLED_ALREADY)
        return FAIL(status, kErrors, "SDStartAENPoll: Enable AENs failed.\n");
    if (Status status = set_interval(port, interval_ms)) return status;
    if (Status status = set_valid_time(port, nullptr))
        return FAIL(status, kErrors, "SDStartAENPoll: Set valid time failed.\n");
    return ISCSI_OK;
}

Status OSD_StartThread(const std::shared_ptr<Poll>& poll) {
    try {
        base::Thread([poll] { poll->cvutil_AenPollFunction(); });
        return ISCSI_OK;
    } catch (const std::system_error& failure) {
        return FAIL(ISCSI_NO_THREAD, kErrors, "OSD_StartThread: Could not create thread, error = %d\n",
                    failure.code().value());
    }
}
}  // namespace

Status start_poll(const Slot& port, u32 interval_ms, AenCallback callback) {
    std::scoped_lock held(g_guard);
    std::shared_ptr<Poll>& place = g_polls[port.device()];
    if (place) return FAIL(ISCSI_POLL_ACTIVE, kChecks, "SDStartAENPoll: thread all ready active\n");
    if (!callback) return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDStartAENPoll: null callback\n");

    interval_ms = std::max(interval_ms, kShortestInterval);
    if (Status status = prepare(port, interval_ms)) return status;
    const auto poll = std::make_shared<Poll>(port, interval_ms, callback);
    if (Status status = OSD_StartThread(poll))
        return FAIL(status, kErrors, "SDStartAENPoll: Start thread failed.\n");
    place = poll;
    return ISCSI_OK;
}

void stop_poll(const Slot& port) {
    std::unique_lock held(g_guard);
    const std::shared_ptr<Poll> poll = std::move(g_polls[port.device()]);
    held.unlock();
    if (poll) poll->stop();
}

}  // namespace iscsi
