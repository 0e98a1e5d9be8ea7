/*
 * Runs a piece of work on a second thread while the calling thread waits for its result, and lets
 * the process end it in order. `Run` brackets the work: it marks a worker as running and clears
 * the mark once the terminal is restored. `stop_worker` sets `process_ends`, which `rest` and
 * `interrupted` report to the work, and then waits for the mark to fall. `state.guard` covers both
 * flags, and one condition variable announces a change of either.
 */
#include "port/worker/worker.h"

#include <csignal>
#include <cstdio>
#include <future>

#include "base/cli_status.h"
#include "base/forks.h"
#include "base/host.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/terminal.h"
#include "report/report.h"

namespace {

struct State {
    std::mutex guard;
    std::condition_variable changed;
    bool running = false, process_ends = false;
};
base::Renewed<State> state;

// From before the worker starts until the terminal is as it was. False when it is too late to begin.
class Run {
  public:
    // `process_ends` is tested and `running` is set under one lock, so `stop_worker` either finds
    // this run and waits for it or keeps it from beginning.
    explicit Run(const Creator& creator) : creator_(creator) {
        std::lock_guard lock(state.guard);
        if (state.process_ends) return;
        state.running = has_begun_ = true;
        if (creator.is_test) g_DiagState = kTestRunning;
        int status = get_terminfo();
        VTCXLogMessage(kDebug, "%s: get_terminfo() returns %d", creator.name, status);
        if (status != 0) VTCXLogMessage(kWarning, "%s: Unable to get terminal attribute!", creator.name);
    }
    ~Run() {
        if (!has_begun_) return;
        // The terminal comes first: as soon as `running` is false, `stop_worker` may return and
        // the process may end.
        if (restore_terminfo() != 0) {
            VTCXLogMessage(kWarning, "%s: Unable to restore terminal attribute!", creator_.name);
            set_tty_lines();
        }
        std::lock_guard lock(state.guard);
        if (creator_.is_test) g_DiagState = kTestFinished;
        state.running = false;
        state.changed.notify_all();
    }
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;
    explicit operator bool() const { return has_begun_; }

  private:
    const Creator& creator_;
    bool has_begun_ = false;
};

// The mask holds for the calling thread alone, so a signal to the process is handled on another
// thread. SIGKILL and SIGSTOP cannot be blocked.
void take_no_signals() {
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_BLOCK, &all, nullptr);
}

const char* reason(int error) {
    return error == EAGAIN   ? "insufficient resources"
           : error == EINVAL ? "invalid arguments"
                             : "unknown error";
}

}  // namespace

int run_worker(const Creator& creator, const std::function<int()>& work) {
    const Run run(creator);
    if (!run) {
        stay_after_signal();
        return kNotDone;
    }
    std::future<int> result;
    // This catches a failure to start the thread. What `work` throws is kept in the future and
    // leaves through `result.get()`, even if it is a std::system_error.
    try {
        result = std::async(std::launch::async, [&] {
            take_no_signals();
            const BackgroundTurn turn;  // that of the caller, who waits
            return work();
        });
    } catch (const std::system_error& error) {
        int number = error.code().value();
        VTCXLogMessage(kDebug, "%s: pthread_create failed (%d) (%s)", creator.name, number, reason(number));
        return report(kOutOfMemory, "Unable to allocate memory!");
    }
    VTCXLogMessage(kDebug, "%s: pthread_create OK.", creator.name);
    const TurnForOthers meanwhile;
    return result.get();
}

std::optional<int> pressed_key(int abort_key, bool is_endless) {
    const bool is_read = flush_console();
    std::fflush(nullptr);  // log files, too
    if (!is_read) return abort_key;
    { const TurnForOthers between_rounds; }
    if (!kbhit(is_endless)) return std::nullopt;
    // The first key counts: of "abc" typed during a round, 'a' is returned.
    int key = kb_getc();
    discard_typed_keys();
    return key;
}

bool rest(std::chrono::seconds length) {
    const TurnForOthers meanwhile;
    std::unique_lock lock(state.guard);
    // The wait yields `process_ends`, so a pause that ran its full length returns true.
    return !base::host::wait_for(state.changed, lock, length, [] { return state.process_ends; });
}

bool interrupted() {
    std::lock_guard lock(state.guard);
    return state.process_ends;
}

void stop_worker() {
    std::unique_lock lock(state.guard);
    state.process_ends = true;
    int test = kTestRunning;
    if (state.running)
        VTCXLogMessage(kDebug, "Diagnostics test is running with status %d", g_DiagState.load());
    // The exchange succeeds only from kTestRunning; a test that has finished keeps its state.
    if (g_DiagState.compare_exchange_strong(test, kTestStopped))
        VTCXLogMessage(kDebug, "Diagnostics test status is set to %d", kTestStopped);
    state.changed.notify_all();
    // Waiting gives up the guard, which `~Run` needs to clear `running`. Called from within
    // `work`, this would wait for itself.
    state.changed.wait(lock, [] { return !state.running; });
}
