// The operations of hbacli/bindings.h, over lists that live from one command to the next.
#include "hbacli/bindings.h"

#include <set>

#include "core/driver/binding.h"
#include "core/model/ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"
#include "fc/persist/binding/change.h"
#include "fc/persist/binding/display.h"
#include "fc/persist/tables.h"
#include "hbacli/failover.h"
#include "port/targets/lookup.h"
#include "report/xml.h"

namespace {

PerCommand<TargetItems> g_headtargetitemlist, g_cmdtargetitemlist, g_GetDevicePersisListWWNList;
PerCommand<std::set<u16>> g_UsedTargetIDList;

TargetItems& bound() { return *g_headtargetitemlist; }
TargetItems& devices() { return *g_GetDevicePersisListWWNList; }

// A missing record or name is one of zeros, which no target has.
TargetItem given_item(const TargetBinding* given) {
    if (!given) return {};
    return {base::Wwn(given->NodeName), base::Wwn(given->PortName), base::PortId(given->PortId),
            given->TargetId};
}
base::Wwn name_at(const u8* bytes) {
    base::Wwn name;
    if (bytes) std::copy_n(bytes, name.bytes.size(), name.bytes.begin());
    return name;
}

TargetItem* first(TargetItems& items, const auto& fits) {
    const auto found = std::ranges::find_if(items, fits);
    return found == items.end() ? nullptr : &*found;
}
TargetItem* holder(TargetItems& items, u16 id) {
    return first(items, [&](const TargetItem& item) { return item.id == id; });
}
TargetItem* named(TargetItems& items, const TargetItem& target) {
    return first(items, [&](const TargetItem& item) { return item.has_names_of(target); });
}
TargetItem* at_port_id(TargetItems& items, const TargetItem& target) {
    return first(items, [&](const TargetItem& item) { return item.port_id == target.port_id; });
}

int hand_back(const TargetItem* item, TargetBinding* found) {
    if (!item || !found) return item != nullptr;
    item->node.store(found->NodeName);
    item->port.store(found->PortName);
    item->port_id.store(found->PortId);
    found->TargetId = item->id;
    return 1;
}

enum Absence { kSilent, kTold };
int with_port(SDMDevice* port, Absence absence, const base::Borrowed<int()>& work) {
    return at_work([&] { return port ? work() : absence == kTold ? report_no_such_port() : kHbaNotFound; });
}

int move_in_device_list(const TargetItem& wanted, bool by_port_name) {
    TargetItem* own = by_port_name ? named(devices(), wanted) : at_port_id(devices(), wanted);
    if (bound().empty() || !own || (by_port_name && own->id == wanted.id)) return 0;
    TargetItem* other = holder(devices(), wanted.id);
    const u16 old_id = std::exchange(own->id, wanted.id);
    if (other) {
        other->id = old_id;
        AddTargetItemToList(*g_cmdtargetitemlist, *other);
    }
    return 1;
}

int is_bound_as(const TargetItem& wanted, bool by_port_name) {
    int moved = 0;
    for (const TargetItem& item : bound()) {
        const bool same = by_port_name ? item.has_names_of(wanted) : item.port_id == wanted.port_id;
        if (same && item.id == wanted.id) return 1;
        moved = same && !by_port_name ? move_in_device_list(item, false) : 0;
    }
    return moved;
}

int merge_device_list(const SDMDevice& port) {
    const bool by_port_name = binds_by_port_name(port);
    for (const TargetItem& entry : devices()) {
        const bool known = is_bound_as(entry, by_port_name);
        if (known && by_port_name) continue;
        if (const int status = AddTargetItemToList(*g_cmdtargetitemlist, entry, known || by_port_name)) {
            VTCXLogMessage(by_port_name ? kDebug : kError, "%sDuplicate id  %s %d\n",
                           by_port_name ? "Error: " : "", base::to_text(entry.port).c_str(), entry.id);
            return status;
        }
    }
    return kSuccess;
}

int load_device_list(const SDMDevice& port, bool by_port_name) {
    BindingList stored{by_port_name, {}};
    const int status = append_bindings(port, stored);
    for (const TargetItem& item : stored.items)
        if (!named(devices(), item)) devices().push_back(item);
    return status;
}

// With the port's stored bindings. The list is empty afterwards.
BindingList take_device_list(const SDMDevice& port) {
    const bool by_port_name = binds_by_port_name(port);
    load_device_list(port, by_port_name);
    PrintTargetItemList(devices(), "PrintPersistentDeviceList");
    return {by_port_name, std::exchange(devices(), {})};
}

int delete_target(const SDMDevice& port, const base::Wwn& node, TargetItems stored) {
    const ChangingDriverStore changing;
    devices().clear();
    for (const TargetItem& item : stored)
        VTCXLogMessage(kDebug, "FO entry %s", base::to_text(item.node).c_str());
    if (!first(stored, [&](const TargetItem& item) { return item.node == node; }))
        return report(kTargetNotBound, not_bound(node));
    return report(removal_outcome(port, ISDFoDeletePersistentTargetEntry(node.bytes.data()) == SDM_OK));
}

bool read_stored(const SDMDevice& port, TargetTable& stored) {
    if (stored.read(port, kStored) == SDM_OK) return true;
    command.xml() ? VTCXLogMessage(kError, "%s", kStoreUnreadable) : dkmoPrint(kStoreUnreadable);
    return false;
}

}  // namespace

int GetTargetItemBindingListfromHBA(SDMDevice* port, int by_port_name) {
    return with_port(port, kTold, [&] {
        BindingList list{by_port_name != 0, bound()};
        const int status = append_bindings(*port, list);
        bound() = list.items;
        return status;
    });
}

int GetPersistentDeviceListSpecificHBA(SDMDevice* port, int by_port_name) {
    return with_port(port, kTold, [&] { return load_device_list(*port, by_port_name); });
}

void FreeTargetItemList() {
    const BackgroundTurn turn;
    bound().clear();
}
void FreePersistentDeviceList() {
    const BackgroundTurn turn;
    devices().clear();
}

int AddConfiguredTargetItemToList(const TargetBinding* target) {
    return at_work([&] {
        bound().push_back(given_item(target));
        return kSuccess;
    });
}

int UpdateTargetEntryInTargetItemList(const TargetBinding* target, u16 new_id, int by_port_name) {
    const BackgroundTurn turn;
    TargetItem* item =
        by_port_name ? holder(bound(), given_item(target).id) : at_port_id(bound(), given_item(target));
    if (!item) return -1;
    if (by_port_name) item->id = new_id;
    return static_cast<int>(item - bound().data());
}

int isUniqueID(const TargetBinding* target) {
    const BackgroundTurn turn;
    const TargetItem wanted = given_item(target), *other = holder(bound(), wanted.id);
    return !other || other->node == wanted.node || other->port == wanted.port;
}

int FindAndUpdateTargetInTargetItemList(const TargetBinding* target) {
    const BackgroundTurn turn;
    const TargetItem wanted = given_item(target), *other = holder(bound(), wanted.id);
    return other && other->shares_no_name(wanted);
}

int SearchTargetItemList(const TargetBinding* target, int by_port_name) {
    return at_work([&] { return is_bound_as(given_item(target), by_port_name); });
}

int FindTargetInTargetItemList(const TargetBinding* target, int by_port_name) {
    return at_work([&] { return move_in_device_list(given_item(target), by_port_name); });
}

int SearchPersistentDeviceInPersistentDeviceList(const u8* node_name, TargetBinding* found) {
    const BackgroundTurn turn;
    return hand_back(
        first(devices(), [&](const TargetItem& item) { return item.node == name_at(node_name); }), found);
}

int SearchDeviceInPersistentDeviceList(const TargetBinding* target, TargetBinding* found) {
    const BackgroundTurn turn;
    return hand_back(
        first(devices(), [&](const TargetItem& item) { return item.is_same_target(given_item(target)); }),
        found);
}

int SearchPersistentDeviceInTargetItemList(const TargetBinding* target, TargetBinding* found) {
    const BackgroundTurn turn;
    return hand_back(named(bound(), given_item(target)), found);
}

int SearchTargetIDInPersistentDeviceList(const TargetBinding* target) {
    const BackgroundTurn turn;
    const TargetItem wanted = given_item(target), *other = holder(devices(), wanted.id);
    return !other || other->has_names_of(wanted);
}

int AddIDFromFOPortSumary() {
    return at_work([] {
        for (const TargetItem& entry : devices()) g_UsedTargetIDList->insert(entry.id);
        return devices().empty() ? 0 : devices().back().id;
    });
}

int FindNextAvailableIDFromFOPortSumary() {
    const BackgroundTurn turn;
    return devices().empty() ? 0 : devices().back().id + 1;
}

void PrintUsedTargetIDList() {
    at_work([] {
        int number = 0;
        for (const u16 id : *g_UsedTargetIDList)
            VTCXLogMessage(kDebug, "%3d: Not available ID: %d", number++, id);
        return kSuccess;
    });
}

int updateTargetPersistentBindingList(SDMDevice* port) {
    return with_port(port, kSilent, [&] { return merge_device_list(*port); });
}

int updateTargetPersistentList(SDMDevice* port) {
    return with_port(port, kSilent, [&]() -> int {
        const bool by_port_name = binds_by_port_name(*port);
        TargetTable stored;
        stored.read(*port, kStored);
        for (const FOPORTSUMMARYENTRY& entry : stored.entries()) {
            if (is_bound_as(item_of(entry), by_port_name)) continue;
            if (const int status = AddTargetItemToList(*g_cmdtargetitemlist, item_of(entry), true))
                return status;
        }
        return kSuccess;
    });
}

int saveTargetDataOld(SDMDevice* port) {
    return with_port(port, kTold, [&] {
        PrintTargetItemList(devices(), "PrintPersistentDeviceList");
        if (const int status = merge_device_list(*port))
            return report(status, "Configuration aborted. Duplicate target id!");
        devices().clear();
        return saveTargetData(*port, {binds_by_port_name(*port), bound()});
    });
}

int GetTargetPersistentData(SDMDevice* port) {
    if (!port || !command.xml()) return retrieveTargetPersistentDataSpecificHBAOld(port);
    return at_work([&] { return DisplayTargetPersistBinding(*port); });
}

int retrieveTargetPersistentDataSpecificHBAOld(SDMDevice* port) {
    return with_port(port, kTold, [&] {
        const BindingList list = take_device_list(*port);
        for (const auto& target : *port->Targets)
            if (const TargetItem* item = SearchTargetInTargetItemList(list, item_of(*target)))
                target->DiscTargetProperty.TargetID = item->id;
        print_bindings(*port, list);
        return kSuccess;
    });
}

int removeTargetPersistentDataSpecificTarget3(SDMDevice* port, const u8* node_name) {
    return with_port(port, kTold,
                     [&] { return delete_target(*port, name_at(node_name), take_device_list(*port).items); });
}

int unbindSpecificTargetPerHBA(SDMDevice* port, const u8* node_name) {
    return with_port(port, kTold,
                     [&] { return delete_target(*port, name_at(node_name), GetPersistentDeviceList()); });
}

int UnbindAllTargetsSingleHBA(SDMDevice* port) {
    return with_port(port, kTold, [&] {
        const ChangingDriverStore changing;
        FOPERSISTENTDEVICEENTRYLIST stored{};
        const bool all_read = ISDFoGetPersistentDeviceEntryList(&stored) == SDM_OK;
        const auto is_port = [&](const auto& entry) { return base::Wwn(entry.PortName) == port->port(); };
        if (std::ranges::none_of(stored.DeviceList, is_port))
            return all_read ? report(told_of(*port, kTargetNotFound, kNothingBound))
                            : report(kPersistentDataReadFailed, kStoreUnreadable);
        return report(
            removal_outcome(*port, ISDFoDeletePersistentDeviceEntry(port->port().bytes.data()) == SDM_OK));
    });
}

int removeAllTargetPersistentDataSpecificHBA(SDMDevice* port) {
    return with_port(port, kSilent, [&]() -> int {
        const ChangingDriverStore changing;
        if (TargetTable stored; !read_stored(*port, stored)) return kPersistentDataReadFailed;
        return static_cast<int>(ISDFoDeletePersistentDeviceEntry(port->port().bytes.data()));
    });
}

int DeleteAllTargetPersistentBindingAllHBAs() {
    return at_work([]() -> int {
        if (GetMyDeviceList().empty()) return kHbaNotFound;
        const SDMDevice* failed = nullptr;
        for (const auto& port : GetMyDeviceList())
            if (!port->HasAnswered || removeAllTargetPersistentDataSpecificHBA(port.get()) != kSuccess)
                failed = port.get();
        if (failed) return report(removal_outcome(*failed, false));
        return report(
            kSuccess,
            "Configuration changed. Changes have been saved to persistent storage.\nYou must reload the VKA "
            "driver module/rebuild the RAM\ndisk in order for the saved configuration to become effective.");
    });
}

int DetectFailOverConfigBySBMSpecificHBA(SDMDevice* port) {
    return with_port(port, kTold, [&]() -> int {
        constexpr u8 kHiddenPath = 0x80;
        TargetTable stored;
        if (!read_stored(*port, stored)) return kPersistentDataReadFailed;
        return std::ranges::any_of(stored.entries(), [](const FOPORTSUMMARYENTRY& entry) {
            return !base::Wwn(entry.NodeName).empty() && (entry.MultipathControl & kHiddenPath);
        });
    });
}

int GetTargetIdFromFOPortSummaryPerAdapter(SDMDevice* port, const TargetBinding* wanted, u16* id) {
    return with_port(port, kSilent, [&]() -> int {
        const SDMTarget* target = wanted ? target_of(*port, *wanted) : nullptr;
        if (!target || !id) return kNoDevices;
        *id = target->DiscTargetProperty.TargetID;
        TargetTable stored;
        if (const u32 status = stored.read(*port, kStored); status != SDM_OK) {
            VTCXLogMessage(kDebug,
                           "GetTargetIdFromFOPortSummaryPerAdapter: ISDFoGetTargetData() failed 0x%x (%s)",
                           status, SDGetErrorString(status));
            return kPersistentDataReadFailed;
        }
        for (const FOPORTSUMMARYENTRY& entry : stored.entries())
            if (target_of(*port, entry) == target) *id = entry.TargetId;
        return kSuccess;
    });
}

int UpdateBindingEntryWithBootSettings(SDMDevice* port, int selectable_boot,
                                       const TargetBinding* boot_device) {
    return with_port(port, kSilent, [&]() -> int {
        const ChangingDriverStore changing;
        BindingList list;
        if (!load_bindings(*port, list)) return kPersistentDataReadFailed;
        if (list.items.empty()) return kTargetNotFound;
        const TargetItem wanted = given_item(boot_device);
        const SDMTarget* target =
            selectable_boot ? FindTargetInTargetListByWWPN(*port, wanted.port) : nullptr;
        if (!target) return kSuccess;
        const int status = AddNewEntryToTargetItemList(*port, list, item_of(*target, wanted.id));
        return status ? status : saveTargetData(*port, list);
    });
}

int runDynamicUpdate() { return kSuccess; }
