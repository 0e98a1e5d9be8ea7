/*
 * Starts port tests that run in the background and follows them through the events they send. The
 * handler `collect` appends each event to a list under a mutex and wakes `wait_for`, which looks
 * at the newest one, so a test case starts a run, waits for a state and then asks for the status.
 * The fixture registers the handler before the first run starts. A run outlives the port handle it
 * was started with and is ended by destroying it. The later cases set such runs against library
 * unloading, process exit, fork and cache refreshes.
 */
#include <condition_variable>
#include <thread>

#include "tests/nicmgr/api/library.h"
#include "tests/support/child.h"

namespace {

using namespace std::chrono_literals;

// Held for every access to `events`, since the handler may run on another thread than the test
// that waits.
std::mutex guard;
std::condition_variable arrived;
std::vector<CNA_EVENT> events;

// Stores a copy, so the list does not depend on how long the caller keeps its event.
void collect(CNA_EVENT* event) {
    std::scoped_lock lock(guard);
    events.push_back(*event);
    arrived.notify_all();
}

std::size_t event_count() {
    std::scoped_lock lock(guard);
    return events.size();
}

void forget_events() {
    std::scoped_lock lock(guard);
    events.clear();
}

// The condition is tested before the first sleep, so an event that came before this call is not
// missed. Only the newest event counts, and it must come from `test`. While waiting the lock is
// released, or `collect` could not add anything. After 20 seconds the expectation fails and the
// caller goes on.
void wait_for(CNA_HANDLE test, bool (*wanted)(const CNA_PORT_TEST_STATUS&)) {
    std::unique_lock lock(guard);
    auto has_come = [&] {
        return !events.empty() && events.back().eventSource == test &&
               wanted(events.back().Payload.testStatus);
    };
    EXPECT_TRUE(arrived.wait_for(lock, 20s, has_come));
}

bool has_ended(const CNA_PORT_TEST_STATUS& status) { return status.Status != CNA_TEST_RUNNING; }
// Two passed cycles show that the run is repeating, not just started.
bool has_begun(const CNA_PORT_TEST_STATUS& status) { return status.Passed >= 2; }

class PortTestThreads : public WithLibrary {
  protected:
    PortTestThreads() {
        machine.only({"card7", "card11", "card13"});
        start();
        cnaRegisterForEvent(CNA_EVENT_PORT_TEST, collect);
    }

    // No loops: until it is destroyed. The port's handle is closed at once.
    static CNA_HANDLE begin(const char* ifname, u32 id, u32 loops, bool stop_on_error = false) {
        CNA_PORT_TEST_CFG config{};
        // With zero loops the flag after `stop_on_error` is set, which makes the run endless.
        config.LoopBack = {id, loops, {}, stop_on_error, loops == 0, {}};
        const CNA_HANDLE handle = port(ifname);
        CNA_HANDLE test = 0;
        EXPECT_EQ(cnaStartPortTest(handle, config, &test), CNA_STATUS_OK);
        // The run has to go on without this handle. The caller owns the returned test handle and
        // has to destroy it.
        EXPECT_EQ(cnaClosePort(handle), CNA_STATUS_OK);
        return test;
    }
};

TEST_F(PortTestThreads, EachCycleSendsAnEventAndTheLastTellsTheEnd) {
    struct Case {
        const char* ifname;
        u32 id, loops;
        bool stop_on_error;
        u32 status, passed, failed, code;
    };
    // The two failing rows for eth11 show what `stop_on_error` does: without it both of 2 loops
    // are counted as failed, with it 5 loops end as aborted after the first failure. The hardware
    // test asks for 5 loops but counts one.
    const Case cases[] = {
        {"eth10", CNA_TEST_INTERNAL_LOOPBACK, 3, false, CNA_TEST_PASSED, 3, 0, 0},
        {"eth6", CNA_TEST_INTERNAL_LOOPBACK, 3, false, CNA_TEST_ABORTED, 0, 0, 0},  // R7V has none
        {"eth10", CNA_TEST_EXTERNAL_LOOPBACK, 2, false, CNA_TEST_PASSED, 2, 0, 0},
        {"eth11", CNA_TEST_EXTERNAL_LOOPBACK, 2, false, CNA_TEST_FAILED, 0, 2, 11},
        {"eth11", CNA_TEST_EXTERNAL_LOOPBACK, 5, true, CNA_TEST_ABORTED, 0, 1, 11},
        {"eth10", CNA_TEST_HARDWARE, 5, false, CNA_TEST_PASSED, 1, 0, 0},
        {"eth6", CNA_TEST_CONTROL_REGISTERS, 1, false, CNA_TEST_PASSED, 1, 0, 0},
        {"eth10", CNA_TEST_EEPROM, 1, false, CNA_TEST_PASSED, 1, 0, 0},
        {"eth10", CNA_TEST_INTERRUPT, 1, false, CNA_TEST_PASSED, 1, 0, 0},
        {"eth10", CNA_TEST_LED, 1, false, CNA_TEST_PASSED, 1, 0, 0},
        {"eth10", CNA_TEST_LINK, 1, false, CNA_TEST_PASSED, 1, 0, 0}};
    for (const Case& row : cases) {
        SCOPED_TRACE(&row - cases);
        // Events of the row before would spoil the count below.
        forget_events();
        const CNA_HANDLE test = begin(row.ifname, row.id, row.loops, row.stop_on_error);
        wait_for(test, has_ended);
        const auto end = got(cnaGetPortTestStatus, test);
        EXPECT_EQ(std::tuple(end.Status, end.Passed, end.Failed, end.ErrorCode),
                  std::tuple(row.status, row.passed, row.failed, row.code));
        // The end comes with the event of the last cycle, not in an extra one: 3 passed cycles
        // give 3 events. A run aborted before its first cycle, with 0 passed and 0 failed, still
        // sends one, hence the maximum with 1.
        EXPECT_EQ(event_count(), std::max(row.passed + row.failed, 1u));
        EXPECT_EQ(cnaDestroyPortTest(test), CNA_STATUS_OK);
    }
    CNA_HANDLE test;
    EXPECT_EQ(cnaStartPortTest(port("eth2"), {.TestID = CNA_TEST_LINK}, &test), CNA_STATUS_NOT_SUPPORTED);
}

TEST_F(PortTestThreads, ATestLeavesAnInterfaceThatNowBelongsToAnotherPort) {
    CNA_PORT_TEST_CFG config{};
    config.LoopBack = {CNA_TEST_EEPROM, 1, {}, false, false, {}};
    const CNA_HANDLE handle = port("eth10");
    CNA_HANDLE test = 0;
    // The names are exchanged after the port was opened and before the test starts, which is why
    // `begin` is not used here. The handle was opened as eth10, a name the other port now has.
    machine.set("eth10", "ifname", "eth11");
    machine.set("eth11", "ifname", "eth10");
    machine.forget_calls();
    ASSERT_EQ(cnaStartPortTest(handle, config, &test), CNA_STATUS_OK);
    wait_for(test, has_ended);
    // The start itself succeeds; the run finds the exchange and aborts without writing to the
    // flash.
    EXPECT_EQ(got(cnaGetPortTestStatus, test).Status, CNA_TEST_ABORTED);
    EXPECT_EQ(flash_writes(), 0u);
    EXPECT_EQ(cnaDestroyPortTest(test), CNA_STATUS_OK);
}

TEST_F(PortTestThreads, AnEndlessTestEndsWhenItIsDestroyed) {
    const CNA_HANDLE test = begin("eth10", CNA_TEST_INTERNAL_LOOPBACK, 0);
    wait_for(test, has_begun);
    EXPECT_EQ(cnaStopPortTest(test), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaDestroyPortTest(test), CNA_STATUS_OK);
    // Counted after the destroy has returned. A cycle still running would add an event during the
    // 30 ms that follow.
    const std::size_t last = event_count();
    std::this_thread::sleep_for(30ms);
    EXPECT_EQ(event_count(), last);
    EXPECT_NE(cnaDestroyPortTest(test), CNA_STATUS_OK);
}

TEST_F(PortTestThreads, AnEndlessTestEndsWhenTheLibraryIsLetGo) {
    const CNA_HANDLE test = begin("eth10", CNA_TEST_INTERNAL_LOOPBACK, 0);
    wait_for(test, has_begun);
    // Loading again too soon could hide the unloading from a run that is still within a cycle, so
    // this is tried up to 100 times, about 20 seconds. The test handle stays usable across the
    // reloads: it is asked in each round and destroyed at the end.
    for (int tries = 0; tries < 100 && !has_ended(got(cnaGetPortTestStatus, test)); ++tries) {
        cnaFreeLibrary();
        std::this_thread::sleep_for(200ms);  // for a cycle to end meanwhile
        cnaLoadLibrary();
    }
    EXPECT_EQ(got(cnaGetPortTestStatus, test).Status, CNA_TEST_ABORTED);
    EXPECT_EQ(cnaDestroyPortTest(test), CNA_STATUS_OK);
}

TEST_F(PortTestThreads, AHandlerMayAskAnAdapterThatOthersAsk) {
    // Static, because a handler is a plain function pointer and its lambda cannot capture a local.
    static CNA_HANDLE asked;
    asked = port("eth11");
    // This handler comes in addition to `collect`, which must go on receiving events for the
    // `wait_for` below to succeed. Ten cycles make 50 queries here, against the 20 from the main
    // thread.
    cnaRegisterForEvent(CNA_EVENT_PORT_TEST, [](CNA_EVENT*) {
        for (int round = 0; round < 5; ++round) got(cnaGetPXEEnabled, asked, true);
    });
    const CNA_HANDLE test = begin("eth10", CNA_TEST_INTERNAL_LOOPBACK, 10);
    for (int round = 0; round < 20; ++round) {
        CNA_PORT_PROPERTIES properties{};
        EXPECT_EQ(cnaGetPortPropertiesV2(asked, &properties, true), CNA_STATUS_OK);
    }
    wait_for(test, has_ended);
    EXPECT_EQ(cnaDestroyPortTest(test), CNA_STATUS_OK);
}

TEST_F(PortTestThreads, AProgramMayEndWhileATestRuns) {
    for (int round = 0; round < 5; ++round) {
        // The alarm ends a child that hangs on its way out, so the result differs from 7 and the
        // test fails instead of blocking.
        Child program([](Child&) -> int {
            ::alarm(10);
            cnaUnRegisterForEvent(CNA_EVENT_PORT_TEST, collect);  // what it fills is destroyed at the end
            for (int tests = 0; tests < 10; ++tests) begin("eth10", CNA_TEST_INTERNAL_LOOPBACK, 0);
            // Exit runs the static destructors while ten endless runs are still going, as none of
            // them was destroyed.
            std::exit(7);
        });
        EXPECT_EQ(program.result(), 7);
    }
}

TEST_F(PortTestThreads, AForkInTheMidstOfAFlashTestLeavesNoMutexTaken) {
    const CNA_HANDLE asked = port("eth6");
    for (int fork = 0; fork < 10; ++fork) {
        const CNA_HANDLE test = begin("eth7", CNA_TEST_EEPROM, 1);
        // Delays of 0, 5, 10 up to 45 ms make the forks fall into different stages of the flash
        // test.
        std::this_thread::sleep_for(fork * 5ms);
        // Only the forking thread exists in the child. A mutex held by the test's thread at that
        // moment would have no one there to release it, and the query would wait until the alarm.
        Child child([&](Child&) {
            ::alarm(20);
            CNA_BOOLEAN on;
            return static_cast<int>(cnaGetPXEEnabled(asked, &on, true));
        });
        EXPECT_EQ(child.result(), CNA_STATUS_OK) << fork;
        EXPECT_EQ(cnaDestroyPortTest(test), CNA_STATUS_OK);
    }
}

TEST_F(PortTestThreads, CallsOfSeveralThreadsMeetRefreshes) {
    const CNA_HANDLE test = begin("eth10", CNA_TEST_INTERNAL_LOOPBACK, 0), shared = port("eth2");
    // Each thread opens its own port and writes that port's name as the alias, so an answer meant
    // for another thread shows as a wrong name. The handle `shared` is used by all three at once.
    auto use = [&](const char* ifname) {
        for (int round = 0; round < 8; ++round) {
            const CNA_HANDLE handle = port(ifname);
            EXPECT_STREQ(got(cnaGetPortProperties, handle).IfName, ifname);
            EXPECT_EQ(cnaSetPortAlias(handle, ifname), CNA_STATUS_OK);
            EXPECT_EQ(text_from(cnaGetPortAlias, handle), ifname);
            EXPECT_EQ(got(cnaGetLinkProperties, shared).Status, CNA_LINK_UP);
            EXPECT_EQ(cnaClosePort(handle), CNA_STATUS_OK);
        }
    };
    {
        // The inner block joins the threads at its closing brace, before the endless run is
        // destroyed. Meanwhile the main thread refreshes the cache under handles that are in use.
        std::jthread first(use, "eth3"), second(use, "eth6"), third(use, "eth10");
        for (int round = 0; round < 4; ++round) cnaRefreshCacheData();
    }
    EXPECT_EQ(cnaDestroyPortTest(test), CNA_STATUS_OK);
}

}  // namespace
