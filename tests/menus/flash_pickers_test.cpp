#include <cstdio>

#include "base/file.h"
#include "flash/regions/tables/versions.h"
#include "hbacli/menus.h"
#include "tests/support/ports.h"

namespace {

struct FlashPickers : WithPorts {
    // 4 Gb: 0 and 1; 8 Gb: 2 and 3, with two virtual ports; R7V: 4 and 5.
    FlashPickers() {
        machine.only({"card2", "card4", "card11"});
        port(0);
    }

    // The instance that a line picks, else the picker's answer.
    int pick(const std::string& line, const std::function<int(SDMDevice**)>& picker) {
        const std::string typed = machine.directory + "/typed";
        base::file::replace(typed, base::bytes_of(line + "\n"));
        EXPECT_TRUE(std::freopen(typed.c_str(), "r", stdin));
        SDMDevice* picked = nullptr;
        const int code = picker(&picked);
        return code == 0 ? static_cast<int>(picked->DeviceNumber) : code;
    }
};

TEST_F(FlashPickers, EveryPortThatCanBeWrittenHasANumber) {
    for (auto [line, picked] : {std::pair{"2", 1}, {"6", 3}, {"9", -5}, {"0", -3}})
        EXPECT_EQ(pick(line, [](SDMDevice** out) { return MENU_Display_Select_HBA_Port(out, "Ports"); }),
                  picked);
}

TEST_F(FlashPickers, TheModeDecidesWhichPortsHaveANumber) {
    constexpr struct {
        int mode, size;
        const char* line;
        int picked;
    } kRows[] = {{0, 8, "5", 4},   {9, 8, "4", 3},  {9, 8, "5", -5},
                 {9, 9, "5", -13}, {7, 9, "1", -5}, {2, 9, "1", 2}};
    for (const auto& row : kRows) {
        auto picker = [&](SDMDevice** out) {
            return MENU_Display_Select_MULTIPLE_HBAs_For_OptionROMCmd(out, &row.size, "Adapters", row.mode);
        };
        EXPECT_EQ(pick(row.line, picker), row.picked) << row.mode << " " << row.line;
    }
    EXPECT_TRUE(GetFwPreloadVersion()) << "was read for the last one";
}

// An update of its first flash chip goes on to the second, not the other way round.
TEST_F(FlashPickers, TheLowestPortOfAnAdapterStandsForIt) {
    machine.only({"card4"});
    for (const char* key : {"port", "function"}) machine.set("fc4", key, "2");  // ports 3 and 2
    port(0);
    EXPECT_EQ(pick("1", [](SDMDevice** out) { return MENU_Display_Select_HBA(out, "Adapters"); }), 1);
}

}  // namespace
