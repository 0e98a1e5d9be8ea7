#include "iscsimgr/route/settle.h"

#include <vector>

#include "base/host.h"
#include "base/patience.h"
#include "base/settle.h"
#include "iscsimgr/route/driver_names.h"

namespace iscsi {

namespace {
// A firmware may restart after a failed write, for longer than a request waits. Then half of it would stay.
constexpr std::chrono::seconds kRestart{5};
}  // namespace

Status when_ready(const std::function<Status()>& call) {
    base::Patience patience(std::chrono::milliseconds(100));
    Status status;
    do status = call();
    while (isLibraryBusy(status) && patience.wait());
    return status;
}

Status settle(Status status, const Place& place, base::Bytes old, base::Bytes fresh) {
    if (status == ISCSI_OK) return status;
    bool is_repeated = false;
    const bool arrived = base::has_arrived(
        old, fresh,
        [&](base::MutableBytes present) {
            const Status known = when_ready([&] { return place.read(present); });
            if (isBusy(known)) base::host::wait(kRestart);
            return known == ISCSI_OK;
        },
        [&](base::Bytes content) {
            const bool written = when_ready([&] { return place.write(content); }) == ISCSI_OK;
            is_repeated = written && std::ranges::equal(content, fresh);
            return written;
        });
    return arrived || is_repeated ? ISCSI_OK : status;
}

Status replace(const Place& place, base::Bytes old, base::Bytes fresh) {
    const base::OneWait together;
    return settle(place.write(fresh), place, old, fresh);
}

Status replace(const Place& place, base::Bytes fresh) {
    std::vector<u8> old(fresh.size());
    if (when_ready([&] { return place.read(old); }) != ISCSI_OK) old.assign(fresh.begin(), fresh.end());
    return replace(place, old, fresh);
}

}  // namespace iscsi
