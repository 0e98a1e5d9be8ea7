/* What a port's firmware knows of its network. The records are the firmware's, and come as they are. */
#ifndef ISCSIMGR_NETWORK_H
#define ISCSIMGR_NETWORK_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

typedef struct {
    uint8_t bytes[32];
} IpStateRecord, DeviceIpRecord, RouterSolicitRequest, LocalPrefixEntry;
typedef struct {
    uint8_t bytes[40];
} NeighborCacheEntry, DefaultRouterEntry;
typedef struct {
    uint8_t bytes[56];
} DestinationCacheEntry;

/* From model 7620 on: one of the port's addresses; the address that a session uses. */
ISCSI_API uint32_t SDGetIPState(uint32_t handle, uint32_t index, IpStateRecord* state);
ISCSI_API uint32_t SDQueryDeviceCurrentIP(uint32_t handle, uint32_t targetId, DeviceIpRecord* address);

/* From model 7630 on: the rows in use of the IPv6 tables, at most 128, 128, 3 and 5. *count: the room,
 * afterwards the rows; 0 after a failure, ISCSI_BUFFER_TOO_SMALL included. */
ISCSI_API uint32_t SDGetNeighborCacheSize(uint32_t handle, uint32_t* count);
ISCSI_API uint32_t SDGetNeighborCache(uint32_t handle, uint32_t reserved, NeighborCacheEntry* rows,
                                      uint32_t* count);
ISCSI_API uint32_t SDGetDestinationCacheSize(uint32_t handle, uint32_t* count);
ISCSI_API uint32_t SDGetDestinationCache(uint32_t handle, uint32_t reserved, DestinationCacheEntry* rows,
                                         uint32_t* count);
ISCSI_API uint32_t SDGetDefaultRouterList(uint32_t handle, DefaultRouterEntry* rows, uint32_t* count);
ISCSI_API uint32_t SDGetLocalPrefixList(uint32_t handle, LocalPrefixEntry* rows, uint32_t* count);

/* Not through the low-level library. */
ISCSI_API uint32_t SDSendIPv6RouterSolic(uint32_t handle, RouterSolicitRequest request);

ISCSI_END

#endif
