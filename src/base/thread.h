// Threads that a host program does not know of, and the signals that ask its process to end or to stop: such
// a signal comes to any thread that takes it.
#pragma once
#include <signal.h>

#include <functional>
#include <memory>
#include <span>
#include <thread>

#include "base/forks.h"

namespace base {

constexpr int kEndingSignals[] = {SIGHUP, SIGINT, SIGQUIT, SIGTERM};
constexpr int kStoppingSignals[] = {SIGTSTP, SIGTTIN, SIGTTOU};  // Ctrl-Z, and a terminal's to its background

// What a forked child takes, although this thread, which forks it, does not.
class SignalsOfChildren {
  public:
    explicit SignalsOfChildren(const sigset_t& mask) : mask_(mask) {}

  private:
    void set() const;

    const std::thread::id thread_ = std::this_thread::get_id();
    const sigset_t mask_;
    const AtForks at_forks_{AtForks::OnStack(), this,
                            [](void* signals) { static_cast<SignalsOfChildren*>(signals)->set(); }};
};

// For the scope, this thread takes none of them, nor do threads that it starts meanwhile.
class [[nodiscard]] SignalsWait {
  public:
    explicit SignalsWait(std::span<const int> signals) : before_(block(signals)), children_(before_) {}
    ~SignalsWait();
    SignalsWait(const SignalsWait&) = delete;
    SignalsWait& operator=(const SignalsWait&) = delete;
    const sigset_t& before() const { return before_; }

  private:
    static sigset_t block(std::span<const int> signals);

    const sigset_t before_;
    const SignalsOfChildren children_;
};
struct EndingSignalsWait : SignalsWait {
    EndingSignalsWait() : SignalsWait(kEndingSignals) {}
};

// For who holds a lock between processes: stopped, he would keep it until somebody thinks of `fg`. What he
// writes to a terminal from its background goes through, and programs that he starts finish their work.
class [[nodiscard]] StopsWait : public SignalsWait {
  public:
    StopsWait();
    ~StopsWait();
    static bool is_under_way();  // on this thread
};

// A thread of the library. It takes none of these signals.
class Thread {
  public:
    explicit Thread(std::function<void()> work);  // may throw std::system_error

    // Returns when the work has ended. The thread itself, and a forked child, which does not have it, need
    // not wait.
    void wait() const;

  private:
    struct State;
    std::shared_ptr<State> state_;
};

}  // namespace base
