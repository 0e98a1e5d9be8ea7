#include <gtest/gtest.h>

#include "base/names.h"
#include "nicmgr/romimage/digests.h"
#include "nicmgr/romimage/listing.h"
#include "nicmgr/romimage/product_image.h"
#include "tests/support/folder.h"
#include "tests/support/rom_image.h"

using namespace nic;
using support::RomImageFile;

namespace {

constexpr BoardIdentity kBoard = {0x0702, 0x4076, 0x42, 1};

std::string printed(auto work) {
    testing::internal::CaptureStdout();
    work();
    return testing::internal::GetCapturedStdout();
}

// What is said when a file is refused; nothing when it gives an image.
std::optional<std::string> refusal(base::Bytes file) {
    static std::vector<u8> image(kR7FlashSize);
    bool built = false;
    const std::string said = printed([&] { built = genUnifiedFlash(file, image, kBoard); });
    return built ? std::nullopt : std::optional(said);
}

TEST(RomImage, TheFlashableProductOfTheBoardIsBuilt) {
    RomImageFile file;
    file.product().subsys_flash = 0x0B40;
    file.product().subvend_flash = 0x4B53;
    std::vector<u8> image(kR7FlashSize);
    ASSERT_TRUE(genUnifiedFlash(file.bytes(), image, kBoard));
    EXPECT_TRUE(
        std::ranges::equal(file.piece(DIR_SECT_FW), base::Bytes(image).subspan(file.kFirmwareAt, 0x1000)));
    EXPECT_TRUE(std::ranges::equal(sector_of(image, 0), sector_of(image, 63)));
    for (auto [offset, word] : {std::pair{0x404u, 256u},
                                {0x408, 600 << 16 | 4},
                                {0x40C, 0x1000},
                                {0x410, 0x1234},
                                {0x818, 0x0B404B53},
                                {0x83C, 0x00070202},
                                {0x840, 3}})
        EXPECT_EQ(base::load_le32(image, 0x3E8000 + offset), word) << offset;
    // MD5 of 64 KB of 0xFF, back to front.
    EXPECT_EQ(base::hex_pairs(base::Bytes(image).subspan(0x3E8000 + 16 * 20, 16), ""),
              "6BA85D720F3519541EBEA7FE6F9EB9EC");
}

TEST(RomImage, OlderFormatsHaveFewerFields) {
    RomImageFile file;
    file.product().subsys_flash = file.product().subvend_flash = 0x1111;
    const std::vector<u8> bytes = file.bytes();
    UnifiedRom rom = open_unified_rom(bytes, "").value();
    std::vector<u8> image(kR7FlashSize);
    for (auto [version, ids] : {std::pair{0x01000000u, 0x07024076u}, {0x01000001, 0x11111111}}) {
        rom.rdir.fhdr.fileVer = version;
        ASSERT_TRUE(buildProductImage(image, rom, rom.products.back()));
        EXPECT_EQ(base::load_le32(image, 0x3E8818), ids);
        EXPECT_EQ(base::load_le32(image, 0x3E8840), kErasedWord);
    }
}

TEST(RomImage, DamageAnywhereIsFound) {
    RomImageFile one;
    one.products = {one.product()};
    const std::vector<u8> good = one.bytes();
    const std::pair<std::size_t, const char*> cases[] = {
        {37, "readDirectory() -- Top file header MD5 mismatch"},
        {451, "Directory table MD5 mismatch"},
        {452, "Product Table failed MD5 check"},
        {452 + 220, "Data Table for section 'crbinit0' failed MD5."},
        {923, "pxe section for [R7 VKE7120 B2] not found in unified image."},
        {924, "crbinit0 section for [R7 VKE7120 B2] failed MD5"},
        {good.size() - 1, "String table failed MD5 check"},
    };
    for (auto [offset, message] : cases) {
        std::vector<u8> damaged = good;
        damaged[offset] ^= 1;
        EXPECT_NE(refusal(damaged).value_or("").find(message), std::string::npos) << message;
        EXPECT_TRUE(refusal(base::Bytes(good).first(offset)));
    }
    EXPECT_FALSE(refusal(good));
}

TEST(RomImage, ASoundFileWithAnImpossibleProductIsRefused) {
    const std::function<void(RomImageFile&)> changes[] = {
        [](auto& file) { file.product().chiprev = 0x41; },
        [](auto& file) { file.product().piece(DIR_SECT_PXE).offs = kR7FlashSize - 511; },
        [](auto& file) { file.product().piece(DIR_SECT_PXE).offs = kNone; },
        [](auto& file) { file.product().piece(DIR_SECT_VPD).idx = 1; },
        [](auto& file) { file.product().piece(DIR_SECT_BOOTLD).idx = kNone; },
        [](auto& file) { file.product().digest_offs = kR7FlashSize - 0x800; },
        [](auto& file) { base::store_text(file.piece(DIR_SECT_FW), 0x1000 - 4, "x600"); },
    };
    for (const auto& change : changes) {
        RomImageFile file;
        change(file);
        EXPECT_TRUE(refusal(file.bytes())) << &change - changes;
    }
}

TEST(RomImage, VersionTags) {
    const std::pair<const char*, std::optional<u32>> cases[] = {{"........ REV=1.2.3b", 0x00030201},
                                                                {".... REV=0x10.010.9", 0x00090810},
                                                                {"......FW_REV=1.2.3", 0},
                                                                {" REV=1.2.3", 0},
                                                                {".......... REV=1.2", std::nullopt}};
    for (auto [text, version] : cases) EXPECT_EQ(getFirmwareVersion(base::bytes_of(text)), version) << text;
    EXPECT_EQ(version2string(romFileVersion()), "1.0.  2");
}

TEST(RomImage, ListingAndDumpShowWhatWasWritten) {
    setenv("TZ", "UTC", 1);
    const Folder folder;
    RomImageFile file;
    Strtab moved;
    productEntry copy = makeDuplicateProductEntry(file.products[1], file.strings.strbuf, moved);
    copy.piece(DIR_SECT_BRDCFG).idx = 0;
    ASSERT_TRUE(dumpUnifiedRom(file.pieces, {copy}, moved, folder / "rom", file.kBuildTime));
    EXPECT_EQ(printed([&] { EXPECT_TRUE(listRomProds(folder / "rom")); }),
              "Contents of ROM image " + folder / "rom" +
                  ".\n"
                  "Unified file was built on Wed Oct 22 17:47:01 2014\n\n"
                  " Chip:          Board:        Human Name:           FW Type:      Rev:  Flags:  \n" +
                  std::string(77, '-') +
                  "\n"
                  " R7             VKE7110       Dual port 10Gb        nic           B2    F\n");
    const std::string dump = printed([&] { EXPECT_TRUE(dumpProducts(folder / "rom")); });
    for (const char* line :
         {"*** R7 VKE7110 (B2) ***\n\n\tIdentification Information:\n\tflags         = 0x0001 : F\n",
          "\tdownloadName  = (null)\n\tsubsys        = 0x0701\n", "\tsubvend_flash = DNE\n",
          "\tbiosVer    = 2.2.7\n\tromFileVer = 1.0.2\n", "\tfirmware_offs = 0x050000\n",
          "\tpxe_idx       = DNE\n\n\tUnified ROM File Indices & Sizes:\n\tbrdcfg (findex, size)   = "
          "(0x00041c,     128)\n\n\n"})
        EXPECT_NE(dump.find(line), dump.npos) << line << dump;
    EXPECT_EQ(printed([&] { EXPECT_FALSE(listRomProds("/none")); }),
              "WARNING : listRomProds() -- failed to open input file '/none'.\n");
}

}  // namespace
