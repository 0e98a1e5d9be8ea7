// Each call to an adapter fails once: no command may then tell a success and leave the flash in another
// state.
#include "tests/flash/regions/fixture.h"
#include "tests/support/command_line.h"
#include "tests/support/fault_sweep.h"

namespace {

struct Change {
    const char *port, *command;
    u32 region = kRegionNone;  // that a file is for, which the command names at its end
    const char* family = "";
    u16 board = 0;
};
void PrintTo(const Change& change, std::ostream* out) { *out << change.port << " " << change.command; }

class RegionFaults : public Regions, public testing::WithParamInterface<Change> {};

TEST_P(RegionFaults, NeverHideBehindASuccess) {
    const Change& change = GetParam();
    installation.prefer("node.hba.utility.fwtable.enable", 1);
    machine.lonely(change.port);
    std::string command = change.command;
    if (change.region != kRegionNone)
        command += " " + holding(data_file(change.region, change.family, change.board));
    EXPECT_EQ(hidden_failures(machine, command + " -s", nullptr, "-g -s"), "");
}

TEST_P(RegionFaults, LeaveTheOldContentWhenAWriteIsCut) {
    const Change& change = GetParam();
    installation.prefer("node.hba.utility.fwtable.enable", 1);
    machine.lonely(change.port);
    std::string command = change.command;
    if (change.region != kRegionNone)
        command += " " + holding(data_file(change.region, change.family, change.board));
    command += " -s";
    machine.add("fault", "refused", {{"call", "SDUpdateOptionRomEx2"}, {"status", "0x2000006F"}});
    run_command_line(command);  // a success where the adapter holds what the file brings
    cleanup();
    const auto region =
        static_cast<u32>(std::stoul(machine.calls("SDUpdateOptionRomEx2").at(0).item, nullptr, 0));
    const Image before = content(port(0), region);
    release_device_model();

    machine.add(
        "fault", "cut",
        {{"call", "SDUpdateOptionRomEx2"}, {"status", "0x2000006F"}, {"after", "1"}, {"short", "40"}});
    EXPECT_NE(run_command_line(command), 0);
    cleanup();
    EXPECT_EQ(changes(before, content(port(0), region)), Places());
}

// One for each way to read and write a region. A further load can be tried by a row, for half a minute.
constexpr Change kChanges[] = {
    {"fc13", "-bbcr 0 --enable 6"},
    {"fc11", "-pc 0 --type cna"},
    {"fc4", "-u 0", kRegionPreloadTable, "fc8", 0x10D},
    {"fc4", "-sp all", kRegionSerdesTable, "fc8", 0x10D},
    {"fc18", "-xmfgoem -r7v 0 --idl", kRegionIscsiFactoryDefaults, "r7v", 0x140},
    {"fc11", "-xmfgoem -orv 0 --rsl", kRegionUserInfo, "breska", 0},
};
INSTANTIATE_TEST_SUITE_P(, RegionFaults, testing::ValuesIn(kChanges));

}  // namespace
