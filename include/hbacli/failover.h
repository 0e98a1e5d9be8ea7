// The failover (multipath) layer of the FC driver, and what it finds when it is loaded.
//
// Results are status words of the FC library; `handle` is an open adapter's, `instance` its number there.
#ifndef HBACLI_FAILOVER_H
#define HBACLI_FAILOVER_H
#include <assert.h>
#include <stddef.h>
#include <stdint.h>

#include "hbacli/address.h"
#include "hbacli/failover_tables.h"

typedef struct FOPARAMS {
    uint32_t InspectionInterval;
    uint8_t MaxPathsPerDevice, MaxRetriesPerPath, MaxRetriesPerIo, Reserved1;
    uint32_t Flags;
    uint8_t DeviceErrorThreshold, DeviceTimeoutThreshold, FrameErrorThreshold, LinkErrorThreshold;
    uint8_t Reserved2[16];
    uint8_t RollingAverageIntervals, MaxDevicesToMigrate, BalanceMethod, Reserved3;
    uint16_t LoadShareMinPercentage, LoadShareMaxPercentage;
    uint8_t FailoverNotifyType, FailoverNotifyCdbLength, Reserved4[2], FailoverNotifyCdb[16], Reserved5[4];
} FOPARAMS;
static_assert(sizeof(FOPARAMS) == 64 && offsetof(FOPARAMS, FailoverNotifyCdb) == 44, "layout");

typedef struct FOGETPATHS {
    uint8_t HbaInstance;
    DESTINATIONADDRESS HbaAddr;
    uint32_t Reserved[5];
} FOGETPATHS;
static_assert(sizeof(FOGETPATHS) == 36, "layout");

typedef struct FOPATHENTRY {
    uint8_t Reserved1, Visible, Priority, Reserved2;
    uint8_t HbaInstance;
    uint8_t PortName[8];
    uint16_t Reserved3;
    uint32_t Reserved[3];
} FOPATHENTRY;
static_assert(sizeof(FOPATHENTRY) == 28, "layout");

typedef struct FOPATHSINFO {
    uint8_t HbaInstance;
    DESTINATIONADDRESS HbaAddr;
    uint32_t Reserved[5];
    uint8_t PathCount, Reserved3, VisiblePathIndex, Reserved4;
    uint8_t CurrentPathIndex[4096];  // of each LUN number; 0xFF: no path information
    FOPATHENTRY PathEntry[256];
    uint32_t Reserved5[4];
} FOPATHSINFO;
static_assert(sizeof(FOPATHSINFO) == 11320 && offsetof(FOPATHSINFO, CurrentPathIndex) == 40, "layout");

typedef struct FOCURRENTPATH {
    uint8_t HbaInstance;
    DESTINATIONADDRESS HbaAddr;
    uint8_t NewCurrentPathIndex, FailoverType;
    uint32_t Reserved[3];
} FOCURRENTPATH;
static_assert(sizeof(FOCURRENTPATH) == 28, "layout");

typedef struct FODRIVERVERSION {
    uint8_t Version, Revision, Subrevision, Reserved1;
    char VersionStr[32];
    uint8_t Reserved2[64];
} FODRIVERVERSION;
static_assert(sizeof(FODRIVERVERSION) == 100, "layout");

enum FailoverCapability { kNoFailover = 0x30000002, kByTarget = 0x30000003, kByLun = 0x30000004 };

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

uint32_t ISDFoGetSysParams(uint32_t handle, FOPARAMS* parameters, int instance);
uint32_t ISDFoSetSysParams(uint32_t handle, const FOPARAMS* parameters, int instance);
uint32_t ISDFoGetPaths(uint32_t handle, const FOGETPATHS* device, FOPATHSINFO* paths, int instance);
uint32_t ISDFoSetCurrentPath(uint32_t handle, const FOCURRENTPATH* path, int instance);
uint32_t ISDFoGetStatistics(uint32_t handle, int instance);  // hands no counters back
uint32_t ISDFoResetStatistics(uint32_t handle, int instance);

// `persistent` 0 asks the driver, else the store that it reads when it is loaded; `adapter` is the store's
// key. An adapter for which nothing is stored has an empty table; 0x20000078 when the store cannot be read,
// as before anything was stored. The driver takes no target ids while it runs: they change in the store.
uint32_t ISDFoGetLunData(uint32_t handle, int instance, const FOHBADATA* adapter, FOLUNDATALIST* luns,
                         int persistent);
uint32_t ISDFoSetLunData(uint32_t handle, int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                         int persistent);
uint32_t ISDFoGetTargetData(uint32_t handle, int instance, const FOHBADATA* adapter,
                            FOPORTSUMMARYLISTBUFFER* targets, int persistent);
uint32_t ISDFoSetTargetData(uint32_t handle, int instance, const FOHBADATA* adapter,
                            const FOPORTSUMMARYLISTBUFFER* targets, int persistent);

// Stored types hold for all adapters of the driver, and only current drivers have them. A set leaves the
// targets alone that it does not name.
uint32_t ISDFoGetLBPolicy(uint32_t handle, int instance, FOTGTLBDATALIST* list, int persistent);
uint32_t ISDFoSetLBPolicy(uint32_t handle, int instance, const FOTGTLBDATALIST* list, int persistent);

uint32_t ISDFoGetFoDriverVersion(uint32_t handle, FODRIVERVERSION* version);
uint32_t ISDFoGetApiVersion(char* text,
                            uint32_t size);  // the version as a number, whatever fits into the text
uint32_t ISDFoGetFoCapability(uint32_t handle, uint32_t* capability);

// Whether the driver reads the newer of the two persistent stores: the driver of a port, or the one with this
// module name, which is `found` when a port has it.
int cvapi_hba_support_new_cfg_store(uint32_t handle, int instance);
int cvapi_drvr_support_new_cfg_store(const char* driver, int* found);

int q_system(const char* command_line);  // runs a program, without a shell; its wait status

// Over the stores of all drivers. When one cannot be read, a list has what the others hold, and answers
// 0x20000078. A delete of something that is not stored answers 0x20000064.
uint32_t ISDFoGetPersistentDeviceEntryList(FOPERSISTENTDEVICEENTRYLIST* list);
uint32_t ISDFoGetPersistentTargetEntryList(FOPERSISTENTTARGETENTRYLIST* list);
uint32_t ISDFoDeletePersistentDeviceEntry(const uint8_t* port_name);
uint32_t ISDFoDeletePersistentTargetEntry(const uint8_t* node_name);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
