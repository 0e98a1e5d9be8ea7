/*
 * Checks that commands which change NVRAM do not report success when a driver call beneath them
 * has failed. Each parameter names a port and a command; the test prepares that port, then
 * hidden_failures() repeats the command with its calls failing in turn. An empty result means that
 * no failure was hidden.
 */
#include "base/text.h"
#include "tests/fc/nvram/fixture.h"
#include "tests/support/command_line.h"
#include "tests/support/fault_sweep.h"

struct Change {
    const char *port, *command;  // FILE stands for a saved file
    bool variables = false;      // each of them fails, too
    bool listing = false;        // and each call that lists the ports
};
// Found by GoogleTest through the namespace of Change; a failing case is then named by its port
// and command.
void PrintTo(const Change& change, std::ostream* out) { *out << change.port << " " << change.command; }

class NvramFaults : public NvramCommands, public testing::WithParamInterface<Change> {};

TEST_P(NvramFaults, NeverHideBehindASuccess) {
    machine.lonely(GetParam().port);
    machine.set("host", "logregs", GetParam().variables ? "1" : "0");
    installation.prefer("node.hba.nvram.program.enable", 1);
    ASSERT_EQ(run_command_line("-r 0 save " + file + " -s"), 0);
    // Changes the port after the save, so that loading the file has something to write.
    ASSERT_EQ(run_command_line("-n 0 LR 99 LT 9 -s"), 0);
    cleanup();
    std::string command = GetParam().command;
    if (const auto at = command.find("FILE"); at != command.npos) command.replace(at, 4, file);
    EXPECT_EQ(hidden_failures(machine, command + " -s", nullptr, GetParam().listing ? "" : "-g -s"), "");
}

constexpr Change kChanges[] = {
    {"fc0", "-n 0 FR 512", true, true},
    {"fc0", "-n 0 default", true},
    {"fc0", "-n 0 OXA", true},
    {"fc0", "-r 0 FILE", true},
    {"fc0", "-pn 0 MP 1", true},
    {"fc0", "-e 0 enable", true},
    {"fc4", "-n all FR 512", false, true},
    {"fc4", "-n all default"},
    {"fc4", "-r all FILE"},
    {"fc4", "-pn 0 MP 1"},
    {"fc4", "-xmfgoem -j9 all --nvl FILE"},
    {"fc18", "-n 0 default"},
    {"fc19", "-xmfgoem -r7v 0 --nvl FILE"},
    {"fc20", "-n 0 default", false, true},
    {"fc20", "-cna 0 --fcf --set VI 5"},
    {"fc20", "-xmfgoem -orv 0 --fnl FILE", true},
};
INSTANTIATE_TEST_SUITE_P(, NvramFaults, testing::ValuesIn(kChanges));
