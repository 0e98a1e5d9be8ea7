#include "core/driver/store.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <set>

#include "base/outside/sdm.h"
#include "core/driver/guard.h"
#include "core/driver/store_options.h"
#include "core/driver/store_places.h"

namespace {
constexpr const char* supported_modules[] = {"cva6310", "cva6410", "cva6xxx"};

const ApiInstance* instance_data(int instance) {
    bool known = instance >= 0 && instance < static_cast<int>(std::size(api_priv_data));
    return known && api_priv_data[instance].InUse ? &api_priv_data[instance] : nullptr;
}

void copy_tables(const HbaListEntry& adapter, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets) {
    if (luns) std::memset(luns, 0, sizeof *luns);
    if (targets) std::memset(targets, 0, sizeof *targets);
    u16 count = 0;
    for (const StoredTarget& target : adapter.targets) {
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
}

u32 get_tables(StoreKind kind, int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
               const FOHBADATA* adapter) {
    const ApiInstance* data = instance_data(instance);
    if (!data || !adapter) return SDM_INVALID_PARAMETER;
    if (luns) std::memset(luns, 0, sizeof *luns);
    if (targets) std::memset(targets, 0, sizeof *targets);
    DriverStore store(base::field_text(data->DriverName), kind);
    if (store.load() != Stored::kText) return SDM_FILE_ERROR;
    const HbaListEntry* stored = store.content.find(base::Wwn(adapter->PortName));
    if (!stored || stored->name.empty()) return SDM_OK;
    if (stored->is_damaged()) return SDM_FILE_ERROR;
    copy_tables(*stored, luns, targets);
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

u32 set_table(StoreKind kind, int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
              const FOPORTSUMMARYLISTBUFFER* targets) {
    const ApiInstance* data = instance_data(instance);
    const base::Wwn name = adapter ? base::Wwn(adapter->PortName) : base::Wwn();
    if (!data || name.empty() || (!luns && !targets)) return SDM_INVALID_PARAMETER;
    std::string driver = base::field_text(data->DriverName);
    const ChangingDriverStore changing;
    const bool older = kind == StoreKind::kOlder;
    DriverStore store(driver, kind);
    if (!changing.lock) return SDM_FILE_ERROR;
    if (store.load() == Stored::kUnreadable) return store.refuse();

    HbaListEntry* place = store.content.find(name);
    if (!place) place = store.content.free_place();
    if (!place) return SDM_DRIVER_MEMORY;
    // Current drivers look for the name, older ones under their own number of the adapter. Adapters change
    // their numbers: one that has stood there moves.
    if (older) {
        if (data->DriverInstance >= store.content.adapters.size()) return SDM_DRIVER_MEMORY;
        HbaListEntry* numbered = &store.content.adapters[data->DriverInstance];
        if (place->is_damaged() || numbered->is_damaged()) return store.refuse();
        numbered->nameless.clear();  // its own
        if (place != numbered) std::swap(*place, *numbered);
        place = numbered;
    }
    if (place->is_damaged()) return store.refuse();

    if (place->name.empty()) place->targets.clear();
    place->name = name;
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

enum class Needs { kAdapters, kEveryItem };

// The stores of all drivers that have an adapter here, until `use` fails. One that cannot be read is passed
// over, and then the result is a failure, too.
template <typename Use>
u32 each_store(Needs needs, Use use, const std::string& only = "") {
    u32 result = SDM_OK;
    for (const std::string driver : supported_modules) {
        if (!only.empty() && driver != only) continue;
        const auto kind = store_kind(driver);
        if (!kind) continue;
        DriverStore store(driver, *kind);
        const Stored stored = store.load();
        if (stored == Stored::kUnreadable || (needs == Needs::kEveryItem && store.is_damaged())) {
            result = store.refuse();
        } else if (stored == Stored::kText) {
            if (const u32 status = use(store); status != SDM_OK) return status;
        }
    }
    return result;
}

// `remove` tells whether it found something in a store. An adapter has only one.
template <typename Remove>
u32 remove_everywhere(Needs needs, Remove remove) {
    const ChangingDriverStore changing;
    if (!changing.lock) return SDM_FILE_ERROR;
    std::optional<u32> saved;
    const u32 status = each_store(needs, [&](DriverStore& store) -> u32 {
        if (!remove(store.content)) return SDM_OK;
        saved = store.save();
        return *saved;
    });
    if (!saved) return status == SDM_OK ? u32{SDM_INVALID_PARAMETER} : status;
    publish_driver_options();
    return needs == Needs::kAdapters ? *saved : status;
}
}  // namespace

u32 FoGetDataFromPersistentStorage(int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
                                   const FOHBADATA* adapter) {
    return get_tables(StoreKind::kNewer, instance, luns, targets, adapter);
}
u32 cvapi_get_data_from_old_persist_store(int instance, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets,
                                          const FOHBADATA* adapter) {
    return get_tables(StoreKind::kOlder, instance, luns, targets, adapter);
}
u32 load_adapter(const base::Wwn& adapter, FOLUNDATALIST* luns, FOPORTSUMMARYLISTBUFFER* targets) {
    auto take = [&](DriverStore& store) -> u32 {
        const HbaListEntry* stored = adapter.empty() ? nullptr : store.content.find(adapter);
        if (stored && stored->is_damaged()) return store.refuse();
        if (stored) copy_tables(*stored, luns, targets);
        return SDM_OK;
    };
    const auto instance = instance_of(adapter);
    if (!instance) return each_store(Needs::kAdapters, take);  // it may have had a place in the table before
    DriverStore store(base::field_text(api_priv_data[*instance].DriverName), store_kind(*instance));
    return store.load() == Stored::kUnreadable ? store.refuse() : take(store);
}
u32 read_stored_adapters(std::vector<base::Wwn>& names, const std::string& driver) {
    auto add_names = [&](const DriverStore& store) -> u32 {
        for (const HbaListEntry& adapter : store.content.adapters)
            if (!adapter.name.empty()) names.push_back(adapter.name);
        return SDM_OK;
    };
    return each_store(Needs::kAdapters, add_names, driver);
}
u32 FoSetDataToPersistentStorage(int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                                 const FOPORTSUMMARYLISTBUFFER* targets) {
    return set_table(StoreKind::kNewer, instance, adapter, luns, targets);
}
u32 cvapi_set_data_to_old_persist_store(int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                                        const FOPORTSUMMARYLISTBUFFER* targets) {
    return set_table(StoreKind::kOlder, instance, adapter, luns, targets);
}

u32 cvfoapi_get_all_lbtype(const std::string& driver, BalanceItems& items) {
    DriverStore store(driver, StoreKind::kNewer);
    if (store.load() != Stored::kText) return SDM_FILE_ERROR;
    items = std::move(store.content.load_balance);
    return SDM_OK;
}

u32 cvfoapi_set_all_lbtype(const std::string& driver, const std::function<u32(BalanceItems&)>& change) {
    const ChangingDriverStore changing;
    DriverStore store(driver, StoreKind::kNewer);
    if (!changing.lock) return SDM_FILE_ERROR;
    if (store.load() == Stored::kUnreadable) return store.refuse();
    const u32 status = change(store.content.load_balance);
    return status == SDM_OK ? store.save() : status;
}

u32 ISDFoGetPersistentDeviceEntryList(FOPERSISTENTDEVICEENTRYLIST* list) {
    return driver_call([&]() -> u32 {
        if (!list) return SDM_INVALID_PARAMETER;
        *list = {};
        std::vector<base::Wwn> names;
        const u32 status = read_stored_adapters(names);
        names.resize(std::min(names.size(), std::size(list->DeviceList)));
        for (std::size_t i = 0; i < names.size(); ++i) names[i].store(list->DeviceList[i].PortName);
        return status;
    });
}

u32 ISDFoGetPersistentTargetEntryList(FOPERSISTENTTARGETENTRYLIST* list) {
    return driver_call([&]() -> u32 {
        if (!list) return SDM_INVALID_PARAMETER;
        *list = {};
        std::set<base::Wwn> names = {base::Wwn()};
        return each_store(Needs::kEveryItem, [&](const DriverStore& store) -> u32 {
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
        return remove_everywhere(Needs::kAdapters, [&](DriverPersistentConfigText& content) {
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
        return remove_everywhere(Needs::kEveryItem, [&](DriverPersistentConfigText& content) {
            std::size_t removed = 0;
            for (HbaListEntry& adapter : content.adapters)
                removed += std::erase_if(adapter.targets, [&](const StoredTarget& target) {
                    return !name.empty() && target.node == name;
                });
            return removed > 0;
        });
    });
}
