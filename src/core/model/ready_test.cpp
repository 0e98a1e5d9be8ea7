/*
 * Finds out with Test Unit Ready whether a target or a single LUN can be used. ask() sends the
 * command, looks the answer up in a table of rules and accepts, gives up, or asks again as the
 * first fitting rule says. CheckTargetReady() and CheckLunReady() differ in their tables and in
 * what they log. For a target many errors are proof enough that it exists, while a LUN has to be
 * usable itself.
 */
#include "core/model/ready_test.h"

#include <span>

#include "base/host.h"
#include "core/runtime/log.h"

namespace {

// What ask() does after an answer. A new value needs its own branch there, or it acts like Again.
enum class Next {
    Ready,
    Passive,  // ready, on a path that does no work
    NotReady,
    Again,       // at once
    AgainLater,  // after a second
    NextLun,     // again at once; when that does not help, on the following LUN
};

// Matches every byte, as -1 lies outside the range of a u8.
constexpr int kAny = -1;

// The first rule that fits an answer decides. What no rule knows is not ready.
struct Rule {
    // Rules for a status other than a check condition leave key, code and qualifier at kAny, so
    // that sense bytes play no part in them.
    u32 status;
    int key, code, qualifier;  // of a check condition
    Next next;
    int level;  // of the line in the log
    const char* text;

    bool fits(const scsi::Answer& answer) const {
        auto same = [](int wanted, u8 value) { return wanted == kAny || wanted == value; };
        return status == answer.status && same(key, answer.key) && same(code, answer.code) &&
               same(qualifier, answer.qualifier);
    }
};

// clang-format off
constexpr Rule kTargetRules[] = {
    {SDM_OK,                   kAny, kAny, kAny, Next::Ready,      kDebug, nullptr},
    {SDM_BUSY,                 kAny, kAny, kAny, Next::AgainLater, kDebug, "CheckTargetReady: Driver status [Device Busy]: Retrying TUR (Zzz)..."},
    {SDM_RESERVATION_CONFLICT, kAny, kAny, kAny, Next::Ready,      kInfo,  "CheckTargetReady: SCSI Reservation: Existence...Ok."},
    {SDM_CHECK_CONDITION,      6,    kAny, kAny, Next::AgainLater, kDebug, "CheckTargetReady: SCSI check [Attention]: Retrying TUR (Zzz)..."},
    {SDM_CHECK_CONDITION,      2,    0x04, kAny, Next::Ready,      kDebug, "CheckTargetReady: SCSI check [LUN not ready, cause not reportable]: Ok"},
    {SDM_CHECK_CONDITION,      2,    0x20, kAny, Next::NextLun,    kDebug, "CheckTargetReady: SCSI check [Access Denied]: Retrying TUR"},
    {SDM_CHECK_CONDITION,      2,    0x68, kAny, Next::NextLun,    kDebug, "CheckTargetReady: SCSI check [LUN Not Configured]: Retrying TUR"},
    {SDM_CHECK_CONDITION,      5,    0x04, kAny, Next::Ready,      kDebug, "CheckTargetReady: SCSI check [LUN not ready, cause not reportable]: Ok?"},
    {SDM_CHECK_CONDITION,      5,    0x25, 0,    Next::Ready,      kDebug, "CheckTargetReady: SCSI check [LUN not supported]: Existence...Ok."},
    {SDM_CHECK_CONDITION,      5,    0x20, 0,    Next::Ready,      kDebug, "CheckTargetReady: SCSI check [LUN Illegal Request]: Existence...Ok."},
    {SDM_CHECK_CONDITION,      0,    0,    0,    Next::Ready,      kInfo,  "CheckTargetReady: SCSI check with invalid sense data (0x00): Ignoring..."},
    {SDM_CHECK_CONDITION,      kAny, 0x3A, kAny, Next::Ready,      kInfo,  "CheckTargetReady: SCSI check Media Not Present: Ignoring..."},
};

// Stricter than the target's table: an unsupported LUN and empty sense data mean not ready here,
// and key 2 with code 0x68, which no rule has, ends the test at once. No rule moves to another
// LUN. Order matters: key 6 with code 0x3A meets the attention rule first and is asked again,
// while key 2 with 0x3A gets down to the last rule and is ready.
constexpr Rule kLunRules[] = {
    {SDM_OK,                   kAny, kAny, kAny, Next::Ready,      kDebug, nullptr},
    {SDM_BUSY,                 kAny, kAny, kAny, Next::AgainLater, kDebug, "CheckLunReady: Driver status [Device Busy]: Retrying TUR (Zzz)..."},
    {SDM_RESERVATION_CONFLICT, kAny, kAny, kAny, Next::Ready,      kInfo,  "CheckLunReady: SCSI Reservation: Existence...Ok."},
    {SDM_CHECK_CONDITION,      6,    kAny, kAny, Next::Again,      kDebug, "CheckLunReady: SCSI check [Attention]: Retrying TUR (Zzz)..."},
    {SDM_CHECK_CONDITION,      2,    0x04, kAny, Next::Passive,    kDebug, "CheckLunReady: SCSI check [LUN not ready, cause not reportable]"},
    {SDM_CHECK_CONDITION,      5,    0x04, kAny, Next::Passive,    kDebug, "CheckLunReady: SCSI check [LUN not ready, cause not reportable]: Ok?"},
    {SDM_CHECK_CONDITION,      5,    0x25, 0,    Next::NotReady,   kDebug, "CheckLunReady: SCSI check [LUN not supported]: Existence...Ok."},
    {SDM_CHECK_CONDITION,      0,    0,    0,    Next::NotReady,   kInfo,  "CheckLunReady: SCSI check with invalid sense data (0x00): Ignoring..."},
    {SDM_CHECK_CONDITION,      kAny, 0x3A, kAny, Next::Ready,      kInfo,  "CheckTargetReady: SCSI check Media Not Present: Ignoring..."},
};
// clang-format on

constexpr int kTries = 10;
// Together with kTries this bounds the search: from LUN 0, a target that answers each time with a
// NextLun rule is asked 4096 * 10 = 40960 times.
constexpr u16 kLastLun = 4095;

// Asks until an answer decides. `answer` keeps the last one, for the log.
ReadyAnswer ask(scsi::Lun lun, std::span<const Rule> rules, scsi::Answer& answer) {
    // `lun` is a copy, so moving on does not change the caller's LUN. The first number is kept to
    // tell afterwards whether that LUN itself answered.
    const u16 first = lun.number;
    for (int tries = 0; tries < kTries;) {
        answer = scsi::test_unit_ready(lun);
        auto found =
            std::find_if(rules.begin(), rules.end(), [&](const Rule& rule) { return rule.fits(answer); });
        // An unknown answer ends the test at once, without using up the tries.
        if (found == rules.end()) return {};
        if (found->text) VTCXLogMessage(found->level, "%s", found->text);

        if (found->next == Next::NotReady) return {};
        // The third value is true only for a good answer from the LUN that was asked for. A
        // reservation conflict, or a good answer from a later LUN, is ready without it.
        if (found->next == Next::Ready || found->next == Next::Passive)
            return {true, found->next == Next::Passive, answer.good() && lun.number == first};
        // A device that stays busy is asked ten times with a wait after each, the last included,
        // so giving up takes about ten seconds.
        if (found->next == Next::AgainLater) base::host::wait(std::chrono::seconds(1));
        // Only the answer to the tenth try decides about moving on; the nine before may have met
        // other rules. On the last LUN the loop simply ends.
        if (++tries == kTries && found->next == Next::NextLun && lun.number < kLastLun) {
            // Prints the text without a check for null, so each NextLun rule must have one.
            VTCXLogMessage(found->level, "%s on different LUN", found->text);
            ++lun.number;
            tries = 0;
        }
    }
    return {};
}

}  // namespace

// A ready target may have been found through a higher LUN than the given one; the result does not
// say which.
ReadyAnswer CheckTargetReady(const scsi::Lun& lun) {
    scsi::Answer last;
    ReadyAnswer result = ask(lun, kTargetRules, last);
    if (result.ready) return result;
    // ask() sends at least one command, so `last` is filled. The message also appears when the
    // very first answer met no rule.
    if (last.check())
        VTCXLogMessage(
            kInfo,
            "CheckTargetReady: SCSI check (retries exhausted) - Sense key:  0x%x, asc:  0x%x, ascq:  0x%x",
            last.key, last.code, last.qualifier);
    else
        VTCXLogMessage(kInfo, "CheckTargetReady: Target failed Test Unit Ready (0x%x) (%s)", last.status,
                       SDGetErrorString(last.status));
    return result;
}

// A passive LUN passes as ready, too, so a caller that needs a working path has to look at the
// second value of the result.
ReadyAnswer CheckLunReady(const scsi::Lun& lun) {
    scsi::Answer last;
    ReadyAnswer result = ask(lun, kLunRules, last);
    if (result.ready) {
        VTCXLogMessage(kInfo, "CheckLunReady: LUN %u passed CheckLunReady test...", lun.number);
        return result;
    }
    // Sense bytes are logged only for a check condition; for other failures the status is what
    // tells the cause.
    if (last.check()) {
        VTCXLogMessage(
            kInfo,
            "CheckLunReady: SCSI check (retries exhausted) - Sense key:  0x%x, asc:  0x%x, ascq:  0x%x",
            last.key, last.code, last.qualifier);
        VTCXLogMessage(
            kInfo,
            "CheckLunReady: will NOT add LUN %u to target (CheckLunReady failed, SCSI check-condition)...",
            lun.number);
    } else {
        VTCXLogMessage(kInfo, "CheckLunReady: Lun %u failed Test Unit Ready (0x%x) (%s)", lun.number,
                       last.status, SDGetErrorString(last.status));
        VTCXLogMessage(kInfo,
                       "CheckLunReady: will NOT add LUN %u to target (CheckLunReady failed, non-SCSI "
                       "check-condition)...",
                       lun.number);
    }
    return result;
}
