#include "base/cli_status.h"
#include "port/nvram/boot_settings.h"
#include "port/nvram/san_boot.h"
#include "port/regions/access.h"
#include "tests/support/ports.h"

namespace {

using enum NvramVariable;
const base::Wwn kDisk = *base::parse_name<base::Wwn>("22-00-C4-E5-1A-01-00-00");

class Nvram : public WithPorts {
  protected:
    void change(u32 instance, const std::function<void(NvramImage&)>& edit) {
        SDMDevice& fc = port(instance);
        NvramImage image = held_nvram(fc);
        edit(image);
        ASSERT_EQ(write_nvram(fc, image), SDM_OK);
    }
};

}  // namespace

TEST_F(Nvram, AnotherPortsImageBringsNeitherItsNamesNorItsAddresses) {
    machine.only({"card2", "card7", "card9", "card11", "card12", "card13"});
    for (u32 first : {0, 2, 4, 8, 10, 12}) {
        NvramImage foreign = held_nvram(port(first + 1));
        foreign.bytes()[390] = 0x77;  // of an alternate name
        SDMDevice& fc = port(first);
        const auto before = fc.DeviceCurrentNVRAM;
        ASSERT_EQ(updateNVRam(fc, {fc, foreign.bytes()}, Preserve::HostSettings), kSuccess) << first;
        EXPECT_EQ(machine.calls("SDUpdateNVRam").at(0).remark, "sum=ok");
        EXPECT_EQ(port(first).DeviceCurrentNVRAM, before) << first;
    }
}

TEST_F(Nvram, ABoardWithTheBridgeEngineTakesAlternateNamesFromAFile) {
    machine.only({"card6"});
    SDMDevice& fc = port(0);
    NvramImage file = held_nvram(fc);
    file.bytes()[257] |= 0x20;  // one is in use
    file.bytes()[390] = 0x77;
    ASSERT_EQ(updateNVRam(fc, file, Preserve::HostSettings), kSuccess);
    EXPECT_EQ(held_nvram(fc).bytes()[257] & 0xE0, 0x20);
    EXPECT_EQ(held_nvram(fc).bytes()[390], 0x77);
}

TEST_F(Nvram, BootDevicesOutliveAFileButNotTheDefaults) {
    machine.only({"card1", "card4"});
    for (u32 instance : {0, 1}) {
        const NvramImage plain = held_nvram(port(instance));
        HBAParameters settings;
        settings.Alt2BootPortName = kDisk;
        settings.Alt2BootLunNumber = 300;
        ASSERT_EQ(SetBootDeviceInfo(port(instance), settings), kSuccess);
        for (auto [what, lun] : {std::pair{Preserve::HostSettings, 300}, {Preserve::Identity, 0}}) {
            SDMDevice& fc = port(instance);
            ASSERT_EQ(updateNVRam(fc, {fc, plain.bytes()}, what), kSuccess);
            ASSERT_EQ(GetBootDeviceInfo(port(instance), settings), SDM_OK);
            EXPECT_EQ(settings.Alt2BootLunNumber, lun);
            EXPECT_EQ(settings.Alt2BootPortName.wwn(), lun ? kDisk : base::Wwn());
        }
    }
}

TEST_F(Nvram, ABoardThatTheHostBootsFromIsNotReset) {
    machine.only({"card2"});  // its second port sees no target
    const struct {
        u32 on;
        u32 bios_off, selectable;
        base::Wwn device;
        bool boots;
    } cases[] = {
        {1, 1, 1, kDisk, false},
        {1, 0, 1, {}, false},
        {0, 0, 0, {}, false},
        {1, 0, 0, kDisk, true},
    };
    for (const auto& c : cases) {
        change(c.on, [&](NvramImage& image) {
            image.set(DisableBios, c.bios_off);
            image.set(SelectableBoot, c.selectable);
            image.set_name(Alt3BootName, c.device);
        });
        SDMDevice& first = port(0);
        ASSERT_EQ(updateNVRam(first, held_nvram(first), Preserve::Identity), kSuccess);
        EXPECT_EQ(machine.calls("SDUpdateNVRam").at(0).option, c.boots ? "1" : "0");
        EXPECT_EQ(IsNoRebootRequired(), !c.boots);
    }
}

TEST_F(Nvram, BootingFromAnyDeviceOrOverIscsiCounts) {
    machine.only({"card4", "card11"});
    change(0, [](NvramImage& image) {
        image.set(DisableBios, 0);
        image.set(SelectableBoot, 1);
    });
    EXPECT_TRUE(IsConfigureToBootFromSAN(port(1)));

    SDMDevice& converged = port(2);
    EXPECT_FALSE(IsConfigureToBootFromSAN(converged));
    std::vector<u8> region;
    ASSERT_EQ(GetOptionROMRegionData(converged, region, kRegionIscsiParameters), kSuccess);
    region.at(945 + 1024) = 2;  // the second port's mode
    ASSERT_EQ(AppUpdateOptionRomEx2(converged, region, kRegionIscsiParameters, true), SDM_OK);
    EXPECT_TRUE(IsConfigureToBootFromSAN(converged));
}
