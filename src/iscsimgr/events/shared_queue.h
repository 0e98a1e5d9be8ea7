// The segment in which all processes of a host find the events of one port. Its layout is an interface
// between versions of this library, and it is touched only under the access lock.
#pragma once
#include "base/names.h"
#include "iscsimgr/events.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

constexpr u32 kRingSize = 256, kMostReaders = 10;
constexpr u8 kQueueVersion = 1;
constexpr i32 kNoReader = -1;

struct AenReader {
    AenTime last_read;
    u32 interval_ms;
    i32 id;  // its own index, or kNoReader
    u8 reserved[4];
};

struct AenSharedQueue {
    u8 version, reserved1[4];
    u8 notices_owed;  // readers that have not yet been told of a process with another version
    u8 reserved6[2];
    AenQueueEntry notice;
    u8 reserved56[208];
    AenQueueEntry ring[kRingSize];
    u32 write_index;
    u32 fetch_count;  // how often anybody has emptied the driver's queue into the ring
    u32 reader_count;
    u8 reserved12564[4];
    u8 mac[6], reserved12574[2];
    AenReader readers[kMostReaders];
    u8 reserved12816[12];
};
static_assert(sizeof(AenSharedQueue) == 12828 && offsetof(AenSharedQueue, write_index) == 12552 &&
              offsetof(AenSharedQueue, readers) == 12576);

struct Segment {
    AenSharedQueue* queue = nullptr;
    int id = -1;
};
Status OSD_CreateSharedMemory(const base::Mac& port, Segment& segment, bool& created);
void OSD_FreeSharedMemory(Segment& segment, bool force);  // the last reader removes it

AenTime time_now();
bool is_same_time(const AenTime& a, const AenTime& b);

// The index of the reader that is added; kNoReader when all places are taken.
i32 add_reader(AenSharedQueue& queue, u32 interval_ms);
// Frees the places of those who have not read for three of their intervals.
void cvutil_CleanUpQueue(AenSharedQueue& queue);

}  // namespace iscsi
