// Every outside call of an update fails once.
#include "hbacli/commands.h"
#include "tests/flash/update/flashing.h"
#include "tests/support/fault_sweep.h"

namespace {

struct Update {
    const char *name, *port, *kind, *words;
};
constexpr Update kUpdates[] = {{"OfABios", "fc0", "image", "-b 0"},
                               {"OfAWholeImage", "fc6", "image", "-b all"},
                               {"OfFirmware", "fc4", "fw", "-b 0 -rg fw"}};
void PrintTo(const Update& update, std::ostream* out) { *out << update.name; }

struct OptionRomFaults : Flashing, testing::WithParamInterface<Update> {};
INSTANTIATE_TEST_SUITE_P(, OptionRomFaults, testing::ValuesIn(kUpdates));

TEST_P(OptionRomFaults, DoNotHideBehindASuccess) {
    installation.write("menu.properties", "EMPTY=1\nENABLE_UTILITIES=1\n");
    installation.prefer("node.hba.utility.fwupdate.enable", 1);
    SetAppPath(installation.directory.c_str());
    const Update& update = GetParam();
    use(machine.get(update.port, "card"));
    base::file::replace(file, support::file_for(chip, update.kind));
    release_device_model();
    machine.lonely(update.port);
    EXPECT_EQ(hidden_failures(machine, update.words + (" " + file) + " -s"), "");
}

}  // namespace
