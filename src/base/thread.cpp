#include "base/thread.h"

#include <unistd.h>

#include <condition_variable>

#include "base/host.h"

namespace base {

void SignalsOfChildren::set() const {
    if (thread_ == std::this_thread::get_id() && !host::is_starting_program())
        pthread_sigmask(SIG_SETMASK, &mask_, nullptr);
}

sigset_t EndingSignalsWait::block() {
    sigset_t ending, before;
    sigemptyset(&ending);
    for (int signal : kEndingSignals) sigaddset(&ending, signal);
    pthread_sigmask(SIG_BLOCK, &ending, &before);
    return before;
}

EndingSignalsWait::~EndingSignalsWait() { pthread_sigmask(SIG_SETMASK, &before_, nullptr); }

struct Thread::State {
    const pid_t process = ::getpid();
    std::mutex guard;
    std::condition_variable changed;
    bool has_ended = false;
    std::thread::id thread;
};

Thread::Thread(std::function<void()> work) : state_(std::make_shared<State>()) {
    const EndingSignalsWait while_it_starts;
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
