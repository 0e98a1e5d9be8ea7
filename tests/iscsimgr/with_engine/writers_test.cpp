// The three libraries write one flash, over three roads.
#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/stat.h>

#include <filesystem>
#include <thread>

#include "base/adapter_writes.h"
#include "base/text.h"
#include "hbacli/ports.h"
#include "nicmgr.h"
#include "tests/iscsimgr/support/host.h"
#include "tests/iscsimgr/support/multiboot.h"
#include "tests/support/adapters_lock.h"
#include "tests/support/child.h"
#include "tests/support/command_line.h"
#include "tests/support/flash_layout.h"

namespace {
void await_a_wait_of(pid_t process) {
    ::alarm(60);
    const std::string waiting = base::format("-> FLOCK  ADVISORY  WRITE %d ", process);
    while (base::file::read_text("/proc/locks")->find(waiting) == std::string::npos)
        std::this_thread::yield();
}

// Another writer, who dies as soon as the test waits for him.
int write_until_waited_for(Child& self) {
    const base::AdapterWrite turn;
    self.ready();
    await_a_wait_of(::getppid());
    return 0;
}
}  // namespace

// Calls that write, by the NIC library and by the iSCSI library.
class Writers : public Iscsi {
  protected:
    Writers() {
        cnaSetCacheDataMode(1);
        cnaLoadLibrary();
        cnaRefreshCacheData();
        EXPECT_EQ(cnaOpenPortByIfName("eth8", &nic), CNA_STATUS_OK);
    }
    ~Writers() override {
        cnaDeleteCacheData();
        cnaFreeLibrary();
    }

    CNA_HANDLE nic = 0;
    const u32 iscsi = open(k9410);
    u8 region[16] = {1};
    CNA_NPAR_ROM_SETTINGS_T block = {};
    const DcbxConfig bridging = {};
    const ChapTableEntry login = {0, 0, 6, "secret", "user"};

    struct Writer {
        std::function<u32()> write;
        u32 refusal;
    };
    const Writer writers[7] = {
        {[&] { return cnaSDSetOptionRomRegion(nic, 0x6F, sizeof region, region); }, CNA_STATUS_MUTEX},
        {[&] { return cnaNparR7VWriteActiveNparRegion("eth8", sizeof block, &block); }, CNA_STATUS_MUTEX},
        {[&] { return cnaSetPXEEnabled(nic, false); }, CNA_STATUS_MUTEX},
        {[&] { return SDSetHBAAlias(iscsi, "alias"); }, ISCSI_NO_LOCK},
        {[&] { return SDSetiDCBXConfig(iscsi, &bridging); }, ISCSI_NO_LOCK},
        {[&] { return SDSetCHAPTableEntry(iscsi, &login, 5); }, ISCSI_NO_LOCK},
        {[&] { return SDResetHBA(iscsi, nullptr); }, ISCSI_NO_LOCK},
    };
};

TEST_F(Writers, WaitForTheWriterOfAnotherLibrary) {
    for (const Writer& writer : writers) {
        SCOPED_TRACE(&writer - writers);
        Child other(write_until_waited_for);
        ASSERT_TRUE(other.wait_until_ready());
        EXPECT_EQ(writer.write(), 0u);
        ASSERT_EQ(other.result(), 0);
    }
}

TEST_F(Writers, KeepThoseWaitingWhoReadFlash) {
    CNA_BOOLEAN on;
    HbaChipProperty chip;
    DcbxConfig config;
    const std::function<u32()> readers[] = {
        [&] { return cnaGetPXEEnabled(nic, &on, true); },
        [&] { return SDGetHbaDeviceChipPropertyiSCSI(iscsi, &chip); },
        [&] { return SDGetiDCBXConfig(iscsi, &config); },
    };
    for (const auto& read : readers) {
        SCOPED_TRACE(&read - readers);
        Child other(write_until_waited_for);
        ASSERT_TRUE(other.wait_until_ready());
        EXPECT_EQ(read(), 0u);
        EXPECT_EQ(other.result(), 0);
    }
}

TEST_F(Writers, KeepNoScsiCommandWaitingThoughAnotherThreadReadsFlash) {
    const u32 port = open(k9320);
    Child other([](Child& self) {
        const base::AdapterWrite turn;
        self.ready();
        return Child::stay();
    });
    ASSERT_TRUE(other.wait_until_ready());
    u32 read = ISCSI_FAILED;
    std::thread reader([&] {
        DcbxConfig config;
        read = SDGetiDCBXConfig(iscsi, &config);
    });
    await_a_wait_of(::getpid());
    const ScsiLunAddress lun = {0, 0, 0};
    u8 data[64];
    EXPECT_EQ(SDSendScsiInquiryCmdiSCSI(port, &lun, data, sizeof data, nullptr, 0), ISCSI_OK);
    EXPECT_TRUE(adapters_are_locked());
    other.kill();
    reader.join();
    EXPECT_EQ(read, ISCSI_OK);
}

TEST_F(Writers, KeepAThreadWaitingThatOpensAPortButNoneWhoseCallIsWrong) {
    Child other([](Child& self) {
        const base::AdapterWrite turn;
        self.ready();
        return Child::stay();
    });
    ASSERT_TRUE(other.wait_until_ready());
    u32 opened = ISCSI_FAILED;
    std::thread opener([&] {
        u32 handle;
        opened = SDOpenDeviceiSCSI(k9520.instance, &handle);
    });
    await_a_wait_of(::getpid());
    EXPECT_EQ(SDResetHBA(k9520.instance, nullptr), ISCSI_INVALID_HANDLE);  // as long as it is only half open
    EXPECT_EQ(SDSetHBAAlias(iscsi, nullptr), ISCSI_INVALID_PARAMETER);
    EXPECT_TRUE(adapters_are_locked());
    other.kill();
    opener.join();
    EXPECT_EQ(opened, ISCSI_OK);
}

// The callback has what the other thread's command waits for.
TEST_F(Writers, AskTheEngineWhileAnotherThreadsCommandWaitsForThem) {
    static std::optional<std::thread> other;
    static int commands;
    const std::string path = write("multiboot", multiboot_file(Family::Breska));
    SetAppPath((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../share").c_str());
    ASSERT_EQ(run_command_line("-i 0"), 0);
    set_features(0, kAllUpdates);
    EXPECT_EQ(SDUpdateiSCSIFWv2(open(k9520), path.c_str(), ISCSI_UPDATE_FIRMWARE,
                                [](u32) {
                                    if (other) return;
                                    commands += run_command_line("-i 0") == 0;
                                    other.emplace([] { EXPECT_EQ(run_command_line("-n 0 LT 60"), 0); });
                                    await_a_wait_of(::getpid());
                                    EXPECT_TRUE(FindDeviceInDeviceListByDeviceNumber(0));
                                    commands += run_command_line("-i 0") == 0;
                                }),
              ISCSI_OK);
    other->join();
    EXPECT_EQ(commands, 1);
}

// A change of network boot is killed. The hole that it leaves holds the board's configuration (Orvell) or its
// product data (R7V), by which it would be known.
struct Board {
    const char *ifname, *fc_port;
    IscsiPort iscsi;
};
constexpr Board kOrvellBoard = {"eth8", "fc20", k9410}, kR7vBoard = {"eth6", "fc18", k9320};

class CutWriter : public Writers, public testing::WithParamInterface<std::pair<Board, Board>> {
  protected:
    CutWriter() {
        SetAppPath((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../share").c_str());
        for (const char* ifname : {"eth6", "eth7"})  // else their flash is driven word by word
            machine.set(ifname, "version", "1");
        CNA_HANDLE port = 0;
        EXPECT_EQ(cnaOpenPortByIfName(board.ifname, &port), CNA_STATUS_OK);
        const std::string kill = fault({{"call", "nic:0x89F1/11"}, {"kill", "1"}});
        Child host([&](Child&) {
            return static_cast<int>(cnaSetPXEEnabled(port, board.iscsi.model == ISCSI_MODEL_9410));
        });
        EXPECT_EQ(host.result(), -1);
        machine.remove(kill);
        EXPECT_FALSE(has_flash(board.iscsi, before));
    }
    int set_timeout(const Board& one) const {
        return run_command_line("-n " + machine.get(one.fc_port, "wwpn") + " LT 60");
    }
    const Board board = GetParam().first, other = GetParam().second;
    const std::vector<u8> before = flash_of(board.iscsi);
};
INSTANTIATE_TEST_SUITE_P(Of, CutWriter,
                         testing::Values(std::pair{kOrvellBoard, kR7vBoard},
                                         std::pair{kR7vBoard, kOrvellBoard}),
                         [](const auto& row) { return std::string(row.param.first.ifname); });

TEST_P(CutWriter, IsUndoneBeforeTheEngineReadsAnAdapterWhichWaitsForNoOtherWriter) {
    Child writer([](Child& self) {
        const base::AdapterWrite turn;
        self.ready();
        return Child::stay();
    });
    ASSERT_TRUE(writer.wait_until_ready());
    ::alarm(60);
    EXPECT_EQ(run_command_line("-i " + machine.get(other.fc_port, "wwpn")), 0);
    EXPECT_TRUE(adapters_are_locked());
    writer.kill();
    EXPECT_EQ(run_command_line("-i " + machine.get(board.fc_port, "wwpn")), 0);
    EXPECT_TRUE(has_flash(board.iscsi, before));
}

TEST_P(CutWriter, KeepsAllOthersFromItsBoardAloneUntilItIsUndone) {
    const std::vector<u8> cut = flash_of(board.iscsi);
    const std::string broken = fault({{"call", "nic:0x89F1/12"}, {"errno", "5"}, {"times", "0"}});
    const u32 port = open(board.iscsi);
    EXPECT_EQ(SDSetHBAAlias(port, "alias"), ISCSI_HBA_NOT_READY);
    EXPECT_NE(set_timeout(board), 0);
    EXPECT_TRUE(has_flash(board.iscsi, cut));

    EXPECT_EQ(SDSetHBAAlias(open(other.iscsi), "alias"), ISCSI_OK);
    EXPECT_EQ(set_timeout(other), 0);
    for (const char* read : {"SDGetOptionRomLayout", "SDGetOptionRomEx"}) {  // busy for a moment
        fault({{"call", read}, {"on", other.fc_port}, {"status", "0x20000067"}});
        EXPECT_EQ(set_timeout(other), 0) << read;
    }
    std::vector<u8> flash =
        flash_of(other.iscsi);  // without a place for one of the regions that are looked at
    unlist_region(flash, kRegionActivePartitions);
    load_flash(other.iscsi, flash);
    EXPECT_EQ(SDSetHBAAlias(open(other.iscsi), "alias"), ISCSI_OK);
    EXPECT_EQ(set_timeout(other), 0);

    const std::string silent = fault({{"call", "item:0x8E"}, {"status", "1"}, {"times", "0"}});
    EXPECT_EQ(SDSetHBAAlias(open(other.iscsi), "alias"), ISCSI_HBA_NOT_READY);
    EXPECT_EQ(SDResetHBA(open(other.iscsi), nullptr), ISCSI_OK);
    machine.remove(silent);
    EXPECT_EQ(SDResetHBA(port, nullptr), ISCSI_HBA_NOT_READY);
    machine.remove(broken);
    EXPECT_EQ(set_timeout(board), 0);
    EXPECT_EQ(SDSetHBAAlias(port, "alias"), ISCSI_OK);
}

TEST_F(Writers, ChangeNothingWhenOthersCannotBeHeldOff) {
    const std::string folder = machine.directory + "/root/var/run/tessaroc";
    std::filesystem::create_directories(folder);
    for (auto spoil :
         {+[](const std::string& path) { std::filesystem::create_directory(path + "/adapters.lock"); },
          +[](const std::string& path) { ::chmod(path.c_str(), 0777); }}) {
        spoil(folder);
        for (const Writer& writer : writers) {
            SCOPED_TRACE(&writer - writers);
            EXPECT_EQ(writer.write(), writer.refusal);
        }
        std::filesystem::remove(folder + "/adapters.lock");
    }
    EXPECT_TRUE(flash_writes().empty());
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

TEST_F(Iscsi, AnUpdateWaitsForItsFileWithoutTheTurnToWrite) {
    set_features(0, kAllUpdates);
    const u32 handle = open(k9520);
    const std::string path = machine.directory + "/pipe";
    ASSERT_EQ(::mkfifo(path.c_str(), 0600), 0);
    const int pipe = ::open(path.c_str(), O_RDWR);
    ASSERT_EQ(::write(pipe, ";", 1), 1);
    Child host([&](Child&) { return SDUpdateiSCSIFW(handle, path.c_str(), ISCSI_UPDATE_FIRMWARE); });
    ::alarm(60);
    for (int unread = 1; unread != 0; std::this_thread::yield())
        ASSERT_EQ(::ioctl(pipe, FIONREAD, &unread), 0);
    EXPECT_FALSE(adapters_are_locked());
    host.end();
    ::close(pipe);
}
