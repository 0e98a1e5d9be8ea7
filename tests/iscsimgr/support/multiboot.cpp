#include "tests/iscsimgr/support/multiboot.h"

std::vector<u8> multiboot_file(Family family) {
    support::ImageSpec image = support::image_for(family);
    support::shrink(image);
    return support::build(image);
}

void Iscsi::expect_multiboot_update(const IscsiPort& port, Family family) {
    static std::vector<u32> steps;
    steps.clear();
    set_features(0, kAllUpdates);
    const u32 handle = open(port);
    const std::string path = write("multiboot", multiboot_file(family));
    InitFwControlBlock before{}, after{};
    ASSERT_EQ(SDGetInitFWFlash(handle, &before), ISCSI_OK);
    EXPECT_NE(SDValidateCardFlashiSCSI(handle, path.c_str()), ISCSI_OK);

    ASSERT_EQ(SDUpdateiSCSIFWv2(handle, path.c_str(), ISCSI_UPDATE_FIRMWARE,
                                [](u32 step) { steps.push_back(step); }),
              ISCSI_OK);
    for (u32 step : {1, 3, 8, 10}) EXPECT_EQ(std::ranges::count(steps, step), 1) << step;
    EXPECT_EQ(SDValidateCardFlashiSCSI(handle, path.c_str()), ISCSI_OK);
    EXPECT_EQ(SDChecksumBootCode(handle), ISCSI_OK);

    SubcomponentVersions in_file, on_card;
    ASSERT_EQ(SDGetFileFlashVersions(&in_file, path.c_str()), ISCSI_OK);
    ASSERT_EQ(SDGetCNACardVersions(handle, &on_card), ISCSI_OK);
    EXPECT_STREQ(on_card.NICFirmwareVersion, in_file.NICFirmwareVersion);
    EXPECT_STREQ(on_card.iSCSIBiosBoot, in_file.iSCSIBiosBoot);
    IscsiBootVersions boot;
    EXPECT_EQ(SDGetiSCSIBootVersions(handle, &boot), ISCSI_OK);
    EXPECT_STREQ(boot.Bios, "03.12");

    ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
    HbaPortalProperty portal;
    ASSERT_EQ(SDGetHbaDevicePortalPropertyiSCSI(handle, 0, &portal), ISCSI_OK);
    EXPECT_STREQ(portal.FWVersion, "3.12.45");
    ASSERT_EQ(SDGetInitFWFlash(handle, &after), ISCSI_OK);
    EXPECT_EQ(std::memcmp(&before, &after, sizeof after), 0);
}
