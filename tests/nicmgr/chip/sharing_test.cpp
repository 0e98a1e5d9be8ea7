// Two processes with one chip: its ROM controller has one address register, whoever writes to it.
#include "tests/nicmgr/driver/network.h"
#include "tests/support/child.h"

using namespace nic;

namespace {

constexpr u32 kVpd = 0x3E8C00;

class SharedChip : public Network {
  protected:
    // How many of the reads failed or gave other bytes than the flash had before.
    static int wrong_reads(const std::string& ifname, u32 region, base::Bytes stored, int rounds) {
        // A round adds at most one, and after a failed read the comparison is skipped.
        int wrong = 0;
        std::vector<u8> read(stored.size());
        for (int round = 0; round < rounds; ++round)
            wrong +=
                cv_r7v_read_flash_region(ifname, region, read) != CV_OK || !std::ranges::equal(read, stored);
        return wrong;
    }
    // Called before a second process starts, so the bytes to compare with are read without
    // competition.
    std::vector<u8> stored(const std::string& ifname, u32 region, std::size_t size) const {
        std::vector<u8> bytes(size);
        EXPECT_EQ(cv_r7v_read_flash_region(ifname, region, bytes), CV_OK);
        return bytes;
    }
};

TEST_F(SharedChip, AWriteWaitsForTheWordsOfAReaderWhoTakesLong) {
    // 256 KB make each of the reader's six rounds long, so that the short writes fall between its
    // words.
    const std::vector<u8> boot = stored(r7v, kRegionNicBoot, 256 << 10);
    std::vector<u8> vpd = stored(r7v, kRegionAdapterVpd, 1024), expected = flash(r7v);
    Child reader([&](Child& self) {
        self.ready();
        return wrong_reads(r7v, kRegionNicBoot, boot, 6);
    });
    ASSERT_TRUE(reader.wait_until_ready());
    for (u8 round = 1; round <= 3; ++round) {
        // Each round writes different content, so none of the three can be skipped as already
        // present; the flash must end with the 3 of the last one.
        vpd.back() = round;
        ASSERT_EQ(cv_r7v_write_flash_region(r7v, kRegionAdapterVpd, vpd), CV_OK);
    }
    EXPECT_EQ(reader.result(), 0);
    base::store_bytes(expected, kVpd, vpd);
    EXPECT_TRUE(flash(r7v) == expected);
}

TEST_F(SharedChip, TwoReadersGetTheirOwnWords) {
    // Both sides carry a similar load, 150 * 2196 = 329400 bytes against 300 * 1024 = 307200,
    // which keeps them competing for most of the run. Addresses mixed up between them would show
    // as bytes of the other region.
    for (const std::string& ifname : {r7, r7v}) {
        const std::vector<u8> settings = stored(ifname, kRegionUserInfo, 2196),
                              vpd = stored(ifname, kRegionAdapterVpd, 1024);
        Child other([&](Child& self) {
            self.ready();
            return wrong_reads(ifname, kRegionUserInfo, settings, 150);
        });
        ASSERT_TRUE(other.wait_until_ready());
        EXPECT_EQ(wrong_reads(ifname, kRegionAdapterVpd, vpd, 300), 0) << ifname;
        EXPECT_EQ(other.result(), 0) << ifname;
    }
}

TEST_F(SharedChip, ASemaphoreThatAKilledReaderHeldIsTakenOver) {
    for (const std::string& ifname : {r7, r7v}) {
        Child reader([&](Child& self) {
            SerialFlash chip(ifname);
            // Held until the kill, since stay() keeps the lock in scope.
            const SerialFlash::Lock lock(chip);
            self.ready();
            return Child::stay();
        });
        ASSERT_TRUE(reader.wait_until_ready());
        reader.kill();
        // stored() checks that the read succeeds, which it can only do by taking over the dead
        // process's semaphore.
        EXPECT_EQ(stored(ifname, kRegionAdapterVpd, 16).size(), 16u);
        EXPECT_TRUE(semaphore_is_free(ifname));
    }
}

}  // namespace
