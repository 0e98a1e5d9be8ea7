// Events and the access lock, with several processes and threads.
#include <condition_variable>
#include <numeric>
#include <thread>

#include "base/host.h"
#include "base/host_ipc.h"

#include "tests/iscsimgr/support/multiboot.h"
#include "tests/support/child.h"

using namespace std::chrono_literals;

namespace {
// Checks how firmware events reach several readers through a shared queue, and how the access lock
// behaves between processes and threads. Tests post event codes into the simulated port and
// compare what read_events returns with an expected Read. Child processes act as further readers:
// they start to listen, report that they are ready, and wait for the file "go" before they read.
// The later tests hold the lock in a child that is killed, run the poll thread, fork while it
// works, and use several ports in parallel.
constexpr u32 kPort = k9410.instance, kPatient = 100'000'000;  // an interval that no test outlasts
using Codes = std::vector<u32>;

Codes codes_from(u32 first, u32 count) {
    Codes codes(count);
    std::iota(codes.begin(), codes.end(), first);
    return codes;
}

// The default value stands for a successful read that found nothing, so tests compare with Read()
// to show that the queue is empty.
struct Read {
    u32 status = 0, overflow = 0;
    Codes codes;
    bool operator==(const Read&) const = default;
};
// Found by the test framework through the argument's namespace, so a failed comparison shows the
// values and not raw bytes.
void PrintTo(const Read& read, std::ostream* out) {
    *out << std::hex << read.status << " " << read.overflow << " " << testing::PrintToString(read.codes);
}

// The default room of 300 is more than the 256 events that a reader can have waiting, so only a
// test that passes a smaller room meets the short buffer.
Read read_events(u32 room = 300) {
    std::vector<AenQueueEntry> events(room);
    Read read;
    u32 count = 0;
    read.status = SDGetAeniSCSI(kPort, events.data(), room, &count, &read.overflow);
    for (u32 i = 0; i < count; ++i) read.codes.push_back(events[i].code);
    return read;
}

class Events : public Iscsi {
  protected:
    // Joins the codes with commas, {1, 2, 3} becoming "1,2,3", and hands them to the port in one
    // step.
    void post(const Codes& codes) {
        std::string list;
        for (u32 code : codes) list += (list.empty() ? "" : ",") + std::to_string(code);
        machine.set(k9410.record, "aen", list);
    }
    // Opens the port first, so a child can call it without any preparation.
    u32 listen(u32 interval = kPatient) { return SDEnableAeniSCSI(open(kPort), interval); }

    // Another process that listens from now on, and reads when it is told to. Before this one opens a port.
    std::unique_ptr<Child> listener(const std::function<bool()>& reads, u32 interval = kPatient) {
        // Exit status 1 means that listening failed and 2 that the wrong events were read.
        auto child = std::make_unique<Child>([&](Child& self) {
            if (listen(interval) != ISCSI_OK) return 1;
            // Must follow listen, as the parent posts events once this is reported, and they have
            // to count for this reader.
            self.ready();
            while (content_of(file("go")).empty()) std::this_thread::sleep_for(5ms);
            return reads() ? 0 : 2;
        });
        EXPECT_TRUE(child->wait_until_ready());
        return child;
    }
    // The listeners wait for content and not for the file's existence, so one byte has to be
    // written.
    void let_listeners_read() const { write("go", std::vector<u8>{1}); }

    int segment() const {
        u8 mac[6];
        EXPECT_EQ(SDGetiSCSIMac(kPort, mac), ISCSI_OK);
        // The key is the first four bytes of the MAC, read as little endian, plus the last two:
        // 00:11:22:33:44:55 gives 0x33221100 + 0x44 + 0x55 = 0x33221199. With size and flags 0 a
        // segment is looked up but not created, and the result is negative if there is none.
        return base::host::get_segment(base::load_le32(mac, 0) + mac[4] + mac[5], 0, 0);
    }
};
}  // namespace

TEST_F(Events, ComeFromEnableToDisable) {
    open(kPort);
    EXPECT_EQ(read_events().status, ISCSI_EVENTS_NOT_ENABLED);
    post({0x8001});  // before anybody listened
    ASSERT_EQ(listen(), ISCSI_OK);
    EXPECT_EQ(listen(), ISCSI_EVENTS_ENABLED_ALREADY);

    ASSERT_EQ(SDResetHBA(kPort, nullptr), ISCSI_OK);
    // Only the reset's own event comes. The 0x8001 posted before anybody listened must not.
    EXPECT_EQ(read_events(), (Read{0, 0, {0x8011}}));
    post({1, 2, 3});
    // A buffer that is too small gets the first events but uses none up, so the next read returns
    // all three.
    EXPECT_EQ(read_events(2), (Read{ISCSI_BUFFER_TOO_SMALL, 0, {1, 2}}));
    EXPECT_EQ(read_events(), (Read{0, 0, {1, 2, 3}}));
    EXPECT_EQ(read_events(), Read());

    AenTime later{};
    // Events older than the valid time are dropped. It lies 1000 seconds ahead, so the one posted
    // next is already too old.
    later.seconds = static_cast<u32>(base::host::wall_clock() + 1000);
    ASSERT_EQ(SDSetAENValidTime(kPort, &later), ISCSI_OK);
    post({4});
    EXPECT_EQ(read_events(), Read());

    EXPECT_GE(segment(), 0);
    EXPECT_EQ(SDDisableAeniSCSI(kPort, 0), ISCSI_OK);
    // The last reader takes the shared segment away with it.
    EXPECT_LT(segment(), 0);
    EXPECT_EQ(SDDisableAeniSCSI(kPort, 0), ISCSI_EVENTS_DISABLED_ALREADY);
}

TEST_F(Events, EachProcessGetsEachOnce) {
    const auto reads_all = [] {
        // The parent reads in two portions, but that does not move a child's place in the queue:
        // each child still finds all five at once, and then nothing.
        return read_events() == Read{0, 0, codes_from(1, 5)} && read_events() == Read();
    };
    const auto one = listener(reads_all), other = listener(reads_all);
    ASSERT_EQ(listen(), ISCSI_OK);
    post({1, 2});
    EXPECT_EQ(read_events().codes, (Codes{1, 2}));
    post({3, 4, 5});
    EXPECT_EQ(read_events().codes, (Codes{3, 4, 5}));
    let_listeners_read();
    EXPECT_EQ(one->result(), 0);
    EXPECT_EQ(other->result(), 0);
    EXPECT_EQ(read_events(), Read());
}

TEST_F(Events, AProcessThatFallsBehindIsTold) {
    const auto slow = listener([] {
        // 400 events are posted and the queue keeps the last 256, so the slow reader starts at 400
        // - 256 + 1 = 145 and is told of the overflow.
        return read_events() == Read{0, 1, codes_from(145, 256)} && read_events() == Read();
    });
    ASSERT_EQ(listen(), ISCSI_OK);
    for (u32 first : {1, 201}) {
        post(codes_from(first, 200));
        // Reading after each 200 keeps this process within the 256, so it loses nothing.
        EXPECT_EQ(read_events(), (Read{0, 0, codes_from(first, 200)}));
    }
    let_listeners_read();
    EXPECT_EQ(slow->result(), 0);
}

TEST_F(Events, TheEleventhReaderWaitsForASilentOnesPlace) {
    std::vector<std::unique_ptr<Child>> readers;
    // The first reader gets an interval a hundred times shorter than the other nine, so after the
    // wait below only its place has lapsed.
    for (int i = 0; i < 10; ++i) readers.push_back(listener([] { return true; }, i ? kPatient : 1'000'000));
    EXPECT_EQ(listen(), ISCSI_TOO_MANY_READERS);
    base::host::wait(3002s);
    EXPECT_EQ(listen(), ISCSI_OK);
}

TEST_F(Events, AReaderThatLeavesDoesNotSilenceALateOne) {
    const auto late = listener([] { return read_events().codes == Codes{1}; }, 1'000'000);
    ASSERT_EQ(listen(), ISCSI_OK);
    // By now the remaining reader has been silent long enough to lose its place to a newcomer. It
    // must still count when this process leaves.
    base::host::wait(3002s);
    machine.forget_calls();
    ASSERT_EQ(SDDisableAeniSCSI(kPort, 0), ISCSI_OK);
    // Leaving must not change the registration with the firmware, or the event posted next would
    // not reach the late reader.
    EXPECT_TRUE(machine.calls(request(EXT_CC_REG_AEN)).empty());
    post({1});
    let_listeners_read();
    EXPECT_EQ(late->result(), 0);
}

TEST_F(Events, ReadersHearOfAProcessWithAnotherVersion) {
    const auto older = listener(
        [] { return read_events().codes == Codes{ISCSI_EVENT_OTHER_VERSION} && read_events() == Read(); });
    // segment() needs an open port for the MAC. The line after this changes the first byte of the
    // shared queue, as a process with another layout would.
    open(kPort);
    *static_cast<u8*>(base::host::attach_segment(segment())) = 2;
    EXPECT_EQ(listen(), ISCSI_OTHER_QUEUE_VERSION);
    EXPECT_EQ(read_events().status, ISCSI_OTHER_QUEUE_VERSION);
    let_listeners_read();
    EXPECT_EQ(older->result(), 0);
}

// The progress of an update is told with the lock held.
TEST_F(Iscsi, TheLockNestsTimesOutAndSurvivesItsHolder) {
    machine.set("host", "scale", "1000000");
    set_features(0, kAllUpdates);
    const std::string path = write("multiboot", multiboot_file(Family::Orvell));
    const u32 handle = open(k9410);
    // The progress callback is a plain function pointer and cannot capture, so it reaches the
    // child object through a static.
    static Child* self;
    Child holder([&](Child& child) {
        self = &child;
        return static_cast<int>(SDUpdateiSCSIFWv2(open(k9410), path.c_str(), ISCSI_UPDATE_FIRMWARE, [](u32) {
            // The callback runs inside the update, which holds the lock, so this call succeeds
            // only if the same process may take the lock again.
            if (u32 count; SDGetHBACount(kPort, &count) != ISCSI_OK) ::_exit(1);
            self->ready();
            Child::stay();
        }));
    });
    ASSERT_TRUE(holder.wait_until_ready());
    u32 count = 0;
    EXPECT_EQ(SDGetHBACount(handle, &count), ISCSI_NO_LOCK);
    // The holder dies without releasing anything, and the next call must get the lock all the
    // same.
    holder.kill();
    EXPECT_EQ(SDGetHBACount(handle, &count), ISCSI_OK);
}

TEST_F(Events, ThePollThreadBringsEventsAndChangesOfThePortCount) {
    // Static for the same reason as in the lock test: the callback captures nothing. The guard
    // covers both values, which the poll thread writes and the test reads.
    static std::mutex guard;
    static std::condition_variable changed;
    static Codes heard;
    static u32 ports;
    const AenCallback callback = [](u32 handle, AenQueueEntry* events, u32 count, u32, u32 port_count, u32) {
        u32 asked = 0;
        // A callback may call the API itself, so it must not be run in a state where that would
        // block.
        EXPECT_EQ(SDGetHBACount(handle, &asked), ISCSI_OK);
        std::scoped_lock held(guard);
        for (const AenQueueEntry& event : std::span(events, count)) heard.push_back(event.code);
        ports = port_count;
        changed.notify_all();
    };
    const auto comes = [](auto condition) {
        std::unique_lock held(guard);
        return changed.wait_until(held, std::chrono::system_clock::now() + 60s, condition);
    };
    machine.set("host", "scale", "10");
    ASSERT_EQ(SDStartAENPoll(open(kPort), 100, callback), ISCSI_OK);
    EXPECT_EQ(SDStartAENPoll(kPort, 100, callback), ISCSI_POLL_ACTIVE);
    post({1, 2});
    EXPECT_TRUE(comes([] { return heard == Codes{1, 2} && ports == 11; }));
    machine.remove("iscsi10");
    EXPECT_TRUE(comes([] { return ports == 10; }));

    ASSERT_EQ(SDStopAENPoll(kPort), ISCSI_OK);
    post({3});
    std::this_thread::sleep_for(50ms);
    // Stopping the poll leaves events enabled. The event is still there for a direct read, which
    // proves that the thread did not take it.
    EXPECT_EQ(read_events().codes, Codes{3});
    EXPECT_EQ(heard, (Codes{1, 2}));
}

// As in a host that polls, and then becomes a daemon.
TEST_F(Events, AForkedProcessIsFreeOfThePollThreadThatItDoesNotHave) {
    const AenCallback callback = [](u32, AenQueueEntry*, u32, u32, u32, u32) {};
    ASSERT_EQ(SDStartAENPoll(open(kPort), kPatient, callback), ISCSI_OK);
    Child daemon([](Child&) {
        // The missing callback makes this call fail in any case, so no thread is started. The
        // status tells whether the child believes it inherited an active poll.
        if (SDStartAENPoll(kPort, kPatient, nullptr) != ISCSI_INVALID_PARAMETER) return 1;  // not: active
        return SDStopAENPoll(kPort) == ISCSI_OK ? 0 : 2;
    });
    EXPECT_EQ(daemon.result(), 0);
    // The child's stop must not have ended the parent's poll.
    EXPECT_EQ(SDStartAENPoll(kPort, kPatient, callback), ISCSI_POLL_ACTIVE);
    EXPECT_EQ(SDStopAENPoll(kPort), ISCSI_OK);
}

TEST_F(Events, AForkInTheMidstOfThePollThreadsWorkLeavesNoLockBehind) {
    machine.set("host", "scale", "10000");
    trace_to_file();
    for (const IscsiPort& port : kOneOfEachModel)
        ASSERT_EQ(SDStartAENPoll(open(port), 100, [](u32, AenQueueEntry*, u32, u32, u32, u32) {}), ISCSI_OK);
    // A fork copies locks in whatever state the poll threads have them at that moment, but not the
    // threads that would release them. Fifty tries make it likely to hit such a moment, and the
    // alarm ends a child that hangs.
    for (int fork = 0; fork < 50; ++fork) {
        Child child([](Child&) {
            ::alarm(5);
            u32 count = 0;
            return SDGetHBACount(kPort, &count) == ISCSI_OK ? 0 : 1;
        });
        EXPECT_EQ(child.result(), 0) << fork;
    }
    for (const IscsiPort& port : kOneOfEachModel) EXPECT_EQ(SDStopAENPoll(port.instance), ISCSI_OK);
}

TEST_P(BothRoutes, SeveralThreadsWorkOnTheirPorts) {
    machine.set("host", "scale", "50");
    trace_to_file(ISCSI_TRACE_DETAILS);
    // The threads are joined when this vector goes out of scope, before the fixture that they use
    // is torn down.
    std::vector<std::jthread> threads;
    for (const IscsiPort& port : {k7610, k7630, k9320, k9410})
        threads.emplace_back([this, port] {
            for (const char* alias : {"one", "two"}) {
                const u32 handle = open(port);
                HbaLevelParams params;
                u32 model = 0;
                EXPECT_EQ(SDSetHBAAlias(handle, alias), ISCSI_OK);
                EXPECT_EQ(SDGetHBAModel(handle, &model), ISCSI_OK);
                EXPECT_EQ(SDGetHBALevelParams(handle, &params), ISCSI_OK);
                EXPECT_STREQ(params.alias, alias);
                EXPECT_EQ(SDCloseDeviceiSCSI(handle), ISCSI_OK);
            }
        });
}
