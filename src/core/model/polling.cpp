/*
 * Keeps the polling loop's stop flag and the condition that goes with it. Stopping sets the flag
 * under the mutex and notifies, which cuts short a pause; resuming just sets the flag back. Ending
 * signals are blocked in the calling thread, and threads it creates later inherit that mask.
 */
#include "core/model/polling.h"

#include <pthread.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>

#include "base/host.h"
#include "base/thread.h"
#include "core/board/device.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"

base::Renewed<std::condition_variable> g_mainWaitCondition;
base::Renewed<std::mutex> g_mainWaitConditionMutex;

namespace {
std::atomic<bool> continue_polling = true;
}

int OSSPreInitializeDevices() {
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGPIPE);
    for (int signal : base::kEndingSignals) sigaddset(&signals, signal);
    // pthread_sigmask() returns the error number itself and leaves errno alone.
    int failed = pthread_sigmask(SIG_BLOCK, &signals, nullptr);
    if (!failed) return 0;
    CoreLogMessage(kError, "pthread_sigmask failed (%d) (%s)", failed,
                   failed == EFAULT   ? "mask points to invalid address"
                   : failed == EINVAL ? "invalid arguments"
                                      : "unknown error");
    return -1;
}

int OSSPreCorePollingLoop() {
    if (GetDeviceList().empty()) {
        CoreLogMessage(kError, "**NO** compatible HBAs found during scan - Terminating...");
        kill(getpid(), SIGTERM);
    }
    VTCXLogMessage(kDebug, "Releasing hold on RPC thread...");
    g_mainWaitCondition.notify_all();
    VTCXLogMessage(kDebug, "Returning from OSSPreCorePollingLoop...");
    return 0;
}
int OSSContinueCorePollingLoop() { return continue_polling; }
int OSSStopCorePollingLoop() {
    {
        // Without the lock, the notification could fall between the pause's check of the flag and
        // its sleep, and be lost.
        std::lock_guard lock(g_mainWaitConditionMutex);
        continue_polling = false;
        g_mainWaitCondition.notify_all();
    }
    wake_background_turns();
    return 0;
}

void resume_polling() { continue_polling = true; }

void pause_polling() {
    std::unique_lock<std::mutex> lock(g_mainWaitConditionMutex);
    // The first look notifies the same condition; the predicate keeps that from ending the pause.
    base::host::wait_for(g_mainWaitCondition, lock, std::chrono::seconds(1),
                         [] { return !continue_polling; });
}
