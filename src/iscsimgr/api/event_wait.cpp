// Waiting for one event. The lock is taken for each look, and free in between.
#include "base/host.h"
#include "iscsimgr/api/frame.h"
#include "iscsimgr/events.h"

using namespace iscsi;

namespace {
enum class Likeness { Unknown, Same, Different };  // a pattern without any word of its own says nothing

Likeness compare(const AenQueueEntry& event, const u32* pattern) {
    Likeness likeness = Likeness::Unknown;
    for (std::size_t i = 0; i < std::size(event.payload); ++i) {
        if (pattern[i] == UINT32_MAX) continue;
        if (pattern[i] != event.payload[i]) return Likeness::Different;
        likeness = Likeness::Same;
    }
    return likeness;
}
}  // namespace

i32 cvutil_WaitForAEN(u32 handle, u32 eventCode, const u32 pattern[7], u32 stopOnMismatch, u32 intervalMs,
                      u32 attempts, AenQueueEntry* event) {
    if (!pattern) return -1;
    return base::guarded(-1, [&] {
        std::array<AenQueueEntry, 256> events;
        for (u32 attempt = 0; attempt < attempts; ++attempt) {
            if (attempt > 0) base::host::wait(std::chrono::milliseconds(intervalMs));
            u32 count = 0, overflow = 0;
            if (SDGetAeniSCSI(handle, events.data(), events.size(), &count, &overflow) != ISCSI_OK) {
                TRACE(kErrors, "SDSetSendTarget: AEN retrieval failed.\n");
                return -1;
            }
            for (const AenQueueEntry& seen : std::span(events).first(count)) {
                const Likeness likeness = seen.code == eventCode ? compare(seen, pattern) : Likeness::Unknown;
                if (likeness == Likeness::Different && stopOnMismatch) return 0;
                if (likeness != Likeness::Same) continue;
                if (event) *event = seen;
                return 1;
            }
        }
        return 0;
    });
}
