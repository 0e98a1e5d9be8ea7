/* One wrapper for each entry point of the low-level driver library, libtdrapi.so. Records go to it as they
 * are. A wrapper answers ISCSI_LOW_LEVEL_NOT_SUPPORTED when the library is not loaded, lacks the entry point
 * or says that the driver lacks the feature. They take no lock. */
#ifndef ISCSIMGR_LOW_LEVEL_H
#define ISCSIMGR_LOW_LEVEL_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

ISCSI_API uint32_t IFTDRInit(void* record);
ISCSI_API uint32_t IFTDRCleanUp(void* argument);
ISCSI_API uint32_t IFTDROpenDeviceiSCSI(uint32_t instance, uint32_t* handle, void* record);
ISCSI_API uint32_t IFTDRCloseDeviceiSCSI(uint32_t handle);
ISCSI_API uint32_t IFTDRGetAPIFeatures(uint32_t features[5]);
ISCSI_API uint32_t IFTDRSetAPIFeatures(const uint32_t features[5]);
ISCSI_API uint32_t IFTDRGetVersion(char* text, uint32_t length);
ISCSI_API uint32_t IFTDRGetRawFlashData(uint32_t handle, uint32_t options, uint32_t item, uint32_t length,
                                        uint32_t* returned, void* data);
ISCSI_API uint32_t IFTDRSetRawFlashData(uint32_t handle, uint32_t options, uint32_t item, uint32_t length,
                                        const void* data);
ISCSI_API uint32_t IFTDRGet7xxxNVRamData(uint32_t handle, uint32_t region, uint32_t offset, uint32_t length,
                                         uint32_t* returned, void* data);
ISCSI_API uint32_t IFTDRSet7xxxNVRamData(uint32_t handle, uint32_t region, uint32_t offset, uint32_t length,
                                         const void* data);
ISCSI_API uint32_t IFTDRHBAReset(uint32_t handle, void* record);                   /* 8 bytes */
ISCSI_API uint32_t IFTDRGetISCSIHBANode(uint32_t handle, void* record);            /* 452 bytes */
ISCSI_API uint32_t IFTDRHBAGetSysInfo(uint32_t handle, void* record);              /* 64 bytes */
ISCSI_API uint32_t IFTDRGetFWSysInfo(uint32_t handle, void* record);               /* 356 bytes */
ISCSI_API uint32_t IFTDRGetFWState(uint32_t handle, void* record);                 /* 48 bytes */
ISCSI_API uint32_t IFTDRGetFWDetailInfo(uint32_t handle, void* record);            /* 304 bytes */
ISCSI_API uint32_t IFTDRGetISCSIHBAPortal(uint32_t handle, void* record);          /* 692 bytes */
ISCSI_API uint32_t IFTDRGetDriverInfo(uint32_t handle, void* record);              /* 200 bytes */
ISCSI_API uint32_t IFTDRGetChipInfo(uint32_t handle, void* record);                /* 80 bytes */
ISCSI_API uint32_t IFTDRGetIPState(uint32_t handle, uint32_t index, void* record); /* 32 bytes */
ISCSI_API uint32_t IFTDRGetDCBXInfo(uint32_t handle, void* record);
ISCSI_API uint32_t IFTDRGetStatistics(uint32_t handle, void* record); /* up to 1048 bytes */
ISCSI_API uint32_t IFTDRGetRamInitFW(uint32_t handle, void* record);  /* 768 bytes */
ISCSI_API uint32_t IFTDRDisableACB(uint32_t handle, uint32_t index);
ISCSI_API uint32_t IFTDRSetACB(uint32_t handle, uint32_t index, void* record);    /* 768 bytes */
ISCSI_API uint32_t IFTDRGetACB(uint32_t handle, uint32_t index, void* record);    /* 768 bytes */
ISCSI_API uint32_t IFTDRGetRamDDB(uint32_t handle, uint32_t index, void* record); /* 552 bytes */
ISCSI_API uint32_t IFTDRSetRamDDB(uint32_t handle, uint32_t index, void* record); /* 552 bytes */
ISCSI_API uint32_t IFTDRGetPersistDDB(uint32_t handle, uint32_t slot, uint32_t mode, void* record);
ISCSI_API uint32_t IFTDRSetPersistDDB(uint32_t handle, uint32_t slot, uint32_t mode, void* record);
ISCSI_API uint32_t IFTDRSetDDBBootTgt(uint32_t handle, void* record);
ISCSI_API uint32_t IFTDRDeleteDDB(uint32_t handle, void* record); /* 24 bytes */
ISCSI_API uint32_t IFTDRGetTargetList(uint32_t handle, void* record);
ISCSI_API uint32_t IFTDRGetDefaultDDB(uint32_t handle, void* record); /* 552 bytes */
ISCSI_API uint32_t IFTDRSetInteractiveSendTarget(uint32_t handle, void* portal, uint32_t size,
                                                 uint32_t* bytes, uint32_t* state, void* targets);
ISCSI_API uint32_t IFTDRLogOutDDB(uint32_t handle, void* record);                             /* 12 bytes */
ISCSI_API uint32_t IFTDRGetCurrentDDBIP(uint32_t handle, uint32_t index, void* record);       /* 32 bytes */
ISCSI_API uint32_t IFTDRGetISCSIHBADiscPortal(uint32_t handle, uint32_t index, void* record); /* 154 bytes */
ISCSI_API uint32_t IFTDRGetISCSIDiscNode(uint32_t handle, uint32_t index, void* record);      /* 344 bytes */
ISCSI_API uint32_t IFTDRSendSCSIPassThru(uint32_t handle, void* request, uint32_t requestSize, void* data,
                                         uint32_t length, uint32_t* result);
ISCSI_API uint32_t IFTDRRefreshCHAP(uint32_t handle);
ISCSI_API uint32_t IFTDRDiagPing(uint32_t handle, void* record);          /* 24 bytes */
ISCSI_API uint32_t IFTDRDiagTest(uint32_t handle, void* record);          /* 128 bytes */
ISCSI_API uint32_t IFTDRGetCoreDump(uint32_t handle, void* record);       /* 256, or a block of 16404 bytes */
ISCSI_API uint32_t IFTDRGetMiniDumpConfig(uint32_t handle, void* record); /* 16 bytes */
ISCSI_API uint32_t IFTDRSetMiniDumpConfig(uint32_t handle, void* record); /* 16 bytes */
ISCSI_API uint32_t IFTDRCmdMiniDump(uint32_t handle, void* record);       /* 8 bytes */
ISCSI_API uint32_t IFTDRRestoreFactorDefaults(uint32_t handle, void* record); /* 32 bytes */
ISCSI_API uint32_t IFTDRGetNeighborCache(uint32_t handle, uint32_t start, uint32_t size, void* table);
ISCSI_API uint32_t IFTDRGetDestinationCache(uint32_t handle, uint32_t start, uint32_t size, void* table);
ISCSI_API uint32_t IFTDRGetDefaultRouter(uint32_t handle, uint32_t start, uint32_t size, void* table);
ISCSI_API uint32_t IFTDRGetLocalPrefixList(uint32_t handle, uint32_t start, uint32_t size, void* table);
ISCSI_API uint32_t IFTDRGetConnErrorTable(uint32_t handle, uint32_t size, uint32_t* count, void* buffer);
ISCSI_API uint32_t IFTDRGetARPTable(uint32_t handle, uint32_t start, uint32_t size, void* table);
ISCSI_API uint32_t IFTDRRegisterAEN(uint32_t handle, void* record); /* 16 bytes */
ISCSI_API uint32_t IFTDRGetAEN(uint32_t handle, uint32_t size, void* buffer, uint32_t* returned);
ISCSI_API uint32_t IFTDRSetISNSServer(uint32_t handle, void* record); /* 288 bytes */
ISCSI_API uint32_t IFTDRGetISNSServer(uint32_t handle, void* record); /* 288 bytes */
ISCSI_API uint32_t IFTDRGetISNSTargetBuffer(uint32_t handle, uint32_t size, uint32_t* count, void* buffer);
ISCSI_API uint32_t IFTDRGetISNSDiscoveredTargetsV1(uint32_t handle, uint32_t size, uint32_t* count,
                                                   void* buffer);

/* Without effect on the search for the library: that is SDISCSIMGRAPIInit. */
ISCSI_API uint32_t SetInstallDir(const char* path);

ISCSI_END

#endif
