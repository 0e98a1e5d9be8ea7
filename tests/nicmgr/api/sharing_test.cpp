// Two processes with one adapter. Its flash has one controller, and small regions share their sectors.
#include "base/file.h"
#include "base/flash_regions.h"
#include "tests/nicmgr/api/library.h"
#include "tests/support/child.h"

namespace {

class SharedAdapter : public WithLibrary {
  protected:
    // What `read` gives now is what it has to give in another process, as often as it is asked while this one
    // does `work`.
    static void stays_the_same(auto read, int times, auto work) {
        const auto expected = read();
        Child reader([&](Child& self) {
            self.ready();
            int wrong = 0;
            for (int round = 0; round < times; ++round) wrong += read() != expected;
            return std::min(wrong, 100);
        });
        // The work starts once the child has reported itself ready, so the child's start-up time
        // does not use up the overlap of the two.
        ASSERT_TRUE(reader.wait_until_ready());
        work();
        EXPECT_EQ(reader.result(), 0) << "wrong answers, or 125: an exception";
    }

    // A refused read comes back as an empty vector, so a status other than zero also counts as a
    // difference when the expected content was read well.
    static std::vector<u8> region(CNA_HANDLE port, u32 code, u32 size) {
        std::vector<u8> content(size);
        if (cnaSDGetOptionRomRegion(port, code, size, content.data())) content.clear();
        return content;
    }
    std::vector<u8> flash(const std::string& card) const {
        return base::file::read(machine.directory + "/flash/" + card + ".0.bin").value();
    }
};

TEST_F(SharedAdapter, AWriterTouchesNothingOfALongReader) {
    // Offset of the VPD in the flash image. Its 1024 bytes run from 0x3E8C00 up to 0x3E9000.
    constexpr u32 kVpd = 0x3E8C00;
    machine.only({"card11"});
    start();
    const CNA_HANDLE handle = port("eth6");
    std::vector<u8> vpd = region(handle, kRegionAdapterVpd, 1024), expected = flash("card11");
    auto boot_code = [&] { return region(handle, kRegionNicBoot, 256 << 10); };
    stays_the_same(boot_code, 5, [&] {
        for (u8 round = 1; round <= 5; ++round) {
            // One changed byte makes the content of each round different. After the fifth round
            // the last byte is 5, and `vpd` is what the flash must hold.
            vpd.back() = round;
            EXPECT_EQ(cnaSDSetOptionRomRegion(handle, kRegionAdapterVpd, 1024, vpd.data()), CNA_STATUS_OK);
        }
    });
    // The image from before the writes gets the new VPD and nothing else, so comparing whole
    // images also finds a stray write to a neighbouring region.
    base::store_bytes(expected, kVpd, vpd);
    EXPECT_TRUE(flash("card11") == expected);
}

TEST_F(SharedAdapter, TwoReadersGetTheirOwnWords) {
    const struct {
        const char* ifname;
        u32 code, size;
        int times;
    } cases[] = {{"eth4", kRegionUserInfo, 2196, 200}, {"eth6", kRegionNicBoot, 256 << 10, 5}};
    machine.only({"card11", "card14"});
    start();
    for (const auto& row : cases) {
        SCOPED_TRACE(row.ifname);
        const CNA_HANDLE handle = port(row.ifname);
        const std::vector<u8> vpd = region(handle, kRegionAdapterVpd, 1024);
        // Without this check two failed reads would compare as equal, empty against empty.
        EXPECT_FALSE(vpd.empty());
        stays_the_same([&] { return region(handle, row.code, row.size); }, row.times,
                       [&] {
                           for (int round = 0; round < 100; ++round)
                               ASSERT_TRUE(region(handle, kRegionAdapterVpd, 1024) == vpd) << round;
                       });
    }
}

TEST_F(SharedAdapter, GettersNeverSeeAHalfWrittenFlash) {
    start();
    for (auto [read, written] : {std::pair{"eth6", "eth7"}, {"eth8", "eth9"}, {"eth10", "eth11"}}) {
        SCOPED_TRACE(read);
        const CNA_HANDLE quiet = port(read), busy = port(written);
        // Joins statuses and values into one text. A getter that fails for a moment thus changes
        // the answer even if its value stays at zero.
        auto settings = [&] {
            std::string text;
            auto add = [&](CNA_STATUS status, u32 value) {
                text += std::to_string(status) + ":" + std::to_string(value) + " ";
            };
            CNA_BOOLEAN boots = 0;
            CNA_WAKEONLAN_CFG wake{};
            CNA_BANDWIDTH_CONFIG share{};
            u32 on = 0, first = 0, second = 0;
            add(cnaGetPXEEnabled(quiet, &boots, true), boots);
            add(cnaGetWOLConfigV2(quiet, &wake, true), wake.Enabled);
            add(cnaGetBandwidthConfig(quiet, &share), share.NICBandwidthPercent);
            add(cnaGetSRIOVStatus_v2(quiet, &on, &first, &second, nullptr), first + second);
            char versions[3][32] = {};
            add(cnaGetNicBootVersions(quiet, versions[0], versions[1], versions[2], 32), 0);
            return text + versions[0] + versions[1] + versions[2];
        };
        stays_the_same(settings, 10, [&] {
            // The values go 0, 1, 0, 1, so from the second round on each write really changes the
            // neighbour's setting.
            for (int round = 0; round < 10; ++round)
                EXPECT_EQ(cnaSetPXEEnabled(busy, round % 2), CNA_STATUS_OK);
        });
    }
}

TEST_F(SharedAdapter, AReaderWhoDestroysTheMutexWaitsForTheWriterAllTheSame) {
    start();
    const CNA_HANDLE quiet = port("eth8"), busy = port("eth9");
    // Makes and destroys the named mutex before each read, in the child as well as in the first
    // read here.
    auto boots = [&] {
        cnaDestroyNicMgrAccessMutex(cnaCreateNicMgrAccessMutex("NPARMutexKey", 12));
        return got(cnaGetPXEEnabled, quiet, true);
    };
    stays_the_same(boots, 200, [&] {
        // A set that answers CNA_STATUS_MUTEX is repeated until it gets another status, so
        // contention with the reader does not cut the writing short.
        for (int round = 0; round < 50; ++round)
            while (cnaSetPXEEnabled(busy, round % 2) == CNA_STATUS_MUTEX) continue;
    });
}

}  // namespace
