#include "cli/events.h"

#include <atomic>
#include <cstdio>
#include <ctime>
#include <system_error>
#include <utility>

#include "base/guard.h"
#include "base/host.h"
#include "base/text.h"
#include "base/thread.h"
#include "core/board/board.h"
#include "core/model/changes.h"
#include "core/model/discovery.h"
#include "core/model/polling.h"
#include "core/model/ports.h"
#include "core/runtime/alarm.h"
#include "core/runtime/at_work.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "core/runtime/terminal.h"
#include "hbacli/host.h"

std::atomic<int> g_localConfigChange = 0, rebuild_request = 0;

namespace {

std::atomic<bool> first_pass = true;  // what it finds was so before we looked

bool announce_events(SDMDevice& port) {
    const std::string name = base::format("%d-%s", port.DeviceNumber, model_text(port).c_str());
    auto failed = [&](u32 status) {
        dkmoPrint(base::format("HBA %s: Unable to complete query AEN (0x%x) (%s)", name.c_str(), status,
                               SDGetErrorString(status)));
    };
    auto show = [&](const EventNames& events) {
        VTCXLogMessage(kDebug, "handleAEN: HBA %d [%s] has (%d) events", port.DeviceNumber,
                       model_text(port).c_str(), static_cast<int>(events.size()));
        dkmoPrint("");
        for (int i = 0; const char* event : events)
            dkmoPrint(base::format("HBA %s: Event[%d] (%s)", name.c_str(), i++, event));
    };
    return follow_events(port, {port.DeviceStatus, "handleAEN", name, failed, show, true});
}

int handleAEN() {
    if (CoreGetSkipAen()) {
        VTCXLogMessage(kDebug, "pollingEvents: Skipping AEN");
        return 0;
    }
    bool changed = false;
    for (const auto& port : GetMyDeviceList()) changed |= announce_events(*port);
    return changed ? kRebuildWanted : 0;
}

// In English whatever the user's language, with the hours from 1 to 12 and no mark.
std::string time_of_notice() {
    const std::time_t now = base::host::wall_clock();
    std::tm parts{};
    localtime_r(&now, &parts);
    parts.tm_hour = (parts.tm_hour + 11) % 12 + 1;
    char text[26] = "";
    asctime_r(&parts, text);
    return std::string(base::trim(text));
}

int look_for_changes() {
    const int events = handleAEN(), links = CoreHandlePortStateChange();
    CoreHandleLunPathChange();
    CoreFOStopStatistics();
    if (!first_pass && (events == kRebuildWanted || links == kRebuildWanted)) {
        dkmoPrint("\n" + time_of_notice() + ": Change detected, please refresh current configuration.");
        g_localConfigChange = 1;
    }
    std::fflush(stdout);
    return events;
}

void tick(PollClock& clock, int& result) {
    if (clock.beacons_due()) CoreHandleTargetBeacon();
    if (rebuild_request.exchange(0)) {
        clock.polled();
        VTCXLogMessage(kDebug, "pollingEvents: Forcing rebuild device database...");
        g_localConfigChange = 1;
    } else if (clock.poll_due()) {
        clock.polled();
        result = look_for_changes();
    }
    first_pass = false;
}

int pollingEvents() {
    PollClock clock;
    int result = 0;
    for (bool entered = false; OSSContinueCorePollingLoop(); pause_polling()) {
        const BackgroundTurn turn(OSSContinueCorePollingLoop);
        if (!turn) continue;
        if (!std::exchange(entered, true)) VTCXLogMessage(kDebug, "pollingEvents: Enter");
        tick(clock, result);
    }
    VTCXLogMessage(kDebug, "pollingEvents() ending %d...", result);
    return result;
}

class EventThread {
  public:
    void start(const char* caller) {
        stop();
        resume_polling();
        try {
            thread_.emplace([] {
                OSSPreInitializeDevices();
                startGetAenEvents();
            });
            VTCXLogMessage(kDebug, "%spthread_create %s.", caller, *caller ? "OK" : "returns 0");
        } catch (const std::system_error& problem) {
            const int error = problem.code().value();
            VTCXLogMessage(kError, "%spthread_create failed (%d) (%s)", caller, error,
                           error == EAGAIN   ? "insufficient resources"
                           : error == EINVAL ? "invalid arguments"
                                             : "unknown error");
        }
    }

    void stop() {
        if (!thread_) return;
        OSSStopCorePollingLoop();
        thread_->wait();
        thread_.reset();
    }

  private:
    std::optional<base::Thread> thread_;
} g_coreLoopThreadHandle;

}  // namespace

void start_event_thread(const char* caller) { g_coreLoopThreadHandle.start(caller); }

void start_event_thread() {
    resume_polling();  // also for a host that runs the loop on a thread of its own
    if (VTCXPreferenceGetKeyValue("node.app.core.aen.enable")) start_event_thread("");
}

void stop_event_thread() { g_coreLoopThreadHandle.stop(); }

int startGetAenEvents() {
    return base::guarded(-1, [] {
        VTCXLogMessage(kDebug, "startGetAenEvents: Enter...");
        const int result = pollingEvents();
        VTCXLogMessage(kDebug, "startGetAenEvents: exit...");
        return result;
    });
}
