/* What support asks for: firmware dumps, the whole flash, the firmware's logs. */
#ifndef ISCSIMGR_DUMPS_H
#define ISCSIMGR_DUMPS_H

#include "iscsimgr/library.h"
#include "iscsimgr/types.h"

ISCSI_BEGIN

/* The newest dump that the driver has saved, else the one in the firmware; of this port, else of the card's
 * other open one. A first-generation dump from before the given time stamp is refused. */
ISCSI_API uint32_t SDGetCoreDump(uint32_t handle, uint32_t notBeforeLow, uint32_t notBeforeHigh,
                                 const char* path);
ISCSI_API uint32_t LocalGetCoreDump(uint32_t handle, uint32_t notBeforeLow, uint32_t notBeforeHigh,
                                    const char* path); /* from this port's firmware only */

/* Converged chips. */
typedef struct {
    uint32_t words[2]; /* the firmware's */
    uint8_t reserved[8];
} MiniDumpConfig;
ISCSI_SIZE(MiniDumpConfig, 16);
ISCSI_API uint32_t SDIGetMiniDumpConfig(uint32_t handle, MiniDumpConfig* config);
ISCSI_API uint32_t SDISetMiniDumpConfig(uint32_t handle, const MiniDumpConfig* config);
ISCSI_API uint32_t SDInternalCmdHbaMiniDump(uint32_t handle); /* has the driver save a dump now */

ISCSI_API uint32_t SDGetCrashRecord(uint32_t handle, const char* path); /* model 7610 */
/* The file holds the CHAP secrets, so only its owner may read it. */
ISCSI_API uint32_t SDDumpNVRAMFlash(uint32_t handle, const char* path);

typedef struct {
    uint32_t word0, word4;
    uint16_t word8, word10;
    uint8_t bytes12[2];
    uint16_t word14;
    uint8_t bytes16[4];
} ConnErrorEntry;
ISCSI_SIZE(ConnErrorEntry, 20);

typedef struct {
    IscsiIpAddress address;
    uint8_t mac[6];
    uint8_t valid, state;
} ArpTableEntry;
ISCSI_SIZE(ArpTableEntry, 28);

#define ISCSI_LOG_CONNECTION_ERRORS 1u /* room for 100 ConnErrorEntry; the oldest comes first */
#define ISCSI_LOG_ARP 2u               /* room for 512 ArpTableEntry, on the first generation 128 */
ISCSI_API uint32_t SDGetLogs(uint32_t handle, uint16_t logType, uint32_t* count, void* buffer);

ISCSI_API uint32_t SDGetFWBootTime(uint32_t handle, FwBootTime* time);

ISCSI_END

#endif
