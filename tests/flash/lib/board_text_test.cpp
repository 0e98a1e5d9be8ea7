// Board configuration texts: what they may say, and what they change on an adapter.
#include "flash/lib/board_text.h"

#include <gtest/gtest.h>

#include "base/checksum.h"
#include "sim/machine/chip/areas.h"
#include "tests/flash/lib/flash_adapter.h"

namespace {

// The width of a field comes from the upper limit of its range, read as hexadecimal with a
// trailing h and as decimal without: FFFFh gives 16 bits, 15 gives 4. Values are hexadecimal with
// or without 0x or h, so 77 is 0x77.
constexpr char kText[] =
    "; a board\n\n"
    "DEVICE_ID_A [0-FFFFh] = 9115\n"
    "SUBVEND_SUBDEV_A [0-FFFFFFFFh] = 0x0B01C04A\n"
    "FLAG_A [0-1] = 1\n"
    "FLAG_B[0-7] = 5\n"
    "PAD_A [0-15]=Ah\n"
    "MAC_ADDRESS_0 [0-FFh] = 77\n"
    "WORD_A [0-FFFFFFFFh] = 12345678\n"
    "CHECKSUM [0-FFFFFFFFh] = 1";  // the last digit counts too

// Fills region 0x71 with 0xEE, so that a byte a text did not write is recognised by that value.
struct Board : FlashAdapter {
    explicit Board() : FlashAdapter(0x9115) {
        std::vector<u8> region(4096, 0xEE);
        base::store_le32(region, 296, 0x12345678);
        base::store_le32(region, 4092, 0);  // it has no checksum
        give(0x71, region);
    }
    CVFU_STATUS change(std::string_view text) {
        return cvfuUpdateBoardConfigData(this, device, 0x0B01, 0xC04A, static_cast<int>(text.size()),
                                         text.data());
    }
    CVFU_STATUS replace(std::string_view text) {
        return cvfuReplaceBoardConfigData(this, device, static_cast<int>(text.size()), text.data());
    }
};

}  // namespace

TEST(BoardText, FieldsFollowEachOther) {
    std::vector<DATFILE_ENTRY_T> items;
    ASSERT_EQ(parseBoardConfigBuffer(kText, items), 0);
    // A field starts at the bit behind the one before it. The ids take 2 + 4 bytes, then FLAG_A
    // has bit 0 of byte 6, FLAG_B bits 1 to 3 and PAD_A bits 4 to 7, which brings the next field
    // to byte 7.
    const u32 expected[][4] = {
        // byte, bit, width, value
        {0, 0, 16, 0x9115}, {2, 0, 32, 0x0B01C04A}, {6, 0, 1, 1},           {6, 1, 3, 5},
        {6, 4, 4, 10},      {7, 0, 8, 0x77},        {8, 0, 32, 0x12345678}, {12, 0, 32, 1},
    };
    ASSERT_EQ(items.size(), std::size(expected));
    for (std::size_t i = 0; i < items.size(); ++i) {
        EXPECT_EQ(items[i].byteOffset, expected[i][0]) << items[i].ID;
        EXPECT_EQ(items[i].bitOffset, expected[i][1]) << items[i].ID;
        EXPECT_EQ(items[i].bits, expected[i][2]) << items[i].ID;
        EXPECT_EQ(items[i].value, expected[i][3]) << items[i].ID;
    }
    EXPECT_EQ(items[3].ID, "FLAG_B");
}

TEST(BoardText, FaultyLinesAreRefused) {
    std::vector<DATFILE_ENTRY_T> items;
    // Refused in turn: a missing bracket or name, a range that does not begin at 0, a limit that
    // is not one less than a power of two, hexadecimal digits in lower case or without h, a limit
    // far too large, no equals sign, no value.
    for (const char* line :
         {"A 0-1] = 1", "[0-1] = 1", "  [0-1] = 1", "A [0-1 = 1", "A [1-3] = 1", "A [0-6] = 1",
          "A [0-fh] = 1", "A [0-F] = 1", "A [0-FFFFFFFFFFFFFFFFFFFh] = 1", "A [0-1] 1", "A [0-1] = "})
        EXPECT_EQ(parseBoardConfigBuffer(line, items), CVFU_INVALID_IMAGE) << line;
    EXPECT_EQ(parseBoardConfigBuffer("; nothing\n", items), 0);
    // The calls share this vector, so it also shows that no field of a refused line is left in it.
    EXPECT_TRUE(items.empty());
}

TEST(BoardText, ChangesTheFieldsOfItsAdapter) {
    Board board;
    ASSERT_EQ(board.change(kText), 0);
    base::Bytes region = board.regions[0x71];
    EXPECT_EQ(base::load_le16(region, 0), 0xEEEE);  // ids and addresses stay the adapter's
    EXPECT_EQ(region[7], 0xEE);
    EXPECT_EQ(region[6], 1 | 5 << 1 | 10 << 4);
    EXPECT_EQ(base::load_le32(region, 8), 0x12345678u);
    // The text says CHECKSUM = 1, but what gets written there is the value that brings the sum to
    // zero.
    EXPECT_EQ(base::sum32(region), 0u);

    ASSERT_EQ(board.replace("WORD_A [0-FFFFFFFFh] = 1\nCHECKSUM [0-FFFFFFFFh] = 0\n"), 0);
    EXPECT_EQ(base::load_le32(board.regions[0x71], 0), 1u);
    EXPECT_EQ(base::sum32(board.regions[0x71]), 0u);
}

TEST(BoardText, TheRegionSumsToZeroWhereverItsChecksumStands) {
    std::string fields = "DEVICE_ID_A [0-FFFFh] = 9115\nSUBVEND_SUBDEV_A [0-FFFFFFFFh] = 0B01C04A\n";
    // The ids end at byte 6, and each round puts one byte more behind them, so CHECKSUM starts at
    // 6, 7, 8 and 9 and meets each alignment to the 32-bit words of the sum.
    for (int shift = 0; shift < 4; ++shift, fields += "A [0-FFh] = 9C\n") {
        Board board;
        ASSERT_EQ(board.change(fields + "CHECKSUM [0-FFFFFFFFh] = 0\n"), 0);
        EXPECT_EQ(base::sum32(board.regions[0x71]), 0u) << shift;
    }
    Board board;
    EXPECT_EQ(board.change(fields + "CHECKSUM [0-FFh] = 0\n"), CVFU_INVALID_IMAGE);
    EXPECT_TRUE(board.written().empty());
}

// A text of all that a new board has, with one value changed.
TEST(BoardText, DescribesAWholeBoard) {
    FlashAdapter adapter(0x9120);
    sim::Area board = sim::new_board_configuration(adapter.chip);
    // The place of a field follows from the widths before it, so a gap in the description would
    // shift all that comes behind.
    std::vector<sim::Field> fields =
        sim::without_gaps(board.fields, static_cast<u32>(board.image.size()), 32);
    for (sim::Field& field : fields) {
        if (field.byte == 0) field.name = "DEVICE_ID_0";  // ids are compared, not written
        if (field.name == "Subsystem ids at 380") field.name = "SUBVEND_SUBDEV_0";
        if (field.name == "Checksum") field.name = "CHECKSUM";
    }
    std::vector<u8> described = board.image;
    base::store_le32(described, 0, adapter.device);
    base::store_le32(described, 260, 533);
    std::string text = sim::template_text(described, fields, sim::Radix::Hexadecimal);

    std::vector<u8> expected = adapter.regions[0x71];
    base::store_le32(expected, 260, 533);
    // The old checksum must be 0 while the region is summed, or it would count in the new one.
    base::store_le32(expected, 4092, 0);
    base::store_le32(expected, 4092, -base::sum32(expected));
    EXPECT_EQ(cvfuUpdateBoardConfigData(&adapter, adapter.device, adapter.chip.subdevice,
                                        adapter.chip.subvendor, static_cast<int>(text.size()), text.data()),
              0);
    EXPECT_EQ(adapter.regions[0x71], expected);
}

TEST(BoardText, ARegionOfAnyLengthIsSoundWhenItSumsToZero) {
    for (std::size_t length : {1024, 4096, 8192, 20480, 65536}) {
        SCOPED_TRACE(length);
        Board board;
        std::vector<u8> region(length, 0xEE);
        base::store_le32(region, 64, 0);
        base::store_le32(region, 64, -base::sum32(region));
        board.give(0x71, region);
        EXPECT_EQ(board.change(kText), 0);
        // Starts from what the first change wrote, so that result must itself pass as sound.
        EXPECT_EQ(board.change(kText), 0);
        EXPECT_EQ(base::sum32(board.regions[0x71]), 0u);

        ++region[100];
        // The first has a sum of 1 instead of 0. The region of zeros does sum to zero and is
        // refused all the same.
        for (const std::vector<u8>& damaged :
             {region, std::vector<u8>(length, 0xFF), std::vector<u8>(length)}) {
            board.give(0x71, damaged);
            EXPECT_EQ(board.change(kText), CVFU_NOT_COMBINED);
            EXPECT_EQ(board.regions[0x71], damaged);
        }
    }
}

TEST(BoardText, IsWrittenWholeOrNotAtAll) {
    const std::string ids = "DEVICE_ID_A [0-FFFFh] = 9115\nSUBVEND_SUBDEV_A [0-FFFFFFFFh] = 0B01C04A\n";
    const std::string sum = "CHECKSUM [0-FFFFFFFFh] = 0\n";
    // In the fifth case A takes bits 0 to 2 of byte 6, so B would need bits 3 to 8 and cross into
    // byte 7.
    const struct {
        std::string text;
        CVFU_STATUS status;
    } cases[] = {
        {"", CVFU_INVALID_IMAGE},
        {sum, CVFU_WRONG_IMAGE},
        {"DEVICE_ID_A [0-FFFFh] = 9120\nSUBVEND_SUBDEV_A [0-FFFFFFFFh] = 0B01C04A\n" + sum, CVFU_WRONG_IMAGE},
        {ids + "A [0-1] = 1\n", CVFU_INVALID_IMAGE},  // no checksum
        {ids + "A [0-7] = 1\nB [0-3Fh] = 1\n" + sum,
         CVFU_INVALID_IMAGE},  // six bits from the middle of a byte
        {ids + "A [0-FFFFFFFFFFFFFFFFh] = 1\n" + sum, CVFU_INVALID_IMAGE},
    };
    for (const auto& c : cases) {
        Board board;
        EXPECT_EQ(board.change(c.text), c.status) << c.text;
        EXPECT_TRUE(board.written().empty());
    }
    Board board;
    // CHECKSUM would start at byte 2, which replace refuses, while change takes one at byte 6.
    EXPECT_EQ(board.replace("A [0-FFFFh] = 1\n" + sum), CVFU_INVALID_IMAGE);
    // The ids and 1024 words come to 6 + 4096 = 4102 bytes, more than the 4096 of the region.
    std::string past_the_end = ids;
    for (int i = 0; i < 1024; ++i) past_the_end += "A [0-FFFFFFFFh] = 1\n";
    EXPECT_EQ(board.change(past_the_end + sum), CVFU_INVALID_IMAGE);
    board.fails = HostCall{HostCall::Write, 0x71};
    EXPECT_EQ(board.change(kText), 1);
    // The write is still set to fail, but the layout is needed first, so the missing row decides
    // the answer.
    board.layout.clear();
    EXPECT_EQ(board.change(kText), CVFU_NO_REGION);
}
