#include <gtest/gtest.h>

#include "port/bridge/counters.h"

namespace {

using Field = FieldTableEntry;

TEST(FieldTable, ShowsEachKindOfFieldUpToTheEndOfTheBlock) {
    const std::vector<FieldCodeEntry> bits = {{1, "up"}, {2, "fast"}, {4, "full"}};
    const FieldTable table = {{Field::kHeading, "Link"},
                              {Field::kCounter, "Count", "", 0, 2},
                              {Field::kCode, "Mode", "", 2, 1, {{1, "one"}, {-1, "other"}}},
                              {Field::kBitNames, "Set", "", 2, 1, bits},
                              {Field::kBitFlags, "Bits", "", 2, 1, {bits[0], bits[1]}},
                              {Field::kRawBytes, "Raw", "", 0, 2},
                              {Field::kText, "Name", "", 3, 2},
                              {Field::kCounter, "Cut", "", 4, 4},
                              {Field::kHeading, "Never"}};
    const u8 block[] = {1, 2, 5, 'o', 'k', 0};
    testing::internal::CaptureStdout();
    print_field_table(table, block);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "Link\n"
              "                Count: 513\n"
              "                 Mode: other\n"
              "                  Set: up full \n"
              "                  Bits-up: 0x1\n"
              "                      -fast: 0x0\n"
              "                  Raw: 0x02 0x01 \n"
              "                 Name: ok \n");
    EXPECT_EQ(Vestra_GetFieldEntry(table, block, "COUNT"), &table[1]);
    EXPECT_EQ(Vestra_GetFieldEntry(table, block, "Cut"), nullptr);
}

TEST(FieldTable, GivesSingleValuesThatTheBlockHolds) {
    const FieldTable table = {{Field::kHeading, "Link"},
                              {Field::kCounter, "Count", "", 0, 2},
                              {Field::kBitNames, "Set", "", 2, 1, {{1, "up"}, {2, "fast"}, {4, "full"}}},
                              {Field::kText, "Name", "", 3, 2},
                              {Field::kCode, "Mode", "", 5, 1, {{6, "six"}, {-1, "other"}}},
                              {Field::kCounter, "Cut", "", 6, 4}};
    const u8 block[] = {0xAB, 2, 5, 'o', 'k', 6, 7, 8, 9};
    const std::pair<u16, const char*> cases[] = {{0, "ab2"}, {1, ""}, {2, "up full "},
                                                 {3, "ok"},  {5, ""}, {6, ""}};
    for (const auto& [offset, text] : cases)
        EXPECT_EQ(Vestra_GetFieldData(table, block, offset), text) << offset;
    EXPECT_EQ(Vestra_PrintByteTableDataCode(table[4], block), "six");

    const Field whole{Field::kRawBytes, "", "", 0, 9};
    testing::internal::CaptureStdout();
    EXPECT_EQ(Vestra_GetRawData(whole, block, false), 9);
    EXPECT_EQ(Vestra_GetRawData(whole, block, true), 0);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "0xab 0x02 0x05 0x6f 0x6b 0x06 0x07 0x08 \n" + std::string(23, ' ') + "0x09 ");
}

TEST(FieldTable, CountersFillTheirBlocks) {
    for (auto [table, size] :
         {std::pair{&ASICPortStatTable(), 1528}, {&NSL_PORT_StatTable(), 408}, {&FCPortStatTable(), 192}})
        EXPECT_EQ(table->back().offset + 8, size);
}

}  // namespace
