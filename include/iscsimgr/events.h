/* Events of a port (AENs). Up to ten processes each get every event once.
 *
 * Ports of the low-level library have none (ISCSI_WRONG_DRIVER); on a VMkernel all calls answer 0 at once. */
#ifndef ISCSIMGR_EVENTS_H
#define ISCSIMGR_EVENTS_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

typedef struct {
    uint32_t seconds; /* since 1970 */
    uint16_t milliseconds;
    int16_t timeZone, daylightSaving;
    uint8_t reserved[2];
} AenTime;
ISCSI_SIZE(AenTime, 12);

/* Posted when a process with another version of the library has tried to join; payload[1] is that version. */
#define ISCSI_EVENT_OTHER_VERSION 0x7001u

typedef struct {
    uint32_t code;
    uint32_t payload[7];
    AenTime arrival;
    uint8_t reserved[4];
} AenQueueEntry;
ISCSI_SIZE(AenQueueEntry, 48);

/* A reader that is silent for three of its intervals may lose its place to others. */
ISCSI_API uint32_t SDEnableAeniSCSI(uint32_t handle, uint32_t pollIntervalMs);
ISCSI_API uint32_t SDDisableAeniSCSI(uint32_t handle, uint32_t force); /* force: for all processes */
/* *overflow: the ring of 256 events has come round, and some may be lost. A buffer that gets full answers
 * ISCSI_BUFFER_TOO_SMALL, and its events come again, unless they were a whole ring. */
ISCSI_API uint32_t SDGetAeniSCSI(uint32_t handle, AenQueueEntry* events, uint32_t maxEvents, uint32_t* count,
                                 uint32_t* overflow);
/* Events from before this time (null: now) are not handed out. */
ISCSI_API uint32_t SDSetAENValidTime(uint32_t handle, const AenTime* time);

/* Called on a thread of the library, without its lock: with events, or when the number of ports changes. */
typedef void (*AenCallback)(uint32_t handle, AenQueueEntry* events, uint32_t count, uint32_t overflow,
                            uint32_t hbaCount, uint32_t reserved);
ISCSI_API uint32_t SDStartAENPoll(uint32_t handle, uint32_t intervalMs, AenCallback callback);
ISCSI_API uint32_t SDStopAENPoll(uint32_t handle);

/* Looks `attempts` times for an event of this code whose payload is like the pattern, in which 0xFFFFFFFF
 * stands for any word; a pattern of nothing else matches no event. All events that it reads on its way are
 * used up: no later call has them. 1: it came, and is in *event unless that is null; 0: it did not; -1: no
 * events. */
ISCSI_API int32_t cvutil_WaitForAEN(uint32_t handle, uint32_t eventCode, const uint32_t pattern[7],
                                    uint32_t stopOnMismatch, uint32_t intervalMs, uint32_t attempts,
                                    AenQueueEntry* event);

ISCSI_API uint32_t SDDisableAENSupport(uint32_t flag); /* not 0: all these calls do nothing */

ISCSI_END

#endif
