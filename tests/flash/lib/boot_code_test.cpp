// Chains of boot images: whom they are for, their versions, and rewriting them for an adapter.
#include <gtest/gtest.h>

#include "base/rom.h"
#include "flash/lib/boot_images.h"
#include "flash/lib/rom_chain.h"
#include "sim/machine/chip/boot.h"
#include "tests/flash/lib/logged.h"
#include "tests/support/cards.h"

namespace {

constexpr bool kEngine = FLASH_ENGINE_VARIANT;

// Where the images and their data structures lie: BIOS, FCode, EFI.
constexpr std::size_t kImage[] = {0, 0x1000, 0x1400}, kEnd = 0x1800;
// Offsets from the start of the chain, not of each image. The tests reach fields from here: the
// device id at +6, the image length in units of 512 bytes at +16, the version at +18 and the code
// type at +20.
constexpr std::size_t kData[] = {0x58, 0x101C, 0x141C};

std::vector<u8> chain(u16 device) {
    sim::ChipFacts chip = support::card_with(device);
    chip.bios = chip.fcode = chip.efi = "3.12";
    return sim::new_boot_code(chip, device);
}

}  // namespace

TEST(BootCode, EndsBehindItsLastImage) {
    std::vector<u8> code = chain(0x9120);
    EXPECT_EQ(cvfuGetBootCodeEnd(code.data()), code.data() + kEnd);
    const struct {
        std::size_t at;
        u8 value;
    } faults[] = {
        {kImage[1], 0}, {kData[1], 'X'}, {kData[1] + 20, 4}, {kData[1] + 16, 0}, {kData[1] + 16, 200}};
    // Each fault sits in the FCode image and is enough alone to leave the walk incomplete. A
    // length of 200, for one, means 200 * 512 = 102400 bytes, far past the end at 0x1800.
    for (const auto& fault : faults) {
        std::vector<u8> broken = code;
        broken[fault.at] = fault.value;
        base::RomWalk walk(broken);
        while (walk.next()) continue;
        EXPECT_FALSE(walk.complete()) << fault.at;
    }
    base::store_le16(code, kData[1] + 6, 1);  // product data, not a driver
    EXPECT_EQ(cvfuGetBootCodeEnd(code.data()), nullptr);
}

TEST(BootCode, OnlyAnEfiDriverOfAnotherGenerationIsRefusedForNics) {
    const struct {
        std::size_t image;
        u16 device;
        int nic, fcoe;
    } cases[] = {
        {0, 0x9115, 1, 1}, {0, 0x6410, 1, 1}, {1, 0x6410, 1, 1},
        {2, 0x9130, 1, 1}, {2, 0x6410, 0, 1}, {2, 0x6620, 1, 1},
    };
    // A foreign device id passes in the BIOS and the FCode. In the EFI driver 0x6410 is refused
    // for NICs and taken for FCoE, while 0x9130 and 0x6620 pass both.
    for (const auto& c : cases) {
        std::vector<u8> code = chain(0x9115);
        base::store_le16(code, kData[c.image] + 6, c.device);
        EXPECT_EQ(cvfuValidateNICPciHeaders(code.data(), 0x9115), c.nic) << c.device;
        EXPECT_EQ(cvfuValidateFCoEPciHeaders(code.data(), 0x9115), c.fcoe) << c.device;
    }
}

TEST(BootCode, VersionsAreFiledByProtocol) {
    std::vector<u8> code = chain(0x9115);
    // The two bytes of this word become major and minor, so 0x0312 gives a minor of 0x12, which is
    // 18. The EFI driver still has the 3.12 of chain and gives 12.
    base::store_le16(code, kData[0] + 18, 0x0312);
    MultibootVersions versions = {};
    const u16 nic = kEngine ? 0x8000 : 0, unknown = 3;
    EXPECT_EQ(cvfuGetImageBootVersions(code.data(), &versions, nic), 0);
    EXPECT_EQ(versions.NewPxeBootVersionMajor, 3);
    EXPECT_EQ(versions.NewPxeBootVersionMinor, 0x12);
    EXPECT_EQ(versions.NewNicEfiVersionMinor, 12);
    versions = {};
    EXPECT_EQ(cvfuGetImageBootVersions(code.data(), &versions, unknown), 4);
    EXPECT_EQ(versions.NewPxeBootVersionMajor, 0);
    // The refused call left the PXE version at 0, so the 3 below comes from the next call: it
    // fails, yet what it stored before the broken image stays.
    code[kImage[1]] = 0;
    EXPECT_EQ(cvfuGetImageBootVersions(code.data(), &versions, nic), 3);
    EXPECT_EQ(versions.NewPxeBootVersionMajor, 3);  // read before
}

#if FLASH_ENGINE_VARIANT
TEST(BootCode, TheEngineReadsByDeviceAndFilesFcoeAsFibreChannel) {
    std::vector<u8> code = chain(0x9120);
    MultibootVersions versions = {};
    EXPECT_EQ(cvfuGetR7VImageBootVersions(code.data(), &versions, 0x9120), 0);
    EXPECT_EQ(versions.NewBiosVersionMajor, 3);
    EXPECT_EQ(versions.NewEFIVersionMajor, 3);
    versions = {};
    // The device argument decides where versions go, not the ids in the images: this chain was
    // made for 0x9120, yet its EFI version is filed under FCoE.
    EXPECT_EQ(cvfuGetOrvellImageBootVersions(code.data(), &versions, 0x9135), 0);
    EXPECT_EQ(versions.NewBiosVersionMajor, 3);
    EXPECT_EQ(versions.NewFCoEEFIVersionMajor, 3);
    EXPECT_EQ(versions.NewEFIVersionMajor, 0);
    for (u16 device : {0x9120, 0x9150})
        EXPECT_EQ(cvfuGetOrvellImageBootVersions(code.data(), &versions, device), 4);
}
#endif

TEST(BootCode, IsRewrittenForAnAdapter) {
    std::vector<u8> code = chain(0x9135);
    code[20] = 7;
    EXPECT_EQ(cvfuUpdateAllPciHeaders(code.data(), 0xC04A, 0x0B01, 0x9140, "A model name of many letters"),
              0);
    EXPECT_EQ(code[20], 7);  // Orvell images keep their type code
    EXPECT_EQ(base::load_le16(code, 42), 0x9140);
    // The model name is cut after 17 characters and a space follows. The field has 19 bytes from
    // 68, so byte 87 is the first behind it and must keep its value.
    EXPECT_EQ(base::text_at(code, 68, 19), "A model name of m ");
    EXPECT_EQ(code[87], chain(0x9135)[87]);
    EXPECT_EQ(base::load_le16(code, kData[2] + 6), 0x9140);
    EXPECT_TRUE(cvfuComputeChecksum(0, code.data(), 0));
    EXPECT_EQ(cvfuValidate(code.data(), "9140", 0), 0);

    // Not made for other chips, and not through a broken chain.
    EXPECT_EQ(cvfuUpdateAllPciHeaders(chain(0x9135).data(), 0, 0, 0x9115, ""), 9);
    code[kImage[1]] = 0;
    EXPECT_EQ(cvfuUpdateAllPciHeaders(code.data(), 0, 0, 0x9140, ""), 22);
    // Looks only at the image its pointer stands on, so the broken FCode matters just in the call
    // below, which starts there.
    EXPECT_EQ(cvfuUpdateiSCSIPciHeaders(code.data(), 0, 0, 0x9140, ""), 0);
    EXPECT_EQ(cvfuUpdateiSCSIPciHeaders(code.data() + kImage[1], 0, 0, 0x9140, ""), 22);
}

TEST(BootCode, ABiosWithoutASizeIsNotRewritten) {
    // It could not take the adapter's settings either, which would show only between two writes.
    for (u8 size : {0, 0x11}) {
        std::vector<u8> code = chain(0x9120);
        // Byte 2 is the size in units of 512 bytes: 0x11 means 17 * 512 = 0x2200 bytes, more than
        // the whole chain of 0x1800.
        code[2] = size;
        code[64] = 0;  // for one chip, whose checksum nobody looks at
        EXPECT_EQ(cvfuUpdateAllPciHeaders(code.data(), 0xC04A, 0x0B01, 0x9120, ""), 12) << int{size};
    }
}

TEST(BootCode, CommonBiosesFitTheAdaptersOfTheirType) {
    const struct {
        const char* chip;
        u8 type;
        int status;
    } cases[] = {
        {"6440S", 33, 0}, {"6440S", 29, 10}, {"6440", 29, 0},  {"6440", 33, 10}, {"6410", 31, 10},
        {"6410", 21, 0},  {"7810", 31, 0},   {"7810", 21, 10}, {"9120", 50, 10}, {"9120", 51, 0},
        {"9130", 7, 10},  {"9140", 31, 0},   {"9150", 64, 0},  {"6620", 49, 10}, {"6620", 50, 0},
        {"9510", 49, 0},  {"9510", 41, 10},  {"1234", 21, 10},
    };
    for (const auto& c : cases) {
        std::vector<u8> code = chain(0x9120);
        code[20] = c.type;
        code[0x100] ^= 0x80;  // no longer what the checksum says
        // The type is judged before the checksum: a BIOS that does not fit gets 10 even when
        // damaged, and one that fits gets 12 until its sum is set again.
        EXPECT_EQ(cvfuValidate(code.data(), c.chip, 0), c.status ? c.status : 12) << c.chip;
        cvfuComputeChecksum(1, code.data(), 0);
        EXPECT_EQ(cvfuValidate(code.data(), c.chip, 0), c.status) << c.chip << " " << int{c.type};
    }
    // A BIOS for one chip names it, and its checksum is not looked at.
    std::vector<u8> code = chain(0x9120);
    code[64] = 0;
    EXPECT_EQ(cvfuValidate(code.data(), "9120", 0), 0);
    EXPECT_EQ(cvfuValidate(code.data(), "9130", 0), 10);
}

TEST(BootCode, LocatorIsSoundToTheLastBit) {
    std::vector<u8> code = chain(0x9120);
    sim::append_locator(code, 0x3F0000);
    // Taken after the append, which can move the bytes of the vector.
    u8* locator = code.data() + kEnd;
    EXPECT_TRUE(cvfuValidateFLTLocator(locator));
    EXPECT_TRUE(cvfuValidateR7VFLTLocator(locator));
    for (std::size_t bit = 0; bit < 128; ++bit) {
        // % binds tighter than <<, so this flips one of the 128 bits. The same line below flips it
        // back, which keeps a single bit wrong at a time.
        locator[bit / 8] ^= static_cast<u8>(1 << bit % 8);
        EXPECT_FALSE(flash::has_good_locator(flash::kLibraryRules, code)) << bit;
        locator[bit / 8] ^= static_cast<u8>(1 << bit % 8);
    }
    base::store_le32({locator, 16}, 4, 0x3F1000);
    // The sum runs over all 8 words, its own among them, so that word must be 0 first. The locator
    // then agrees with its sum again, and only the R7V check refuses it, for the changed word at
    // 4.
    base::store_le16({locator, 16}, 14, 0);
    base::store_le16({locator, 16}, 14, cvfuHLPR_Sum16(locator, 8));
    EXPECT_TRUE(cvfuValidateFLTLocator(locator));
    EXPECT_FALSE(cvfuValidateR7VFLTLocator(locator));
}

TEST(BootCode, TheEnginesLogTellsHowFarEachImageGot) {
    std::vector<u8> code = chain(0x9120);
    // The walk ends here: the BIOS gives four lines, the FCode three, and the EFI image none.
    code[kData[1]] = 'X';
    EXPECT_EQ(logged([&] { flash::has_good_locator(flash::kEngineRules, code); }),
              "IsThisPciImage: 0x55aa\n"
              "IsThisPciImage: PCI header OK\n"
              "IsThisPciImage: PCI signature OK\n"
              "IsThisPciImage: return 1\n"
              "IsThisPciImage: 0x55aa\n"
              "IsThisPciImage: PCI header OK\n"
              "IsThisPciImage: return 0\n");
    EXPECT_EQ(logged([&] { flash::has_good_locator(flash::kLibraryRules, code); }), "");
}

TEST(BootCode, ABiosFileHasItsSizeAndAGoodChecksum) {
    std::vector<u8> file = chain(0x9120);
    EXPECT_FALSE(flash::isBIOSImage(file));
    // Zeros add nothing to a sum, so the checksum stays good and only the length was wrong before.
    file.resize(0x20000);
    EXPECT_TRUE(flash::isBIOSImage(file));
    for (int outside : {-1, 0x1FFFF, 0x20001}) EXPECT_FALSE(flash::isBIOSImage(file, outside)) << outside;
    file[100] ^= 1;
    EXPECT_FALSE(flash::isBIOSImage(file));
}
