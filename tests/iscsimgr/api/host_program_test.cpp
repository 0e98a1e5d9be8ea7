// A host program that does several things at once: it polls for events, updates an adapter in another thread,
// forks, and is ended meanwhile.
#include <atomic>
#include <csignal>
#include <thread>

#include "base/thread.h"
#include "tests/iscsimgr/support/multiboot.h"
#include "tests/support/child.h"

namespace {

// A failed call counts as no ports, so callers need only compare with zero.
u32 ports_seen_by(u32 handle) {
    u32 count = 0;
    return SDGetHBACount(handle, &count) == ISCSI_OK ? count : 0;
}

int forked_children(u32 handle) {
    // A life that went well gives 0. The fourth returns only if the new program could not be
    // started.
    const std::function<int()> lives[] = {
        [=] { return ports_seen_by(handle) ? 0 : 1; },
        [=] { return SDStopAENPoll(handle) == ISCSI_OK ? 0 : 2; },
        []() -> int { Child::exit(0); },
        [] { return ::execl("/bin/true", "true", nullptr); },
    };
    int failed = 0;
    // An alarm does not pass to a forked process, so a life gets 30 seconds of its own. Any result
    // but 0 adds one to the sum.
    for (const auto& life : lives)
        failed += Child([&](Child&) {
                      ::alarm(30);
                      return life();
                  }).result() != 0;
    return failed;
}

}  // namespace

TEST_F(Iscsi, AHostWithThreadsForksAndEndsOnlyAfterTheUpdate) {
    static std::atomic<int> updates, calls;
    static std::atomic<bool> ends;
    set_features(0, kAllUpdates);
    const u32 polled = open(k9410), updated = open(k9520);
    const std::string path = write("multiboot", multiboot_file(Family::Breska));
    for (const bool by_signal : {true, false}) {
        SCOPED_TRACE(by_signal);
        Child host([&](Child& self) {
            std::signal(SIGALRM, [](int) { ::_exit(1); });
            ::alarm(60);
            const auto answer = [](u32 handle, AenQueueEntry*, u32, u32, u32, u32) {
                calls += ports_seen_by(handle) != 0;
            };
            if (SDStartAENPoll(polled, 100, answer) != ISCSI_OK) return 2;
            std::thread([&] {
                while (SDUpdateiSCSIFW(updated, path.c_str(), ISCSI_UPDATE_FIRMWARE) == ISCSI_OK) ++updates;
                // Until ends is set, a failed update ends the host with 3, which neither round
                // expects.
                if (!ends) ::_exit(3);
            }).detach();
            const base::EndingSignalsWait in_this_thread;
            while (updates == 0) std::this_thread::yield();
            // At least one update has finished by now, so the forks happen while the other thread
            // goes on updating.
            if (forked_children(polled) != 0) return 4;
            self.ready();
            // Set before the exit, so that an update failing on the way out does not turn the 5
            // into a 3.
            ends = !by_signal;
            if (ends) Child::exit(5);
            return Child::stay();
        });
        ASSERT_TRUE(host.wait_until_ready());
        if (by_signal) host.end();
        EXPECT_EQ(host.result(), by_signal ? -1 : 5);
        // However the host was ended, the flash must agree with the file afterwards.
        EXPECT_EQ(SDValidateCardFlashiSCSI(updated, path.c_str()), ISCSI_OK);
    }
}
