// Events.
#include "iscsimgr/events.h"

#include "iscsimgr/api/frame.h"
#include "iscsimgr/events/poll.h"
#include "iscsimgr/events/reader.h"
#include "iscsimgr/ground/features.h"

using namespace iscsi;

namespace {
constexpr const char* kExitStatus = "Exit: %s, statusRet = %x\n";

// The answer of a call that has nothing to do; it needs no lock.
std::optional<Status> without_events(const char* name, u32 handle) {
    if (const Slot* port = slot_at(handle); port && port->isTDRAPIMode)
        return FAIL(ISCSI_WRONG_DRIVER, kChecks,
                    "Debug: %s, Aens not currently supported for open-iscsi driver.\n", name);
    return g_DisableAENSupport ? std::optional(ISCSI_OK) : std::nullopt;
}
}  // namespace

u32 SDEnableAeniSCSI(u32 handle, u32 pollIntervalMs) {
    if (auto answer = without_events(__func__, handle)) return *answer;
    return call({__func__, kExitStatus}, handle,
                [&](Slot& port) { return enable_events(port, pollIntervalMs); });
}

u32 SDDisableAeniSCSI(u32 handle, u32 force) {
    if (auto answer = without_events(__func__, handle)) return *answer;
    return locked({__func__, kExitStatus}, handle,
                  [&] {  // a port that was closed first must give up its place too
                      const Slot* port = slot_at(handle);
                      return port ? disable_events(*port, force) : ISCSI_INVALID_HANDLE;
                  });
}

u32 SDGetAeniSCSI(u32 handle, AenQueueEntry* events, u32 maxEvents, u32* count, u32* overflow) {
    if (count) *count = 0;
    if (overflow) *overflow = 0;
    if (auto answer = without_events(__func__, handle)) return *answer;
    return call({__func__, kExitStatus, {count, overflow}}, handle, [&](Slot& port) {
        return read_events(port, {events, events ? maxEvents : 0}, *count, *overflow);
    });
}

u32 SDSetAENValidTime(u32 handle, const AenTime* time) {
    if (auto answer = without_events(__func__, handle)) return *answer;
    return call({__func__, kExitStatus}, handle, [&](Slot& port) { return set_valid_time(port, time); });
}

u32 SDStartAENPoll(u32 handle, u32 intervalMs, AenCallback callback) {
    if (auto answer = without_events(__func__, handle)) {
        if (*answer == ISCSI_OK)
            TRACE(kChecks, "SDStartAENPoll - Exit: Not Starting AENS, AEN Support Disabled\n");
        return *answer;
    }
    if (!slot_at(handle))
        return FAIL(ISCSI_INVALID_HANDLE, kChecks, "***SDStartAENPoll - Exit: Invalid Device Value=%d\n",
                    handle);
    return call({__func__, kExitStatus}, handle,
                [&](Slot& port) { return start_poll(port, intervalMs, callback); });
}

u32 SDStopAENPoll(u32 handle) {
    return unlocked([&] {
        if (const Slot* port = slot_at(handle))
            stop_poll(*port);  // also one from before events were switched off
        return without_events("SDStopAENPoll", handle).value_or(ISCSI_OK);
    });
}

u32 SDDisableAENSupport(u32 flag) {
    g_DisableAENSupport = g_IsVMwareOS ? 1 : flag;
    return ISCSI_OK;
}
