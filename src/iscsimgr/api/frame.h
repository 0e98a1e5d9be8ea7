// The frame of an exported call: no exception leaves, the lock is held, the handle and the pointers are
// checked, the trace gets its first and last line.
//
//     u32 SDGetHBACount(u32 handle, u32* count) {
//         return call({__func__, kExitRc, {count}}, handle, [&](Slot& port) { return count_ports(port,
//         *count); });
//     }
#pragma once
#include <functional>

#include "base/adapter_writes.h"
#include "base/guard.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/open.h"
#include "iscsimgr/route/flash_regions.h"

namespace iscsi {

// The forms of the last line. They are given the call's name, its status and that status's text.
constexpr const char *kExit = "Exit: %s\n", *kExitRc = "Exit: %s, rc = %#x\n",
                     *kExitRet = "Exit: %s: ret = %x\n", *kExitCommaRet = "Exit: %s, ret = %x\n",
                     *kExitStatusRet = "Exit: %s, statusRet = %#x\n",
                     *kExitRetText = "Exit: %s: ret = %x (%s)\n";

// For a call that serves some models only. Others hear so at once, without waiting for the lock.
struct Models {
    bool (*serves)(u32 model) = nullptr;  // null: all
    Status refusal = ISCSI_WRONG_MODEL;
    const char* line = nullptr;  // is given the model
    u32 level = kChecks;
};

struct Frame {
    const char* name;
    const char* exit = kExit;
    std::initializer_list<const void*> needed = {};  // a null one is ISCSI_INVALID_PARAMETER
    Models models = {};
};

// For a call that needs neither lock nor port.
template <typename Body>
Status unlocked(Body body) {
    return base::guarded(ISCSI_NO_MEMORY, ISCSI_FAILED, [&]() -> Status { return body(); });
}

Status run_locked(const Frame& frame, u32 handle, const std::function<Status()>& body);

// For a call that looks at its handle itself, or not at all.
template <typename Body>
Status locked(const Frame& frame, u32 handle, Body body) {
    return unlocked([&] { return run_locked(frame, handle, std::ref(body)); });
}

// For a call on an open port; any other handle is ISCSI_INVALID_HANDLE.
Status no_such_port(const char* name, u32 handle);
Status check_model(const Models& models, u32 handle);
template <typename Body>
Status call(const Frame& frame, u32 handle, Body body) {
    if (Status refusal = check_model(frame.models, handle)) return refusal;
    return locked(frame, handle, [&]() -> Status {
        Slot* port = open_slot(handle);
        return port ? body(*port) : no_such_port(frame.name, handle);
    });
}

// A port that does not tell its address is most likely the one that was opened: it is served, unless the call
// would leave settings behind in another.
enum class Silent { Served, Refused };

// For one that changes what the port does: not on another that has come in its place.
template <typename Body>
Status act(const Frame& frame, u32 handle, Body body, Silent silent = Silent::Served) {
    return call(frame, handle, [&](Slot& port) -> Status {
        const Status owner = check_owner(port);
        const bool is_other = owner == ISCSI_INVALID_HANDLE;
        return is_other || (owner && silent == Silent::Refused) ? owner : body(port);
    });
}

// For one that may write to the adapter's flash, or reset it: the other libraries do not know our lock, and
// theirs comes first. Nobody waits for a writer to hear that his call is a wrong one.
Status no_turn(const char* name);
template <typename Body>
Status change(const Frame& frame, u32 handle, Body body, Silent silent = Silent::Refused) {
    if (!open_slot(handle) || std::ranges::count(frame.needed, nullptr))
        return call(frame, handle, [](Slot&) -> Status { return ISCSI_INVALID_HANDLE; });
    if (Status refusal = check_model(frame.models, handle)) return refusal;
    return unlocked([&] {
        const base::AdapterWrite turn;
        if (!turn) return no_turn(frame.name);
        const auto checked = [&](Slot& port) -> Status {
            const Status refusal = check_nothing_waits(port, silent == Silent::Served);
            return refusal ? refusal : body(port);
        };
        return act(frame, handle, checked, silent);
    });
}

}  // namespace iscsi
