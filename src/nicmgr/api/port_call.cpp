#include "nicmgr/api/port_call.h"

#include "nicmgr/cache/open.h"

CNA_STATUS check_port(const char* call, CNA_HANDLE handle, u32 flags, Port& port) {
    CNA_STATUS status = cnaParsePortHandle(handle, port) ? CNA_STATUS_INVALID_HANDLE : CNA_STATUS_OK;
    if (!status && !(flags & kParseOnly)) status = confirm(port);
    if (status) LOG_ERROR("%s() invalid port handle - error %d:%s", call, WITH_TEXT(status));
    return status;
}

CachedPort cached_answer(const char* call, const char* setting, const Port& port, bool force_non_cache) {
    if (force_non_cache || port.accessMode == AccessMode::Demo || !cnaIsCacheDataMode()) return nullptr;
    CachedPort record = FindCacheCNAPortByCNAPortHandle(port);
    if (!record) LOG_WARNING("%s: FindCacheCNAPortByCNAPortHandle() failed", call);
    return record && record->knows(setting) ? record : nullptr;
}
