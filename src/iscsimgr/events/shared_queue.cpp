#include "iscsimgr/events/shared_queue.h"

#include <cerrno>

#include "base/host.h"
#include "base/host_ipc.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
u32 count_readers(const AenSharedQueue& queue) {
    return kMostReaders - static_cast<u32>(std::ranges::count(queue.readers, kNoReader, &AenReader::id));
}
}  // namespace

Status OSD_CreateSharedMemory(const base::Mac& port, Segment& segment, bool& created) {
    const u32 key = base::load_le32(port.bytes, 0) + port.bytes[4] + port.bytes[5];
    int id = base::host::get_segment(key, sizeof(AenSharedQueue),
                                     IPC_CREAT | IPC_EXCL);  // no permission bits: root only
    created = id >= 0;
    if (!created && errno == EEXIST) id = base::host::get_segment(key, sizeof(AenSharedQueue), 0);
    if (id < 0)
        return FAIL(ISCSI_NO_SHARED_MEMORY, kErrors, "OSD_CreateSharedMemory: Could not get id, error = %d\n",
                    errno);

    segment = {static_cast<AenSharedQueue*>(base::host::attach_segment(id)), id};
    if (segment.queue) return ISCSI_OK;
    TRACE(kErrors, "OSD_CreateSharedMemory: Could not attach, error = %d\n", errno);
    if (created) base::host::remove_segment(id);  // empty, it would pass for another version's
    return ISCSI_NO_SHARED_MEMORY;
}

void OSD_FreeSharedMemory(Segment& segment, bool force) {
    const bool remove = force || segment.queue->reader_count == 0;
    base::host::detach_segment(segment.queue);
    if (remove) base::host::remove_segment(segment.id);
    segment = {};
}

AenTime time_now() {
    const u64 now_ms = base::host::wall_clock_us() / 1000;
    AenTime time{};
    time.seconds = static_cast<u32>(now_ms / 1000);
    time.milliseconds = static_cast<u16>(now_ms % 1000);
    return time;
}

bool is_same_time(const AenTime& a, const AenTime& b) {
    return a.seconds == b.seconds && a.milliseconds == b.milliseconds;
}

i32 add_reader(AenSharedQueue& queue, u32 interval_ms) {
    AenReader* place = std::ranges::find(queue.readers, kNoReader, &AenReader::id);
    if (place == std::end(queue.readers)) return kNoReader;
    *place = {time_now(), interval_ms, static_cast<i32>(place - queue.readers), {}};
    queue.reader_count = count_readers(queue);
    return place->id;
}

void cvutil_CleanUpQueue(AenSharedQueue& queue) {
    const i64 now = time_now().seconds;
    for (AenReader& reader : queue.readers) {
        // At least one, else a reader that polls faster would count as silent whenever a second begins.
        const i64 interval_seconds = std::max(reader.interval_ms / 1000, 1u);
        if (reader.last_read.seconds < now - 3 * interval_seconds) reader.id = kNoReader;
    }
    queue.reader_count = count_readers(queue);
    TRACE(kDetails, "Exit: cvutil_CleanUpQueue: userCount = %d\n", queue.reader_count);
}

}  // namespace iscsi
