/*
 * Saves the targets and LUN settings of adapters for the driver and checks what each place then
 * holds. The text goes into a conf file under /etc and into the driver's own module, while the
 * options line in modprobe.conf or modules.conf tells the driver how to use it; older drivers have
 * their targets on that line itself. The fixture finds the adapters first, since api_priv_data
 * gives the port names by which stored data are matched. Failed saves are forced with a full disk,
 * texts that are too long and damaged tables, and the places are then compared with what they held
 * before.
 */
#include "core/driver/store.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <memory>

#include "base/file.h"
#include "base/host.h"
#include "base/names.h"
#include "base/outside/sdm.h"
#include "core/driver/features.h"
#include "core/driver/store_module.h"
#include "core/driver/store_options.h"
#include "tests/support/full_disk.h"
#include "tests/support/machine.h"

namespace {
constexpr const char* kConf = "/etc/cva6xxx.conf";

std::string content(const std::string& path) {
    // A file that cannot be read gives "none", which fails a comparison instead of ending the
    // test.
    return base::file::read_text(base::host::path(path)).value_or("none");
}
void write(const std::string& path, const std::string& text) {
    // ASSERT leaves only this function; the test that called it goes on.
    ASSERT_TRUE(base::file::replace(base::host::path(path), base::bytes_of(text)));
}

// The port name is the key of an adapter, and the rest stays zero. SDFindAllInstances must have
// filled api_priv_data before.
FOHBADATA adapter_of(int instance) {
    FOHBADATA adapter{};
    std::copy_n(api_priv_data[instance].PortName, 8, adapter.PortName);
    return adapter;
}

using Targets = std::unique_ptr<FOPORTSUMMARYLISTBUFFER>;
using Luns = std::unique_ptr<FOLUNDATALIST>;

Targets targets(std::initializer_list<u8> ids) {
    auto table = std::make_unique<FOPORTSUMMARYLISTBUFFER>();
    for (u8 id : ids) {
        // The count is also the next free place. The id is repeated in the last byte of both
        // names, so that a name read back tells which target it is.
        FOPORTSUMMARYENTRY& entry = table->Entry[table->EntryCount++];
        entry.TargetId = id;
        entry.NodeName[0] = entry.PortName[0] = 0x50;
        entry.NodeName[7] = entry.PortName[7] = id;
    }
    return table;
}
// Each target gets 0x80 for all its LUNs and then a value of its own for LUN 5, which can so be
// told from its neighbours.
Luns luns(std::initializer_list<u8> ids, u8 lun5) {
    auto table = std::make_unique<FOLUNDATALIST>();
    for (u8 id : ids) {
        FOEXTERNALLUNDATAENTRY& entry = table->DataEntry[table->EntryCount++];
        entry.TargetId = id;
        entry.NodeName[0] = entry.PortName[0] = 0x50;
        entry.NodeName[7] = entry.PortName[7] = id;
        std::fill(std::begin(entry.Data), std::end(entry.Data), 0x80);
        entry.Data[5] = lun5;
    }
    return table;
}

class DriverStore : public testing::Test {
  protected:
    // m is built before this body runs although it is declared last, so the search finds its
    // adapters.
    DriverStore() { SDFindAllInstances(); }

    void store(int instance, std::initializer_list<u8> ids, u8 lun5 = 0) {
        // LUNs and targets are saved in two calls; the second has no LUN table and must keep the
        // LUN settings of the first.
        FOHBADATA adapter = adapter_of(instance);
        EXPECT_EQ(FoSetDataToPersistentStorage(instance, &adapter, luns(ids, lun5).get(), nullptr), SDM_OK);
        EXPECT_EQ(FoSetDataToPersistentStorage(instance, &adapter, nullptr, targets(ids).get()), SDM_OK);
    }
    // The ids of the stored targets, and whether LUN 5 of the first one is enabled.
    std::pair<std::vector<int>, bool> stored(int instance) {
        FOHBADATA adapter = adapter_of(instance);
        // Filled with target 9 and an enabled LUN 5, so that a call which leaves a table untouched
        // would show.
        auto target_table = targets({9});
        auto lun_table = luns({9}, 0x80);
        EXPECT_EQ(FoGetDataFromPersistentStorage(instance, lun_table.get(), target_table.get(), &adapter),
                  SDM_OK);
        std::vector<int> ids;
        for (int i = 0; i < target_table->EntryCount; ++i) ids.push_back(target_table->Entry[i].TargetId);
        return {ids, lun_table->DataEntry[0].Data[5] & 0x80};
    }
    using Stored = std::pair<std::vector<int>, bool>;

    Machine m;
};
}  // namespace

TEST_F(DriverStore, EachAdapterHasItsTargets) {
    store(0, {1, 2}, 0x80);
    store(1, {7}, 0);
    store(0, {2, 3}, 0x80);
    EXPECT_EQ(stored(0), Stored({3, 2}, true));  // the new target takes the place of the one that went
    EXPECT_EQ(stored(1), Stored({7}, false));
    EXPECT_EQ(stored(2), Stored({}, false));

    EXPECT_EQ(cvapi_get_opt_vals("cva6xxx"), content(kConf));
    EXPECT_EQ(content("/etc/modprobe.conf"), "\noptions cva6xxx ConfigRequired=1\n");
    EXPECT_FALSE(m.calls("run").empty());  // depmod
}

TEST_F(DriverStore, AFailedSaveLeavesFileAndModule) {
    store(0, {1});
    const std::string file = content(kConf), module = *cvapi_get_opt_vals("cva6xxx");
    FOHBADATA adapter = adapter_of(0);
    {
        // There is room for the conf file but not for the module, so a file that was already
        // written has to be put back.
        FullDisk disk(200'000);  // the module is larger
        EXPECT_EQ(FoSetDataToPersistentStorage(0, &adapter, nullptr, targets({2}).get()), SDM_FILE_ERROR);
    }
    EXPECT_EQ(content(kConf), file);
    EXPECT_EQ(cvapi_get_opt_vals("cva6xxx"), module);
    {
        // One byte less than the text needs, so this time the file itself does not fit.
        FullDisk disk(file.size() - 1);
        EXPECT_EQ(cvfoapi_set_data("cva6xxx", std::string(file.size(), 'x')), SDM_FILE_ERROR);
    }
    EXPECT_EQ(content(kConf), file);
    // A text that is too long is refused even with room on the disk.
    EXPECT_EQ(cvfoapi_set_data("cva6xxx", std::string(300'000, 'x')), SDM_FILE_ERROR);
    EXPECT_EQ(content(kConf), file);
    EXPECT_EQ(stored(0), Stored({1}, false));
}

TEST_F(DriverStore, AFailedSaveLeavesALinkedFileAsItWas) {
    namespace fs = std::filesystem;
    store(0, {1});
    const std::string text = content(kConf), link = base::host::path(kConf), file = link + ".site";
    // The conf file becomes a link to a file beside it. A save that put a new file under the old
    // name would lose the link.
    fs::rename(link, file);
    fs::create_symlink(file, link);
    fs::permissions(file, fs::perms::owner_all);
    {
        FullDisk disk(200'000);  // the module is larger
        EXPECT_EQ(cvfoapi_set_data("cva6xxx", "\n"), SDM_FILE_ERROR);
    }
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(base::file::read_text(file), text);
    // status() follows the link, so these are the permissions of the file behind it.
    EXPECT_EQ(fs::status(link).permissions(), fs::perms::owner_all);

    // The backup of a save stands where it is looked for, and nothing else is touched.
    write("/etc/cva6xxx.conf.old", "mine");
    // Counted after cva6xxx.conf.old is written; the same number after the save means that no
    // further file is left behind.
    const auto before = std::distance(fs::directory_iterator(fs::path(link).parent_path()), {});
    EXPECT_EQ(cvfoapi_set_data("cva6xxx", "\n"), SDM_OK);
    EXPECT_EQ(content("/etc/cva6xxx.conf.bak"), text);
    EXPECT_EQ(content("/etc/cva6xxx.conf.old"), "mine");
    EXPECT_EQ(std::distance(fs::directory_iterator(fs::path(link).parent_path()), {}), before);
}

TEST_F(DriverStore, ATargetThatTheLunTableLacksKeepsItsLunsInTheFirstSave) {
    std::filesystem::remove(base::host::path(kConf));
    FOHBADATA adapter = adapter_of(0);
    // The LUN table knows only target 1. Target 2 has no settings there, so its LUNs count as
    // enabled, and LUN 5 reads as true although the table has 0 for target 1.
    EXPECT_EQ(FoSetDataToPersistentStorage(0, &adapter, luns({1}, 0).get(), targets({2}).get()), SDM_OK);
    EXPECT_EQ(stored(0), Stored({2}, true));
}

TEST_F(DriverStore, ListsAndDeletes) {
    store(0, {1, 2});
    store(1, {2, 3});
    auto names = std::make_unique<FOPERSISTENTTARGETENTRYLIST>();
    EXPECT_EQ(ISDFoGetPersistentTargetEntryList(names.get()), SDM_OK);
    // Target 2 is stored for both adapters but listed once: 1, 2, 3, and then an empty name as the
    // end.
    EXPECT_EQ(names->TargetList[2].NodeName[7], 3);
    EXPECT_EQ(names->TargetList[3].NodeName[7], 0);

    // Deletes target 2 for both adapters at once, so the second call finds nothing and calls its
    // parameter invalid.
    EXPECT_EQ(ISDFoDeletePersistentTargetEntry(names->TargetList[1].NodeName), SDM_OK);
    EXPECT_EQ(ISDFoDeletePersistentTargetEntry(names->TargetList[1].NodeName), SDM_INVALID_PARAMETER);
    EXPECT_EQ(stored(0).first, std::vector{1});
    EXPECT_EQ(stored(1).first, std::vector{3});

    EXPECT_EQ(ISDFoDeletePersistentDeviceEntry(adapter_of(0).PortName), SDM_OK);
    FOPERSISTENTDEVICEENTRYLIST adapters;
    EXPECT_EQ(ISDFoGetPersistentDeviceEntryList(&adapters), SDM_OK);
    EXPECT_EQ(ISDFoGetPersistentDeviceEntryList(nullptr), SDM_INVALID_PARAMETER);
    EXPECT_EQ(base::Wwn(adapters.DeviceList[0].PortName), base::Wwn(adapter_of(1).PortName));
    EXPECT_TRUE(base::Wwn(adapters.DeviceList[1].PortName).empty());
}

TEST_F(DriverStore, AnotherDriversUnreadableStoreIsNoHindrance) {
    m.set("fc1", "module", "cva6410");
    // Searched again, because the driver of fc1 has changed since the fixture's search.
    SDFindAllInstances();
    store(0, {1});
    write("/etc/cva6410.conf", std::string(300'001, '#'));
    FOPERSISTENTTARGETENTRYLIST names;
    EXPECT_EQ(ISDFoGetPersistentTargetEntryList(&names), SDM_FILE_ERROR);  // not all of them
    EXPECT_EQ(ISDFoDeletePersistentDeviceEntry(adapter_of(0).PortName), SDM_OK);
    EXPECT_EQ(stored(0).first, std::vector<int>());
    // Adapter 1 may be in the store that cannot be read, so the answer is a file error and not
    // that there is no such adapter.
    EXPECT_EQ(ISDFoDeletePersistentDeviceEntry(adapter_of(1).PortName), SDM_FILE_ERROR);
}

// A driver update brings an empty module: the file beside it still knows all targets.
TEST_F(DriverStore, AnEmptyModuleForgetsNothing) {
    store(0, {1});
    store(1, {2});
    // With an empty module the next save has to start from the file; starting from nothing would
    // drop adapter 0.
    cvapi_set_opt_vals("cva6xxx", "");
    store(1, {3});
    EXPECT_EQ(stored(0), Stored({1}, false));
    EXPECT_EQ(stored(1), Stored({3}, false));

    cvapi_set_opt_vals("cva6xxx", "");
    const std::string other(300'001, '#');
    write(kConf, other);
    FOHBADATA adapter = adapter_of(0);
    // Now neither place gives the old text. A save would wipe out whatever the file holds, so it
    // is refused.
    EXPECT_EQ(FoSetDataToPersistentStorage(0, &adapter, nullptr, targets({2}).get()), SDM_FILE_ERROR);
    EXPECT_EQ(content(kConf), other);
}

// A current driver takes an older one's items from its options line until the line tells it not to.
TEST_F(DriverStore, AChangeThatTheDriverWouldNotSeeIsAFailure) {
    store(0, {1});
    FOHBADATA adapter = adapter_of(0);
    const std::string older = "options cva6xxx cv2xopts=scsi-cva0-adapter-port=2100b4c04a010000\\;\n";
    std::filesystem::remove(base::host::path("/etc/modprobe.conf"));

    write("/etc/modules.conf", older);
    EXPECT_EQ(ISDFoDeletePersistentDeviceEntry(adapter.PortName), SDM_OK);
    EXPECT_EQ(content("/etc/modules.conf"), "options cva6xxx ConfigRequired=1 cv2xuseextopts=1\n");

    write("/etc/modules.conf", older + "#" + std::string(70'000, '#') + "\n");  // too long to be written
    // The line cannot be changed, so the driver would go on with its old items, and the save must
    // not report success.
    EXPECT_EQ(FoSetDataToPersistentStorage(0, &adapter, nullptr, targets({2}).get()), SDM_FILE_ERROR);
}

// What the driver's own module may hold.
TEST_F(DriverStore, ADamagedModuleTableIsRefused) {
    const std::string path = "/lib/modules/5.14.0-sim/kernel/drivers/scsi/cva6xxx/cva6xxx_conf.ko";
    const std::string good = content(path);
    // The table is found by its mark. The header takes 64 bytes and so does the id entry, which
    // puts the options entry 128 bytes behind the mark.
    const std::size_t table = good.find("\007<CoNfIg"), id = table + 64, options = id + 64;
    // An entry holds the distance to the next one as 32 bits at offset 16, and its value begins at
    // offset 24. The change is made in a copy, so good stays whole.
    auto next = [&](std::size_t entry, u32 distance) {
        std::string module = good;
        base::store_le32({reinterpret_cast<u8*>(module.data()), module.size()}, entry + 16, distance);
        return module;
    };
    // A step must be longer than the 24 bytes in front of a value and must end inside the file: 24
    // leaves no room, 0 would stand still and 0x7FFFFFFF goes far beyond the end.
    const std::pair<const char*, std::string> cases[] = {
        {"the header says something else", next(table, 65)},
        {"an entry without room for a value", next(options, 24)},
        {"a chain that leaves the file", next(options, 0x7FFFFFFF)},
        {"a chain that ends too early", next(options, 0)},
        {"a file cut in the middle of the table", good.substr(0, options + 100)},
        {"a file cut in the header", good.substr(0, table + 20)},
    };
    for (const auto& [what, module] : cases) {
        write(path, module);
        EXPECT_FALSE(cvapi_get_opt_vals("cva6xxx")) << what;
        // Writing must notice the damage too and leave every byte as it is.
        cvapi_set_opt_vals("cva6xxx", "text");
        EXPECT_EQ(content(path), module) << what;
    }

    // Another table's text would go on counting, an empty one does not.
    std::string foreign = good;
    foreign.replace(id + 24, 7, "another");
    write(path, foreign);
    EXPECT_EQ(cvapi_set_opt_vals("cva6xxx", "text"), 0);
    foreign.replace(options + 24, 4, "old ");
    write(path, foreign);
    EXPECT_EQ(cvapi_set_opt_vals("cva6xxx", "text"), 1);
    EXPECT_EQ(content(path), foreign);

    write(path, next(options, 24 + 5));  // the next entry is now in the middle of the old value
    std::string small = content(path);
    // Puts a closing entry there: 15 bytes of mark and nine zeros fill the 24 bytes in front of a
    // value, so its distance at offset 16 is 0.
    small.replace(options + 29, 24, std::string("\007<EnD\007cOnFiG>\007", 15) + std::string(9, '\0'));
    write(path, small);
    // The value now has five bytes of room, one of them for the closing zero: five characters are
    // refused, four fit.
    EXPECT_EQ(cvapi_set_opt_vals("cva6xxx", "12345"), 1);
    EXPECT_EQ(content(path), small);
    EXPECT_EQ(cvapi_set_opt_vals("cva6xxx", "1234"), 0);
    EXPECT_EQ(cvapi_get_opt_vals("cva6xxx"), "1234");
}

// It has room for 31 ports: of those behind them nobody knows the driver.
TEST_F(DriverStore, APortBehindTheLibrarysTableHasNoOptionsLine) {
    // The machine's 27 ports and these 12 make 39, so numbers 30 and 31 both exist: the last one
    // within the table and the first one behind it.
    for (int id = 101; id <= 112; ++id)
        m.add("vport", "v" + std::to_string(id), {{"on", "fc5"}, {"id", std::to_string(id)}});
    for (const auto& [instance, status] : {std::pair(30u, SDM_OK), {31u, SDM_INVALID_PARAMETER}}) {
        u32 handle = 0;
        ASSERT_EQ(SDOpenDevice(instance, &handle), SDM_OK);
        EXPECT_EQ(SDSetHbaFeature(handle, kFeaturePersistentPlusNew, 1, 0), status) << instance;
    }
    // Two blanks would mean a line that was written with an empty driver name.
    EXPECT_EQ(content("/etc/modprobe.conf").find("options  "), std::string::npos);
}

// The administrator's file: each case is its driver's lines before and after a change.
TEST_F(DriverStore, OptionsFilesKeepWhatIsNotOurs) {
    auto upkeep = [] { EXPECT_EQ(cvapi_update_old_conf_file("cva6xxx"), SDM_OK); };
    auto bind_by_id = [] {
        u32 handle = 0;
        SDOpenDevice(0, &handle);
        EXPECT_EQ(SDSetHbaFeature(handle, kFeatureBindByPortId, 1, 0), SDM_OK);
    };
    // Where Bind=1 holds, taking it away is enough, since binding by name is what a line without
    // Bind means. Where no Bind stands, Bind=0 is written.
    auto bind_by_name = [] {
        u32 handle = 0;
        SDOpenDevice(0, &handle);
        EXPECT_EQ(SDSetHbaFeature(handle, kFeatureBindByPortName, 1, 0), SDM_OK);
    };
    auto list_by_id = [] {
        u32 handle = 0;
        SDOpenDevice(0, &handle);
        FEATURE_SET_LIST list{1, {{kFeatureBindByPortId, 1, 0, 0}}};
        EXPECT_EQ(SDSetHbaFeatureList(handle, &list), SDM_OK);
    };
    // Saves adapter 0 without targets, so that only the adapter's own item is put on the line.
    auto older_store = [this] {
        FOHBADATA adapter = adapter_of(0);
        EXPECT_EQ(cvapi_set_data_to_old_persist_store(0, &adapter, nullptr, targets({}).get()), SDM_OK);
    };
    const std::string items = "scsi-cva0-adapter-port=2100b4c04a010000\\;";
    // A comment, an alias and another driver's options stand before each case and must come out
    // unchanged.
    const std::string others =
        "# options cva6xxx debug=7\nalias scsi_hostadapter cva6xxx\noptions cva6410 Bind=1\n";
    // Upkeep adds ConfigRequired=1 where it is missing and, in modules.conf, cv2xuseextopts=1; a
    // ConfigRequired that is there is kept, even 0. Lines joined by a backslash count as one, so a
    // comment that ends in one swallows the options line behind it. If two lines set an option,
    // the last one is changed. Bind=1 in quotes, behind # or within NoBind=1 is not the option,
    // and new options go before a comment at the end of the line.
    const struct {
        const char* file;
        std::function<void()> change;
        std::string before, after;
    } cases[] = {
        {"modprobe.conf", upkeep, "options cva6xxx\n", "options cva6xxx ConfigRequired=1\n"},
        {"modprobe.conf", upkeep, "options cva6xxx", "options cva6xxx ConfigRequired=1"},
        {"modprobe.conf", upkeep, "", "\noptions cva6xxx ConfigRequired=1\n"},
        {"modprobe.conf", upkeep, "options\tcva6xxx   ConfigRequired=0\n",
         "options\tcva6xxx   ConfigRequired=0\n"},
        {"modprobe.conf", upkeep, "options \\\n cva6xxx a=1 Config\\\nRequired=0\n",
         "options \\\n cva6xxx a=1 Config\\\nRequired=0\n"},
        {"modprobe.conf", upkeep, "options cva6xxx a=1\noptions cva6xxx ConfigRequired=0\n",
         "options cva6xxx a=1\noptions cva6xxx ConfigRequired=0\n"},
        {"modprobe.conf", upkeep, "# a \\\noptions cva6xxx ConfigRequired=0\n# b \\",
         "# a \\\noptions cva6xxx ConfigRequired=0\n# b \\\n\noptions cva6xxx ConfigRequired=1\n"},
        {"modules.conf", upkeep, "options cva6xxx a=1\noptions\tcva6xxx\tcv2xopts=" + items + " \\\n b=1\n",
         "options cva6xxx ConfigRequired=1 a=1\noptions\tcva6xxx \\\n b=1 cv2xuseextopts=1\n"},
        {"modules.conf", bind_by_id, "options cva6xxx a=1 # Bind=1\n",
         "options cva6xxx a=1 Bind=1 # Bind=1\n"},
        {"modules.conf", upkeep, "\toptions cva6xxx  debug=\"a  b\" ConfigRequired=2\n",
         "\toptions cva6xxx  debug=\"a  b\" ConfigRequired=2 cv2xuseextopts=1\n"},
        {"modules.conf", upkeep, "options cva6xxx cv2xopts=" + items + " debug=1\n",
         "options cva6xxx ConfigRequired=1 debug=1 cv2xuseextopts=1\n"},
        {"modprobe.conf", bind_by_id, "options cva6xxx debug=1 ConfigRequired=1\n",
         "options cva6xxx debug=1 ConfigRequired=1 Bind=1\n"},
        {"modprobe.conf", bind_by_id, "options cva6xxx Bind=0 \\\n  debug=1\noptions cva6xxx more=1\n",
         "options cva6xxx Bind=1 \\\n  debug=1\noptions cva6xxx more=1\n"},
        {"modprobe.conf", bind_by_id, "options cva6xxx Bind=0 a=1\noptions\tcva6xxx\tBind=1  b=1\n",
         "options cva6xxx Bind=0 a=1\noptions\tcva6xxx\tBind=1  b=1\n"},  // the last one holds
        {"modprobe.conf", bind_by_name,
         "options cva6xxx a=1 \\\n\tBind=1\noptions cva6xxx note=\"a Bind=1\"\n",
         "options cva6xxx a=1 \\\n\noptions cva6xxx note=\"a Bind=1\"\n"},
        {"modprobe.conf", bind_by_name, "options cva6xxx a=1 \\ Bind=1\nalias a b\n",
         "options cva6xxx a=1 \\ \nalias a b\n"},  // the line still ends there
        {"modprobe.conf", list_by_id, "options cva6xxx ConfigRequired=1 debug=1\n",
         "options cva6xxx ConfigRequired=0 debug=1 Bind=1\n"},  // what a list does not name is switched off
        {"modprobe.conf", bind_by_name, "options cva6xxx Bind=1 ConfigRequired=1 NoBind=1\n",
         "options cva6xxx ConfigRequired=1 NoBind=1\n"},
        {"modprobe.conf", bind_by_name, "options cva6xxx ConfigRequired=1\n",
         "options cva6xxx ConfigRequired=1 Bind=0\n"},
        {"modules.conf", older_store, "options cva6xxx debug=1\n",
         "options cva6xxx debug=1 cv2xopts=" + items + "\n"},
        {"modules.conf", older_store, "options cva6xxx " + items + " Bind=1\n",
         "options cva6xxx cv2xopts=" + items + " Bind=1\n"},
        {"modules.conf", older_store,
         "options cva6xxx cv2xopts=old a=1\noptions cva6xxx cv2xopts= " + items + "\n",
         "options cva6xxx cv2xopts=old a=1\noptions cva6xxx cv2xopts=" + items + "\n"},
        {"modules.conf", older_store, "", "\noptions cva6xxx ConfigRequired=1 cv2xopts=" + items + "\n"},
    };
    for (const auto& [file, change, before, after] : cases) {
        // Which of the two files exists decides which one is changed, so the file of the case
        // before must go.
        std::filesystem::remove(base::host::path("/etc/modprobe.conf"));
        std::filesystem::remove(base::host::path("/etc/modules.conf"));
        write(std::string("/etc/") + file, others + before);
        change();
        EXPECT_EQ(content(std::string("/etc/") + file), others + after);
    }
}

TEST_F(DriverStore, OlderDriversHaveTheirTargetsOnTheLine) {
    write("/etc/modules.conf", "options cva6xxx debug=1\n");
    FOHBADATA first = adapter_of(0), second = adapter_of(1);
    // No target table is given, yet the targets in the LUN table are stored: two come back below,
    // the second with LUN 5 off and LUN 6 on.
    EXPECT_EQ(cvapi_set_data_to_old_persist_store(0, &first, luns({1, 2}, 0).get(), nullptr), SDM_OK);
    EXPECT_EQ(cvapi_set_data_to_old_persist_store(1, &second, nullptr, targets({3}).get()), SDM_OK);
    // An administrator may write the line anew.
    write("/etc/modules.conf",
          "options cva6xxx more=1\n" + content("/etc/modules.conf").replace(7, 1, "\t\\\n "));

    // The file now has another options line in front, and the old one is split by a tab and a
    // backslash; its items must still be found.
    auto target_table = targets({9});
    auto lun_table = luns({9}, 0);
    EXPECT_EQ(cvapi_get_data_from_old_persist_store(0, lun_table.get(), target_table.get(), &first), SDM_OK);
    EXPECT_EQ(target_table->EntryCount, 2);
    EXPECT_EQ(lun_table->DataEntry[1].Data[5], 0);
    EXPECT_EQ(lun_table->DataEntry[1].Data[6], 0x80);
    FOHBADATA unknown = adapter_of(2);
    EXPECT_EQ(cvapi_get_data_from_old_persist_store(2, lun_table.get(), target_table.get(), &unknown),
              SDM_OK);
    // An adapter without items empties the table and is no error.
    EXPECT_EQ(target_table->EntryCount, 0);

    // An adapter that has another number after a change of cards does not cost the one before it its targets.
    std::swap(api_priv_data[0].DriverInstance, api_priv_data[1].DriverInstance);
    // Adapter 0 now has the number under which the other one was saved. Items are matched by port
    // name, so this save replaces only its own, and both are found below with the same instance 0.
    EXPECT_EQ(cvapi_set_data_to_old_persist_store(0, &first, nullptr, targets({2}).get()), SDM_OK);
    for (const auto& [adapter, id] : {std::pair(&first, 2), {&second, 3}}) {
        EXPECT_EQ(cvapi_get_data_from_old_persist_store(0, nullptr, target_table.get(), adapter), SDM_OK);
        EXPECT_EQ(target_table->EntryCount, 1);
        EXPECT_EQ(target_table->Entry[0].TargetId, id);
    }

    // The form of very old drivers is not touched.
    const std::string ancient = "options cva6xxx cv2xopts=0123\n";
    write("/etc/modules.conf", ancient);
    EXPECT_EQ(cvapi_set_data_to_old_persist_store(0, &first, nullptr, targets({3}).get()), SDM_FILE_ERROR);
    EXPECT_EQ(content("/etc/modules.conf"), ancient);
}

TEST_F(DriverStore, FeaturesFollowTheOptions) {
    u32 handle = 0;
    SDOpenDevice(0, &handle);
    const struct {
        const char* options;
        std::array<u32, 5>
            current;  // persistent only, persistent and new, new only, by port name, by port id
        // Whether the line sets the feature with a number: the first three follow ConfigRequired,
        // the last two Bind. Bind=5 counts as chosen although the driver still binds by name,
        // while Bind=x counts as no setting at all.
        std::array<bool, 5> chosen;
    } cases[] = {
        {"", {0, 1, 2, 1, 0}, {}},
        {"ConfigRequired=2", {2, 0, 1, 1, 0}, {true, true, true}},
        {"ConfigRequired=0 Bind=1", {0, 1, 0, 0, 1}, {true, true, true, true, true}},
        {"Bind=5", {0, 1, 2, 1, 0}, {false, false, false, true, true}},
        {"Bind=x", {0, 1, 2, 1, 0}, {}},
    };
    for (const auto& row : cases) {
        write("/etc/modprobe.conf", std::string("options cva6xxx ") + row.options + "\n");
        // Room for the count and five entries, in units of u32 so that the list is aligned to four
        // bytes.
        std::vector<u32> room(1 + 5 * sizeof(FEATURE_GET_ENTRY) / 4);
        auto list = reinterpret_cast<FEATURE_GET_LIST*>(room.data());
        // One entry is too few: the call puts the number it needs, 5, into the same field, and
        // with that the second call fits.
        list->NoOfEntries = 1;
        EXPECT_EQ(SDGetHbaSupportedFeatureList(handle, list), SDM_BUFFER_TOO_SMALL);
        EXPECT_EQ(list->NoOfEntries, 5u);
        ASSERT_EQ(SDGetHbaSupportedFeatureList(handle, list), SDM_OK);
        const FEATURE_GET_ENTRY* entry = list->Entry;
        for (std::size_t i = 0; i < 5; ++i, ++entry) {
            EXPECT_EQ(entry->Current, row.current[i]) << row.options << " " << entry->BriefDesc;
            EXPECT_EQ((entry->Attribute & 0x10) != 0, row.chosen[i])
                << row.options << " " << entry->BriefDesc;
        }
    }
}
