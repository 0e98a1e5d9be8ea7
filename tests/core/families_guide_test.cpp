// The guide to the adapter families says of each model what the tables of chips and boards say.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "base/file.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/board/board_table.h"

namespace {

struct Row {
    std::set<std::string> chips, models;
    std::string flash_reset, nvram_reset, update_words, factory_switch;
};

std::set<std::string> words(const std::string& cell) {
    std::set<std::string> found;
    for (std::string_view word : base::tokens(cell, " ")) found.emplace(word);
    return found;
}

std::vector<Row> rows_of_guide() {
    std::vector<Row> rows;
    for (const std::string& line : base::split(base::file::read_text(FAMILIES_GUIDE).value(), '\n')) {
        const auto cells = base::split(line, '|');
        if (cells.size() < 8 || cells[3].find("VK") == std::string::npos) continue;
        auto cell = [&](std::size_t number) { return std::string(base::trim(cells[number])); };
        rows.push_back({words(cells[2]), words(cells[3]), cell(4), cell(5), cell(6), cell(7)});
    }
    return rows;
}

const char* reset_text(bool never, bool spares_san) {
    return never ? "no" : spares_san ? "unless booted from" : "yes";
}

std::string words_of(std::span<const u8> model_types) {
    constexpr const char* kWords[] = {"",         "`--92xx`", "`--93xx`", "`--94xx` `--67xx`", "`--65xx`",
                                      "`--66xx`", "",         "`--675x`", "`--68xx`"};
    std::string text;
    for (u8 type : model_types)
        if (type) text += (text.empty() ? "" : " ") + std::string(kWords[type]);
    return text;
}

std::string switch_of(FactoryFamily family) {
    switch (family) {
        case kFactoryOrvell:
            return "`-orv`";
        case kFactoryR7V:
            return "`-r7v`";
        case kFactoryJ9:
            return "`-j9`";
        case kFactoryBreska:
            return "`-brk`";
        case kFactoryTamber:
            return "`-tmb`";
        default:
            return "";
    }
}

}  // namespace

TEST(FamiliesGuide, SaysOfEachModelWhatTheProgramDoes) {
    const std::vector<Row> rows = rows_of_guide();
    std::set<std::string> known, told;
    for (const Row& row : rows) told.insert(row.models.begin(), row.models.end());
    for (const Board& board : BoardTable) {
        const Chip& chip = chip_of(board.device);
        const bool has_commands = &chip != &all_chips().back();
        if (!has_commands && board.vendor == MakerPciVendorId) continue;  // VKE6530
        known.insert(board.model);
        const auto row =
            std::ranges::find_if(rows, [&](const Row& one) { return one.models.contains(board.model); });
        ASSERT_NE(row, rows.end()) << board.model;
        if (!has_commands) continue;  // R7
        EXPECT_TRUE(row->chips.contains(base::format("%04X", board.device))) << board.model;
        EXPECT_EQ(row->flash_reset, reset_text(chip.nvram.never_reset, chip.flash.spares_san)) << board.model;
        EXPECT_EQ(row->nvram_reset, reset_text(chip.nvram.never_reset, true)) << board.model;
        EXPECT_EQ(row->update_words, words_of(chip.flash.model_types)) << board.model;
        EXPECT_EQ(row->factory_switch, switch_of(chip.flash.factory)) << board.model;
    }
    EXPECT_EQ(told, known);
}
