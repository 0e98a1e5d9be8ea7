// The frame of a call on a port, and the getters and setters that come from a row of the settings.
#pragma once
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/backend/settings.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

// The handle check that `flags` ask for; a failure is logged for the call.
CNA_STATUS check_port(const char* call, CNA_HANDLE handle, u32 flags, Port& port);

// The checks in their order: the load, the pointers, the handle. Then `work` gets the port.
template <typename Work>
CNA_STATUS on_port(const char* call, CNA_HANDLE handle, u32 flags, bool arguments_given, Work work) {
    Profile profile(flags & kProfiled ? call : nullptr);
    return profile.leave(when_loaded(arguments_given, [&] {
        Port port;
        const CNA_STATUS status = check_port(call, handle, flags, port);
        return status ? status : work(port);
    }));
}

// Null when the back end is to be asked, as for a setting that the refresh could not read.
CachedPort cached_answer(const char* call, const char* setting, const Port& port, bool force_non_cache);

template <typename T>
CNA_STATUS read_setting(const char* call, const Setting<T>& row, Port& port, T& value, bool force_non_cache) {
    const CachedPort record = row.cached ? cached_answer(call, row.name, port, force_non_cache) : nullptr;
    if (!record) return row.get(port, value);
    value = record->CnaPortProperties.*row.cached;
    return CNA_STATUS_OK;
}

template <typename T>
CNA_STATUS get_setting(const char* call, const Setting<T>& row, CNA_HANDLE handle, T* value,
                       bool force_non_cache = false) {
    return on_port(call, handle, row.flags, row.flags & kCleared ? cleared(value) : value != nullptr,
                   [&](Port& port) { return read_setting(call, row, port, *value, force_non_cache); });
}

template <typename T>
CNA_STATUS set_setting(const char* call, const Setting<T>& row, CNA_HANDLE handle, Given<T> value,
                       int need_reset = true) {
    return on_port(call, handle, row.flags, true,
                   [&](Port& port) { return row.set(port, value, need_reset); });
}

// A value that is refused before the handle is looked at, but after the load.
inline CNA_STATUS refuse(CNA_STATUS status) { return gLibLoaded ? status : CNA_STATUS_NOT_LOADED; }

// The forms of the exported calls.
template <typename T>
T value_type_of(const Setting<T>&);
#define VALUE_OF(row) decltype(value_type_of(setting::row))

#define GETTER(call, row)                                     \
    CNA_STATUS call(CNA_HANDLE port, VALUE_OF(row) * value) { \
        return get_setting(#call, setting::row, port, value); \
    }
#define GETTER_FORCE(call, row)                                          \
    CNA_STATUS call(CNA_HANDLE port, VALUE_OF(row) * value, int force) { \
        return get_setting(#call, setting::row, port, value, force);     \
    }
#define GETTER_AND_V2(call, row) GETTER(call, row) GETTER_FORCE(call##V2, row)

#define SETTER_WITH(call, row, reset)                                \
    CNA_STATUS call(CNA_HANDLE port, Given<VALUE_OF(row)> value) {   \
        return set_setting(#call, setting::row, port, value, reset); \
    }
#define SETTER(call, row) SETTER_WITH(call, row, true)
#define SETTER_RESET(call, row)                                               \
    CNA_STATUS call(CNA_HANDLE port, Given<VALUE_OF(row)> value, int reset) { \
        return set_setting(#call, setting::row, port, value, reset);          \
    }
#define SETTER_AND_V2(call, row) SETTER(call, row) SETTER_RESET(call##_V2, row)
#define SETTER_NO_RESET_AND_V2(call, row) SETTER_WITH(call, row, false) SETTER_RESET(call##_V2, row)
