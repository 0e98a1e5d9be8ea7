#include "nicmgr/api/flash/steps.h"

CNA_STATUS checked_adapter(const char* caller, CNA_HANDLE handle, Adapter& adapter) {
    return STEP(caller, validateAdapterHandle, handle, adapter);
}

CNA_STATUS cached_adapter(const char* caller, Adapter& adapter, const char* purpose, CachedPort& cached) {
    if (purpose && !cnaIsCacheDataMode()) {
        LOG_ERROR("%s(): Cache mode required for R7V %s image", caller, purpose);
        return CNA_STATUS_NOT_SUPPORTED;
    }
    cached = FindCacheCNAAdapterBySN(adapter.serialNo);
    if (!cached) {
        LOG_ERROR("%s(): Unable to find Cached Adapter by Serial Number", caller);
        return CNA_STATUS_INVALID_HANDLE;
    }
    adapter.confirmed &= adapter.netCfgGuid == cached->WMI_GuidInstName;
    adapter.netCfgGuid = cached->WMI_GuidInstName;
    return CNA_STATUS_OK;
}

CNA_STATUS classify(const Adapter& adapter, AdapterClass& kind) {
    const CNA_STATUS status = IsR7Adapter(adapter.handle, kind);
    if (status) LOG_ERROR("IsR7Adapter() failed with error %d", status);
    return status;
}
