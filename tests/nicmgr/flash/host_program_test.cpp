// Host programs that do several things at once: a port test runs, another thread updates an adapter, and the
// process forks and is ended meanwhile.
#include <atomic>
#include <csignal>
#include <thread>

#include "base/thread.h"
#include "tests/nicmgr/flash/host.h"
#include "tests/support/child.h"
#include "tests/support/image_builder.h"

namespace {

constexpr u32 kOwnEvent = 77;
// Global because the event handlers and progress functions are plain functions that cannot carry a
// context.
CNA_HANDLE g_asked, g_test;
std::atomic<int> g_sent, g_heard;

// Calls back into the library from a handler, so it needs the adapters while an update may hold
// them.
void ask_an_adapter(CNA_EVENT*) {
    CNA_BOOLEAN on;
    EXPECT_EQ(cnaGetPXEEnabled(g_asked, &on, true), CNA_STATUS_OK);
}
void hear(CNA_EVENT*) { ++g_heard; }

void send_event() {
    auto* event = static_cast<CNA_EVENT*>(cnaMalloc(sizeof(CNA_EVENT)));
    *event = {kOwnEvent, 0, {}};
    // Counted before the broadcast, so the number heard cannot run ahead of the number sent.
    ++g_sent;
    cnaBroadCastEvent(event);
}

// Sets up two handlers, one that asks an adapter and one that counts. The members `updated` and
// `image` are initialised before the constructor's body, so the library is already loaded when the
// handlers are registered.
class HostThreads : public FlashHost {
  protected:
    HostThreads() {
        g_asked = port("eth8");
        cnaRegisterForEvent(CNA_EVENT_PORT_TEST, ask_an_adapter);
        cnaRegisterForEvent(kOwnEvent, hear);
    }

    // Returns with the test still running: the caller destroys it, or it lasts as long as the
    // process.
    CNA_HANDLE endless_test() {
        CNA_PORT_TEST_CFG config{};
        config.LoopBack = {CNA_TEST_INTERNAL_LOOPBACK, 0, {}, 0, 1, {}};
        CNA_HANDLE test = 0;
        EXPECT_EQ(cnaStartPortTest(port("eth8"), config, &test), CNA_STATUS_OK);
        return test;
    }
    CNA_STATUS update(CNA_FLASH_PROGRESS progress) const {
        return cnaLoadFlashImageBufferV3(updated, image.data(), image.size(), 0, 0, 0, progress);
    }

    const CNA_HANDLE updated = adapter(kBreska);
    const std::vector<u8> image = support::build(support::image_for(Family::Breska));
};

// Such a handler waits for the adapters, which the update has.
TEST_F(HostThreads, AnUpdatesProgressWaitsForNoHandler) {
    ::alarm(60);
    // Two tests, because the progress function destroys one of them while the other must go on
    // through the whole update.
    const CNA_HANDLE lasting = endless_test();
    g_test = endless_test();
    EXPECT_EQ(update([](int) {
                  send_event();
                  EXPECT_EQ(cnaUnRegisterForEvent(CNA_EVENT_PORT_TEST, ask_an_adapter), CNA_STATUS_OK);
                  EXPECT_EQ(cnaRegisterForEvent(CNA_EVENT_PORT_TEST, ask_an_adapter), CNA_STATUS_OK);
                  // The exchange leaves 0 behind, so later progress calls do not destroy the same
                  // test twice.
                  cnaDestroyPortTest(std::exchange(g_test, 0));
              }),
              CNA_STATUS_OK);
    EXPECT_EQ(cnaDestroyPortTest(lasting), CNA_STATUS_OK);
    EXPECT_GT(g_sent, 0);
    EXPECT_EQ(g_heard, g_sent);
}

// Forks one child for each way of going on: using the library, exiting and running another
// program. Counts those that do not end with 0. The alarm ends a child that hangs, for example on
// a lock that was held at the fork.
int forked_children() {
    const std::function<int(Child&)> lives[] = {
        [](Child&) {
            CNA_BOOLEAN on;
            return static_cast<int>(cnaGetPXEEnabled(g_asked, &on, true));
        },
        [](Child&) -> int { Child::exit(0); },
        [](Child&) { return ::execl("/bin/true", "true", nullptr); },
    };
    int failed = 0;
    for (const auto& life : lives)
        failed += Child([&](Child& self) {
                      ::alarm(30);
                      return life(self);
                  }).result() != 0;
    return failed;
}

TEST_F(HostThreads, ForkAndEndOnlyAfterTheUpdate) {
    // Static, so that the progress function can use them without a capture. They are set in the
    // child process alone and are false again in the second round.
    static std::atomic<bool> writes, ends;
    for (const bool by_signal : {true, false}) {
        SCOPED_TRACE(by_signal);
        Child host([&](Child& self) {
            // An alarm ends the process with 1, so a hang is not mistaken for the wanted end by
            // signal, which gives -1.
            std::signal(SIGALRM, [](int) { ::_exit(1); });
            ::alarm(60);
            endless_test();
            std::thread([this] {
                // Updates follow one another until the process ends, so the end falls into a
                // running one. A failed update gives 2, unless the process is already exiting.
                for (;;)
                    if (update([](int) { writes = true; }) && !ends) ::_exit(2);
            }).detach();
            const base::EndingSignalsWait in_this_thread;
            while (!writes) std::this_thread::yield();
            if (forked_children() != 0) return 4;
            self.ready();
            // Set before the exit, so an update refused during the shutdown does not change the
            // result from 3 to 2.
            ends = !by_signal;
            if (ends) Child::exit(3);
            return Child::stay();
        });
        ASSERT_TRUE(host.wait_until_ready());
        if (by_signal) host.end();
        EXPECT_EQ(host.result(), by_signal ? -1 : 3);
        // Checked from the surviving process: however the host ended, the card must hold the
        // complete image.
        EXPECT_EQ(cnaPostValidateFlashImage(updated, image.data(), image.size()), CNA_STATUS_OK);
    }
}

}  // namespace
