#include "cli/signals.h"

#include <semaphore.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <thread>

#include "base/adapter_writes.h"
#include "base/host.h"
#include "core/model/model.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/terminal.h"
#include "port/worker/worker.h"

namespace {

sem_t caught;
std::atomic<int> caught_signal = 0;
int g_signalHandlerInProgress = 0;  // the watcher's own
std::atomic<bool> engine_was_idle = false;
std::atomic<pid_t> watched_process = 0;  // a fork of the host program has the handler, but no watcher

// Whoever has pressed Ctrl-Z before Ctrl-C does not want to type `fg` for the end. Called in the handler: a
// stop that has waited, or one for reading the terminal from its background, follows at once.
void stop_no_more() {
    for (int signal : base::kStoppingSignals) {
        struct sigaction now {};
        if (sigaction(signal, nullptr, &now) == 0 && now.sa_handler == SIG_DFL) std::signal(signal, SIG_IGN);
    }
}

void termination_handler(int signal) {
    int error = errno;
    if (watched_process == getpid()) {
        caught_signal = signal;
        stop_no_more();
        keep_workers_from_returning();
        base::begin_no_more_writes();
        sem_post(&caught);
    } else {
        std::signal(signal, SIG_DFL);
        std::raise(signal);
    }
    errno = error;
}

bool is_handled(int signal) {
    struct sigaction now {};
    return sigaction(signal, nullptr, &now) == 0 && now.sa_handler == termination_handler;
}

// Nobody sends SIGQUIT to a program that has a use of its own for it.
bool is_left_to_the_host(int signal) {
    struct sigaction now {};
    return sigaction(signal, nullptr, &now) != 0 || now.sa_handler == SIG_IGN ||
           (signal == SIGQUIT && now.sa_handler != SIG_DFL);
}

int next_signal() {
    while (sem_wait(&caught) != 0) {
    }
    VTCXLogMessage(kInfo, "Signal (%d) caught...", caught_signal.load());
    VTCXLogMessage(kDebug, "g_signalHandlerInProgress=%d", g_signalHandlerInProgress);
    return caught_signal;
}

// `in_order` runs the exit handlers and destructors; not while other threads still use the libraries.
[[noreturn]] void end_process(bool in_order) {
    for (int signal : base::kEndingSignals)
        if (is_handled(signal)) std::signal(signal, SIG_DFL);
    int status = restore_terminfo();  // what host programs get for a signal, not 128 + its number
    if (!engine_was_idle && !command.bMenu) status = 255;  // a command was cut short
    VTCXLogMessage(kDebug, "termination_handler: exit %d.", status);
    if (in_order) std::exit(status);
    flush_console();
    std::fflush(nullptr);
    _exit(status);
}

void end_in_order() {
    stop_worker();
    base::wait_for_writes();
    engine_was_idle = take_over_idle_engine();
    if (engine_was_idle) {
        VTCXLogMessage(kDebug, "Calling cleanup routine");
        VTCXLogMessage(kDebug, release_device_model() ? "\nCTRL-C triggered - Cleanup done..."
                                                      : "CtrlHandler: already called cleanup()!");
    }
    end_process(engine_was_idle);
}

// One event may signal several times: a closing terminal does through its shell and by itself, and `timeout`
// tells the process and its group. Nobody is in a hurry then, and a flash may be half written.
int next_signal_of_another_event(u64 first_us) {
    constexpr u64 kOneEvent_us = 1'000'000;
    for (;;)
        if (const int signal = next_signal(); base::host::now_us() - first_us > kOneEvent_us) return signal;
}

void watch() {
    next_signal();
    const u64 first_us = base::host::now_us();
    g_signalHandlerInProgress = 1;
    VTCXLogMessage(kDebug, "Setting SignalHandlerInProcess to (%d).", g_signalHandlerInProgress);
    std::thread(end_in_order).detach();
    int second = next_signal_of_another_event(first_us);  // the user does not want to wait
    VTCXLogMessage(kDebug, "Already raised signal (%d)...", second);
    end_process(false);
}

void start_watcher() {
    watched_process = getpid();
    sem_init(&caught, 0, 0);
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);  // inherited by the new thread
    std::thread(watch).detach();
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

// The end of a host program whose other threads are at work. They go on meanwhile.
void end_at_exit() {
    const TurnForOthers meanwhile;
    stop_worker();
    if (is_anybody_at_work()) restore_terminfo();
    flush_console();
}

}  // namespace

void install_signal_handlers() {
    [[maybe_unused]] static const int registered = std::atexit(end_at_exit);
    if (watched_process != getpid()) start_watcher();
    for (int signal : base::kEndingSignals)
        if (!is_left_to_the_host(signal)) std::signal(signal, termination_handler);
}
