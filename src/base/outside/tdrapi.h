// The low-level iSCSI driver library, libtdrapi.so. It is optional and loaded by name, and may lack any of
// its entry points. Most of its records are the driver's (iscsi_driver.h).
#pragma once
#include "base/outside/iscsi_driver.h"

constexpr const char* XtdrApiRevision = "$Id: XTDRAPI, v 0.01.00.04 2012/10/22 $";

constexpr u32 kTdrStatus = 0x40000000;  // its statuses are this + n

struct TdrFeatures {
    u32 DriverFeatureMaskActive;
    u32 CommandedFeatures1, CommandedFeatures2;
    u32 DriverSupported1, DriverSupported2;  // the first has a bit for each group of entry points
};
static_assert(sizeof(TdrFeatures) == 20);

struct TdrDeviceInfo {
    u8 mac[6];  // all zero: no such port
    char serial[16], model[32];
    u8 reserved54[6];
    char path[256], os_name[32];
    u8 instance, stale, reserved350[2];
    u32 driver_version;
    u8 reserved356[32];
};
static_assert(sizeof(TdrDeviceInfo) == 388 && offsetof(TdrDeviceInfo, driver_version) == 352);

struct TDR_FW_STATE_PROPS {
    u32 State, dhcpState, linkstatus, speed, word16;
    u8 reserved[28];
};
static_assert(sizeof(TDR_FW_STATE_PROPS) == 48);

// A target that a portal has named.
struct SendTargetEntry {
    char name[256];
    u16 portal_group_tag;
    u8 address[16];
    u16 address_type, address_reserved;
    u16 port;
    u16 chap_index;
    u8 reserved282[2];
    u32 word284;
    u8 bytes288[6], reserved294[2];
    u32 word296, word300;
};
static_assert(sizeof(SendTargetEntry) == 304 && offsetof(SendTargetEntry, port) == 278);

extern "C" {
u32 TDRInit(void* record);
u32 TDRCleanUp(void* argument);
u32 TDROpenDeviceiSCSI(u32 instance, u32* handle, void* record);
u32 TDRCloseDeviceiSCSI(u32 handle);
u32 TDRGetAPIFeatures(u32 features[5]);
u32 TDRSetAPIFeatures(const u32 features[5]);
u32 TDRGetVersion(char* text, u32 length);
u32 TDRGetRawFlashData(u32 handle, u32 options, u32 item, u32 length, u32* returned, void* data);
u32 TDRSetRawFlashData(u32 handle, u32 options, u32 item, u32 length, const void* data);
u32 TDRGet7xxxNVRamData(u32 handle, u32 region, u32 offset, u32 length, u32* returned, void* data);
u32 TDRSet7xxxNVRamData(u32 handle, u32 region, u32 offset, u32 length, const void* data);
u32 TDRHBAReset(u32 handle, void* record);
u32 TDRGetISCSIHBANode(u32 handle, void* record);
u32 TDRHBAGetSysInfo(u32 handle, void* record);
u32 TDRGetFWSysInfo(u32 handle, void* record);
u32 TDRGetFWState(u32 handle, void* record);
u32 TDRGetFWDetailInfo(u32 handle, void* record);
u32 TDRGetISCSIHBAPortal(u32 handle, void* record);
u32 TDRGetDriverInfo(u32 handle, void* record);
u32 TDRGetChipInfo(u32 handle, void* record);
u32 TDRGetIPState(u32 handle, u32 index, void* record);
u32 TDRGetDCBXInfo(u32 handle, void* record);
u32 TDRGetStatistics(u32 handle, void* record);
u32 TDRGetRamInitFW(u32 handle, void* record);
u32 TDRDisableACB(u32 handle, u32 index);
u32 TDRSetACB(u32 handle, u32 index, void* record);
u32 TDRGetACB(u32 handle, u32 index, void* record);
u32 TDRGetRamDDB(u32 handle, u32 index, void* record);
u32 TDRSetRamDDB(u32 handle, u32 index, void* record);
u32 TDRGetPersistDDB(u32 handle, u32 slot, u32 mode, void* record);
u32 TDRSetPersistDDB(u32 handle, u32 slot, u32 mode, void* record);
u32 TDRSetDDBBootTgt(u32 handle, void* record);
u32 TDRDeleteDDB(u32 handle, void* record);
u32 TDRGetTargetList(u32 handle, void* record);
u32 TDRGetDefaultDDB(u32 handle, void* record);
u32 TDRSetInteractiveSendTarget(u32 handle, void* portal, u32 size, u32* bytes, u32* state, void* targets);
u32 TDRLogOutDDB(u32 handle, void* record);
u32 TDRGetCurrentDDBIP(u32 handle, u32 index, void* record);
u32 TDRGetISCSIHBADiscPortal(u32 handle, u32 index, void* record);
u32 TDRGetISCSIDiscNode(u32 handle, u32 index, void* record);
u32 TDRSendSCSIPassThru(u32 handle, void* request, u32 requestSize, void* data, u32 length, u32* result);
u32 TDRRefreshCHAP(u32 handle);
u32 TDRDiagPing(u32 handle, void* record);
u32 TDRDiagTest(u32 handle, void* record);
u32 TDRGetCoreDump(u32 handle, void* record);
u32 TDRGetMiniDumpConfig(u32 handle, void* record);
u32 TDRSetMiniDumpConfig(u32 handle, void* record);
u32 TDRCmdMiniDump(u32 handle, void* record);
u32 TDRRestoreFactorDefaults(u32 handle, void* record);
u32 TDRGetNeighborCache(u32 handle, u32 start, u32 size, void* table);
u32 TDRGetDestinationCache(u32 handle, u32 start, u32 size, void* table);
u32 TDRGetDefaultRouter(u32 handle, u32 start, u32 size, void* table);
u32 TDRGetLocalPrefixList(u32 handle, u32 start, u32 size, void* table);
u32 TDRGetConnErrorTable(u32 handle, u32 size, u32* count, void* buffer);
u32 TDRGetARPTable(u32 handle, u32 start, u32 size, void* table);
u32 TDRRegisterAEN(u32 handle, void* record);
u32 TDRGetAEN(u32 handle, u32 size, void* buffer, u32* returned);
u32 TDRSetISNSServer(u32 handle, void* record);
u32 TDRGetISNSServer(u32 handle, void* record);
u32 TDRGetISNSTargetBuffer(u32 handle, u32 size, u32* count, void* buffer);
u32 TDRGetISNSDiscoveredTargetsV1(u32 handle, u32 size, u32* count, void* buffer);
}
