#include "fc/persist/binding/list.h"

#include <bitset>
#include <set>

#include "base/cli_status.h"
#include "core/driver/binding.h"
#include "core/driver/failover.h"
#include "core/model/discovery.h"
#include "core/runtime/log.h"
#include "fc/persist/tables.h"
#include "port/targets/lookup.h"

TargetItem item_of(const SDMTarget& target, u16 id) {
    return {target.node(), target.port(), target.port_id(), id};
}

TargetItem item_of(const FOPORTSUMMARYENTRY& entry) {
    return {base::Wwn(entry.NodeName), base::Wwn(entry.PortName), port_id_of(entry), entry.TargetId};
}

int append_bindings(const SDMDevice& port, BindingList& list) {
    TargetTable stored;
    if (stored.read(port, kStored) != SDM_OK) return kPersistentDataReadFailed;
    for (const FOPORTSUMMARYENTRY& entry : stored.entries()) {
        TargetItem item = item_of(entry);
        if (item.node.empty() || item.port.empty()) continue;
        const SDMTarget* target = find_target(port, list.by_port_name, item.node, item.port, item.port_id);
        if (target) item.port_id = target->port_id();
        if (target || list.by_port_name) list.items.push_back(item);
    }
    return stored.entries().empty() ? kTargetNotFound : kSuccess;
}

bool load_bindings(const SDMDevice& port, BindingList& list) {
    list = {binds_by_port_name(port), {}};
    return append_bindings(port, list) != kPersistentDataReadFailed;
}

bool read_persistent_devices(TargetItems& items) {
    FOPERSISTENTTARGETENTRYLIST stored{};
    const u32 status = ISDFoGetPersistentTargetEntryList(&stored);
    for (const auto& entry : stored.TargetList)
        if (const base::Wwn node(entry.NodeName); !node.empty())
            items.push_back({node, {}, {}, static_cast<u16>(items.size())});
    return status == SDM_OK;
}

TargetItems GetPersistentDeviceList() {
    TargetItems items;
    read_persistent_devices(items);
    return items;
}

Presence presence_of(const SDMDevice& port, const BindingList& list, const TargetItem& item) {
    const SDMTarget* target = find_target(port, list.by_port_name, item.node, item.port, item.port_id);
    if (!target || target->TargetAgentFlags & kTargetOnlyStored) return Presence::kAway;
    return is_present(*target) ? Presence::kThere : Presence::kSilent;
}

std::string away_holder(const SDMDevice& port, const BindingList& list, u16 id) {
    const auto holder = std::ranges::find(list.items, id, &TargetItem::id);
    if (holder == list.items.end() || presence_of(port, list, *holder) != Presence::kAway) return "";
    return " It belongs to target " + base::to_text(holder->node) + ", which is away.";
}

const TargetItem* SearchTargetInTargetItemList(const BindingList& list, const TargetItem& target) {
    const auto found = std::ranges::find_if(list.items, [&](const TargetItem& item) {
        return list.by_port_name ? item.has_names_of(target) : item.port_id == target.port_id;
    });
    return found == list.items.end() ? nullptr : &*found;
}

int FindLocationInTargetItemList(const BindingList& list, const TargetItem& target) {
    const TargetItem* item = SearchTargetInTargetItemList(list, target);
    return item ? static_cast<int>(item - list.items.data()) : -1;
}

int AddNewEntryToTargetItemList(const SDMDevice& port, BindingList& list, const TargetItem& wanted,
                                const TargetItems& others) {
    const auto holder = std::ranges::find(list.items, wanted.id, &TargetItem::id);
    const int place = FindLocationInTargetItemList(list, wanted);
    if (place < 0) {
        // Also another port of the holder's node: the save would refuse the list all the same.
        if (holder != list.items.end()) return kTargetIdDuplicate;
        list.items.push_back(wanted);
        return kSuccess;
    }
    TargetItem& own = list.items[static_cast<std::size_t>(place)];
    if (own.id == wanted.id) return kSuccess;
    if (!away_holder(port, list, wanted.id).empty() &&
        !SearchTargetInTargetItemList({list.by_port_name, others}, *holder))
        return kTargetIdDuplicate;
    if (holder != list.items.end()) holder->id = own.id;
    own.id = wanted.id;
    return kSuccess;
}

int DeleteEntryInTargetItemList(BindingList& list, const TargetItem& target) {
    const int place = FindLocationInTargetItemList(list, target);
    if (place < 0) return kTargetNotBound;
    list.items.erase(list.items.begin() + place);
    return kSuccess;
}

std::optional<u16> free_id(const BindingList& list) {
    std::bitset<kLastTargetId + 1> used;
    for (const TargetItem& item : list.items)
        if (item.id <= kLastTargetId) used.set(item.id);
    for (u16 id = 0; id <= kLastTargetId; ++id)
        if (!used[id]) return id;
    return std::nullopt;
}

int AddDevicesToHBABindingList(const SDMDevice& port, BindingList& list) {
    if (port.Targets->empty()) return kNoDevices;
    for (std::size_t i = 0; i < port.Targets->size(); ++i) {
        refresh_target(port, i);
        const SDMTarget& target = *(*port.Targets)[i];
        if (SearchTargetInTargetItemList(list, item_of(target))) continue;
        const auto id = free_id(list);
        if (!id) return kTargetIdDuplicate;
        list.items.push_back(item_of(target, *id));
    }
    return kSuccess;
}

int checkForInvalidAndDuplicateID(const BindingList& list) {
    std::set<u16> used;
    for (const TargetItem& item : list.items) {
        if (item.id > kLastTargetId) return kTargetIdInvalid;
        if (!used.insert(item.id).second) return kTargetIdDuplicate;
    }
    return kSuccess;
}

int AddTargetItemToList(TargetItems& requests, const TargetItem& wanted, bool keep_id) {
    for (TargetItem& item : requests) {
        if (item.is_same_target(wanted)) {
            if (!keep_id) item.id = wanted.id;
            return kSuccess;
        }
        if (item.id == wanted.id) return kTargetIdDuplicate;
    }
    requests.push_back(wanted);
    return kSuccess;
}

void PrintTargetItemList(const TargetItems& items, const char* caller) {
    if (items.empty()) VTCXLogMessage(kDebug, "%s: No entry!", caller);
    for (const TargetItem& item : items)
        VTCXLogMessage(kDebug, "%s: %s %s %s %d", caller, base::to_text(item.node).c_str(),
                       base::to_text(item.port).c_str(), base::to_text(item.port_id).c_str(), item.id);
}
