/* The library as a whole: opening ports, feature bits, limits, and what it can tell about the host. */
#ifndef ISCSIMGR_LIBRARY_H
#define ISCSIMGR_LIBRARY_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

/* Instances count from 0 over all drivers; ISCSI_DEVICE_NOT_FOUND where there is none. *handle is 0 after a
 * failure, which is a valid handle, too: only the status tells. Until the first open, calls that need the
 * lock answer ISCSI_NO_LOCK. A handle means the port that was opened: on another that has come in its place,
 * changes are ISCSI_INVALID_HANDLE. On one that does not tell its address, only changes of flash and settings
 * fail. */
ISCSI_API uint32_t SDOpenDeviceiSCSI(uint32_t instance, uint32_t* handle);
ISCSI_API uint32_t SDCloseDeviceiSCSI(uint32_t handle);

ISCSI_API uint32_t SDGetVersioniSCSI(char* buffer, uint32_t length); /* answers the version, 0x0006031E */
ISCSI_API uint32_t SDGetHBAModel(uint32_t handle, uint32_t* model);
/* How many ports the driver of this one serves; 0xFFFFFFFF after a failure. */
ISCSI_API uint32_t SDGetHBACount(uint32_t handle, uint32_t* count);
ISCSI_API uint32_t OSD_GetHBACount(uint32_t handle, uint32_t* count);

ISCSI_API int cvutil_IsiSCSIGen2ChipSupported(uint32_t model); /* 9320, 9410, 9520 */
ISCSI_API int cvutil_IsiSCSIGen3ChipSupported(uint32_t model); /* 9410, 9520 */
ISCSI_API int cvutil_IsiSCSIGen4ChipSupported(uint32_t model); /* 9520 */
/* Like the model, but boards 7650 and 7655 have codes of their own. */
ISCSI_API uint32_t cvutil_GetHbaType(uint32_t handle, uint32_t* type);

/* Before the first open: where libtdrapi.so is looked for ahead of /usr/lib. */
typedef struct {
    uint8_t reserved0[8];
    char installDirectory[80];
    uint8_t reserved88[16];
} TdrInitRecord;
ISCSI_SIZE(TdrInitRecord, 104);
ISCSI_API uint32_t SDISCSIMGRAPIInit(const TdrInitRecord* record);

/* Two words of feature bits, both 0 at first. With ISCSI_FEATURE1_LOW_LEVEL, first-generation ports that
 * libtdrapi.so has do not open unless ISCSI_FEATURE1_LOW_LEVEL_76XX is set, too. */
ISCSI_API uint32_t SDIGetAPIFeatures(uint32_t masks[2]);
ISCSI_API uint32_t SDISetAPIFeatures(const uint32_t masks[2]);

#define ISCSI_FEATURE1_LOW_LEVEL_ENTRY_MODE                                                              \
    0x01u                                       /* flash entries by the low-level library, in its mode 3 \
                                                 */
#define ISCSI_FEATURE1_LOW_LEVEL_ENTRIES 0x02u  /* flash entries by the low-level library */
#define ISCSI_FEATURE1_LOW_LEVEL 0x04u          /* use libtdrapi.so; must be set at the first open */
#define ISCSI_FEATURE1_ENTRIES_BY_SLOT 0x08u    /* converged chips: not as raw flash */
#define ISCSI_FEATURE1_LOW_LEVEL_EXTRAS 0x10u   /* its event, session address, mini-dump and iSNS calls */
#define ISCSI_FEATURE1_LOW_LEVEL_76XX 0x20u     /* first-generation adapters through it */
#define ISCSI_FEATURE1_IGNORE_DRIVER_MASK 0x40u /* call it also for what the driver does not announce */
#define ISCSI_FEATURE2_ADMIT_9520 0x01u
#define ISCSI_FEATURE2_UPDATE_9320 0x02u
#define ISCSI_FEATURE2_UPDATE_9410 0x04u
#define ISCSI_FEATURE2_UPDATE_9520 0x08u
#define ISCSI_FEATURE2_FULL_CHAP_READ 0x10u
#define ISCSI_FEATURE2_ALL_FLASH_READ 0x20u
#define ISCSI_FEATURE2_NO_FLASH_PAUSE 0x40u
#define ISCSI_FEATURE2_CHAP_BY_ITEM 0x80u
#define ISCSI_FEATURE2_NO_SUBNET_CHECK 0x100u     /* of an iSNS server's address */
#define ISCSI_FEATURE2_NO_ADDRESS_CHECK 0x200u    /* of the port's address, before iSNS is set */
#define ISCSI_FEATURE2_UPDATE_OLD_FIRMWARE 0x400u /* 9320 that runs less than 4.16.51 */

/* The low-level library's words: mask active, commanded 1 and 2, supported 1 and 2. */
ISCSI_API uint32_t SDTDRGetAPIFeatures(uint32_t features[5]);
ISCSI_API uint32_t SDTDRSetAPIFeatures(const uint32_t features[5]);

typedef struct {
    uint32_t MaxFlashDDBsPerPort, MaxRAMDDBsPerPort, MaxCHAPPerPort;
    uint32_t NumPhysPorts, NumIscsiPciFunctions; /* 0xFFFFFFFF on first-generation adapters */
} IscsiDeviceLimits;
ISCSI_SIZE(IscsiDeviceLimits, 20);
ISCSI_API uint32_t SDGetiDeviceLimits(uint32_t handle, IscsiDeviceLimits* limits);
/* Each pointer may be null. */
ISCSI_API int32_t SDGetMaxDDBsCHAP(uint32_t handle, uint32_t* maxRamDDBs, uint32_t* maxFlashDDBs,
                                   uint32_t* maxCHAPEntries, uint32_t* reserved);

/* The first open finds out whether the host is a VMkernel. */
ISCSI_API uint32_t SDIsVMwareOS(void);
ISCSI_API uint32_t SDSetIsVMwareOS(uint32_t flag);
ISCSI_API uint32_t SDGetVMWareOSDevName(uint32_t handle, char name[64]); /* elsewhere 0, name untouched */

typedef struct {
    uint32_t seconds; /* since 1970 */
    uint16_t milliseconds;
} FwBootTime;
ISCSI_OFFSET(FwBootTime, milliseconds, 4);
ISCSI_API uint32_t SDGetSystemBootTime(FwBootTime* time);
ISCSI_API int32_t SDGetDriverVersionNoIoctl(char text[80]); /* from the module's file; 0 or -1 */
ISCSI_API int32_t GetLocalTimeStrAndAbsTime(char* text, int32_t length, int64_t* seconds);

/* Memory whose misuse is traced. */
ISCSI_API void* icvutil_Malloc(size_t size);
ISCSI_API void* icvutil_ZMalloc(size_t size);
ISCSI_API void icvutil_Free(void* block);
ISCSI_API void icvutil_PtrFree(void** block);

ISCSI_END

#endif
