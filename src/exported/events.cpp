#include "hbacli/events.h"

#include <utility>

#include "base/guard.h"
#include "cli/events.h"
#include "core/model/changes.h"
#include "core/model/database.h"
#include "core/model/discovery.h"
#include "core/model/fabric_scan.h"
#include "core/model/model.h"
#include "core/model/polling.h"
#include "core/runtime/alarm.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/settings.h"
#include "core/runtime/terminal.h"
#include "hbacli/host.h"

// The loop of a management agent that runs no commands: it keeps the core's records up to date and raises
// alarms.

namespace {

int CoreDoSingleRefresh() {
    CoreLockGuard lock;
    return g_ForceSingleRefresh;
}

int CoreRequiresSingleRefresh() {
    CoreLockGuard lock;
    if (!GetDeviceList().empty()) return 0;
    g_ForceSingleRefresh = 1;
    VTCXLogMessage(kDebug, "No Fibre Channel Adapters found need refresh.");
    return 1;
}

void look_for_changes(bool may_rebuild) {
    int events = 0;
    if (CoreGetSkipAen())
        VTCXLogMessage(kDebug, "CorePollingLoop: Skipping AEN");
    else
        events = CoreHandleAEN();
    const int links = CoreHandlePortStateChange();
    CoreHandleLunPathChange();
    CoreFOStopStatistics();
    if (!may_rebuild || (events != kRebuildWanted && links != kRebuildWanted)) return;
    VTCXLogMessage(kInfo, "CorePollingLoop:  Rebuilding CoreDB - Notifying clients of change");
    CoreReinitializeDevices(kDatabaseRebuilt);
}

void refresh() {
    if (CoreInSingleUserMode()) {
        g_configChange = 1;
        return;
    }
    VTCXLogMessage(kInfo, "CorePollingLoop: Forcing rebuild of CoreDB - Notifying clients of change");
    CoreReinitializeDevices(kDatabaseRebuilt);
}

void tick(PollClock& clock, bool firstTimeThroughLoop) {
    const bool forced = CoreDoSingleRefresh() || (!firstTimeThroughLoop && CoreRequiresSingleRefresh());
    CoreLockGuard lock;
    if (clock.beacons_due()) CoreHandleTargetBeacon();
    if (!forced && !clock.poll_due()) return;
    clock.polled();
    forced ? refresh() : look_for_changes(!firstTimeThroughLoop);
    CoreClearSingleRefresh();
}

void find_adapters() {
    const BackgroundTurn turn;
    VTCXLogMessage(kDebug, "CorePollingLoop() starting...");
    resume_polling();  // before the search, which takes long: a stop in that time must not be lost
    CoreLockGuard lock;
    OSSPreInitializeDevices();
    build_core_records();
    OSSUpdateCoreDevices();
    OSSPreCorePollingLoop();
}

}  // namespace

int CorePollingLoop() {
    return base::guarded(-1, [] {
        find_adapters();
        PollClock clock;
        for (bool first = true; OSSContinueCorePollingLoop(); pause_polling()) {
            const BackgroundTurn turn(OSSContinueCorePollingLoop);
            if (turn) tick(clock, std::exchange(first, false));
        }
        VTCXLogMessage(kDebug, "CorePollingLoop() ending...");
        return 0;
    });
}

// The loop of the interactive mode.

int CreateGetAenThread() {
    at_work([] {
        const int saved = get_terminfo();
        VTCXLogMessage(kDebug, "CreateGetAenThread: get_terminfo() returns %d", saved);
        if (saved != 0) VTCXLogMessage(kWarning, "CreateGetAenThread: Unable to get terminal attribute!");
        start_event_thread("CreateGetAenThread: ");
        return 0;
    });
    std::unique_lock<std::mutex> lock(g_mainWaitConditionMutex);
    g_mainWaitCondition.wait(lock, [] { return !OSSContinueCorePollingLoop(); });
    lock.unlock();
    return at_work([] {
        if (restore_terminfo() != 0) {
            VTCXLogMessage(kWarning, "CreateGetAenThread: Unable to restore terminal attribute!");
            set_tty_lines();
        }
        VTCXLogMessage(kDebug, "CreateGetAenThread: exit");
        return 0;
    });
}

int GetConfigChangeStatus() { return g_localConfigChange; }
int getRebuildDBRequest() { return rebuild_request; }
int ClearSingleRefresh() { return rebuild_request = 0; }
int forceSingleRefresh() {
    rebuild_request = 1;
    return 0;
}
