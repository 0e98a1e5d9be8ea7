#include "iscsimgr/api/frame.h"

#include "iscsimgr/ground/lock.h"

namespace iscsi {

Status run_locked(const Frame& frame, u32 handle, const std::function<Status()>& body) {
    const auto status = with_access([&]() -> Status {
        TRACE_ENTER(handle, "Enter: %s\n", frame.name);
        if (std::ranges::count(frame.needed, nullptr))
            return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "%s: Null parameter\n", frame.name);
        const Status status = base::guarded(ISCSI_NO_MEMORY, ISCSI_FAILED, body);
        if (status == ISCSI_NO_MEMORY)
            TRACE(kDetails, "Exit: %s, Out Of Memory ret = 0x%x, ErrorStr=%s\n", frame.name, status,
                  status_text(status));
        else
            TRACE(kDetails, frame.exit, frame.name, status, status_text(status));
        return status;
    });
    return status ? *status : FAIL(ISCSI_NO_LOCK, kChecks, "%s: Cannot reserve mutex\n", frame.name);
}

Status no_such_port(const char* name, u32 handle) {
    return FAIL(ISCSI_INVALID_HANDLE, kChecks, "%s - ERROR - Invalid Handle Input Parameter %#x\n", name,
                handle);
}

Status no_turn(const char* name) {
    return FAIL(ISCSI_NO_LOCK, kChecks, "%s: %s\n", name, base::no_adapters_lock().c_str());
}

Status check_model(const Models& models, u32 handle) {
    if (!models.serves) return ISCSI_OK;
    const Slot* port = open_slot(handle);
    if (!port) return no_such_port("Enter/Exit", handle);
    const u32 model = port->hbaModel;
    if (models.serves(model)) return ISCSI_OK;
    if (models.line) TRACE(models.level, models.line, model);
    return models.refusal;
}

}  // namespace iscsi
