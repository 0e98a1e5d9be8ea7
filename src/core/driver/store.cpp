#include "core/driver/store.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <new>
#include <set>

#include "base/file.h"
#include "base/host.h"
#include "base/outside/sdm.h"
#include "core/driver/failover.h"
#include "core/driver/guard.h"
#include "core/driver/store_module.h"
#include "core/driver/store_options.h"
#include "core/driver/store_text.h"

namespace {
constexpr const char* supported_modules[] = {"cva6310", "cva6410", "cva6xxx"};

const ApiInstance* instance_data(int instance) {
    bool known = instance >= 0 && instance < static_cast<int>(std::size(api_priv_data));
    return known && api_priv_data[instance].InUse ? &api_priv_data[instance] : nullptr;
}

std::string conf_file(const std::string& driver) { return base::host::path("/etc/" + driver + ".conf"); }

class Store {
  public:
    Store(std::string driver, bool older) : driver_(std::move(driver)), older_(older) {
        paths_.by_default = older || !(api_priv_data[0].Flags & 0x100);
        paths_.stored =
            std::any_of(std::begin(api_priv_data), std::end(api_priv_data), [&](const ApiInstance& adapter) {
                return adapter.InUse && (adapter.Capability & 1) &&
                       base::field_text(adapter.DriverName) == driver_;
            });
    }

    // 0; 0x20000078 when there is nothing to read or an item is damaged; 0x20000076 when there is something
    // that must not be replaced: a very old form, or, before a change, a file that cannot be read and a
    // damaged line, of which readers have seen nothing.
    u32 load(bool to_change = false) {
        auto text = older_ ? old_text() : new_text(to_change);
        if (!text && to_change && !older_ && !outdated_ && ::access(conf_file(driver_).c_str(), F_OK) == 0)
            return SDM_INVALID_STORE;
        if (!text) return SDM_FILE_ERROR;
        u32 status = cvapi_get_data_from_line(*text, paths_, content);
        if (older_ && to_change && status != SDM_OK) return SDM_INVALID_STORE;
        return older_ ? status : SDM_OK;
    }

    u32 save() {
        std::string items = cvapi_set_data_to_line(content, paths_);
        if (!older_) return cvfoapi_set_data(driver_, items + "\n");
        auto file = OptionsFile::open(true);
        if (!file) return SDM_FILE_ERROR;
        auto lines = file->lines(driver_);
        if (lines.empty()) {
            lines.push_back(file->add_line(driver_));
            lines[0].set("ConfigRequired=", "1");
        }
        for (OptionsLine& line : lines) line.set_store(items);
        return file->save() ? SDM_OK : SDM_FILE_ERROR;
    }

    DriverPersistentConfigText content;

  private:
    std::optional<std::string> old_text() const {
        auto file = OptionsFile::open(true);
        if (!file) return std::nullopt;
        auto lines = file->lines(driver_);
        if (lines.empty()) return std::nullopt;
        return lines[0].text();
    }

    // The module counts. While the options line still carries the older store, a file beside it is out of
    // date.
    std::optional<std::string> new_text(bool to_change) {
        auto text = cvapi_get_opt_vals(driver_);
        if (text && !text->empty()) return text;  // a module that came with a new driver is empty
        outdated_ = to_change && cvapi_read_old_conf_file(driver_);
        if (outdated_) return std::nullopt;
        return base::file::read_text(conf_file(driver_), kStoreTextLimit);
    }

    std::string driver_;
    bool older_, outdated_ = false;
    PreferredPaths paths_;
};

u32 get_tables(bool older, int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
               const FOHBADATA* adapter) {
    const ApiInstance* data = instance_data(instance);
    if (!data || !adapter) return SDM_INVALID_PARAMETER;
    if (older && luns) std::memset(luns, 0, sizeof *luns);
    if (older && targets) std::memset(targets, 0, sizeof *targets);
    Store store(base::field_text(data->DriverName), older);
    if (store.load() != SDM_OK) return SDM_FILE_ERROR;
    const HbaListEntry* stored = store.content.find(base::Wwn(adapter->PortName));
    if (!stored || stored->name.empty()) return SDM_OK;

    if (luns) std::memset(luns, 0, sizeof *luns);
    if (targets) std::memset(targets, 0, sizeof *targets);
    u16 count = 0;
    for (const StoredTarget& target : stored->targets) {
        if (luns) {
            FOEXTERNALLUNDATAENTRY& entry = luns->DataEntry[count];
            target.node.store(entry.NodeName);
            target.port.store(entry.PortName);
            entry.Dev_No = target.path;
            entry.TargetId = target.target;
            std::copy(target.luns.begin(), target.luns.end(), entry.Data);
        }
        if (targets) {
            FOPORTSUMMARYENTRY& entry = targets->Entry[count];
            target.node.store(entry.NodeName);
            target.port.store(entry.PortName);
            std::copy(target.id.bytes.begin(), target.id.bytes.end(), entry.PortId);
            entry.PathId = target.path;
            entry.TargetId = target.target;
            entry.MultipathControl = target.control;
        }
        ++count;
    }
    if (luns) luns->EntryCount = count;
    if (targets) targets->EntryCount = count;
    return SDM_OK;
}

void copy_entry(const FOPORTSUMMARYENTRY& entry, StoredTarget& target) {
    target.node = base::Wwn(entry.NodeName);
    target.port = base::Wwn(entry.PortName);
    std::copy_n(entry.PortId, 3, target.id.bytes.begin());
    target.path = entry.PathId;
    target.target = entry.TargetId;
    target.control = entry.MultipathControl;
}
void copy_entry(const FOEXTERNALLUNDATAENTRY& entry, StoredTarget& target) {
    target.node = base::Wwn(entry.NodeName);
    target.port = base::Wwn(entry.PortName);
    target.target = entry.TargetId;
    std::copy(std::begin(entry.Data), std::end(entry.Data), target.luns.begin());
}

// Afterwards the adapter has exactly the targets of the table. What the table says nothing about stays with
// its target, and targets keep their places in the text.
template <typename Entry, std::size_t N>
void merge(const Entry (&table)[N], u8 new_luns, HbaListEntry& adapter) {
    for (StoredTarget& target : adapter.targets) {
        auto entry = std::find_if(std::begin(table), std::end(table), [&](const Entry& given) {
            return base::Wwn(given.PortName) == target.port;
        });
        if (entry == std::end(table))
            target.port = {};
        else if (!target.port.empty())
            copy_entry(*entry, target);
    }
    for (const Entry& entry : table) {
        base::Wwn port(entry.PortName);
        if (port.empty() || adapter.find(port)) continue;
        StoredTarget* place = adapter.find({});
        if (!place) place = &adapter.targets.emplace_back();
        *place = {};
        place->luns.fill(new_luns);
        copy_entry(entry, *place);
    }
}

u32 set_table(bool older, int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
              const FOPORTSUMMARYLISTBUFFER* targets) {
    const ApiInstance* data = instance_data(instance);
    if (!data || !adapter || (!luns && !targets)) return SDM_INVALID_PARAMETER;
    std::string driver = base::field_text(data->DriverName);
    const ChangingDriverStore changing;
    Store store(driver, older);
    if (!changing.lock || store.load(true) == SDM_INVALID_STORE) return SDM_FILE_ERROR;

    // Older drivers look under their own number of the adapter, current ones for its name.
    auto& adapters = store.content.adapters;
    HbaListEntry* place = store.content.find(base::Wwn(data->PortName));
    if (!place) place = store.content.find({});
    if (older) place = data->DriverInstance < adapters.size() ? &adapters[data->DriverInstance] : nullptr;
    if (!place) return SDM_DRIVER_MEMORY;

    if (place->name.empty()) place->targets.clear();
    place->name = base::Wwn(adapter->PortName);
    if (luns) {
        merge(luns->DataEntry, store.content.new_luns, *place);
        // Bound by port id, a target may have another name in each table: it must not lose its LUNs for that.
        store.content.new_luns |= kLunEnabled;
    }
    if (targets) {
        merge(targets->Entry, store.content.new_luns, *place);
        cvapi_validate_portsummary_data(store.content);
    }
    u32 status = store.save();
    if (status == SDM_OK && !older) cvapi_update_old_conf_file(driver);
    publish_driver_options();
    return status;
}

// The stores of all drivers that have an adapter here, until `use` fails.
template <typename Use>
u32 each_store(Use use) {
    for (const char* driver : supported_modules) {
        int found = 0;
        bool newer = cvapi_drvr_support_new_cfg_store(driver, &found);
        if (!found) continue;
        Store store(driver, !newer);
        u32 status = store.load();
        if (status == SDM_INVALID_STORE) return SDM_FILE_ERROR;
        if (status != SDM_OK) continue;  // nothing stored, or nothing that can be trusted
        status = use(store);
        if (status != SDM_OK) return status;
    }
    return SDM_OK;
}

// `remove` tells whether it found something in a store.
template <typename Remove>
u32 remove_everywhere(Remove remove) {
    const ChangingDriverStore changing;
    if (!changing.lock) return SDM_FILE_ERROR;
    bool removed = false;
    u32 status = each_store([&](Store& store) -> u32 {
        if (!remove(store.content)) return SDM_OK;
        removed = true;
        return store.save();
    });
    if (removed) publish_driver_options();
    return status == SDM_OK && !removed ? u32{SDM_INVALID_PARAMETER} : status;
}
}  // namespace

u32 FoGetDataFromPersistentStorage(int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
                                   const FOHBADATA* adapter) {
    return get_tables(false, instance, luns, targets, adapter);
}
u32 cvapi_get_data_from_old_persist_store(int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
                                          const FOHBADATA* adapter) {
    return get_tables(true, instance, luns, targets, adapter);
}
u32 FoSetDataToPersistentStorage(int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                                 const FOPORTSUMMARYLISTBUFFER* targets) {
    return set_table(false, instance, adapter, luns, targets);
}
u32 cvapi_set_data_to_old_persist_store(int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                                        const FOPORTSUMMARYLISTBUFFER* targets) {
    return set_table(true, instance, adapter, luns, targets);
}

u32 cvfoapi_get_all_lbtype(const std::string& driver, BalanceItems& items) {
    Store store(driver, false);
    if (store.load() != SDM_OK) return SDM_FILE_ERROR;
    items = std::move(store.content.load_balance);
    return SDM_OK;
}

u32 cvfoapi_set_all_lbtype(const std::string& driver, const std::function<u32(BalanceItems&)>& change) {
    const ChangingDriverStore changing;
    Store store(driver, false);
    if (!changing.lock || store.load(true) == SDM_INVALID_STORE) return SDM_FILE_ERROR;
    const u32 status = change(store.content.load_balance);
    return status == SDM_OK ? store.save() : status;
}

u32 cvfoapi_set_data(const std::string& driver, const std::string& text) {
    if (text.size() >= kStoreTextLimit) return SDM_FILE_ERROR;
    // Taking a change back must need no room on the disk, and leave links, mode and owner as they were.
    std::error_code missing;
    const std::string real = std::filesystem::canonical(conf_file(driver), missing);
    const bool old = !missing;
    const std::string file = old ? real : conf_file(driver), kept = file + ".old";
    if (old && !base::file::copy(file, kept)) return SDM_FILE_ERROR;
    if (!base::file::replace(file, base::bytes_of(text))) {
        ::unlink(kept.c_str());
        return SDM_FILE_ERROR;
    }
    if (cvapi_set_opt_vals(driver, text) != 0) {
        old ? std::rename(kept.c_str(), file.c_str()) : ::unlink(file.c_str());
        return SDM_FILE_ERROR;
    }
    if (old) std::rename(kept.c_str(), (file + ".bak").c_str());
    return SDM_OK;
}

u32 ISDFoGetPersistentDeviceEntryList(FOPERSISTENTDEVICEENTRYLIST* list) {
    return driver_call([&]() -> u32 {
        if (!list) return SDM_INVALID_PARAMETER;
        *list = {};
        std::size_t count = 0;
        return each_store([&](const Store& store) -> u32 {
            for (const HbaListEntry& adapter : store.content.adapters)
                if (!adapter.name.empty() && count < std::size(list->DeviceList))
                    adapter.name.store(list->DeviceList[count++].PortName);
            return SDM_OK;
        });
    });
}

u32 ISDFoGetPersistentTargetEntryList(FOPERSISTENTTARGETENTRYLIST* list) {
    return driver_call([&]() -> u32 {
        if (!list) return SDM_INVALID_PARAMETER;
        *list = {};
        std::set<base::Wwn> names = {base::Wwn()};
        return each_store([&](const Store& store) -> u32 {
            for (const HbaListEntry& adapter : store.content.adapters)
                for (const StoredTarget& target : adapter.targets)
                    if (names.size() <= std::size(list->TargetList) && names.insert(target.node).second)
                        target.node.store(list->TargetList[names.size() - 2].NodeName);
            return SDM_OK;
        });
    });
}

u32 ISDFoDeletePersistentDeviceEntry(const u8* port_name) {
    return driver_call([&]() -> u32 {
        if (!port_name) return SDM_INVALID_PARAMETER;
        const auto name = base::load_record<base::Wwn>({port_name, sizeof(base::Wwn)});
        return remove_everywhere([&](DriverPersistentConfigText& content) {
            HbaListEntry* adapter = name.empty() ? nullptr : content.find(name);
            if (adapter) *adapter = {};
            return adapter != nullptr;
        });
    });
}

u32 ISDFoDeletePersistentTargetEntry(const u8* node_name) {
    return driver_call([&]() -> u32 {
        if (!node_name) return SDM_INVALID_PARAMETER;
        const auto name = base::load_record<base::Wwn>({node_name, sizeof(base::Wwn)});
        return remove_everywhere([&](DriverPersistentConfigText& content) {
            std::size_t removed = 0;
            for (HbaListEntry& adapter : content.adapters)
                removed += std::erase_if(adapter.targets, [&](const StoredTarget& target) {
                    return !name.empty() && target.node == name;
                });
            return removed > 0;
        });
    });
}
