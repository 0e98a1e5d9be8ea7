// The wrappers of the low-level driver library, by the shape of their arguments.
#include "iscsimgr/low_level.h"

#include "iscsimgr/api/frame.h"
#include "iscsimgr/route/tdr_calls.h"
#include "iscsimgr/route/tdr_library.h"

using namespace iscsi;

#define WRAPPER(name, parameters, ...)                           \
    u32 IFTDR##name parameters {                                 \
        return unlocked([&] { return tdr::name(__VA_ARGS__); }); \
    }
#define WITH_RECORD(name) WRAPPER(name, (u32 handle, void* record), handle, record)
#define WITH_INDEX(name) WRAPPER(name, (u32 handle, u32 index, void* record), handle, index, record)
#define WITH_TABLE(name) \
    WRAPPER(name, (u32 handle, u32 start, u32 size, void* table), handle, start, size, table)

WITH_RECORD(HBAReset)
WITH_RECORD(GetISCSIHBANode)
WITH_RECORD(HBAGetSysInfo)
WITH_RECORD(GetFWSysInfo)
WITH_RECORD(GetFWState)
WITH_RECORD(GetFWDetailInfo)
WITH_RECORD(GetISCSIHBAPortal)
WITH_RECORD(GetDriverInfo)
WITH_RECORD(GetChipInfo)
WITH_RECORD(GetDCBXInfo)
WITH_RECORD(GetStatistics)
WITH_RECORD(GetRamInitFW)
WITH_RECORD(SetDDBBootTgt)
WITH_RECORD(DeleteDDB)
WITH_RECORD(GetTargetList)
WITH_RECORD(GetDefaultDDB)
WITH_RECORD(LogOutDDB)
WITH_RECORD(DiagPing)
WITH_RECORD(DiagTest)
WITH_RECORD(GetCoreDump)
WITH_RECORD(GetMiniDumpConfig)
WITH_RECORD(SetMiniDumpConfig)
WITH_RECORD(CmdMiniDump)
WITH_RECORD(RestoreFactorDefaults)
WITH_RECORD(RegisterAEN)
WITH_RECORD(SetISNSServer)
WITH_RECORD(GetISNSServer)

WITH_INDEX(GetIPState)
WITH_INDEX(SetACB)
WITH_INDEX(GetACB)
WITH_INDEX(GetRamDDB)
WITH_INDEX(SetRamDDB)
WITH_INDEX(GetCurrentDDBIP)
WITH_INDEX(GetISCSIHBADiscPortal)
WITH_INDEX(GetISCSIDiscNode)

WITH_TABLE(GetNeighborCache)
WITH_TABLE(GetDestinationCache)
WITH_TABLE(GetDefaultRouter)
WITH_TABLE(GetLocalPrefixList)
WITH_TABLE(GetARPTable)

WRAPPER(OpenDeviceiSCSI, (u32 instance, u32* handle, void* record), instance, handle, record)
WRAPPER(CloseDeviceiSCSI, (u32 handle), handle)
WRAPPER(SetAPIFeatures, (const u32 features[5]), features)
WRAPPER(GetVersion, (char* text, u32 length), text, length)
WRAPPER(GetRawFlashData, (u32 handle, u32 options, u32 item, u32 length, u32* returned, void* data), handle,
        options, item, length, returned, data)
WRAPPER(SetRawFlashData, (u32 handle, u32 options, u32 item, u32 length, const void* data), handle, options,
        item, length, data)
WRAPPER(Get7xxxNVRamData, (u32 handle, u32 region, u32 offset, u32 length, u32* returned, void* data), handle,
        region, offset, length, returned, data)
WRAPPER(Set7xxxNVRamData, (u32 handle, u32 region, u32 offset, u32 length, const void* data), handle, region,
        offset, length, data)
WRAPPER(DisableACB, (u32 handle, u32 index), handle, index)
WRAPPER(GetPersistDDB, (u32 handle, u32 slot, u32 mode, void* record), handle, slot, mode, record)
WRAPPER(SetPersistDDB, (u32 handle, u32 slot, u32 mode, void* record), handle, slot, mode, record)
WRAPPER(SendSCSIPassThru, (u32 handle, void* request, u32 requestSize, void* data, u32 length, u32* result),
        handle, request, requestSize, data, length, result)
WRAPPER(RefreshCHAP, (u32 handle), handle)
WRAPPER(GetConnErrorTable, (u32 handle, u32 size, u32* count, void* buffer), handle, size, count, buffer)
WRAPPER(GetISNSTargetBuffer, (u32 handle, u32 size, u32* count, void* buffer), handle, size, count, buffer)
WRAPPER(GetISNSDiscoveredTargetsV1, (u32 handle, u32 size, u32* count, void* buffer), handle, size, count,
        buffer)

u32 IFTDRInit(void* record) {
    if (!record) return ISCSI_LOW_LEVEL_INVALID_PARAMETER;
    return unlocked([&] { return tdr::initialise(*static_cast<TdrInitRecord*>(record)); });
}

u32 IFTDRCleanUp(void* argument) {
    return unlocked([&] { return tdr::clean_up(argument); });
}

u32 IFTDRGetAPIFeatures(u32 features[5]) {
    if (!features) return ISCSI_LOW_LEVEL_INVALID_PARAMETER;
    return unlocked([&] { return tdr::read_features(*reinterpret_cast<TdrFeatures*>(features)); });
}

u32 IFTDRGetAEN(u32 handle, u32 size, void* buffer, u32* returned) {
    return unlocked([&] { return tdr::GetAEN.clearing(size, handle, size, buffer, returned); });
}

u32 IFTDRSetInteractiveSendTarget(u32 handle, void* portal, u32 size, u32* bytes, u32* state, void* targets) {
    return unlocked([&] { return tdr::send_targets(handle, portal, size, bytes, state, targets); });
}

u32 SetInstallDir(const char* path) {
    if (!path) return ISCSI_INVALID_PARAMETER;
    TRACE(kDetails, "SetInstallDir: %.255s\n", path);
    return ISCSI_OK;
}
