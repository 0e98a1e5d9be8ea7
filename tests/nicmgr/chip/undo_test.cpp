#include "nicmgr/chip/undo.h"

#include <sys/stat.h>

#include "base/adapter_writes.h"
#include "base/host.h"
#include "tests/nicmgr/driver/network.h"
#include "tests/support/child.h"

using namespace nic;

namespace {

constexpr u32 kBoard = 0x4000, kSettings = 0x3E8000, kVpd = 0x3E8C00;

class Undo : public Network {
  protected:
    // A change of a region in a process that is killed at a request.
    void cut(const std::string& ifname, u32 region, std::string_view call, u32 item, u32 nth) {
        fail(call, item, nth, 1, "kill", 1);
        Child writer([&](Child&) {
            std::vector<u8> content(16);
            cv_r7v_read_flash_region(ifname, region, content);
            for (u8& byte : content) byte ^= 0x55;
            return static_cast<int>(cv_r7v_write_flash_region(ifname, region, content));
        });
        EXPECT_EQ(writer.result(), -1);
        heal();
        EXPECT_EQ(base::cut_writes().size(), 1u);
    }
    static void start_next_program(int result = 0) {
        Child next([](Child&) { return put_back_cut_writes(), 0; });
        EXPECT_EQ(next.result(), result);
    }
};

TEST_F(Undo, AKillAtAnyInstructionToTheFlashIsUndone) {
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
        start_next_program(flash(r7v) == before ? 0 : -1);
        heal();
        start_next_program();
        EXPECT_TRUE(flash(r7v) == before);
        EXPECT_TRUE(semaphore_is_free(r7v));
        EXPECT_TRUE(base::cut_writes().empty());
    }
}

// What the next program finds, and what it makes of it.
TEST_F(Undo, OnlyACutChangeOfThisAdapterIsUndone) {
    const std::vector<u8> before = flash(orvell), erased(1 << 16, 0xFF), zeros(8), serial = {'X'};
    const base::Bytes sector = base::Bytes(before).subspan(0x3E0000, erased.size());
    const struct {
        const char* found;
        u32 address;
        base::Bytes bytes;
        bool is_undone, is_settled;
    } cases[] = {
        {"the hole of a cut write", 0x3E0000, erased, true, true},
        {"all as it was", 0x3E0000, sector, true, true},
        {"a board with other addresses", kBoard + 1024, serial, false, false},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.found);
        cut(orvell, kRegionUserInfo, "nic:0x89F1/11", 0x3E0000, 1);
        poke(orvell, test.address, test.bytes);
        const std::vector<u8> found = flash(orvell);
        start_next_program();
        EXPECT_TRUE(flash(orvell) == (test.is_undone ? before : found));
        EXPECT_EQ(base::cut_writes().empty(), test.is_settled);
        poke(orvell, 0, before);
        start_next_program();  // the adapter is back
        EXPECT_TRUE(base::cut_writes().empty());
    }

    // Somebody has written the sector since, without holes.
    cut(orvell, kRegionUserInfo, "nic:0x89F1/11", 0x3E0000, 1);
    poke(orvell, 0x3E0000, sector);
    poke(orvell, kVpd + 64, zeros);
    const std::vector<u8> written = flash(orvell);
    start_next_program();
    EXPECT_TRUE(flash(orvell) == written);
    EXPECT_TRUE(base::cut_writes().empty());
}

TEST_F(Undo, AProgramThatSearchedInVainFindsTheAdapterOnceItIsBack) {
    const std::vector<u8> before = flash(orvell), other = {'X'}, own = {before[kBoard + 1024]};
    cut(orvell, kRegionUserInfo, "nic:0x89F1/11", 0x3E0000, 1);
    poke(orvell, kBoard + 1024, other);
    put_back_cut_writes();
    EXPECT_FALSE(base::cut_writes().empty());
    poke(orvell, kBoard + 1024, own);
    base::host::wait(std::chrono::seconds(10));
    put_back_cut_writes();
    EXPECT_TRUE(flash(orvell) == before);
    EXPECT_TRUE(base::cut_writes().empty());
}

TEST_F(Undo, ABoardWithoutASerialNumberIsKnownByItsAddresses) {
    poke(orvell, kVpd, std::vector<u8>(1024, 0xFF));
    poke(breska, kVpd, std::vector<u8>(1024, 0xFF));
    const std::vector<u8> before = flash(breska), other = flash(orvell);
    cut(breska, kRegionBoardConfig, "nic:0x89F1/11", 0, 1);
    start_next_program();
    EXPECT_TRUE(flash(breska) == before && flash(orvell) == other);
}

TEST_F(Undo, NothingIsErasedWhenItsContentCannotBeKept) {
    const std::vector<u8> before = flash(orvell), setting = {1};
    const std::string folder = base::host::path("/var/lib/tessaroc");
    std::filesystem::create_directories(folder);
    ::chmod(folder.c_str(), 0777);  // others could plant content there
    static std::string told;
    tell_administrator = [](const std::string& text) { told = text; };
    EXPECT_EQ(cv_r7v_write_flash_region(orvell, kRegionUserInfo, setting), CV_FLASH_WRITE_FAILED);
    EXPECT_NE(told.find(folder), std::string::npos) << told;
    EXPECT_TRUE(flash(orvell) == before);
    ::chmod(folder.c_str(), 0755);
    EXPECT_EQ(cv_r7v_write_flash_region(orvell, kRegionUserInfo, setting), CV_OK);
}

}  // namespace
