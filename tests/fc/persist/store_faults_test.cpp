// The commands against a store that is damaged, full, shared with others, or behind a failing library.
#include <sys/resource.h>

#include <csignal>
#include <filesystem>
#include <set>

#include "base/host.h"
#include "base/text.h"
#include "core/driver/store.h"
#include "core/driver/store_module.h"
#include "fc/persist/binding/change.h"
#include "fc/persist/features/driver.h"
#include "fc/persist/luns/change.h"
#include "fc/persist/tables.h"
#include "tests/support/child.h"
#include "tests/support/ports.h"

namespace {

constexpr char kConf[] = "/etc/cva6xxx.conf";
constexpr char kModule[] = "/lib/modules/5.14.0-sim/kernel/drivers/scsi/cva6xxx/cva6xxx_conf.ko";

// An unreadable or missing file gives "none", which differs from an empty one, so a comparison
// also notices a file that has vanished.
std::string content(const char* path) {
    return base::file::read_text(base::host::path(path)).value_or("none");
}
// Returns nothing because ASSERT_TRUE needs a void function; a failure ends this helper, not the
// test that called it.
void write(const char* path, const std::string& text) {
    ASSERT_TRUE(base::file::replace(base::host::path(path), base::bytes_of(text)));
}

// The tests bind a target or two, spoil something, run a change and compare the files. A change
// that fails has to leave them as they were, byte for byte.
class StoreFaults : public WithPorts {
  protected:
    StoreFaults() { machine.only({"card4"}); }

    static int bind(const SDMDevice& port, std::size_t target, u16 id) {
        return bind_targets(port, {item_of(*(*port.Targets)[target], id)});
    }
    // Counts what can be loaded from the store, not what the device list in memory says.
    static std::size_t bound(const SDMDevice& port) {
        BindingList list;
        load_bindings(port, list);
        return list.items.size();
    }
    // The configuration, the module and the options in one string, so that a single comparison
    // covers a change to any of the three.
    static std::string all_files() {
        return content(kConf) + content(kModule) + content("/etc/modprobe.conf");
    }
};

}  // namespace

// Moves the fault one call further in each round. While it hits, the save fails and the files must
// be unchanged; the loop ends with the first save that succeeds. The lower bound on nth keeps a
// save that ignores an early fault from passing.
TEST_F(StoreFaults, AFaultInAnyCallOfASaveChangesNothing) {
    ASSERT_EQ(bind(port(0), 0, 7), 0);
    const std::string before = all_files();
    for (u32 nth = 1;; ++nth) {
        // Fetched before the fault is set, so that the fault is left for the calls of the save.
        SDMDevice& own = port(0);
        machine.fault("sdm_ioctl", "fc4", EIO, nth);
        if (bind(own, 1, 8) == 0) {
            EXPECT_GT(nth, 3u);  // the live LUN table twice, and the target table
            break;
        }
        ASSERT_EQ(all_files(), before) << nth;
    }
}

TEST_F(StoreFaults, TheBackupIsTheTextBeforeTheCommand) {
    ASSERT_EQ(bind(port(0), 0, 7), 0);
    const std::string first = content(kConf);
    ASSERT_EQ(bind(port(0), 1, 8), 0);
    EXPECT_EQ(content("/etc/cva6xxx.conf.bak"), first);
}

TEST_F(StoreFaults, AFullDiskIsNoSave) {
    ASSERT_EQ(bind(port(0), 0, 7), 0);
    const std::string before = all_files();
    SDMDevice& own = port(0);
    // The limit applies to a process and could not be raised again without privileges, so a child
    // takes it.
    Child limited([&](Child&) {
        // Without this the signal would kill the child at the limit; ignored, it turns the write
        // into an ordinary error that the commands have to report.
        std::signal(SIGXFSZ, SIG_IGN);
        const rlimit limit = {200'000, 200'000};  // room for the file, none for the module
        setrlimit(RLIMIT_FSIZE, &limit);
        UserFeatures by_port_id;
        AddUserFeatureConfig(by_port_id, kFeatureBindByPortId, 1);
        // Counts the commands that claim success, so the expected result is 0 and one false
        // success is enough to fail.
        return (bind(own, 1, 8) == 0) + (saveLunDataAll(own, false) == 0) + (UnbindAllTargetsAllHBAs() == 0) +
               (commit_features(own, by_port_id, LunsAfterwards::kAsTheyAre) == 0);
    });
    EXPECT_EQ(limited.result(), 0);
    EXPECT_EQ(all_files(), before);
}

// A process that dies leaves the old configuration or the new one.
TEST_F(StoreFaults, DeathInTheMiddleOfAChangeCostsNothing) {
    ASSERT_EQ(bind(port(0), 0, 7), 0);
    UserFeatures bound_only, by_port_id;
    AddUserFeatureConfig(bound_only, kFeaturePersistentOnly, 1);
    ASSERT_EQ(SetHBAFeatureList(port(0), bound_only), 0);
    AddUserFeatureConfig(by_port_id, kFeatureBindByPortId, 1);
    // The limits let the change get to different points before it dies: 10 bytes stop nearly any
    // file, 200'000 let the configuration through but not the module.
    for (const rlim_t longest_file : {10, 1'000, 3'000, 200'000}) {  // whoever writes more is killed
        auto dies_in = [&](auto change) {
            SDMDevice& own = port(0);
            // SIGXFSZ keeps its default action here, so the first write beyond the limit ends the
            // child, which shows as the result -1.
            Child limited([&](Child&) {
                const rlimit limit = {longest_file, longest_file};
                setrlimit(RLIMIT_FSIZE, &limit);
                return change(own);
            });
            EXPECT_EQ(limited.result(), -1) << longest_file;
        };
        dies_in([](SDMDevice& own) { return bind(own, 1, 8); });
        EXPECT_EQ(bound(port(0)), 1u) << longest_file;
        dies_in([&](SDMDevice& own) { return commit_features(own, by_port_id, LunsAfterwards::kAsTheyAre); });
        TargetTable stored;
        ASSERT_EQ(stored.read(port(0), kStored), SDM_OK);
        EXPECT_EQ(stored.entries().size(), 1u) << longest_file;
        // Puts the settings back for the next round, however far the dead process got with binding
        // by port id.
        UserFeatures by_port_name = bound_only;
        AddUserFeatureConfig(by_port_name, kFeatureBindByPortName, 1);
        ASSERT_EQ(SetHBAFeatureList(port(0), by_port_name), 0);
    }
    // The next change takes away what they have left, and nothing else.
    write("/etc/cva6xxx.conf.being_saved", "scsi-");
    // Looks similar but belongs to someone else, so the cleanup has to spare it, while the
    // unfinished file above must go.
    write("/etc/cva6xxx.conf.7", "mine");
    EXPECT_EQ(bind(port(0), 1, 8), 0);
    std::set<std::string> left;
    for (const auto& file : std::filesystem::directory_iterator(base::host::path("/etc")))
        if (const std::string name = file.path().filename(); name.starts_with("cva6xxx")) left.insert(name);
    EXPECT_EQ(left, (std::set<std::string>{"cva6xxx.conf", "cva6xxx.conf.7", "cva6xxx.conf.bak"}));
}

// Three sources that cannot be read in full: a text that is too long, a module cut in half and an
// options line with a shortened port name. A change that went on from what it could read would
// drop the rest, so it has to fail and leave the source alone.
TEST_F(StoreFaults, WhatCannotBeReadIsNotReplaced) {
    SDMDevice& own = port(0);
    const std::string module = content(kModule), long_text(300'001, '#');
    write(kConf, long_text);
    EXPECT_NE(bind(own, 0, 7), 0);
    EXPECT_EQ(content(kConf), long_text);

    write(kConf, "\n");
    write(kModule, module.substr(0, module.size() / 2));
    EXPECT_NE(bind(own, 0, 7), 0);
    EXPECT_EQ(content(kConf), "\n");

    // With this driver version the options line in modules.conf is the store, so the port is
    // fetched again afterwards.
    machine.set("fc4", "driver", "6.05.00");
    const std::string damaged = "options cva6xxx cv2xopts=scsi-cva4-adapter-port=21\\;\n";
    write("/etc/modules.conf", damaged);
    EXPECT_NE(bind(port(0), 0, 7), 0);
    EXPECT_EQ(content("/etc/modules.conf"), damaged);
}

TEST_F(StoreFaults, ADamagedAdapterStaysAsItIsUntilItIsRemoved) {
    ASSERT_EQ(bind(port(0), 0, 7), 0);
    ASSERT_EQ(bind(port(1), 0, 3), 0);
    std::string text = content(kConf);
    // Skips the six characters of "-port=" and removes the "22", which leaves a name two digits
    // short.
    text.erase(text.find("-port=22") + 6, 2);
    ASSERT_EQ(cvfoapi_set_data("cva6xxx", text), SDM_OK);
    // All items before those of the second adapter, the damaged one included. They must come
    // through a save for the other port literally.
    const std::string items = text.substr(0, text.find("scsi-cva1-"));

    EXPECT_NE(bind(port(0), 1, 8), 0);
    EXPECT_NE(saveLunDataAll(port(0), false), 0);
    ASSERT_EQ(saveLunDataAll(port(1), false), 0);
    EXPECT_NE(content(kConf).find(items), std::string::npos);
    // Removing everything is the way out for a damaged adapter: it succeeds where bind and the LUN
    // save failed, and a new binding is possible afterwards.
    ASSERT_EQ(UnbindAllTargetsSpecificHBA(port(0)), 0);
    ASSERT_EQ(bind(port(0), 1, 8), 0);
    EXPECT_EQ(bound(port(1)), 1u);
}

// The store has no room for the LUNs of so many.
TEST_F(StoreFaults, TargetsThatAreJustVisibleAreNotInTheWayOfPortIds) {
    for (int i = 0; i < 170; ++i) {
        const std::string n = base::format("%02X", i);
        machine.add("target", "V" + n,
                    {{"on", "fc4"},
                     {"wwnn", "20-00-C4-E5-1A-AA-00-" + n},
                     {"wwpn", "22-00-C4-E5-1A-AA-00-" + n},
                     {"portid", "02-00-" + n},
                     {"lists", "8"}});
    }
    // One target is bound and more than 170 are visible. The switch to port ids must not try to
    // store them all, and new targets stay visible beside the bound one.
    ASSERT_EQ(bind(port(0), 0, 7), 0);
    ASSERT_GT(port(0).Targets->size(), 170u);
    UserFeatures by_port_id;
    AddUserFeatureConfig(by_port_id, kFeatureBindByPortId, 1);
    EXPECT_EQ(commit_features(port(0), by_port_id, LunsAfterwards::kAsTheyAre), 0);
    EXPECT_EQ(GetFeatureConfig(port(0), kFeaturePersistentPlusNew), 1u);
}

// "Persistently bound only" with nothing bound would leave the host without disks.
TEST_F(StoreFaults, BindingsOutliveSettingsThatCannotBeWritten) {
    ASSERT_EQ(bind(port(0), 0, 7), 0);
    // The long comment line makes the options file too big to be rewritten. The commit touches
    // bindings and settings, so it must not give up the first before it is sure of the second.
    write("/etc/modprobe.conf", "options cva6xxx ConfigRequired=1\n#" + std::string(70'000, '#') + "\n");
    const std::string before = all_files();
    UserFeatures by_port_id;
    AddUserFeatureConfig(by_port_id, kFeatureBindByPortId, 1);
    EXPECT_NE(commit_features(port(0), by_port_id, LunsAfterwards::kAsTheyAre), 0);
    EXPECT_EQ(all_files(), before);
}

// As in an /etc that is mounted read-only.
TEST_F(StoreFaults, WithoutTheLockNothingChanges) {
    ASSERT_EQ(bind(port(0), 0, 7), 0);
    const std::string before = all_files();
    // A directory at the lock's path cannot be opened for writing as a file. The five changes
    // below all have to fail on that instead of going on without the lock.
    std::filesystem::create_directory(base::host::path("/etc/cva_options.lock"));
    SDMDevice& own = port(0);
    UserFeatures bound_only, by_port_id;
    AddUserFeatureConfig(bound_only, kFeaturePersistentOnly, 1);
    AddUserFeatureConfig(by_port_id, kFeatureBindByPortId, 1);
    EXPECT_NE(bind(own, 1, 8), 0);
    EXPECT_NE(saveLunDataAll(own, false), 0);
    EXPECT_NE(UnbindAllTargetsAllHBAs(), 0);
    EXPECT_NE(SetHBAFeatureList(own, bound_only), 0);
    EXPECT_NE(commit_features(own, by_port_id, LunsAfterwards::kNone), 0);
    EXPECT_EQ(all_files(), before);
}

// A change reads the whole store and writes it back, so two at once could lose one binding. The
// children are all created before the first result is awaited, which lets them overlap; the lock
// has to put them in a row.
TEST_F(StoreFaults, CommandsAtOnceLoseNothing) {
    SDMDevice& own = port(0);
    std::vector<std::unique_ptr<Child>> others;
    for (u16 target = 0; target < 4; ++target)
        others.push_back(std::make_unique<Child>([&](Child&) { return bind(own, target, target); }));
    for (const auto& other : others) EXPECT_EQ(other->result(), 0);
    EXPECT_EQ(bound(own), 4u);
    // The module and the configuration file must agree after the last writer, too.
    EXPECT_EQ(cvapi_get_opt_vals("cva6xxx"), content(kConf));
}

TEST_F(StoreFaults, LoadBalanceTypesOutliveEveryCommand) {
    SDMDevice& own = port(0);
    // The first number of a pair is the last byte of the node name, the second its type. With
    // persistent as 0 the types go to the running driver and not to the store.
    auto set = [&](std::initializer_list<std::pair<u8, u32>> types, int persistent = 1) {
        FOTGTLBDATALIST list{};
        for (const auto& [node, type] : types)
            list.Entry[list.EntryCount++] = {{0x20, 0, 0, 0, 0, 0, 0, node}, type, {}};
        return ISDFoSetLBPolicy(own.DeviceHandle, 0, &list, persistent);
    };
    FOTGTLBDATALIST list{};
    // Nothing has been set so far, and that is reported as an error, not as an empty list.
    EXPECT_EQ(ISDFoGetLBPolicy(own.DeviceHandle, 0, &list, 1), SDM_FILE_ERROR);
    ASSERT_EQ(set({{1, 2}, {2, 2}, {3, 10}, {4, 1}}), SDM_OK);
    ASSERT_EQ(bind(own, 0, 7), 0);
    // Type 0 takes node 1 out and adds nothing for the unknown node 9. Node 3 is not mentioned and
    // keeps type 10, and node 4 changes from 1 to 2. Keys are counted per type: node 2 stays at
    // key1, and node 4 gets the key0 that node 1 has left.
    ASSERT_EQ(set({{1, 0}, {2, 2}, {4, 2}, {9, 0}}), SDM_OK);
    EXPECT_EQ(bound(own), 1u);
    ASSERT_EQ(saveLunDataAll(own, false), 0);
    ASSERT_EQ(UnbindAllTargetsSpecificHBA(own), 0);
    EXPECT_EQ(content(kConf),
              "scsi-lbtype-2-key1-tgtname=2000000000000002\\;scsi-lbtype-10-key0-tgtname=2000000000000003\\;"
              "scsi-lbtype-2-key0-tgtname=2000000000000004\\;\n");
    ASSERT_EQ(ISDFoGetLBPolicy(own.DeviceHandle, 0, &list, 1), SDM_OK);
    EXPECT_EQ(list.EntryCount, 3);
    EXPECT_EQ(list.Entry[1].LBPolicy, 10u);

    // So do bindings when a type is set, also with the empty module of a new driver beside an old options
    // line.
    ASSERT_EQ(bind(own, 0, 7), 0);
    // Leaves the module without any text. The bindings then have to come from the configuration
    // file and not from the old options line written next.
    cvapi_set_opt_vals("cva6xxx", "");
    write("/etc/modules.conf", "options cva6xxx cv2xopts=scsi-cva0-adapter-port=2100b4c04a040000\\;\n");
    ASSERT_EQ(set({{1, 2}}), SDM_OK);
    EXPECT_EQ(bound(own), 1u);

    // The running driver has types of its own.
    ASSERT_EQ(set({{5, 3}}, 0), SDM_OK);
    // One entry and not four: the three stored types do not show up among those of the running
    // driver.
    ASSERT_EQ(ISDFoGetLBPolicy(own.DeviceHandle, 0, &list, 0), SDM_OK);
    EXPECT_EQ(list.EntryCount, 1);
    EXPECT_EQ(list.Entry[0].LBPolicy, 3u);

    machine.set("fc4", "driver", "6.05.00");
    EXPECT_EQ(ISDFoGetLBPolicy(port(0).DeviceHandle, 0, &list, 1), SDM_NOT_SUPPORTED);
}
