/*
 * Tests the library as a whole: the order in which calls check their arguments, loading and
 * freeing, the trace log, what refreshes leave behind, the conversions of addresses to text, and
 * the mutex that host programs share. The tests run on the WithLibrary fixture, except for the
 * conversions, which need no machine. Where a second program matters, a Child process plays it,
 * because a lock held by the test's own process would not keep that process out.
 */
#include "tests/nicmgr/api/library.h"

#include <fstream>
#include <future>

#include "base/file.h"
#include "base/host_ipc.h"
#include "tests/support/child.h"

// Comes from the sanitizer runtime, so the test program needs a build that links one.
extern "C" std::size_t __sanitizer_get_current_allocated_bytes();

namespace {

using Library = WithLibrary;
using Names = std::vector<std::string>;

// Each entry makes its call with a null pointer or with a good one. Handle 0 with null breaks
// every rule at once, so the status shows which check comes first: NOT_LOADED before the load,
// BAD_PARAMETER after it. A bad handle is reported only once the pointer is good.
TEST_F(Library, ChecksTheLoadThenPointersThenTheHandle) {
    u32 value;
    CNA_ADAPTER_PROPERTIES adapter_properties;
    CNA_PORT_PROPERTIES port_properties;
    CNA_LINK_PROPERTIES link;
    CNA_PORT_TEST_STATUS test;
    char alias[32];
    const std::function<CNA_STATUS(CNA_HANDLE, bool)> calls[] = {
        [&](CNA_HANDLE h, bool given) { return cnaGetFlowControl(h, given ? &value : nullptr, nullptr); },
        [&](CNA_HANDLE h, bool given) { return cnaGetPortVLANID(h, given ? &value : nullptr); },
        [&](CNA_HANDLE h, bool given) { return cnaGetLinkProperties(h, given ? &link : nullptr); },
        [&](CNA_HANDLE h, bool given) { return cnaGetPortProperties(h, given ? &port_properties : nullptr); },
        [&](CNA_HANDLE h, bool given) {
            return cnaGetAdapterProperties(h, given ? &adapter_properties : nullptr);
        },
        [&](CNA_HANDLE h, bool given) { return cnaGetPortAlias(h, given ? alias : nullptr, sizeof alias); },
        [&](CNA_HANDLE h, bool given) { return cnaSetAdapterAlias(h, given ? "a" : nullptr); },
        [&](CNA_HANDLE h, bool given) { return cnaGetPortTestStatus(h, given ? &test : nullptr); },
    };
    for (const auto& call : calls) EXPECT_EQ(call(0, false), CNA_STATUS_NOT_LOADED) << &call - calls;
    start();
    // A handle that was good once must be refused like 0 and like one that was never given out.
    const CNA_HANDLE closed = port("eth6");
    ASSERT_EQ(cnaClosePort(closed), CNA_STATUS_OK);
    for (const auto& call : calls) {
        SCOPED_TRACE(&call - calls);
        EXPECT_EQ(call(0, false), CNA_STATUS_BAD_PARAMETER);
        for (CNA_HANDLE bad : {0u, closed, 0xFFFFFFFFu})
            EXPECT_EQ(call(bad, true), CNA_STATUS_INVALID_HANDLE);
    }
    // The handles here are open but of the wrong kind: an adapter's for a port call, then a port's
    // for an adapter call.
    EXPECT_EQ(cnaGetLinkProperties(adapter("VKE9320"), &link), CNA_STATUS_INVALID_HANDLE);
    EXPECT_EQ(cnaGetAdapterProperties(port("eth6"), &adapter_properties), CNA_STATUS_INVALID_HANDLE);
}

// The handle is opened before the library is freed and used again after the next load without
// being reopened. One Kallor and one Orvell port are tried.
TEST_F(Library, HandlesOutlastFreeAndLoad) {
    start();
    for (const char* ifname : {"eth2", "eth8"}) {
        const CNA_HANDLE handle = port(ifname);
        CNA_LINK_PROPERTIES link;
        cnaFreeLibrary();
        EXPECT_EQ(cnaGetLinkProperties(handle, &link), CNA_STATUS_NOT_LOADED);
        cnaLoadLibrary();
        // The + 0 makes a plain value of the member, as EXPECT_EQ takes its arguments by
        // reference.
        EXPECT_EQ(got(cnaGetLinkProperties, handle).Speed + 0, 10000u);
    }
}

TEST_F(Library, WorksWithoutTheFcLibrary) {
    // Must be set before start(), as dlopen reads it at the moment of the load. Of the five cards,
    // the Kallor model VKE9242 is then missing from the list.
    fc_library_is_installed = false;
    start();
    EXPECT_EQ(models(), (Names{"VKE9320", "VKE9410", "VKE9520", "VKE7120"}));
}

TEST_F(Library, FeatureBitsLeaveOutKallorAndOrvell) {
    // Set before the load, so that the first search for adapters already obeys it.
    cnaSetAPIFeatures({CNA_API_FEATURE_BM1_SUPPRESS_ORVELL});
    start();
    const Names found = models();
    // Counts cannot be negative, so a sum of 0 means that neither model was found.
    EXPECT_EQ(std::ranges::count(found, "VKE9242") + std::ranges::count(found, "VKE9410"), 0);
    EXPECT_EQ(std::ranges::count(found, "VKE9320"), 1);
}

TEST_F(Library, TraceLogHasTheProfileAndTheLinesOfItsLevel) {
    const std::string log = machine.directory + "/trace";
    auto logged = [&](const char* text) {
        return base::file::read_text(log).value_or("").find(text) != std::string::npos;
    };
    // The log file can be set only after the load; before it the call answers with the mutex
    // status.
    EXPECT_EQ(cnaSetEventLogFile(log.c_str()), CNA_STATUS_MUTEX);
    start();
    ASSERT_EQ(cnaSetEventLogFile(log.c_str()), CNA_STATUS_OK);
    u32 id;
    // Handle 0 is wrong on purpose. The profile lines then end in status=10, while the line that
    // explains error 10 appears only after the filter is set to 3.
    cnaGetPortVLANID(0, &id);
    EXPECT_TRUE(logged("PROFILER ENTER FUNCTION cnaGetPortVLANID\n"));
    EXPECT_TRUE(logged(" ms  status=10\n"));
    EXPECT_FALSE(logged("invalid port handle"));
    cnaSetEventLogFilter(3);
    cnaGetPortVLANID(0, &id);
    cnaLoadLibrary();
    EXPECT_TRUE(logged("cnaGetPortVLANID() invalid port handle - error 10:"));
    // Even at filter 3 a load that succeeds writes no line of its own.
    EXPECT_FALSE(logged("cnaLoadLibrary()"));
}

TEST_F(Library, AHundredRefreshesLeaveNothingBehind) {
    machine.only({"card7", "card12"});
    auto descriptors = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}); };
    start();
    // One refresh more than start() does, so that what is allocated once and kept is already part
    // of the figures taken below.
    cnaRefreshCacheData();
    machine.forget_calls();
    // The iterator's own descriptor is counted here and again at the end, so it cancels out.
    const auto open = descriptors();
    const std::size_t memory = __sanitizer_get_current_allocated_bytes();
    for (int i = 0; i < 100; ++i) cnaRefreshCacheData();
    // Over 100 refreshes, 20 bytes lost in each would make 2000 and fail.
    EXPECT_LT(__sanitizer_get_current_allocated_bytes(), memory + 2000);
    EXPECT_EQ(descriptors(), open);
    EXPECT_EQ(machine.calls("SDOpenDevice").size(), machine.calls("SDCloseDevice").size());
}

TEST_F(Library, RemembersOnlyTheDriversOwnUtilities) {
    start();
    char path[16];
    for (std::string name : {"cvnic.exe", "other"}) {
        EXPECT_EQ(cnaGetDriverUtilPath(name.c_str(), path, sizeof path), CNA_STATUS_NOT_FOUND);
        // A backslash is an ordinary character in a Linux file name, so this is a file in the
        // working directory, which the fixture has set to the machine's.
        const std::string file = "\\" + name;
        std::ofstream(file) << "";
        // The size leaves no room for the terminator: "\cvnic.exe" has 10 characters and needs 11
        // bytes.
        EXPECT_EQ(cnaGetDriverUtilPath(name.c_str(), path, file.size()), CNA_STATUS_BUFFER_TOO_SMALL);
        ASSERT_EQ(cnaGetDriverUtilPath(name.c_str(), path, sizeof path), CNA_STATUS_OK);
        EXPECT_EQ(path, file);
        // With the file gone, a path that was remembered is still answered and one that was not
        // has to be looked up again. That is how the two names differ.
        std::filesystem::remove(file);
        EXPECT_EQ(cnaGetDriverUtilPath(name.c_str(), path, sizeof path),
                  name == "other" ? CNA_STATUS_NOT_FOUND : CNA_STATUS_OK);
    }
}

TEST(Conversions, WriteAndReadAddresses) {
    const CNA_WWN wwn{{0x21, 0, 0xB4, 0xC0, 0x4A, 7, 0, 2}};
    CNA_MACADDR address;
    char text[24];
    EXPECT_STREQ(cnaWWNToStr(wwn), "21:00:b4:c0:4a:07:00:02");
    EXPECT_STREQ(cnaWWNToPropertyStr(wwn, text, sizeof text), "21-00-B4-C0-4A-07-00-02");
    // Upper and lower case are both read, and the text that comes back is in lower case.
    ASSERT_TRUE(cnaStrToMACADDR("B4:C0:4a:07:00:01", &address));
    EXPECT_STREQ(cnaMACAddrToStr(address), "b4:c0:4a:07:00:01");
    EXPECT_TRUE(cnaIsCorvaneOUI(address.Data));
    for (const char* bad : {"", "b4:c0:4a:07:00", "address"})
        EXPECT_FALSE(cnaStrToMACADDR(bad, &address)) << bad;
    for (u8 length : {1, 8, 23, 32})
        EXPECT_EQ(cnaSubNetMaskToPrefixLen(*cnaPrefixLenToIPv4SubNetMask(length, nullptr)), length);
    EXPECT_STREQ(cnaIPAddrToStr(*cnaPrefixLenToIPv4SubNetMask(23, nullptr)), "255.255.254.0");
}

// ---- The mutex between processes ----

using AccessMutex = WithLibrary;

// The length is that of the name without its terminator. If the mutex exists already, its id is
// returned.
u32 create_mutex() { return cnaCreateNicMgrAccessMutex("NPARMutexKey", 12); }

// The child ends without unlocking, so the callers rely on the lock being given back when its
// holder ends.
bool is_free_for_others() {
    Child other([](Child&) { return cnaLockNicMgrAccessMutex(create_mutex(), 20); });
    return other.result() == CNA_STATUS_OK;
}

TEST_F(AccessMutex, NestsAndWorksAsTheFirstSetOfAHost) {
    // Nothing has made a semaphore set on this machine yet, so the first id is 0. That is a valid
    // id here, unlike a port handle of 0.
    const u32 id = create_mutex();
    EXPECT_EQ(id, 0u);
    for (int depth = 0; depth < 2; ++depth) EXPECT_EQ(cnaLockNicMgrAccessMutex(id, 100), CNA_STATUS_OK);
    // Two locks need two unlocks: others are still kept out at depth 2 and at depth 1, and get in
    // only after the second unlock.
    for (int depth = 2; depth > 0; --depth) {
        EXPECT_FALSE(is_free_for_others());
        EXPECT_EQ(cnaUnlockNicMgrAccessMutex(id), CNA_STATUS_OK);
    }
    EXPECT_TRUE(is_free_for_others());
    EXPECT_EQ(cnaDestroyNicMgrAccessMutex(id), CNA_STATUS_OK);
    EXPECT_EQ(cnaLockNicMgrAccessMutex(id, 20), CNA_STATUS_MUTEX);
}

TEST_F(AccessMutex, IsMadeAnewWhenSomebodyHasDestroyedIt) {
    start();
    const CNA_HANDLE orvell = port("eth8");
    for (u32 on : {1, 0}) {
        // The library has the id of this mutex in use when it is destroyed. The next write must
        // make a new one, and must also leave it unlocked. The second round does the same to the
        // mutex made in the first.
        EXPECT_EQ(cnaDestroyNicMgrAccessMutex(create_mutex()), CNA_STATUS_OK);
        EXPECT_EQ(cnaSetPXEEnabled(orvell, on), CNA_STATUS_OK);
        EXPECT_TRUE(is_free_for_others());
    }
}

TEST_F(AccessMutex, OnlyTheLibrarysOwnIsTakenFromAnotherUser) {
    constexpr uid_t kNobody = 65534;
    for (const auto& [name, stays] : {std::pair<std::string, bool>{"agent", true}, {"NPARMutexKey", false}}) {
        const auto create = [&] {
            return cnaCreateNicMgrAccessMutex(name.data(), static_cast<u32>(name.size()));
        };
        const u32 id = create();
        // Hands the set to another user, with writing left to that user alone. Creating it again
        // returns the same id for "agent", but a new one for the library's own name.
        ASSERT_EQ(base::host::set_semaphore_rights(static_cast<int>(id), {kNobody, kNobody, 0644}), 0);
        EXPECT_EQ(create() == id, stays) << name;
    }
}

TEST_F(AccessMutex, KeepsAWritingThreadOutUntilItsHolderIsKilled) {
    start();
    const CNA_HANDLE kallor = port("eth2");
    // The holder is a process and not a thread, so that it can be killed while it has the lock and
    // gets no chance to unlock.
    Child holder([](Child& self) {
        if (cnaLockNicMgrAccessMutex(create_mutex(), 100)) return 1;
        self.ready();
        return Child::stay();
    });
    ASSERT_TRUE(holder.wait_until_ready());
    machine.forget_calls();
    // The launch policy is needed: a deferred call would not begin before get(), and wait_for()
    // would not answer with a timeout.
    auto writer = std::async(std::launch::async, cnaSetFCTrafficCOS, kallor, 5);
    EXPECT_EQ(writer.wait_for(std::chrono::milliseconds(300)), std::future_status::timeout);
    // The writer must wait before it touches the flash, not between two of its writes.
    EXPECT_EQ(flash_writes(), 0u);
    holder.kill();
    EXPECT_EQ(writer.get(), CNA_STATUS_OK);
}

}  // namespace
