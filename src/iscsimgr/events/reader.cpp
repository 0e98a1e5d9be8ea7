#include "iscsimgr/events/reader.h"

#include "iscsimgr/events/shared_queue.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/driver.h"

namespace iscsi {

namespace {
struct Reader {
    Segment segment;
    i32 id = kNoReader;
    u32 interval_ms = 0;
    AenTime last_read = {};  // as in its place: another stamp there is another reader's

    u32 read_index = 0;
    AenQueueEntry before_read_index = {};  // when this has changed, the ring has come round
    u32 fetch_count = 0;

    AenTime valid_time = {}, notice_time = {};
    bool out_of_sync = false;

    AenSharedQueue& queue() const { return *segment.queue; }
    u32 write_index() const { return queue().write_index % kRingSize; }
    const AenQueueEntry& previous_entry() const {
        return queue().ring[(read_index + kRingSize - 1) % kRingSize];
    }

    // Others free the place of a reader that has been silent too long, and may take it.
    bool has_place() const {
        return id != kNoReader && queue().readers[id].id == id &&
               is_same_time(queue().readers[id].last_read, last_read);
    }
    bool keep_place() {
        if (!has_place()) id = add_reader(queue(), interval_ms);
        if (id == kNoReader) return false;
        queue().readers[id].last_read = last_read = time_now();
        return true;
    }

    void catch_up() {
        read_index = write_index();
        before_read_index = previous_entry();
        fetch_count = queue().fetch_count;
    }
    bool is_overrun() const {
        return std::memcmp(&previous_entry(), &before_read_index, sizeof before_read_index) != 0;
    }
};

std::array<Reader, kSlots> g_readers;  // by handle

Status switch_driver_events(const Slot& port, u32 word) {
    const u32 request[4] = {word};
    return OSD_ioctl(port, {EXT_CC_REG_AEN, 0, base::bytes_of_record(request)}).status;
}

Status set_up_segment(const Slot& port, AenSharedQueue& queue) {
    if (Status status = switch_driver_events(port, kEventsOff))
        return FAIL(status, kErrors, "Error: SDEnableAeniSCSI, Can not disable Aens, statusRet = %#x\n",
                    status);
    if (Status status = switch_driver_events(port, kEventsOn))
        return FAIL(status, kErrors, "Error: SDEnableAeniSCSI, Can not enable Aens, statusRet = %#x\n",
                    status);
    queue = {};
    port.mac_addr.store(queue.mac);
    for (AenReader& reader : queue.readers) reader.id = kNoReader;
    queue.version = kQueueVersion;
    return ISCSI_OK;
}

// The first bytes are the same in all versions, so its readers can be told that somebody is shut out.
Status meet_other_version(Reader& reader) {
    AenSharedQueue& queue = reader.queue();
    if (queue.notices_owed == 0) {
        queue.notice = {ISCSI_EVENT_OTHER_VERSION, {kQueueVersion, kLibraryVersion}, time_now(), {}};
        queue.notices_owed = static_cast<u8>(queue.reader_count);
    }
    reader.out_of_sync = true;
    return FAIL(ISCSI_OTHER_QUEUE_VERSION, kChecks,
                "Debug: SDEnableAeniSCSI, Version out of sync, shared version = %d, this version = %dn",
                queue.version, kQueueVersion);
}

Status join(const Slot& port, Reader& reader, bool created) {
    if (created)
        if (Status status = set_up_segment(port, reader.queue())) return status;
    if (reader.queue().version != kQueueVersion) return meet_other_version(reader);
    cvutil_CleanUpQueue(reader.queue());
    if (!reader.keep_place())
        return FAIL(ISCSI_TOO_MANY_READERS, kChecks, "Debug: SDEnableAeniSCSI, max instances exceeded\n");
    reader.catch_up();
    return ISCSI_OK;
}

Status fetch(const Slot& port, Reader& reader, u32& overflow) {
    std::array<DriverEvent, kRingSize> fetched{};
    const Answer answer = OSD_ioctl(port, {.code = EXT_CC_GET_AEN, .out = room_of(fetched)});
    if (answer.status != ISCSI_OK)
        return FAIL(answer.status, kErrors,
                    "Error: SDGetAeniSCSI, driver retrieval failed, statusRet = %#x\n", answer.status);

    AenSharedQueue& queue = reader.queue();
    const AenTime now = time_now();
    const std::size_t count =
        std::min<std::size_t>(answer.header.ResponseLen / sizeof(DriverEvent), kRingSize);
    for (const DriverEvent& event : std::span(fetched).first(count)) {
        if (event.code == 0) continue;
        AenQueueEntry& entry = queue.ring[reader.write_index()];
        entry = {event.code, {}, now, {}};
        copy_field(entry.payload, event.payload);
        queue.write_index = (reader.write_index() + 1) % kRingSize;
        if (queue.write_index == reader.read_index) overflow = 1;
    }
    ++queue.fetch_count;
    return ISCSI_OK;
}

bool has_come_since(const AenTime& arrival, const AenTime& since) {
    return std::pair(static_cast<i32>(arrival.seconds), arrival.milliseconds) >=
           std::pair(static_cast<i32>(since.seconds), since.milliseconds);
}

// True when all that was pending has been handed out.
bool cvutil_GetQueueList(Reader& reader, bool overflow, std::span<AenQueueEntry> events, u32& count) {
    AenSharedQueue& queue = reader.queue();
    const u32 start = overflow ? reader.write_index() : reader.read_index;
    const u32 pending = overflow ? kRingSize : (reader.write_index() - start) % kRingSize;

    // The notice waits for a read that has room for it beside a whole ring.
    const bool has_room = !overflow || events.size() > kRingSize;
    if (queue.notices_owed && has_room && !is_same_time(reader.notice_time, queue.notice.arrival)) {
        events[count++] = queue.notice;
        reader.notice_time = queue.notice.arrival;
        --queue.notices_owed;
    }
    u32 step = 0;
    for (; step < pending && count < events.size(); ++step) {
        const AenQueueEntry& entry = queue.ring[(start + step) % kRingSize];
        if (has_come_since(entry.arrival, reader.valid_time)) events[count++] = entry;
    }
    return step == pending;
}
}  // namespace

Status enable_events(const Slot& port, u32 interval_ms) {
    Reader& reader = g_readers[port.device()];
    if (reader.segment.queue)
        return FAIL(ISCSI_EVENTS_ENABLED_ALREADY, kChecks,
                    "Debug: SDEnableAeniSCSI, Aens all ready enabled.\n");
    reader = {};
    reader.interval_ms = interval_ms;
    bool created = false;
    if (Status status = OSD_CreateSharedMemory(port.mac_addr, reader.segment, created))
        return FAIL(status, kErrors, "Error: SDEnableAeniSCSI, can not create shared memory.\n");
    if (Status status = join(port, reader, created)) {
        OSD_FreeSharedMemory(reader.segment, created);
        return status;
    }

    if (reader.queue().reader_count == 1) {  // what the driver has kept is from before anybody listened
        TRACE(kChecks, "Debug: SDEnableAeniSCSI, retrieve and dump for windows.\n");
        u32 overflow = 0;
        fetch(port, reader, overflow);
        reader.catch_up();
    }
    return ISCSI_OK;
}

Status disable_events(const Slot& port, bool force) {
    Reader& reader = g_readers[port.device()];
    if (!reader.segment.queue)
        return FAIL(ISCSI_EVENTS_DISABLED_ALREADY, kChecks, "SDDisableAeniSCSI: AENs not enabled\n");
    // Before the clean-up: a reader that is only late would never hear of another event.
    const bool alone = reader.queue().reader_count == (reader.has_place() ? 1 : 0);
    if (reader.has_place()) reader.queue().readers[reader.id].id = kNoReader;
    cvutil_CleanUpQueue(reader.queue());
    const Status status = force || alone ? switch_driver_events(port, kEventsOff) : ISCSI_OK;
    OSD_FreeSharedMemory(reader.segment, force);
    reader = {};
    return status;
}

Status read_events(const Slot& port, std::span<AenQueueEntry> events, u32& count, u32& overflow) {
    Reader& reader = g_readers[port.device()];
    count = overflow = 0;
    if (reader.out_of_sync)
        return FAIL(ISCSI_OTHER_QUEUE_VERSION, kErrors,
                    "Error: SDGetAeniSCSI, Local out of sync, abort retrieval.\n");
    if (!reader.segment.queue)
        return FAIL(ISCSI_EVENTS_NOT_ENABLED, kChecks,
                    "Debug: SDGetAeniSCSI, Aens not enabled for this instance.\n");
    if (!reader.keep_place())
        return FAIL(ISCSI_TOO_MANY_READERS, kChecks, "Debug: SDGetAeniSCSI, max sdm instances exceeded.\n");
    if (events.empty())
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "cvutil_GetQueueList: Null parameter\n");

    if (reader.fetch_count == reader.queue().fetch_count)
        if (Status status = fetch(port, reader, overflow)) return status;
    if (reader.is_overrun()) overflow = 1;  // by what others have fetched

    const bool whole = cvutil_GetQueueList(reader, overflow, events, count);
    const Status status = count == events.size() ? ISCSI_BUFFER_TOO_SMALL : ISCSI_OK;
    TRACE(kDetails, "Exit: cvutil_GetQueueList: ret = %x\n", status);
    // A buffer that gets full is offered the same events again, unless it has taken a whole ring: else
    // callers with room for one ring would never get on.
    if (status == ISCSI_OK || (whole && count >= kRingSize)) reader.catch_up();
    return status;
}

Status set_valid_time(const Slot& port, const AenTime* time) {
    Reader& reader = g_readers[port.device()];
    if (!reader.segment.queue) return ISCSI_EVENTS_NOT_ENABLED;
    reader.valid_time = time ? *time : time_now();
    return ISCSI_OK;
}

Status set_interval(const Slot& port, u32 interval_ms) {
    Reader& reader = g_readers[port.device()];
    reader.interval_ms = interval_ms;
    if (!reader.keep_place())
        return FAIL(ISCSI_TOO_MANY_READERS, kErrors,
                    "SDStartAENPoll: CANNOT Start-> Invalid localInstanceID = 0x%x, MAX=0x%x\n", reader.id,
                    kMostReaders);
    reader.queue().readers[reader.id].interval_ms = interval_ms;
    return ISCSI_OK;
}

}  // namespace iscsi
