// What the library tells of files and adapters: versions, adapters that a file is for, boot settings.
#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>

#include "tests/flash/lib/flash_adapter.h"

using namespace support;

namespace {

constexpr bool kEngine = FLASH_ENGINE_VARIANT;

CVFU_FW_IMAGE_VERSIONS versions_of(const std::vector<u8>& file, CVFU_STATUS expected = 0) {
    CVFU_FW_IMAGE_VERSIONS versions;
    EXPECT_EQ(cvfuGetFirmwareImageVersion(&versions, static_cast<int>(file.size()), file.data()), expected);
    return versions;
}

struct Supported {
    CVFU_STATUS status;
    std::vector<u32> devices;
    std::string chips;
};
Supported supported(const std::vector<u8>& file) {
    CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY* list = nullptr;
    u32 count = 0;
    char* chips = nullptr;
    CVFU_STATUS status = cvfuGetFirmwareImageSupportedAdaptersV3(&list, &count, &chips, file.data(),
                                                                 static_cast<u32>(file.size()));
    Supported result = {status, {}, chips ? chips : ""};
    for (u32 i = 0; i < count; ++i) result.devices.push_back(list[i].deviceID);
    std::free(list);
    std::free(chips);
    return result;
}

}  // namespace

TEST(Versions, AreReadFromAFile) {
    ImageSpec spec = image_for(Family::R7V);
    for (ComponentSpec& component : spec.components) component.version = {0x31, 0x1A, 3};
    CVFU_FW_IMAGE_VERSIONS versions = versions_of(build(spec));
    EXPECT_STREQ(versions.MultiBootVersion, "5.02.07");
    EXPECT_STREQ(versions.MultiBootVersionF2, "5.2.7");
    EXPECT_STREQ(versions.NICFirmwareVersion, "49.26.03");
    EXPECT_STREQ(versions.PegTune, "49.26.3");
    EXPECT_STREQ(versions.NicBiosBoot, "3.0.1.1a");
    EXPECT_STREQ(versions.NicFCodeBoot, kEngine ? "49.26" : "3.0.1.1a");
    EXPECT_STREQ(versions.iSCSIEFIBoot, kEngine ? "49.26" : "3.1.1a");
    EXPECT_STREQ(kEngine ? versions.FCBiosBoot : versions.FCoEBiosBoot, "49.26");
    EXPECT_STREQ(kEngine ? versions.FCoEBiosBoot : versions.FCBiosBoot, "");

    // A bad component leaves the package's version alone.
    std::vector<u8> file = build(spec);
    ++file.back();
    versions = versions_of(file);
    EXPECT_STREQ(versions.MultiBootVersion, "5.02.07");
    EXPECT_STREQ(versions.PegTune, "");
    file[0] = 'X';
    versions_of(file, CVFU_INVALID_LAYOUT);
}

TEST(Versions, AreReadFromAFileOfFirmwareAlone) {
    std::vector<u8> file(0xC0002, 0xFF);
    base::store_text(file, 0xBFFC0, "VMBV\x03\x02\x01");
    EXPECT_STREQ(versions_of(file).MultiBootVersion, "3.02.01");
    file.pop_back();
    versions_of(file, CVFU_INVALID_LAYOUT);
}

TEST(Versions, AreReadFromAnAdapterRegionByRegion) {
    FlashAdapter adapter(0x9130);
    ImageSpec spec = image_for(Family::Orvell);
    ASSERT_EQ(adapter.update(build(spec)), 0);
    base::store_text(adapter.regions[0x01], 100, "Firmware Version  5.04.02 $");
    base::store_text(adapter.regions[0xA4], 230, "Version 7.7.7 ");  // too far behind

    CVFU_FW_IMAGE_VERSIONS versions;
    auto read = [&] { return cvfuGetFlashVersions(&adapter, adapter.device, 1, &versions); };
    EXPECT_EQ(read(), 0);
    EXPECT_STREQ(versions.MultiBootVersion, "5.02.07");
    EXPECT_STREQ(versions.NICFirmwareVersion, "3.12.45");
    EXPECT_STREQ(versions.FCFirmwareVersion, "5.04.02");
    EXPECT_STREQ(versions.FCoEFirmwareVersion, "");
    EXPECT_STREQ(versions.NicBiosBoot, "0.0.3.c");
    EXPECT_STREQ(versions.FCBiosBoot, "3.43");  // of a new chip: no file has it for this card
    EXPECT_STREQ(versions.FCoEEFIBoot, "3.12");
    EXPECT_STREQ(versions.iSCSIBiosBoot, "3.12");
    EXPECT_STREQ(versions.BootLoader, "3.12.45");

    adapter.fails = HostCall{HostCall::Read, 0x4F};
    EXPECT_EQ(read(), 1);
    EXPECT_STREQ(versions.FCBiosBoot, "3.43");
    EXPECT_STREQ(versions.BootLoader, "");
    EXPECT_EQ(cvfuGetFlashVersions(&adapter, 0x9135, 1, &versions), CVFU_UNKNOWN_DEVICE);
    EXPECT_EQ(cvfuGetFlashVersions(&adapter, 0x9130, 1, nullptr), CVFU_INVALID_PARAMETER);
}

TEST(Versions, OfAHealthyAdapterAreReadWithoutAnErrorInTheLog) {
    FlashAdapter adapter(0x9115, 0x58);  // its firmware is not in the first chips' region
    CVFU_FW_IMAGE_VERSIONS versions;
    ASSERT_EQ(cvfuGetFlashVersions(&adapter, adapter.device, 1, &versions), 0);
    for (const std::string& line : adapter.log) EXPECT_FALSE(line.starts_with("3 ")) << line;
}

TEST(Versions, FollowTheUpdateOfEachCard) {
    for (u16 device : {0x9120, 0x9140, 0x6110, 0x9150}) {
        SCOPED_TRACE(device);
        FlashAdapter adapter(device);
        for (bool is_new : {true, false}) {
            CVFU_FW_IMAGE_VERSIONS versions;
            EXPECT_EQ(cvfuGetFlashVersions(&adapter, device, 0, &versions), 0);
            EXPECT_STREQ(versions.MultiBootVersion, is_new ? "2.14.06" : "5.02.07");
            EXPECT_STREQ(versions.NICFirmwareVersion, is_new ? "5.8.11" : "3.12.45");
            EXPECT_STREQ(versions.PegTune, is_new ? "5.8.11" : "3.12.45");
            ASSERT_EQ(adapter.update(build(image_for(adapter.family))), 0);
        }
    }
}

TEST(SupportedAdapters, AreThoseOfTheLabelledLists) {
    ImageSpec spec = image_for(Family::R7V);
    EXPECT_EQ(supported(build(spec)).devices, std::vector<u32>({0x9120}));
    EXPECT_EQ(supported(build(spec)).chips, "B0, C0");
    spec.card_lists = {{0, {{0x9127}}}, {1, {{0x9115}, {0x9120}}}, {2, {{0x9125}, {0x9115}}}};
    EXPECT_EQ(supported(build(spec)).devices, std::vector<u32>({0x9115, 0x9120, 0x9125}));

    spec = image_for(Family::Kallor);
    EXPECT_EQ(supported(build(spec)).chips, kEngine ? "A0, B0" : "A0, A1, B0");
    spec.components[0].chip_revision = 0x5C;
    spec.components[1].chip_revision = 0x61;
    EXPECT_EQ(supported(build(spec)).chips, kEngine ? "D0, A0, B0, 0x61" : "D0, A0, A1, B0, 0x61");
    spec.components.clear();
    EXPECT_EQ(supported(build(spec)).chips, "UNKNOWN");
    EXPECT_EQ(supported({1, 2, 3}).status, CVFU_INVALID_LAYOUT);
}

TEST(SupportedAdapters, AreNamedInPlainFibreChannelFirmware) {
    std::vector<u8> file(1000);
    base::store_text(file, 984, "KXP65xx Firmware");
    EXPECT_EQ(supported(file).devices, std::vector<u32>({0x6540, 0x6520}));
    EXPECT_EQ(supported(file).chips, "NA");
    base::store_text(file, 984, "KXP66xx-");
    EXPECT_EQ(supported(file).devices, std::vector<u32>({0x6620}));
    file.pop_back();
    EXPECT_EQ(supported(file).status, CVFU_INVALID_LAYOUT);
}

TEST(BootSettings, AreReadForEachPort) {
    FlashAdapter adapter(0x9115);
    for (u32 region : {0x65, 0x15, 0x17})
        adapter.give(region, std::vector<u8>(adapter.regions[region].size()));
    base::store_le16(adapter.regions[0x65], 0x7B0, 0x0312);
    base::store_le16(adapter.regions[0x65], 0xBB0, 0x0701);
    base::store_le16(adapter.regions[0x17], 0x100, 8);
    const struct {
        u32 port, flags;
        u8 mode, boot_from_san;
    } cases[] = {{0, 0, 0, 0}, {1, 0x0312, 3, 1}, {2, 0x0701, 4, 1}, {4, 0xFF00, 4, 1}};
    for (const auto& c : cases) {
        CVFU_BOOTINFO_T info;
        EXPECT_EQ(cvfuGetPortBootInfo(&adapter, 0x9115, c.port, &info), 0);
        EXPECT_EQ(info.ISCSIFlags, c.flags);
        EXPECT_EQ(info.ISCSIMode, c.mode);
        EXPECT_EQ(info.FCBFSEnabled, c.boot_from_san);
    }
    CVFU_BOOTINFO_T info;
    adapter.fails = HostCall{HostCall::Read, 0x65};  // the other settings are still read
    EXPECT_EQ(cvfuGetPortBootInfo(&adapter, 0x9115, 1, &info), 1);
    EXPECT_EQ(info.FCBFSEnabled, 1);
    adapter.layout.clear();
    EXPECT_EQ(cvfuGetPortBootInfo(&adapter, 0x9115, 1, &info), CVFU_NO_REGION);
}
