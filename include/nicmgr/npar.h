/* Partitions (NPAR), embedded switches and mirroring. These calls name an adapter by one of its interfaces,
 * need no load, and hold the access mutex; those that write answer CNA_STATUS_MUTEX without it. What the
 * driver runs is asked of the adapter's management function: any other interface gives
 * CNA_STATUS_OUT_OF_RANGE. */
#ifndef NICMGR_NPAR_H
#define NICMGR_NPAR_H
#include "npar_records.h"
#include "types.h"
CNA_BEGIN

/* `list` has 256 rows of 64 characters. `port` may be null. */
CNA_STATUS cnaNparGetMgmtFunc(char* list, int* port, CNA_UINT32* count);
CNA_STATUS cnaNparGetPCIBusID(const char* device, char busid[32]);
CNA_STATUS cnaNparGetSerialID(const char* device, char serial[80]);
CNA_STATUS cnaNparGetCamRamMacAddr(const char* device,
                                   void* list); /* 6 bytes each: 8, Orvell and Breska 16 */
CNA_STATUS cnaNparGetBoardInfo(const char* device, CNA_UINT32 size, CNA_NPAR_BOARD_INFO_T* info);
CNA_STATUS cnaNparGetFeatureMask(const char* device, CNA_UINT32* mask);
CNA_STATUS cnaNparGetFeatureExclusivityMask(const char* device, CNA_UINT32* mask);
/* With CNA_STATUS_BUFFER_TOO_SMALL, `size` receives the bytes needed. */
CNA_STATUS cnaNparGetPCIFunctionCapabilityMasks(const char* device, CNA_UINT32* masks, CNA_UINT32* size);
CNA_STATUS cnaGetSRIOVStatus(const char* device, CNA_UINT32* enabled, CNA_UINT64* reserved);

/* What the driver runs. The caller fills in the record's map, port and selection. */
CNA_STATUS cnaNparGetPCIFunctionConfig(const char* device, CNA_NPAR_PCI_CFG_T* data);
CNA_STATUS cnaNparGetPCIFunctionConfigBySerialID(const char* serial, CNA_NPAR_PCI_CFG_T* data);
CNA_STATUS cnaGetNPARCount(const CNA_NPAR_PCI_CFG_T* data, CNA_UINT32* count); /* its network functions */
CNA_STATUS cnaNparGetNparConfig(const char* device, CNA_NPAR_CFG_T* data);
CNA_STATUS cnaNparSetNparConfig(const char* device, CNA_NPAR_CFG_T* data);
CNA_STATUS cnaNparGetESwitchConfig(const char* device, CNA_NPAR_ESW_CFG_T* data);
/* Writes the rows of all network functions of the record's port, mapped or not: read them first. */
CNA_STATUS cnaNparSetESwitchConfig(const char* device, CNA_NPAR_ESW_CFG_T* data);
CNA_STATUS cnaNparGetPortMirrorConfig(const char* device, CNA_NPAR_PM_T* data);
CNA_STATUS cnaNparSetPortMirrorConfig(const char* device, CNA_NPAR_PM_T* data);
CNA_STATUS cnaNparGetInterfaceVersion(const char* device, CNA_NPAR_IFVERS_T* data);
CNA_STATUS cnaNparGetESwitchVPortStats(const char* device, CNA_NPAR_ESW_PSTATS_T* data);
CNA_STATUS cnaNparGetESwitchGLBStats(const char* device, CNA_NPAR_ESW_GLB_STATS_T* data);

/* What the adapter starts with, in its flash. The write sets the checksums, in the caller's blocks too. */
CNA_STATUS cnaNparR7VReadActiveNparRegion(const char* device, CNA_UINT32 size, void* buffer);
CNA_STATUS cnaNparR7VWriteActiveNparRegion(const char* device, CNA_UINT32 size,
                                           CNA_NPAR_ROM_SETTINGS_T* blocks);
/* The mapped bandwidths. A function that waits for the next start has 0 to 0 in what the driver runs: saved,
 * that keeps what is stored. */
CNA_STATUS cnaSaveNparSettings(const char* device, const CNA_NPAR_CFG_T* data);

enum {
    /* Of R7V and Orvell the second function of the port. Of Breska the function that is named: disabled, it
     * is no network function any more, and most ports have no other. */
    CNA_NPAR_ENABLE = 0x10003,
    CNA_NPAR_DISABLE = 0x10004,
    /* What a function is. */
    CNA_NPAR_PERSONALITY_NONE = 0x20009,
    CNA_NPAR_PERSONALITY_NIC = 0x2000A,
    CNA_NPAR_PERSONALITY_ISCSI = 0x2000B,
    CNA_NPAR_PERSONALITY_FCOE = 0x2000C
};
enum { CNA_NPAR_ACTIVE_SETTINGS = 0, CNA_NPAR_DEFAULT_SETTINGS = 1 };
/* Needs the load and the cache. `function` is 0 to 7. */
CNA_STATUS cnaNparEnableOrChangePersonality(const char* device, CNA_UINT32 change, CNA_UINT32 function,
                                            CNA_UINT32 settings);

/* The second form. Without a buffer, or with a short one: CNA_STATUS_BUFFER_TOO_SMALL, the rows in `count`
 * and the bytes needed in `size`. */
CNA_STATUS cnaNparGetPCIFunctionConfig_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                          CNA_NPAR_PCI_CFG_V2* data);
CNA_STATUS cnaNparGetNparConfig_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                   CNA_NPAR_CFG_V2* data);
CNA_STATUS cnaNparSetNparConfig_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                   CNA_NPAR_CFG_V2* data);
CNA_STATUS cnaNparGetESwitchConfig_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                      CNA_NPAR_ESW_CFG_T_V2* data);
CNA_STATUS cnaNparSetESwitchConfig_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                      CNA_NPAR_ESW_CFG_T_V2* data);
CNA_STATUS cnaNparGetESwitchVPortStats_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                          CNA_NPAR_STATS_V2* data);
CNA_STATUS cnaNparGetESwitchGLBStats_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                        CNA_NPAR_STATS_V2* data);
CNA_STATUS cnaNparR7VReadActiveNparRegion_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                             void* data);
CNA_STATUS cnaNparR7VWriteActiveNparRegion_V2(const char* device, CNA_UINT32* count, CNA_UINT32* size,
                                              CNA_NPAR_ROM_SETTINGS_T* data);

/* No feature bit is defined: the mask is not kept. */
CNA_STATUS cnaNparGetAPIFeatures(CNA_NPAR_API_FEATURES* mask);
CNA_STATUS cnaNparSetAPIFeatures(CNA_NPAR_API_FEATURES mask);

#pragma pack(push, 4)
typedef struct {
    CNA_BOOLEAN IsCNA, IsNPAR;
    CNA_UINT32 PhyPortId, FunsPerPort;
    CNA_UINT64 BoardId;
    CNA_BOOLEAN IsRss, IsLro, IsChimney;
    CNA_UINT32 LinkState;
    CNA_UINT64 LinkSpeed;
    CNA_UINT32 MediaState, Reserved;
} CNA_NPAR_ADAPTERCAPABILITIES;
#pragma pack(pop)
CNA_ASSERT_SIZE(CNA_NPAR_ADAPTERCAPABILITIES, 44);
CNA_STATUS cnaNparGetAdapterCapabilities(void); /* always CNA_STATUS_NOT_SUPPORTED */

CNA_END
#endif
