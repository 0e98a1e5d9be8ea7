#include "core/model/changes.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "base/guard.h"
#include "base/host.h"
#include "base/text.h"
#include "core/driver/failover.h"
#include "core/model/discovery.h"
#include "core/model/port_state.h"
#include "core/runtime/alarm.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"

namespace {

// Bits of SDMDevice::DeviceStatus beside those of core/board/device.h.
constexpr u32 kLinkIsUpInAlarm = 0x8000;
constexpr u32 kLip = 0x4, kLinkUp = 0x8, kFabricChange = 0x10, kFecActive = 0x10000;

constexpr struct Event {
    u32 code;
    const char* name;
    u32 sets = 0, clears = 0;
    bool changes = false;
} kEvents[] = {
    {1, "Lip Occurred", kLip},
    {2, "Link Up", kLinkUp, kLinkDown},
    {3, "Link Down", kLinkDown, 0, true},
    {4, "Lip Reset Occurred"},
    {5, "SCR Update", kFabricChange, 0, true},
    {6, "Device Update", kFabricChange, 0, true},
    {8, "Dport Diagnosis", kDportDiagnosis},
    {9, "FEC Active", kFecActive},
};
constexpr Event kUnknownEvent = {0, "**Unknown**"};

std::atomic<int> g_coreSkipAen = 0;

void raise_alarm(const SDMDevice& port, u32 word) {
    CoreGenerateHostNotificationAlarm(static_cast<int>(port.DeviceNumber), kPortStatusChanged, word, nullptr);
}

// In single-user mode the rebuild waits for that mode's end.
int ask_for_rebuild(bool wanted, const char* why) {
    if (!wanted) return 0;
    if (CoreInSingleUserMode()) {
        g_configChange = 1;
        return 0;
    }
    VTCXLogMessage(kInfo, "%s", why);
    return kRebuildWanted;
}

void store_events(SDMDevice& port, u32 bits, const EventReader& reader) {
    u32& status = reader.status;
    if (bits == 0 || bits == status) return;
    status = bits & kLinkDown ? bits | kLinkDownNotified : bits;
    const u32 word = status & kLinkDown ? status : status | kLinkIsUpInAlarm;
    VTCXLogMessage(kDebug, "%s: Notification status Device[%s] = [%04x]", reader.caller, reader.port.c_str(),
                   word);
    raise_alarm(port, word);  // the queue is empty now: a host could not learn of them in any other way
    if (reader.forgets_diagnosis) status &= ~kDportDiagnosis;
}

bool handle_events(SDMDevice& port) {
    const u32 instance = port.DeviceNumber;
    auto failed = [=](u32 status) {
        VTCXLogMessage(kInfo, "SDGetAen: Unable to complete query on device[%d]: (0x%x) (%s)", instance,
                       status, SDGetErrorString(status));
    };
    auto show = [=](const EventNames& names) {
        VTCXLogMessage(kDebug, "CoreHandleAEN: Device [%d] has (%d) events", instance,
                       static_cast<int>(names.size()));
        for (int i = 0; const char* name : names)
            VTCXLogMessage(kInfo, "CoreHandleAEN: Device[%d].Event[%d]: (%s)", instance, i++, name);
    };
    return follow_events(port, {port.PolledStatus, "CoreHandleAEN", std::to_string(instance), failed, show});
}

void log_notification(const SDMDevice& port) {
    VTCXLogMessage(kDebug, "CoreHandlePortStateChange: Device (%ld) - Notification status [%04x]",
                   long{port.DeviceNumber}, port.PolledStatus);
}

// Both answer whether the link has changed.
bool follow_link_up(SDMDevice& port, const DEVICEPORTPROPERTY& link) {
    u32& word = port.PolledStatus;
    const bool was_down = word & kLinkDown, was_told = was_down && word & kLinkDownNotified;
    if (was_down) word &= ~(kLinkDown | kLinkDownNotified);
    if (was_told) {
        log_notification(port);
        raise_alarm(port, word);
    }
    update_link_reasons(word, link);
    const u32 fec = link.LinkState1 == 3 && link.LinkState3 & 0x8000 ? kFecActive : 0;
    if ((word & kFecActive) != fec) {
        word ^= kFecActive;
        raise_alarm(port, word);
    }
    return was_down;
}

bool follow_link_down(SDMDevice& port, const DEVICEPORTPROPERTY& link) {
    u32& word = port.PolledStatus;
    const bool is_new = !(word & kLinkDownNotified);
    word |= kLinkDown;
    log_notification(port);
    VTCXLogMessage(kDebug, "CoreHandlePortStateChange: Device (%ld) - Link State [%04x]",
                   long{port.DeviceNumber}, link.LinkState2);
    update_link_reasons(word, link);
    word |= kLinkDownNotified;
    raise_alarm(port, word);
    return is_new;
}

bool follow_link(SDMDevice& port) {
    DEVICEPORTPROPERTY link{};
    if (SDGetHbaDevicePortProperty(port.DeviceHandle, 0, &link) != SDM_OK) {
        CoreLogMessage(kError, "CoreHandlePortStateChange: Cannot retrieve port status for device (%ld)",
                       long{port.DeviceNumber});
        return false;
    }
    const bool is_down = link.PortState == 2 || link.PortState == 3;
    const bool changed =
        link.PortState == 1 ? follow_link_up(port, link) : is_down && follow_link_down(port, link);
    if (!changed || !g_coreSkipAen) return changed;
    VTCXLogMessage(kDebug, "CoreHandlePortStateChange: Skipping Rebuild due to disabled AEN");
    return false;
}

void tell_new_path(const SDMDevice& port, const SDMTarget& target, const SDMLun& lun) {
    const std::string text = base::lower(base::to_text(target.node()) + "," + base::to_text(target.port())) +
                             base::format(",%d,1", lun.LunID);
    VTCXLogMessage(kDebug, "CoreHandleLunPathChange: Updating path %s to clients...", text.c_str());
    CoreGenerateHostNotificationAlarm(static_cast<int>(port.DeviceNumber), kPathBecameCurrent, 0,
                                      text.c_str());
}

void follow_paths(const SDMDevice& port, SDMTarget& target) {
    const bool by_port_name = target.TargetMultipathControl & kPathsByPortName;
    FOPATHSINFO paths{};
    if (u32 status = query_paths(port, target, paths)) {
        VTCXLogMessage(
            kInfo,
            "Unable to query target (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) for path information "
            "(0x%x) (%s)",
            NAME_BYTES(target.node().bytes), status, SDGetErrorString(status));
        return;
    }
    for (SDMLun& lun : target.LunList) {
        if (lun.LunID >= std::size(paths.CurrentPathIndex)) continue;
        const u8 index = paths.CurrentPathIndex[lun.LunID];
        if (index == kNoPathInformation) {
            lun.LunIsCurrentPath = true;
            continue;
        }
        const FOPATHENTRY& path = paths.PathEntry[index];
        const bool to_this_target = base::Wwn(path.PortName) == target.port();
        if (to_this_target && path.HbaInstance == paths.HbaInstance) {
            if (!std::exchange(lun.LunIsCurrentPath, true)) tell_new_path(port, target, lun);
        } else if (to_this_target || !by_port_name) {
            lun.LunIsCurrentPath = false;
        }
    }
}

bool any_port(bool (*handle)(SDMDevice&)) {
    bool any = false;
    for (const auto& port : GetDeviceList()) any |= handle(*port);
    return any;
}

}  // namespace

bool follow_events(SDMDevice& port, const EventReader& reader) {
    if (!(port.DeviceStateFlags & kEventsEnabled)) {
        VTCXLogMessage(kDebug, "%s: Skipping Device [%s] (AEN Unsupported)", reader.caller,
                       reader.port.c_str());
        return false;
    }
    SDM_AEN queue[64] = {};
    u32 count = 0;
    if (const u32 status = SDGetAen(port.DeviceHandle, queue, &count); status != SDM_OK) {
        reader.failed(status);
        return false;
    }
    if (count > std::size(queue)) {
        count = std::size(queue);
        VTCXLogMessage(kDebug, "%s: Device [%s] ajusted count to 64", reader.caller, reader.port.c_str());
    }
    EventNames names;
    u32 bits = 0;
    bool changed = false;
    for (const SDM_AEN& queued : std::span(queue, count)) {
        const Event* known = std::ranges::find(kEvents, queued.Code, &Event::code);
        const Event& event = known == std::end(kEvents) ? kUnknownEvent : *known;
        names.push_back(event.name);
        bits = (bits | event.sets) & ~event.clears;
        changed |= event.changes;
    }
    if (!names.empty()) reader.show(names);
    store_events(port, bits, reader);
    return changed;
}

int CoreHandleAEN() {
    return base::guarded(-1, [] {
        const BackgroundTurn turn;
        return ask_for_rebuild(any_port(handle_events), "CoreHandleAEN: Flagging rebuilding of CoreDB...");
    });
}

int CoreHandlePortStateChange() {
    return base::guarded(-1, [] {
        const BackgroundTurn turn;
        return ask_for_rebuild(any_port(follow_link), "CoreHandlePortStateChange: Rebuilding CoreDB...");
    });
}

int CoreHandleLunPathChange() {
    return base::guarded(-1, [] {
        const BackgroundTurn turn;
        for (const auto& port : GetDeviceList())
            for (const auto& target : *port->Targets)
                if (port->DeviceStateFlags & kLunFailover && has_paths(*target)) follow_paths(*port, *target);
        return 0;
    });
}

void CoreSetSkipAen(int skip) { g_coreSkipAen = skip; }
int CoreGetSkipAen() { return g_coreSkipAen; }

u64 PollClock::seconds_since_poll() const {
    return last_poll_us_ ? (base::host::now_us() - *last_poll_us_) / 1'000'000 : ~u64{0};
}
bool PollClock::beacons_due() const { return seconds_since_poll() > 5; }
bool PollClock::poll_due() const { return seconds_since_poll() > static_cast<u64>(CoreGetPollingInterval()); }
void PollClock::polled() { last_poll_us_ = base::host::now_us(); }
