/* Finding targets: by asking a portal (SendTargets), or from an iSNS server. */
#ifndef ISCSIMGR_DISCOVERY_H
#define ISCSIMGR_DISCOVERY_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

/* One address of a target. */
typedef struct {
    char targetName[256];
    uint16_t portalGroupTag;
    IscsiIpAddress ipAddress;
    uint16_t portNumber;
    uint16_t chapIndex, reserved282; /* as given to the call; the low-level library sets its own */
    uint32_t bidirectionalChap;
    uint8_t bytes288[6], reserved294[2]; /* the rest is the low-level library's */
    uint32_t word296, word300;
} SendTargetsRecord;
ISCSI_SIZE(SendTargetsRecord, 304);
ISCSI_OFFSET(SendTargetsRecord, portNumber, 278);

/* *count: the room in records; afterwards how many there are, with ISCSI_BUFFER_TOO_SMALL when that is more.
 * chapIndex 0: no login. Addresses that are hosts' names are left out; the low-level library may still count
 * them, and then the last records stay as they were. Without `targets` it only tells whether the driver can
 * do this. */
ISCSI_API uint32_t SDSetSendTarget(uint32_t handle, IscsiIpAddress portal, uint16_t chapIndex,
                                   uint32_t bidirectionalChap, SendTargetsRecord* targets, uint32_t* count);

typedef struct {
    uint8_t options[2];
    uint8_t state[2]; /* read only */
    char text[225];
    uint8_t reserved229[31];
    IscsiIpAddress address;
    uint16_t portNumber; /* 0: 3205 */
    uint8_t byte26;      /* goes to the driver, also with a read */
    uint8_t byte27;      /* read only */
} IsnsServerConfig;
ISCSI_SIZE(IsnsServerConfig, 284);
ISCSI_API uint32_t SDGet_iSNSDiscoveryConfig(uint32_t handle, IsnsServerConfig* config);
/* Through the driver this takes ten seconds; the low-level library wants ISCSI_FEATURE1_LOW_LEVEL_EXTRAS. */
ISCSI_API uint32_t SDSet_iSNSDiscoveryConfig(uint32_t handle, IsnsServerConfig config);

typedef struct {
    IscsiIpAddress ipAddress;
    uint16_t portNumber, reserved22;
    uint32_t portalGroupTag; /* with bit 16 where it is known */
} IsnsPortal;
typedef struct {
    uint32_t portalCount;
    IsnsPortal portals[4];
    uint32_t ddId;
    char iscsiName[256];
    char alias[32];
} IsnsDiscoveredTarget;
ISCSI_SIZE(IsnsDiscoveredTarget, 408);

/* bufferSize counts bytes. A record for each target; with too little room, the blocks of 32 that fit. */
ISCSI_API uint32_t SDGetAlliSNSDiscoveredTargets(uint32_t handle, uint32_t* count,
                                                 IsnsDiscoveredTarget* buffer, uint32_t bufferSize);
/* A record for each portal of a target; *count goes on beyond the room. */
ISCSI_API uint32_t SDGetAlliSNSDiscoveredTargets_V2(uint32_t handle, uint32_t* count,
                                                    IsnsDiscoveredTarget* buffer, uint32_t bufferSize);

ISCSI_END

#endif
