// A busy driver, a busy library or a failing disk must not cost a binding, nor show a masked LUN again,
// behind a success: every call of these commands fails once, twice in a row, and for good.
#include <filesystem>

#include "base/host.h"
#include "core/board/failover_tables.h"
#include "core/driver/store.h"
#include "core/driver/store_module.h"
#include "core/driver/store_text.h"
#include "tests/support/command_line.h"
#include "tests/support/fault_sweep.h"
#include "tests/support/ports.h"

namespace {

constexpr char kConf[] = "/etc/cva6xxx.conf", kOptions[] = "/etc/modprobe.conf",
               kOlderOptions[] = "/etc/modules.conf",
               kModule[] = "/lib/modules/5.14.0-sim/kernel/drivers/scsi/cva6xxx/cva6xxx_conf.ko";

DriverPersistentConfigText stored(const FileContents& files) {
    DriverPersistentConfigText store;
    const std::string& own = files.at(kConf);
    cvapi_get_data_from_line(own.empty() ? files.at(kOlderOptions) : own, {}, store);
    return store;
}

bool has_masked(const StoredTarget* target, std::size_t lun) {
    return target && !(target->luns[lun] & kLunEnabled);
}

// All bindings that should be there are, and no LUN is shown again that was masked and should still be.
bool is_kept(const FilesOfARun& files) {
    DriverPersistentConfigText before = stored(files.before), meant = stored(files.meant);
    DriverPersistentConfigText now = stored(files.now);
    for (std::size_t i = 0; i < now.adapters.size(); ++i) {
        if (now.adapters[i].targets.size() < meant.adapters[i].targets.size()) return false;
        for (const StoredTarget& target : now.adapters[i].targets)
            for (std::size_t lun = 0; lun < target.luns.size(); ++lun)
                if (has_masked(before.adapters[i].find(target.port), lun) &&
                    has_masked(meant.adapters[i].find(target.port), lun) && !has_masked(&target, lun))
                    return false;
    }
    return files.now.at(kOptions) == files.meant.at(kOptions) &&
           files.now.at(kModule).find(files.now.at(kConf)) != std::string::npos;
}

// The driver, or how it binds.
enum Kind { kByName, kByPortId, kWithNewKernel, kOlder };

struct Change {
    Kind kind;
    const char* command;
    bool listing = false;  // the calls that list the ports fail, too
};
void PrintTo(const Change& change, std::ostream* out) { *out << change.kind << " " << change.command; }

// A port with two bound targets of one array, the first with a masked LUN, and a tape; beside it the bindings
// of a port that is away.
class PersistFaults : public WithPorts, public testing::WithParamInterface<Change> {
  protected:
    PersistFaults() {
        machine.only({"card4"});
        for (const char* other : {"fc24", "fc25", "T4"}) machine.remove(other);
        installation.write("menu.properties",
                           "EMPTY=1\nENABLE_TARGET_PERSISTENT_BINDING=1\nENABLE_SELECTIVE_LUNS=1\n");
        SetAppPath(installation.directory.c_str());
        if (GetParam().kind == kOlder) use_older_driver();
        run("-p 1 bind all");
        machine.remove("fc5");
        bind_array();
        run("-m 0 2000C4E51A010000 2200C4E51A010000 1 0");
        if (GetParam().kind == kByPortId) run("-fs 0 BP 1");
        if (GetParam().kind == kByPortId) bind_array();
        if (GetParam().kind == kWithNewKernel) cvapi_set_opt_vals("cva6xxx", "");
    }

  private:
    static void run(const std::string& command) {
        ASSERT_EQ(run_command_line(command + " -s"), 0) << command;
        cleanup();
    }
    static void bind_array() {
        run("-p 0 2000C4E51A010000 2200C4E51A010000 012000 5 2000C4E51A010000 2201C4E51A010001 012100 6");
    }
    void use_older_driver() {
        for (const char* port : {"fc4", "fc5"}) machine.set(port, "driver", "6.05.00");
        std::filesystem::rename(base::host::path("/etc/modprobe.conf"),
                                base::host::path("/etc/modules.conf"));
    }
};

}  // namespace

TEST_P(PersistFaults, NeverHideBehindASuccess) {
    EXPECT_EQ(hidden_file_failures(machine, GetParam().command + std::string(" -s"),
                                   {kConf, kOptions, kOlderOptions, kModule}, is_kept,
                                   GetParam().listing ? "" : "-g -s"),
              "");
}

constexpr char kBindTape[] = "-p 0 2000C4E51A020000 2200C4E51A020000 012200 9";
constexpr char kMask[] = "-m 0 2000C4E51A010000 2201C4E51A010001 2 0";
constexpr Change kChanges[] = {
    {kByName, "-p 0 bind all", true},
    {kByName, kMask},
    {kByName, "-fs 0 BP 1"},
    {kByPortId, kBindTape},
    {kByPortId, "-p 0 unbind 2000C4E51A010000"},
    {kByPortId, "-fs 0 BP 1"},
    {kWithNewKernel, kBindTape},
    {kOlder, kMask},
};
INSTANTIATE_TEST_SUITE_P(, PersistFaults, testing::ValuesIn(kChanges));
