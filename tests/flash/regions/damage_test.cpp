// Regions with a flipped bit, a write that was cut, or nothing at all in them.
#include "hbacli/commands.h"
#include "tests/flash/regions/fixture.h"
#include "tests/support/command_line.h"

namespace {

class DamagedRegion : public Regions {
  protected:
    int run(const std::string& command) {
        release_device_model();
        machine.forget_calls();
        testing::internal::CaptureStdout();
        const int status = run_command_line(command);
        cleanup();
        said = testing::internal::GetCapturedStdout();
        return status;
    }
    void put(u32 instance, u32 region, const Image& image) {
        ASSERT_EQ(AppUpdateOptionRomEx2(port(instance), image, region, true), SDM_OK);
        writes();
    }

    std::string said;
};

TEST_F(DamagedRegion, IsNotChangedInPartAndTheWayBackIsTold) {
    const struct {
        u32 instance, region;
        const char *command, *way_back;
    } kCases[] = {
        {kOrvellFc, kRegionFcBoardConfig, "-fec 11 --enable", " -sp 11 <file name>"},
        {kTamber, kRegionFcBoardConfig, "-fec 13 --enable", " -sp 13 <file name>"},
        {kTamber, kRegionFcBoardConfig, "-bbcr 13 --enable 6", " -sp 13 <file name>"},
        {kOrvellFc, kRegionFeatureConfig, "-pc 11 --type cna", " -xmfgoem -orv 11 --fcl <file name>"},
        {kKallor, kRegionMpiConfig, "-cna 9 --dcb --set SP 70", " -cna 9 --updatecfg <file name>"},
    };
    for (const auto& row : kCases) {
        const Image sound = content(port(row.instance), row.region);
        Image damaged = sound;
        damaged[100] ^= 1;
        put(row.instance, row.region, damaged);
        EXPECT_NE(run(row.command), 0) << row.command;
        EXPECT_NE(said.find(row.way_back), said.npos) << row.command << ": " << said;
        EXPECT_TRUE(writes().empty()) << row.command;
        put(row.instance, row.region, sound);
        EXPECT_EQ(run(row.command), 0) << row.command;
    }
}

TEST_F(DamagedRegion, ComesBackWholeFromASavedFile) {
    const struct {
        u32 instance, region, size;  // of what a file describes
        const char *save, *load;
    } kCases[] = {
        {kKallor, kRegionMpiConfig, 4352, "-cna 9 --savecfg ", "-cna 9 --updatecfg "},
        {kR7V, kRegionBoardConfig, 4096, "-cna 18 --savebrdcfg ", "-cna 18 --updatebrdcfg "},
        {kOrvellCna, kRegionBoardConfig, 20480, "-xmfgoem -orv 20 --cfs ", "-xmfgoem -orv 20 --cfl "},
        {kOrvellFc, kRegionFcBoardConfig, 12288, "-sp 11 save ", "-sp 11 "},
    };
    for (const auto& row : kCases) {
        const Image sound = content(port(row.instance), row.region);
        ASSERT_EQ(run(row.save + file), 0) << row.save;
        Image flipped = sound, cut = sound;
        flipped[2051] ^= 0x10;
        std::fill(cut.begin() + static_cast<long>(sound.size() / 2), cut.end(), u8{0xFF});
        for (const Image& damaged : {flipped, cut, Image(sound.size(), 0xFF)}) {
            put(row.instance, row.region, damaged);
            EXPECT_EQ(run(row.load + file), 0) << row.load << said;
            Image restored = content(port(row.instance), row.region);
            std::copy(sound.begin() + row.size, sound.end(), restored.begin() + row.size);
            EXPECT_EQ(changes(sound, restored), Places()) << row.load;
        }
    }
}

TEST_F(DamagedRegion, IsOlderThanAnyXtbConfigurationFile) {
    const Image sound = content(port(kTamber), kRegionXtbBoardConfig);
    Image damaged = sound;
    damaged[100] ^= 1;
    put(kTamber, kRegionXtbBoardConfig, damaged);
    EXPECT_NE(run("-pcl 13 " + holding("no configuration")), 0);
    EXPECT_TRUE(writes().empty());
    EXPECT_EQ(run("-pcl 13 " + holding(data_file(kRegionXtbBoardConfig, "tamber", 0x160))), 0) << said;
    EXPECT_EQ(content(port(kTamber), kRegionXtbBoardConfig), sound);
}

}  // namespace
