/*
 * Checks the hand-made tables of chips and boards against one another and against the flash-update
 * library, then the answers that predicates and name functions give for a port. The table tests
 * walk the rows and count or look up ids, so that a wrong range, a wrong step or a duplicate
 * shows. The later tests make a bare port from a chip, a vendor and a subsystem id and need
 * neither a machine nor the device list.
 */
#include "core/board/board.h"

#include <gtest/gtest.h>

#include <map>

#include "core/board/board_lists.h"
#include "core/board/board_table.h"
#include "flash/lib/boot_images.h"

namespace {

// Vendor and subsystem stay zero where the chip alone is to decide.
SDMDevice port_of(u16 device, u16 vendor = 0, u16 subsystem = 0) {
    SDMDevice port;
    port.DeviceChipProperty.DeviceID = device;
    port.DeviceChipProperty.SubVendorID = vendor;
    port.DeviceChipProperty.SubSystemID = subsystem;
    return port;
}

// A row covers first to last in steps: 0x10 to 0x14 by 2 is (0x14 - 0x10) / 2 + 1 = 3 ids.
// AnyVendor is compared as a plain value, so its rows are counted only when AnyVendor is asked
// for.
int ids_in(BoardList list, u16 vendor, int answer) {
    int count = 0;
    for (const BoardListRow& row : BoardLists)
        if (row.list == list && row.vendor == vendor && row.answer == answer)
            count += (row.last - row.first) / row.step + 1;
    return count;
}

}  // namespace

// The tables are made by hand: these are the checks that a slip in a row does not pass.
TEST(BoardTables, ChipsAreFoundByTheirCode) {
    // A new key starts at 0, so the count before the increment is 0 only when a code is seen for
    // the first time.
    std::map<int, int> codes, devices;
    for (const Chip& chip : all_chips()) {
        EXPECT_EQ(codes[chip.code]++, 0) << chip.code;
        // 0 marks an unused place in a chip's list. The test before || keeps it out of the map,
        // where a second one would fail as a duplicate.
        for (u16 device : chip.devices) EXPECT_TRUE(device == 0 || devices[device]++ == 0) << device;
    }
}

// The flash-update library has a table of its own. What it makes for a chip, it must also take.
TEST(BoardTables, ChipsWhoseFlashIsUpdatedAreKnownToTheLibrary) {
    for (const Chip& chip : all_chips()) {
        if (chip.flash.method == FlashUpdateMethod::Unsupported ||
            chip.flash.method == FlashUpdateMethod::UnknownChip)
            continue;
        for (u16 device : chip.devices) {
            if (device == 0) continue;
            const std::string name = flash::chip_text(device);
            const flash::BootChip* known = flash::find_boot_chip(name);
            ASSERT_TRUE(known) << name;
            // Chips without this bit need no engine rule; the others need one that exists and also
            // accepts the chip's type.
            if (!(known->bios & flash::kEngineRules)) continue;
            const flash::BiosRule* rule = flash::find_bios_rule(flash::kEngineRules, name);
            EXPECT_TRUE(rule && rule->accepts(known->type)) << name;
        }
    }
}

TEST(BoardTables, AnIdBelongsToOneVendorAndOneBoard) {
    // One map serves all vendors, so an id may stand in BoardTable only once, whoever the vendor
    // is. The loops count with an int, because a u16 would wrap after 0xFFFF and never pass such a
    // last id.
    std::map<int, int> boards;
    for (const Board& board : BoardTable)
        for (int id = board.first; id <= board.last; id += board.step)
            EXPECT_EQ(boards[id]++, 0) << std::hex << id;
    for (const BoardListRow& row : BoardLists)
        for (int id = row.first; id <= row.last; id += row.step) {
            // A row for any vendor takes the vendor of the board it is compared with, so the id
            // alone decides.
            auto known = [&](const Board& board) {
                return board.has(row.vendor == AnyVendor ? board.vendor : row.vendor, static_cast<u16>(id));
            };
            EXPECT_TRUE(std::any_of(std::begin(BoardTable), std::end(BoardTable), known)) << std::hex << id;
        }
}

TEST(BoardTables, ListsHaveTheirLength) {
    // Each length is the number of ids that a list gives one vendor under one answer, summed over
    // its rows. A range that is one step too long changes it, and so does a wanted change, which
    // must then be made here too.
    const struct {
        BoardList list;
        u16 vendor;
        int answer, length;
    } lengths[] = {
        {BoardList::isRAVONHBA, MakerPciVendorId, 1, 13},
        {BoardList::isRAVONHBA, MakerPciVendorId, 2, 10},
        {BoardList::isCrovexAdapter, CrovexVendorId, 1, 3},
        {BoardList::isNorletRackholdHBA, MakerPciVendorId, 1, 8},
        {BoardList::isVornBladeServerHBA, VornVendorId, 1, 2},
        {BoardList::isVornBladeServerHBA, MakerPciVendorId, 1, 5},
        {BoardList::isMezzHBA, MakerPciVendorId, 1, 6},
        {BoardList::isMezzHBA, KeshVendorId, 1, 1},
        {BoardList::isMezzHBA, MakerPciVendorId, 2, 13},
        {BoardList::isMezzHBA, KeshVendorId, 2, 6},
        {BoardList::isMezzHBA, TarvoVendorId, 2, 2},
        {BoardList::isMezzHBA, VornVendorId, 2, 1},
        {BoardList::isMezzHBA, VornVendorId, 3, 3},
        {BoardList::isMezzHBA, MakerPciVendorId, 4, 9},
        {BoardList::isMezzHBA, CrovexVendorId, 4, 3},
        {BoardList::isMezzHBA, KeshVendorId, 4, 2},
        {BoardList::isMezzHBA, MakerPciVendorId, 5, 3},
        {BoardList::isMelvaneFeatureUnSupportedAdapters, MakerPciVendorId, 1, 4},
        {BoardList::hasSingleBIOSChip, MakerPciVendorId, 3, 17},
        {BoardList::isSingleBIOSChipOEM, OxaVendorId, 12, 2},
        {BoardList::isSingleBIOSChipOEM, VornVendorId, 12, 2},
        {BoardList::isTamber16GHBA, MakerPciVendorId, 1, 14},
        {BoardList::isDremin16GHBA, AnyVendor, 1, 4},
        {BoardList::isEDCUpdateSupported, MakerPciVendorId, 1, 10},
    };
    for (const auto& row : lengths)
        EXPECT_EQ(ids_in(row.list, row.vendor, row.answer), row.length) << static_cast<int>(row.list);
}

TEST(Board, IsKnownByChipMakerAndSubsystem) {
    // Chip, vendor and subsystem decide together: 0x0162 on chip 0x6320 is 0 for isTamberHBA but 2
    // for isDreminHBA. An answer can be more than yes or no: for Get4GbAnd8GbKXPType, chip 0x6620
    // is 4 with one board and 1 with another.
    const struct {
        const char* name;
        std::function<int(const SDMDevice&)> predicate;
        u16 device, vendor, subsystem;
        int answer;
    } cases[] = {
        {"unknown chip", CoreGetKXPType, 0x9128, 0, 0, 100},
        {"chip without an id", CoreGetKXPType, 0, 0, 0, 100},
        {"Breska's fifth function", CoreGetCNAType, 0x9160, 0, 0, 1},
        {"Breska's FCoE function", CoreGetCNAType, 0x9150, 0, 0, 0},
        {"Tarvo's 4 Gb board", CoreGetCNAType, 0x6540, TarvoVendorId, 0, 1},
        {"any other 4 Gb board", CoreGetCNAType, 0x6540, MakerPciVendorId, 0x010C, 0},
        {"4 Gb", Get4GbAnd8GbKXPType, 0x6540, 0, 0, 1},
        {"Jesmont", Get4GbAnd8GbKXPType, 0x9510, 0, 0, 3},
        {"2 Gb", Get4GbAnd8GbKXPType, 0x6410, 0, 0, 0},
        {"8 Gb", Get4GbAnd8GbKXPType, 0x6620, MakerPciVendorId, 0x010D, 4},
        {"8 Gb mezzanine that counts as 4 Gb", Get4GbAnd8GbKXPType, 0x6620, OxaVendorId, 0x0A10, 1},
        {"first mezzanine, any vendor", isOXA8GMezzHBA, 0x6620, 0x1234, 0x0A10, 1},
        {"second mezzanine, other vendor", isOXA8GMezzHBA, 0x6620, OxaVendorId, 0x0280, 0},
        {"16 Gb board", isTamberHBA, 0x6120, MakerPciVendorId, 0x0170, 1},
        {"32 Gb board", isTamberHBA, 0x6120, MakerPciVendorId, 0x0160, 2},
        {"the other 32 Gb chip", isTamberHBA, 0x6320, MakerPciVendorId, 0x0162, 0},
        {"the other 32 Gb chip", isDreminHBA, 0x6320, MakerPciVendorId, 0x0162, 2},
        {"16 Gb, any vendor", isDreminHBA, 0x6320, KeshVendorId, 0x017B, 1},
        {"all groups of mezzanines", isMezzHBA, 0x6420, MakerPciVendorId, 0x0258, 1},
        {"board between two Kallor boards", isEDCUpdateSupported, 0x9110, MakerPciVendorId, 0x0181, 0},
        {"engine's board with another chip", isJesmontHBA, 0x6540, MakerPciVendorId, 0x0110, 0},
    };
    for (const auto& row : cases) {
        SDMDevice port = port_of(row.device, row.vendor, row.subsystem);
        EXPECT_EQ(row.predicate(port), row.answer) << row.name;
    }
}

TEST(Board, ShowsItsModelAsUsersKnowIt) {
    SDMDevice port = port_of(0x6540);
    EXPECT_EQ(GetAdapterType(&port), "6540");
    // The suffix belongs to the board: GetAdapterType adds it, GetHardwareType shows the bare
    // chip.
    port = port_of(0x6440, VornVendorId, 0x0C20);
    EXPECT_EQ(GetAdapterType(&port), "6440S");
    EXPECT_EQ(GetHardwareType(&port), "6440");

    // Blanks at the end go, the board's suffix is added, and one that is already there is not
    // added twice. The suffix follows the subsystem: the chip is 0x6620 in each row, yet the last
    // one shows 6430.
    const struct {
        const char* model;
        u16 subsystem;
        const char* shown;
    } models[] = {
        {"VKE6642                        ", 0x010D, "VKE6642"},
        {"VKE6642", 0x0210, "VKE6642-S"},
        {"VKE6642-S", 0x0210, "VKE6642-S"},
        {"OX4420", 0x0105, "OX4420-6430"},
    };
    for (const auto& row : models) {
        port = port_of(0x6620, MakerPciVendorId, row.subsystem);
        base::set_field(port.DeviceNodeProperty.Model, row.model);
        EXPECT_EQ(model_text(port), row.shown);
    }
}
