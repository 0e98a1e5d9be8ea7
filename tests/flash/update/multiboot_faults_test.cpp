// Each outside call of an update from a multiboot file fails once.
#include "flash_update.h"
#include "hbacli/commands.h"
#include "tests/flash/update/flashing.h"
#include "tests/support/fault_sweep.h"

namespace {

void each(base::Bytes flash, std::string_view mark, auto work) {
    for (std::size_t at = base::find(flash, mark).value_or(flash.size()); at < flash.size();
         at = base::find(flash, mark, at + 1).value_or(flash.size()))
        work(at);
}

// The time of the update, in the layout tables behind boot code, and what stands behind vital product data.
void forget_times(base::MutableBytes flash) {
    each(flash, "VFIM", [&](std::size_t table) {
        base::store_le16(flash, table + offsetof(ILT_Header_t, tableChecksum), 0);
        const u16 entries = base::load_le16(flash, table + offsetof(ILT_Header_t, numOfEntries));
        base::store_bytes(flash, table + entries * sizeof(ILT_Region_t),
                          std::array<u8, sizeof(ILT_Timestamp_t)>());
    });
    each(flash, {"\x82\x2C\0", 3}, [&](std::size_t vpd) {
        std::fill(flash.begin() + base::find(flash, "x", vpd).value(), flash.begin() + vpd + 1024, u8{0});
    });
}

// The other families, ports fc11, fc18, fc20 and fc22, and the online update go the same way: for a change of
// theirs, run them here once.
struct Sweep {
    const char *name, *port;
    bool only_primary, is_online;
};
constexpr Sweep kSweeps[] = {{"Kallor", "fc9", false, false}, {"TamberPrimary", "fc17", true, false}};
void PrintTo(const Sweep& sweep, std::ostream* out) { *out << sweep.name; }

struct MultibootFaults : Flashing, testing::WithParamInterface<Sweep> {};
INSTANTIATE_TEST_SUITE_P(, MultibootFaults, testing::ValuesIn(kSweeps));

TEST_P(MultibootFaults, NoneHidesBehindASuccess) {
    installation.write("menu.properties", "EMPTY=1\nENABLE_UTILITIES=1\n");
    installation.prefer("node.hba.secured.flash.enable", GetParam().is_online);
    SetAppPath(installation.directory.c_str());
    use(machine.get(GetParam().port, "card"));
    base::file::replace(file, support::file_for(chip));
    if (GetParam().only_primary) put_records(-6, 7);
    release_device_model();
    machine.lonely(GetParam().port);
    const std::string words = GetParam().only_primary ? " --prim -s" : " -s";
    EXPECT_EQ(hidden_failures(machine, "-b 0 " + file + words, forget_times), "");
}

}  // namespace
