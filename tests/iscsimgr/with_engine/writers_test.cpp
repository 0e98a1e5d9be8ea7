// The three libraries write one flash, over three roads.
#include <thread>

#include "base/adapter_writes.h"
#include "base/text.h"
#include "nicmgr.h"
#include "tests/iscsimgr/support/host.h"
#include "tests/iscsimgr/support/multiboot.h"
#include "tests/support/child.h"

namespace {
// Another writer, who dies as soon as the test waits for him.
int write_until_waited_for(Child& self) {
    const base::AdapterWrite turn;
    self.ready();
    ::alarm(60);
    const std::string waiting = base::format("-> FLOCK  ADVISORY  WRITE %d ", ::getppid());
    while (base::file::read_text("/proc/locks")->find(waiting) == std::string::npos)
        std::this_thread::yield();
    return 0;
}
}  // namespace

TEST_F(Iscsi, WhoeverWritesWaitsForTheWriterOfAnotherLibrary) {
    cnaSetCacheDataMode(1);
    cnaLoadLibrary();
    cnaRefreshCacheData();
    CNA_HANDLE nic = 0;
    ASSERT_EQ(cnaOpenPortByIfName("eth8", &nic), CNA_STATUS_OK);
    const u32 iscsi = open(k9410);
    u8 region[16] = {1};
    CNA_NPAR_ROM_SETTINGS_T block = {};
    const DcbxConfig bridging = {};
    const ChapTableEntry login = {0, 0, 6, "secret", "user"};

    const std::function<u32()> writers[] = {
        [&] { return cnaSDSetOptionRomRegion(nic, 0x6F, sizeof region, region); },
        [&] { return cnaNparR7VWriteActiveNparRegion("eth8", sizeof block, &block); },
        [&] { return cnaSetPXEEnabled(nic, false); },
        [&] { return SDSetHBAAlias(iscsi, "alias"); },
        [&] { return SDSetiDCBXConfig(iscsi, &bridging); },
        [&] { return SDSetCHAPTableEntry(iscsi, &login, 5); },
        [&] { return SDResetHBA(iscsi, nullptr); },
    };
    for (const auto& write : writers) {
        SCOPED_TRACE(&write - writers);
        Child other(write_until_waited_for);
        ASSERT_TRUE(other.wait_until_ready());
        EXPECT_EQ(write(), 0u);
        ASSERT_EQ(other.result(), 0);
    }
    cnaDeleteCacheData();
    cnaFreeLibrary();
}

TEST_F(Iscsi, ASignalEndsTheHostOnlyAfterItsUpdate) {
    set_features(0, kAllUpdates);
    const u32 handle = open(k9520);
    const std::string path = write("multiboot", multiboot_file(Family::Breska));
    Child host([&](Child&) {
        return SDUpdateiSCSIFWv2(handle, path.c_str(), ISCSI_UPDATE_FIRMWARE, [](u32) { ::raise(SIGTERM); });
    });
    EXPECT_EQ(host.result(), -1);
    EXPECT_EQ(SDValidateCardFlashiSCSI(handle, path.c_str()), ISCSI_OK);
}
