// The firmware's minidump.
#include "nicmgr/api/flash/steps.h"
#include "nicmgr/backend/fr/features.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/flash.h"

namespace {
CNA_STATUS save_dump(CNA_HANDLE handle, const char* path, u32* size, bool capture) {
    constexpr const char* kCall = "cnaGetFirmwareDump";
    Adapter adapter;
    AdapterClass kind;
    CachedPort cached;
    if (CNA_STATUS status = checked_adapter(kCall, handle, adapter)) return status;
    if (adapter.accessMode == AccessMode::Demo) return CNA_STATUS_OK;
    if (adapter.accessMode != AccessMode::Fr) return CNA_STATUS_NOT_SUPPORTED;
    if (CNA_STATUS status = classify(adapter, kind)) return status;
    if (CNA_STATUS status = cached_adapter(kCall, adapter, "load", cached)) return status;
    return with_interface(Use::Asks, adapter, [&]() -> CNA_STATUS {
        u64 length = 0;
        const CV_STATUS status = nic::cv_get_fw_mini_dump(adapter.netCfgGuid, path, length, capture);
        if (size) *size = static_cast<u32>(length);
        if (status) LOG_ERROR("cna_get_fw_dump failed   error %d", status);
        return status;  // not translated: hosts know these numbers
    });
}

// Sets a port's state, and tells the one that it had. `failed` names the step that did not work.
CNA_STATUS exchange_state(CNA_HANDLE adapter, u32 index, u32 state, u32& before, const char*& failed) {
    OpenPort open;
    Port port;
    failed = "cnaOpenPortByAdapter";
    if (CNA_STATUS status = cnaOpenPortByAdapter(adapter, index, &open.handle)) return status;
    if (CNA_STATUS status = cnaParsePortHandle(open.handle, port)) return status;
    failed = "frGetFwMiniDumpState";
    if (CNA_STATUS status = frGetFwMiniDumpState(port, before)) return status;
    failed = "frSetFwMiniDumpState";
    return frSetFwMiniDumpState(port, state, 0);
}

void restore_states(CNA_HANDLE adapter, const std::vector<u32>& states) {
    const char* failed = nullptr;
    for (u32 index = 0, ours = 0; index < states.size(); ++index)
        if (CNA_STATUS status = exchange_state(adapter, index, states[index], ours, failed))
            LOG_WARNING("RESTORE - %s() failed on portindex %u with error %u:%s", failed, index,
                        WITH_TEXT(status));
}

CNA_STATUS set_states(CNA_HANDLE handle, u32 state) {
    constexpr const char* kCall = "cnaSetAdapterFwMiniDumpState";
    constexpr u32 kMostPorts = 256;
    const WriteLock lock;
    Adapter adapter;
    CNA_ADAPTER_PROPERTIES properties;
    if (CNA_STATUS status = checked_adapter(kCall, handle, adapter)) return status;
    if (adapter.accessMode == AccessMode::Demo) return CNA_STATUS_OK;
    if (adapter.accessMode != AccessMode::Fr) return CNA_STATUS_NOT_SUPPORTED;
    if (!lock) return CNA_STATUS_MUTEX;
    if (CNA_STATUS status = STEP(kCall, cnaGetAdapterProperties, handle, &properties)) return status;

    std::vector<u32> saved;
    const char* failed = nullptr;
    for (u32 index = 0, before = 0; index < std::min(properties.PhysicalPortIDCount, kMostPorts); ++index) {
        if (CNA_STATUS status = exchange_state(handle, index, state, before, failed)) {
            LOG_ERROR("%s() - %s() failed on portindex %u with error %u:%s", kCall, failed, index,
                      WITH_TEXT(status));
            restore_states(handle, saved);
            return status;
        }
        saved.push_back(before);
    }
    return CNA_STATUS_OK;
}
}  // namespace

CNA_STATUS cnaGetFirmwareDump(CNA_HANDLE adapter, const char* path, CNA_UINT32* size, CNA_UINT32* capture,
                              CNA_UINT32) {
    return when_loaded(path, [&] { return save_dump(adapter, path, size, capture && *capture == 1); });
}

CNA_STATUS cnaSetAdapterFwMiniDumpState(CNA_HANDLE adapter, CNA_UINT32 state) {
    return when_loaded(true, [&] { return set_states(adapter, state); });
}
