/*
 * Tests that a flash write whose process was killed is put back by the next program. cut() makes a
 * child change a region and die at a chosen request, leaving an erased or partly written sector
 * and one recorded cut write. start_next_program() then runs put_back_cut_writes() in a fresh
 * process, and the whole flash is compared with its earlier image. Other tests alter what that
 * program finds: newer content, another board, a failed read, or a folder for the records that
 * everybody can write to.
 */
#include "nicmgr/chip/undo.h"

#include <sys/stat.h>

#include "base/cut_writes.h"
#include "base/host.h"
#include "base/vpd.h"
#include "tests/nicmgr/driver/network.h"
#include "tests/support/child.h"
#include "tests/support/flash_layout.h"

using namespace nic;

namespace {

// All but kBoard lie in the one sector that starts at kSector, so a cut write to the settings also
// puts the product data and the bridging settings at risk.
constexpr u32 kBoard = 0x4000, kSector = 0x3E0000, kSettings = 0x3E8000, kVpd = 0x3E8C00,
              kBridging = 0x3EB000;

class Undo : public Network {
  protected:
    // A change of a region in a process that is killed at a request.
    void cut(const std::string& ifname, u32 region, std::string_view call, u32 item, u32 nth) {
        // The fault is set before the child starts and is taken away only after its end, so the
        // child is the one that dies.
        fail(call, item, nth, 1, "kill", 1);
        Child writer([&](Child&) {
            std::vector<u8> content(16);
            cv_r7v_read_flash_region(ifname, region, content);
            // Flips bits in every byte, so the new content differs from the old wherever it lands.
            for (u8& byte : content) byte ^= 0x55;
            return static_cast<int>(cv_r7v_write_flash_region(ifname, region, content));
        });
        // -1 is the result of a child that was killed; a write that ran to its end would return
        // its status instead.
        EXPECT_EQ(writer.result(), -1);
        heal();
        EXPECT_EQ(base::cut_writes().size(), 1u);
    }
    static void start_next_program(int result = 0) {
        // A process of its own, so nothing that this one remembers about earlier searches can
        // influence it.
        Child next([](Child&) { return put_back_cut_writes(), 0; });
        EXPECT_EQ(next.result(), result);
    }
};

TEST_F(Undo, AKillAtAnyInstructionToTheFlashIsUndone) {
    // Four moments of one write: the erase, the first word, a word far into the sector, and a
    // later request for the semaphore.
    constexpr struct {
        std::string_view call;
        u32 item, nth;
    } kCuts[] = {{kInstructions, kEraseSector, 1},
                 {kInstructions, kProgramWord, 1},
                 {kInstructions, kProgramWord, 2000},
                 {kReads, kRomLock, 30}};
    const std::vector<u8> before = flash(r7v);
    for (const auto& at : kCuts) {
        SCOPED_TRACE(&at - kCuts);
        cut(r7v, kRegionUserInfo, at.call, at.item, at.nth);
        fail(at.call, at.item, at.nth, 1, "kill", 1);  // whoever undoes it may be killed, too
        // If the cut came before any byte changed, the second program has nothing to write and
        // ends normally. Otherwise it meets the same fault and is killed as well, and a third one
        // must still be able to finish the job from the same record.
        start_next_program(flash(r7v) == before ? 0 : -1);
        heal();
        start_next_program();
        EXPECT_TRUE(flash(r7v) == before);
        EXPECT_TRUE(semaphore_is_free(r7v));
        EXPECT_TRUE(base::cut_writes().empty());
    }
}

// What the next program finds in place of the cut sector, and what it makes of it. `old` has product data
// with a checksum, settings with a sum, and bridging settings with neither.
struct Found {
    const char* name;
    void (*change)(base::MutableBytes sector, base::Bytes old);
    // Stays: the sector is kept as found. IsUndone: the old sector returns. IsUndoneButForVpd: the
    // old sector returns, but with the product data that was found.
    enum { Stays, IsUndone, IsUndoneButForVpd } then;
};

void restore(base::MutableBytes sector, base::Bytes old) { base::store_bytes(sector, 0, old); }
// Copies the old product data first, because the sector may be all 0xFF, and then changes one
// field, which yields valid data that is newer than the record.
void renew_vpd(base::MutableBytes sector, base::Bytes old) {
    const base::MutableBytes vpd = sector.subspan(kVpd - kSector, 1024);
    base::store_bytes(vpd, 0, old.subspan(kVpd - kSector, 1024));
    ASSERT_EQ(base::UpdateVpdField(vpd, "RM", "990000"), 0);
}

constexpr Found kFound[] = {
    {"Hole", [](auto, auto) {}, Found::IsUndone},
    {"Old", restore, Found::Stays},
    {"Zeros",
     [](auto sector, auto old) {
         restore(sector, old);
         // These settings have no checksum, so zeros in them must be noticed in another way.
         std::ranges::fill(sector.subspan(kBridging - kSector, 64), u8{0});
     },
     Found::IsUndone},
    {"HalfAWord",
     [](auto sector, auto old) {
         restore(sector, old);
         // Sets bits that the old content may have cleared, like a word whose programming has not
         // finished: erased cells are ones and turn to zeros.
         sector[kBridging - kSector + 32] |= 0x84;
     },
     Found::IsUndone},
    {"WrongSum",
     [](auto sector, auto old) {
         restore(sector, old);
         sector[kSettings - kSector + 8] ^= 0x42;
         sector[kSettings - kSector + 12] ^= 0x24;
     },
     Found::IsUndone},
    {"PartitionsUpToARecord",  // a board may have as few
     [](auto sector, auto old) {
         restore(sector, old);
         // Keeps the first 512 bytes and erases the rest up to 2048, so what is left ends cleanly
         // between records and looks complete by itself.
         std::ranges::fill(sector.subspan(512, 1536), u8{0xFF});
     },
     Found::IsUndone},
    {"VpdOfAnother",
     [](auto sector, auto old) {
         restore(sector, old);
         // The rest of the sector is whole, so this is a later change by somebody else and not the
         // remains of the cut.
         renew_vpd(sector, old);
     },
     Found::Stays},
    {"VpdOfAnotherInTheHole", renew_vpd, Found::IsUndoneButForVpd},
};
// Without this, the test framework would print the parameter as raw bytes, function pointer
// included.
void PrintTo(const Found& found, std::ostream* out) { *out << found.name; }

class Next : public Undo, public testing::WithParamInterface<Found> {};
// The names become part of the test names, so they must be unique and without spaces or
// punctuation.
INSTANTIATE_TEST_SUITE_P(Undo, Next, testing::ValuesIn(kFound),
                         [](const auto& row) { return std::string(row.param.name); });

TEST_P(Next, UndoesWhatWasCutAndNothingElse) {
    const std::vector<u8> before = flash(orvell);
    const base::Bytes old = base::Bytes(before).subspan(kSector, kFlashSector);
    // Killed at the first write to the sector, when the erase is already behind it. The poke below
    // then decides what the next program finds.
    cut(orvell, kRegionUserInfo, "nic:0x89F1/11", kSector, 1);
    std::vector<u8> sector(kFlashSector, 0xFF), expected = before;
    GetParam().change(sector, old);
    poke(orvell, kSector, sector);
    if (GetParam().then == Found::Stays) base::store_bytes(expected, kSector, sector);
    if (GetParam().then == Found::IsUndoneButForVpd)
        renew_vpd(base::MutableBytes(expected).subspan(kSector, kFlashSector), old);
    start_next_program();
    EXPECT_TRUE(flash(orvell) == expected);
    // The record has to go in all cases, also where the sector is kept; otherwise a later start
    // would judge it again.
    EXPECT_TRUE(base::cut_writes().empty());
}

TEST_F(Undo, AnotherAdapterIsLeftAlone) {
    const std::vector<u8> before = flash(orvell), other = {'X'};
    cut(orvell, kRegionUserInfo, "nic:0x89F1/11", kSector, 1);
    // One changed byte in the board's own data makes it a different adapter. The record must then
    // be neither applied nor thrown away.
    poke(orvell, kBoard + 1024, other);
    const std::vector<u8> found = flash(orvell);
    start_next_program();
    EXPECT_TRUE(flash(orvell) == found);
    EXPECT_FALSE(base::cut_writes().empty());
    poke(orvell, 0, before);
    start_next_program();  // the adapter is back
    EXPECT_TRUE(base::cut_writes().empty());
}

// Others can be written to, though one is busy for a moment, and its flash has no place for partitions.
TEST_F(Undo, OfABoardThatHasGoneKeepsNobodyFromTheOthers) {
    cut(orvell, kRegionUserInfo, "nic:0x89F1/11", kSector, 1);
    poke(orvell, kBoard + 1024, std::vector<u8>{'X'});
    const std::vector<u8> setting = {1};
    // The first read is answered with EBUSY and has to be repeated, not taken for a failure.
    fail("nic:0x89F1/10", {}, 1, 1, "errno", EBUSY);
    EXPECT_EQ(cv_r7v_write_flash_region(breska, kRegionUserInfo, setting), CV_OK);

    std::vector<u8> all = flash(breska);
    unlist_region(all, kRegionActivePartitions);
    // Damages the table by one, and the decrement further down repairs it exactly. A missing
    // partition region is accepted only from an intact table.
    ++all[FlashLayoutAddress];
    poke(breska, 0, all);
    EXPECT_EQ(cv_r7v_write_flash_region(breska, kRegionUserInfo, setting), CV_FLASH_WRITE_FAILED)
        << "a damaged table does not tell what it lacks";
    --all[FlashLayoutAddress];
    poke(breska, 0, all);
    EXPECT_EQ(cv_r7v_write_flash_region(breska, kRegionUserInfo, setting), CV_OK);
}

// An update also writes versions into the product data, and new boot code into other sectors.
TEST_F(Undo, ABoardIsKnownAgainAfterAnUpdate) {
    for (const std::string& ifname : {r7v, orvell}) {
        std::vector<u8> expected = flash(ifname);
        // The cut hits the board's configuration, not the sector with the product data. The two
        // boards cover the instructions and the driver's requests.
        cut(ifname, kRegionBoardConfig, ifname == r7v ? kInstructions : "nic:0x89F1/11",
            ifname == r7v ? u32{kProgramWord} : 0, 1);
        ASSERT_EQ(base::UpdateVpdField(base::MutableBytes(expected).subspan(kVpd, 1024), "RM", "990000"), 0);
        // The product data changes while the record waits, so the board must be recognised without
        // comparing this sector as a whole.
        poke(ifname, kSector, base::Bytes(expected).subspan(kSector, kFlashSector));
        start_next_program();
        EXPECT_TRUE(flash(ifname) == expected) << ifname;
        EXPECT_TRUE(base::cut_writes().empty()) << ifname;
    }
}

// The write is refused, or what it erases can be put back.
TEST_F(Undo, AFailedReadNeverLeadsToAnEraseWithoutAFile) {
    const std::vector<u8> before = flash(orvell);
    for (u32 nth = 1; nth < 12; ++nth) {
        // The nth read fails, and a write that goes on regardless is killed at its first erase.
        // Either end is acceptable, so the child's result is not looked at; what counts is that
        // the next program leaves the old flash.
        fail("nic:0x89F1/10", {}, nth);
        fail("nic:0x89F1/12", {}, 1, 1, "kill", 1);
        Child([&](Child&) {
            std::vector<u8> data(16);
            return static_cast<int>(cv_r7v_write_flash_region(orvell, kRegionUserInfo, data));
        }).result();
        heal();
        start_next_program();
        EXPECT_TRUE(flash(orvell) == before) << nth;
    }
}

TEST_F(Undo, AProgramThatSearchedInVainFindsTheAdapterOnceItIsBack) {
    const std::vector<u8> before = flash(orvell), other = {'X'}, own = {before[kBoard + 1024]};
    cut(orvell, kRegionUserInfo, "nic:0x89F1/11", kSector, 1);
    poke(orvell, kBoard + 1024, other);
    // Called in this process both times, unlike in the other tests, so whatever the first search
    // remembers is still there for the second. The wait in between gives it time to lapse.
    put_back_cut_writes();
    EXPECT_FALSE(base::cut_writes().empty());
    poke(orvell, kBoard + 1024, own);
    base::host::wait(std::chrono::seconds(10));
    put_back_cut_writes();
    EXPECT_TRUE(flash(orvell) == before);
    EXPECT_TRUE(base::cut_writes().empty());
}

TEST_F(Undo, ABoardWithoutASerialNumberIsKnownByItsAddresses) {
    // With the product data of both boards blank, neither has a serial number. The record must
    // still find breska and must not touch orvell.
    poke(orvell, kVpd, std::vector<u8>(1024, 0xFF));
    poke(breska, kVpd, std::vector<u8>(1024, 0xFF));
    const std::vector<u8> before = flash(breska), other = flash(orvell);
    cut(breska, kRegionBoardConfig, "nic:0x89F1/11", 0, 1);
    start_next_program();
    EXPECT_TRUE(flash(breska) == before && flash(orvell) == other);
}

class WithoutUndo : public Undo {
  protected:
    // Others could plant content there.
    static void open_folder_for_all(bool open = true) {
        // Mode 0777 lets everybody write to the folder, and then no record is kept in it or used
        // from it. The mode is set separately because the folder may exist already and the umask
        // would narrow it.
        std::filesystem::create_directories(folder());
        ::chmod(folder().c_str(), open ? 0777 : 0755);
    }
    static std::string folder() { return base::host::path("/var/lib/tessaroc"); }
    const std::vector<u8> setting = {1};
};

TEST_F(WithoutUndo, AChangeIsMadeAndTheAdministratorTold) {
    open_folder_for_all();
    // Static, so the lambda needs no capture and the text outlives this test for as long as the
    // hook may be called.
    static std::string told;
    tell_administrator = [](const std::string& text) { told = text; };
    for (const std::string& ifname : {r7v, orvell, breska}) {
        // Cleared each time, so every board has to cause a message of its own, and the message
        // must name the folder.
        told.clear();
        EXPECT_EQ(cv_r7v_write_flash_region(ifname, kRegionUserInfo, setting), CV_OK);
        EXPECT_EQ(flash(ifname)[kSettings], 1);
        EXPECT_NE(told.find(folder()), std::string::npos) << told;
    }
}

TEST_F(WithoutUndo, NothingIsChangedWhileAnOlderChangeOfTheBoardWaits) {
    const std::vector<u8> before = flash(orvell);
    cut(orvell, kRegionUserInfo, "nic:0x89F1/11", kSector, 1);
    const std::vector<u8> left = flash(orvell);
    // Opened only after the cut, so a record exists but may not be used: the next program leaves
    // the flash as it is.
    open_folder_for_all();
    start_next_program();
    // The second region is in another sector than the cut and is refused all the same, since the
    // whole board is blocked; breska, which has no waiting record, is not.
    for (u32 region : {kRegionUserInfo, kRegionBoardConfig})
        EXPECT_EQ(cv_r7v_write_flash_region(orvell, region, setting), CV_FLASH_WRITE_FAILED);
    EXPECT_TRUE(flash(orvell) == left);
    EXPECT_EQ(cv_r7v_write_flash_region(breska, kRegionUserInfo, setting), CV_OK);
    // Once the folder is closed to others, the same record counts again and the old flash returns.
    open_folder_for_all(false);
    start_next_program();
    EXPECT_TRUE(flash(orvell) == before);
}

}  // namespace
