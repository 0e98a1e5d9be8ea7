// The frame of a call on an adapter.
#pragma once
#include "nicmgr/adapters.h"
#include "nicmgr/cache/open.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

// The checks in their order: the load, the pointers, the handle and its device. Then `work` gets the adapter.
template <typename Work>
CNA_STATUS on_adapter(const char* call, CNA_HANDLE handle, bool arguments_given, Work work) {
    return when_loaded(arguments_given, [&] {
        Adapter adapter;
        const CNA_STATUS status = validateAdapterHandle(handle, adapter);
        if (status)
            LOG_ERROR("%s() - validateAdapterHandle() failed with error %u:%s", call, WITH_TEXT(status));
        return status ? status : work(adapter);
    });
}

enum class AdapterClass { R7VOrOrvell = 0, R7 = 1, Other = 2 };
CNA_STATUS IsR7Adapter(CNA_HANDLE adapter, AdapterClass& result);  // by the device id of its properties
