// What a port tells while somebody writes to an adapter.
#include <atomic>
#include <thread>

#include "base/adapter_writes.h"
#include "base/file.h"
#include "base/text.h"
#include "tests/iscsimgr/support/host.h"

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
