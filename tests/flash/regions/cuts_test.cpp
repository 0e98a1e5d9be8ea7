// Each write that changes an adapter's settings is cut half way, on a card of each family: what lies beside
// the change is not lost, and the repeated command brings it.
#include "hbacli/commands.h"
#include "tests/flash/regions/fixture.h"
#include "tests/support/command_line.h"
#include "tests/support/fault_sweep.h"

namespace {

struct Change {
    const char *port, *command;  // FILE stands for a file for the region, or a saved one of the NVRAM
    u32 region = kRegionNone;
    const char* family = "";
    u16 board = 0;
    const char *line = nullptr, *value = nullptr;  // in which the file differs from what the card has
};
void PrintTo(const Change& change, std::ostream* out) { *out << change.port << " " << change.command; }

class CutWrites : public Regions, public testing::WithParamInterface<Change> {
  protected:
    static void run(const std::string& command) {
        EXPECT_EQ(run_command_line(command + " -s"), 0);
        cleanup();
    }
    std::string command_with_file() {
        const Change& change = GetParam();
        if (change.region == kRegionNone) {
            run("-r 0 save " + file);
            run("-n 0 LR 99 LT 9");
        } else {
            const std::string text = data_file(change.region, change.family, change.board);
            holding(change.line ? with_value(text, change.line, change.value) : text);
        }
        std::string command = change.command;
        if (const auto at = command.find("FILE"); at != command.npos) command.replace(at, 4, file);
        return command + " -s";
    }
};

TEST_P(CutWrites, LoseNothingAndCanBeRepeated) {
    for (const char* key : {"node.hba.utility.fwtable.enable", "node.hba.nvram.program.enable"})
        installation.prefer(key, 1);
    machine.lonely(GetParam().port);
    EXPECT_EQ(losses_by_cut_writes(machine, command_with_file()), "");
}

constexpr Change kChanges[] = {
    // 2 Gb
    {"fc0", "-n 0 FR 512"},
    {"fc0", "-n 0 OXA"},
    {"fc0", "-r 0 FILE"},
    // 8 Gb
    {"fc4", "-n 0 FR 512"},
    {"fc4", "-r 0 FILE"},
    {"fc4", "-e 0 enable"},
    {"fc4", "-n 0 default"},
    {"fc4", "-pn 0 MP 1"},
    {"fc4", "-sp 0 FILE", kRegionSerdesTable, "fc8", 0x10D},
    // Kallor
    {"fc9", "-n 0 FR 512"},
    {"fc9", "-cna 0 --dcb --set SP 70"},
    // Orvell
    {"fc11", "-n 0 FR 512"},
    {"fc11", "-fec 0 --enable"},
    {"fc11", "-pc 0 --type cna"},
    {"fc11", "-sp 0 FILE", kRegionFcBoardConfig, "orvell", 0x150, "File version minor", "9"},
    {"fc20", "-cna 0 --fcf --set VI 5"},
    {"fc20", "-xmfgoem -orv 0 --fcl FILE", kRegionFeatureConfig, "orvell", 0x142, "Personality Control",
     "10"},
    {"fc20", "-xmfgoem -orv 0 --fnl FILE"},
    {"fc20", "-xmfgoem -orv 0 --rfl 0xA6 FILE", kRegionFeatureConfig, "orvell", 0},
    // Tamber
    {"fc13", "-n 0 FR 512"},
    {"fc13", "-fec 0 --enable"},
    {"fc13", "-bbcr 0 --enable 6"},
    {"fc13", "-pcl 0 FILE", kRegionXtbBoardConfig, "tamber", 0x160, "Version", "01000901"},
    // R7V
    {"fc18", "-n 0 FR 512"},
    {"fc18", "-xmfgoem -r7v 0 --uil FILE", kRegionUserInfo, "r7v", 0x140},
    {"fc18", "-xmfgoem -r7v 0 --idl FILE", kRegionIscsiFactoryDefaults, "r7v", 0x140},
    {"fc18", "-xmfgoem -r7v 0 --dxl FILE", kRegionDcbx0, "r7v", 0x140, "SAN bandwidth", "40"},
    // Breska
    {"fc22", "-n 0 FR 512"},
    {"fc22", "-xmfgoem -brk 0 --lac FILE", kRegionActivePartitions, "breska", 0x144},
    {"fc22", "-xmfgoem -brk 0 --ipl FILE", kRegionIscsiParameters, "breska", 0x144},
};
INSTANTIATE_TEST_SUITE_P(, CutWrites, testing::ValuesIn(kChanges));

}  // namespace
