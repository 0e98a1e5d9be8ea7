// What a port tells while somebody writes to an adapter.
#include <sys/stat.h>

#include <atomic>
#include <fstream>
#include <thread>

#include "base/adapter_writes.h"
#include "base/file.h"
#include "base/host.h"
#include "base/host_ipc.h"
#include "base/text.h"
#include "tests/iscsimgr/support/targets.h"

namespace {
// The writer ends as soon as the work waits for him, or is done without that.
template <typename Work>
void during_a_write(Work work) {
    std::atomic<bool> begun = false, done = false;
    std::thread writer([&] {
        const base::AdapterWrite turn;
        begun = true;
        const std::string waiting = base::format("-> FLOCK  ADVISORY  WRITE %d ", ::getpid());
        while (!done && base::file::read_text("/proc/locks")->find(waiting) == std::string::npos)
            std::this_thread::yield();
    });
    while (!begun) std::this_thread::yield();
    work();
    done = true;
    writer.join();
}

constexpr u32 kRoom = 512 * sizeof(IscsiDdbEntry);
struct Answer {
    u32 status = 0, count = 20;
    std::vector<u8> bytes = std::vector<u8>(kRoom);

    template <typename Record>
    Record* as() {
        return reinterpret_cast<Record*>(bytes.data());
    }
    bool operator==(const Answer&) const = default;
};

template <auto get>
u32 record(u32 handle, Answer& a) {
    return get(handle, reinterpret_cast<decltype([]<typename T>(u32 (*)(u32, T*)) -> T* { return {}; }(get))>(
                           a.bytes.data()));
}

// Some make do with less when flash cannot be read, some learn things of the port on their way.
constexpr u32 (*kGetters[])(u32 handle, Answer& answer) = {
    record<SDGetHbaDeviceChipPropertyiSCSI>,
    record<SDGetACBNotSupported>,
    record<SDGetInitFW>,
    record<SDGetBootcodeInfo>,
    record<SDGetCNACardVersions>,
    record<SDGetVPDInfoV2>,
    [](u32 handle, Answer& a) {
        return SDGetHbaDevicePortalPropertyiSCSI(handle, 0, a.as<HbaPortalProperty>());
    },
    [](u32 handle, Answer& a) { return SDGetInitialDDBEntry(handle, a.as<IscsiDdbEntry>(), 2); },
    [](u32 handle, Answer& a) {
        return SDGetFlashDDBs(handle, &(a.count = 0), kRoom, a.as<IscsiDdbEntry>());
    },
    [](u32 handle, Answer& a) { return SDGetCHAPTable(handle, a.as<ChapTableEntry>(), &a.count); },
    [](u32 handle, Answer& a) { return SDGetCHAPTableMod(handle, a.as<ChapTableEntry>(), &a.count); },
    [](u32 handle, Answer& a) {
        return SDSetSendTarget(handle, kPortal, 0, 0, a.as<SendTargetsRecord>(), &a.count);
    },
    [](u32 handle, Answer& a) { return SDOpenDeviceiSCSI(handle, &a.count); },
};
}  // namespace

using ReadersAmongThreads = BothRoutes;
INSTANTIATE_TEST_SUITE_P(Routes, ReadersAmongThreads, testing::Values(Route::Driver, Route::Library));

TEST_P(ReadersAmongThreads, AnswerDuringAWriteAsWithoutOne) {
    const ChapTableEntry login = {0, 0, 6, "secret", "user"};
    for (const IscsiPort& port : {k7620, k9410}) {
        const u32 handle = open(port);
        SDSetCHAPTableEntry(handle, &login, 1);
        for (const auto& get : kGetters) {
            SCOPED_TRACE(testing::Message() << port.record << " " << &get - kGetters);
            Answer quiet, beside_a_writer;
            quiet.status = get(handle, quiet);
            during_a_write([&] { beside_a_writer.status = get(handle, beside_a_writer); });
            EXPECT_TRUE(quiet == beside_a_writer);
        }
    }
}

TEST_P(ReadersAmongThreads, ADumpThatMetAWriterComesOnceAndKeepsNobodyWaiting) {
    for (const IscsiPort& port : {k7630, k9410}) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::string pipe = file(port.record);
        ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
        u64 taken = 0;
        std::thread dump([&] {
            during_a_write([&] {
                const u64 start = base::host::now_us();
                EXPECT_EQ(SDDumpNVRAMFlash(handle, pipe.c_str()), ISCSI_OK);
                taken = base::host::now_us() - start;
            });
        });
        std::ifstream reader(pipe, std::ios::binary);
        reader.peek();  // more is to come than a pipe holds
        EXPECT_TRUE(base::AdaptersLock(base::file::Turn::OnlyIfFree));
        EXPECT_EQ(base::host::semaphore_value(base::host::get_semaphores(0x11016565, 2, 0), 0), 1);

        std::vector<u8> expected = port.converged() ? std::vector<u8>() : nvram_of(port);
        const std::vector<u8> flash = flash_of(port);
        expected.insert(expected.end(), flash.begin(), flash.end());
        expected.resize(std::min<std::size_t>(expected.size(), 0x800000));
        std::vector<u8> dumped(2 * expected.size());
        reader.read(reinterpret_cast<char*>(dumped.data()), static_cast<std::streamsize>(dumped.size()));
        dumped.resize(static_cast<std::size_t>(reader.gcount()));
        dump.join();
        EXPECT_TRUE(dumped == expected);
        EXPECT_LT(taken, 20'000'000u);  // without the pauses that are for others
    }
}
