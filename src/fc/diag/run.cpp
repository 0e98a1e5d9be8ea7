/*
 * Decides when a test ends: by the state shared through g_DiagState, which stops every run at
 * once, or by a run's own count.
 */
#include "fc/diag/run.h"

#include "base/host.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "port/worker/worker.h"

bool test_is_stopped() { return g_DiagState == kTestStopped; }
void stop_test() { g_DiagState = kTestStopped; }

TestRun::TestRun(const char* worker, const DiagTestRequest& request)
    : worker_(worker), abort_key_(GetAsciiAbortConfigKey()), start_(base::host::wall_clock()) {
    if (!request.continuous) iterations_ = request.iterations();
    VTCXLogMessage(kDebug, "%s: Ascii Abort Key=%d", worker, abort_key_);
}

// A continuous run has no iterations_, and an empty optional differs from any number, so only a
// stop ends it.
bool TestRun::goes_on() const { return !test_is_stopped() && done_ != iterations_; }

void TestRun::obey_abort_key() const {
    const std::optional<int> key = pressed_key(abort_key_, !iterations_);
    if (key) VTCXLogMessage(kDebug, "%s: Key press=0x%x (%d)", worker_, *key, *key);
    if (key == abort_key_) stop_test();
}

double TestRun::seconds() const { return std::difftime(base::host::wall_clock(), start_); }
