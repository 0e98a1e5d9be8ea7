/* Target entries and CHAP entries, and what a port tells about one target. */
#ifndef ISCSIMGR_ENTRIES_H
#define ISCSIMGR_ENTRIES_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

#define ISCSI_ENTRY_DISABLED 0x0008u /* options */
#define ISCSI_ENTRY_IPV6 0x0100u
#define ISCSI_ENTRY_LOGGED_IN 4u /* ddbState of a normal session */

/* Fields that the library only carries are named after their offsets in the firmware's entry. */
typedef struct {
    uint16_t options; /* ISCSI_ENTRY_DISABLED, ISCSI_ENTRY_IPV6 */
    uint16_t ddbWord4, ddbWord38;
    uint8_t ddbBytes32[6]; /* ISID */
    uint8_t reserved12[63];
    uint8_t ramOnlyFlag; /* not 0: never written to flash */
    IscsiDeviceSettings settings;
    uint8_t v4Byte134, reserved151, v6Byte134, reserved153[2];
    uint8_t ddbBytes135[3], reserved158[2];
    IscsiIpAddress targetAddress;
    char iscsiName[225];
    uint8_t reserved405[31];
    char ddbText64[32]; /* alias */
    uint8_t reserved468[12];
    uint32_t ddbIndex; /* target id, or slot in flash */
    uint32_t ddbState; /* the firmware's, 0 to 6; 0: free, ISCSI_ENTRY_LOG_IN, ISCSI_ENTRY_LOGGED_IN ... */
    uint32_t ddbWord46;
    uint32_t nextDdbIndex; /* the next target id in use */
    uint16_t flashDdbLink; /* of a running entry: its slot, 0xFFFF: none, 0xFFEE: ids 0 and 1 */
    uint16_t chapIndex;    /* in the CHAP table: 0 to 127, on converged chips to 511 */
    uint16_t ddbWord20, ddbWord452, ddbWord128, ddbWord132;
    IscsiIpAddress ipv6Address416;
} IscsiDdbEntry;
ISCSI_SIZE(IscsiDdbEntry, 528);
ISCSI_OFFSET(IscsiDdbEntry, targetAddress, 160);
ISCSI_OFFSET(IscsiDdbEntry, ddbIndex, 480);

typedef struct {
    uint16_t chapWord0;
    uint8_t chapFlags;
    uint8_t secretLength;
    uint8_t secret[100];
    char name[256]; /* empty: the entry is free */
} ChapTableEntry;
ISCSI_SIZE(ChapTableEntry, 360);

ISCSI_API uint32_t SDGetDDBEntryNum(uint32_t handle, uint32_t* count); /* entries in use in RAM */

typedef struct {
    IscsiIpAddress address;
    uint16_t entryCount; /* of the port */
    uint8_t driverBytes22[128];
    uint16_t driverWord150;
} DiscPortalProperty;
ISCSI_SIZE(DiscPortalProperty, 152);
ISCSI_API uint32_t SDGetDiscPortalPropertyiSCSI(uint32_t handle, uint16_t spare16, int32_t targetIndex,
                                                uint32_t spare32, DiscPortalProperty* portal);

typedef struct {
    uint16_t driverWords0[3];
    IscsiIpAddress address;
    char iscsiName[256];
    char alias[32];
    uint8_t reserved314[14];
    uint16_t scsiAddress[3]; /* bus, target, LUN; 0xFFFF without a session */
} DiscNodeProperty;
ISCSI_SIZE(DiscNodeProperty, 334);
ISCSI_API uint32_t SDGetDiscNodePropertyiSCSI(uint32_t handle, uint16_t spare16, int32_t targetIndex,
                                              uint32_t spare32, DiscNodeProperty* node);

ISCSI_END

#endif
