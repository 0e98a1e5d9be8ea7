// The steps with which the calls about an adapter's flash begin. Each logs its failure for the call that it
// serves.
#pragma once
#include "nicmgr/api/adapter_call.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/nic_calls.h"

inline CNA_STATUS logged_step(const char* caller, const char* name, CNA_STATUS status) {
    if (status) LOG_ERROR("%s() - %s() failed with error %u:%s", caller, name, WITH_TEXT(status));
    return status;
}
#define STEP(caller, call, ...) logged_step(caller, #call, call(__VA_ARGS__))

CNA_STATUS checked_adapter(const char* caller, CNA_HANDLE handle, Adapter& adapter);

// The cache's record of an adapter's first port, through which it is then reached. With a `purpose`, cache
// mode must be on.
CNA_STATUS cached_adapter(const char* caller, Adapter& adapter, const char* purpose, CachedPort& cached);

CNA_STATUS classify(const Adapter& adapter, AdapterClass& kind);

// Closes the port that a call has opened for itself.
struct OpenPort {
    OpenPort() = default;
    OpenPort(const OpenPort&) = delete;
    OpenPort& operator=(const OpenPort&) = delete;
    ~OpenPort() {
        if (handle) cnaClosePort(handle);
    }
    CNA_HANDLE handle = 0;
};
