#include "base/thread.h"

#include <unistd.h>

#include <condition_variable>

#include "base/host.h"

namespace base {

namespace {
thread_local int t_stops_wait = 0;
}

void SignalsOfChildren::set() const {
    if (thread_ != std::this_thread::get_id() || host::is_starting_program()) return;
    pthread_sigmask(SIG_SETMASK, &mask_, nullptr);
    t_stops_wait = 0;
}

sigset_t SignalsWait::block(std::span<const int> signals) {
    sigset_t blocked, before;
    sigemptyset(&blocked);
    for (int signal : signals) sigaddset(&blocked, signal);
    pthread_sigmask(SIG_BLOCK, &blocked, &before);
    return before;
}

SignalsWait::~SignalsWait() { pthread_sigmask(SIG_SETMASK, &before_, nullptr); }

StopsWait::StopsWait() : SignalsWait(kStoppingSignals) { ++t_stops_wait; }
StopsWait::~StopsWait() {
    if (t_stops_wait > 0) --t_stops_wait;
}
bool StopsWait::is_under_way() { return t_stops_wait > 0; }

struct Thread::State {
    const pid_t process = ::getpid();
    std::mutex guard;
    std::condition_variable changed;
    bool has_ended = false;
    std::thread::id thread;
};

Thread::Thread(std::function<void()> work) : state_(std::make_shared<State>()) {
    const StopsWait while_it_starts;
    const EndingSignalsWait as_well;
    std::scoped_lock held(state_->guard);
    std::thread thread([state = state_, work = std::move(work), before = while_it_starts.before()] {
        const SignalsOfChildren children(before);
        struct End {  // a callback may end its thread
            State& state;
            ~End() {
                std::scoped_lock held(state.guard);
                state.has_ended = true;
                state.changed.notify_all();
            }
        } const end{*state};
        work();
    });
    state_->thread = thread.get_id();
    thread.detach();
}

void Thread::wait() const {
    if (state_->process != ::getpid()) return;
    std::unique_lock held(state_->guard);
    if (state_->thread != std::this_thread::get_id())
        state_->changed.wait(held, [&] { return state_->has_ended; });
}

}  // namespace base
