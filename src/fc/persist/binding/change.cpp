#include "fc/persist/binding/change.h"

#include "core/driver/binding.h"
#include "core/driver/failover.h"
#include "core/driver/store.h"
#include "core/driver/store_kind.h"
#include "core/model/discovery.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "fc/persist/save.h"
#include "hbacli/failover.h"
#include "port/targets/lookup.h"
#include "report/xml.h"

namespace {

constexpr char kDuplicateId[] = "Configuration aborted. Duplicate target id!";

// Not on this host. The core knows boards that a preference hides from the list; but a deleted virtual port,
// too.
bool is_absent(const base::Wwn& name) {
    const SDMDevice* record = GetDeviceList().find(name);
    return !find_listed_port(name) &&
           (!record || record->DeviceNodeProperty.InterfaceType != kPhysicalInterface);
}

// Boards that were replaced and virtual ports that were deleted keep their bindings until somebody removes
// them.
std::vector<base::Wwn> absent_ports(const std::string& driver) {
    std::vector<base::Wwn> names;
    read_stored_adapters(names, driver);
    std::erase_if(names, std::not_fn(is_absent));
    return names;
}

// The words behind a refusal for want of room. All who could make some are listed in front of it: a message
// is too short for them.
std::string holders_of_room(const SDMDevice& port) {
    const std::vector<base::Wwn> absent = absent_ports(driver_of(port.port()).value_or(""));
    const std::string full = "\nThe configuration of its driver is full";
    if (absent.empty()) return full + "!";
    print_unless_xml("HBAs that are away and have bindings:");
    for (const base::Wwn& name : absent) print_unless_xml(base::to_text(name));
    return full + ". An HBA that is away has bindings there: " + base::to_text(absent[0]) + ".";
}

// The words for the status of a change that adds bindings.
Told binding_outcome(const SDMDevice& port, int status) {
    constexpr Message kMessages[] = {
        {kSuccess,
         "Configuration saved on HBA instance %u (WWPN %s). Changes have been saved to persistent storage.\n"
         "Please reload the VKA driver module/rebuild the RAM disk for the saved configuration to take "
         "effect."},
        {kTargetIdDuplicate, kDuplicateId},
        {kTargetNotFound, "Unable to find selected target(s)!"},
        {kNoDevices,
         "No devices found on HBA instance %u (WWPN %s). Skipping target persistent\nbinding configuration."},
        {kAnyOther, "Unable to save persistent binding configuration on HBA instance %u (WWPN %s)!"},
    };
    if (status != kStoreIsFull) return told_of(port, status, find_message(kMessages, status)->pattern);
    Told told = told_of(port, -1, find_message(kMessages, status)->pattern);
    told.text += holders_of_room(port);
    return told;
}

void mark_bindings(const SDMDevice& port, const BindingList& list) {
    for (const auto& target : *port.Targets) {
        const TargetItem* item = SearchTargetInTargetItemList(list, item_of(*target));
        if (item) target->DiscTargetProperty.TargetID = item->id;
        target->TargetNewMultipathControl = item ? 0 : kNotConfigured;
        target->TargetBindFlags = item ? kBound : kUnbound;
    }
}

// What is stored for targets that are away goes only with their bindings. By port id the list may lack some,
// for instance those that just tell which LUNs to use: their ids give way to it.
Keeps keeps_of(const BindingList& list) {
    return [&list, ids = list](FOPORTSUMMARYENTRY& away) mutable {
        const TargetItem* item = SearchTargetInTargetItemList(list, item_of(away));
        if (item) away.TargetId = static_cast<u8>(item->id);
        if (item || list.by_port_name) return item != nullptr;
        if (std::ranges::count(ids.items, u16{away.TargetId}, &TargetItem::id))
            away.TargetId = static_cast<u8>(free_id(ids).value_or(away.TargetId));
        ids.items.push_back(item_of(away));
        return true;
    };
}

// What is stored counts, also when the driver has not loaded it yet.
u32 mark_lun_selections(const SDMDevice& port) {
    LunTable stored, live;
    if (const u32 status = stored.read(port, kStored); status != SDM_OK) return status;
    if (const u32 status = live.read(port, kLive); status != SDM_OK) return status;
    for (const auto& target : *port.Targets) {
        const FOEXTERNALLUNDATAENTRY* entry = stored.find(*target);
        take_lun_selection(*target, entry ? entry : live.find(*target));
    }
    return SDM_OK;
}

// The save knows a target as its driver does: one that is named otherwise would be left out without a word.
bool is_discovered(const SDMDevice& port, const TargetItem& wanted, bool by_port_name) {
    const SDMTarget* target = FindTargetInTargetListByWWPN(port, wanted.port);
    return target && (by_port_name ? target->node() == wanted.node : target->port_id() == wanted.port_id);
}

// `names` gets the words for an id that is refused, or the targets that are left out: they are away and have
// no binding to keep, or are not what is at their port id.
int updateBindingEntriesFromCmdLine(const SDMDevice& port, const TargetItems& requests, BindingList& list,
                                    std::string& names) {
    TargetItems changes, present;
    std::string left_out;
    for (const TargetItem& wanted : requests)
        if (is_discovered(port, wanted, list.by_port_name))
            present.push_back(wanted);
        else if (list.by_port_name && SearchTargetInTargetItemList(list, wanted))
            changes.push_back(wanted);
        else
            left_out += " " + base::to_text(wanted.port);
    if (present.empty()) return kTargetNotFound;
    // Those that are away come first, so that the others can have the ids that they give up.
    changes.insert(changes.end(), present.begin(), present.end());
    for (const TargetItem& wanted : changes) {
        names = away_holder(port, list, wanted.id);
        if (const int status = AddNewEntryToTargetItemList(port, list, wanted, changes)) return status;
    }
    names = left_out;
    return kSuccess;
}

Told add_bindings(const SDMDevice& port, const std::function<int(BindingList&)>& add) {
    BindingList list;
    int status = load_bindings(port, list) ? add(list) : kPersistentDataReadFailed;
    if (status == kSuccess) status = saveTargetPersistentData(port, list);
    return binding_outcome(port, status);
}

// The driver's targets that have neither a binding nor a record. Usually they are away; but when the library
// fails to tell about a discovered one, it may be among them. Nothing when the bindings cannot be read.
std::optional<std::vector<base::Wwn>> unread_targets(const SDMDevice& port) {
    std::vector<base::Wwn> names;
    bool all_read = true;
    for (u16 i = 0; i < port.DevicePortProperty.DiscTargetCount && all_read; ++i) {
        DISCTARGETPROPERTY found{};
        all_read = SDGetDiscTargetProperty(port.DeviceHandle, 0, i, 0, &found) == SDM_OK &&
                   ((!found.NodeWWN[0] && !found.NodeWWN[4]) ||  // no name: the discovery leaves it out
                    port.Targets->find(base::Wwn(found.NodeWWN), base::Wwn(found.PortWWN)));
    }
    BindingList bound;
    TargetTable known;
    if (all_read) return names;
    if (!load_bindings(port, bound)) return std::nullopt;
    if (known.read(port, kLive) != SDM_OK) return names;
    for (const FOPORTSUMMARYENTRY& entry : known.entries())
        if (!target_of(port, entry) && !SearchTargetInTargetItemList(bound, item_of(entry)))
            names.emplace_back(entry.PortName);
    return names;
}

// Nothing when the port has no targets.
std::optional<Told> bind_all_targets(const SDMDevice& port) {
    if (!port.HasAnswered) return Told{kHbaNotSupported, unsupported_option(port)};
    const auto unread = unread_targets(port);
    if (!unread) return binding_outcome(port, kPersistentDataReadFailed);
    if (!unread->empty())
        return Told{kTargetNotFound, "Configuration aborted. Unable to read the properties of target " +
                                         base::to_text(unread->front()) + "!"};
    if (port.DeviceStateFlags & kTargetsUnread)
        return told_of(port, kTargetNotFound,
                       "Configuration aborted. Unable to read all targets of this HBA (Instance %u)!");
    if (port.Targets->empty()) return std::nullopt;
    return add_bindings(port, [&](BindingList& list) { return AddDevicesToHBABindingList(port, list); });
}

// An entry without a port id only tells which LUNs the driver may use.
u32 keep_luns_alone(const SDMDevice& port, TargetTable& bindings) {
    LunTable luns;
    if (const u32 status = luns.read(port, kStored); status != SDM_OK) return status;
    for (FOPORTSUMMARYENTRY& entry : bindings.entries()) std::ranges::fill(entry.PortId, u8{0});
    return store_failover_tables(port, *luns, *bindings);
}

Told unbind_all_targets(const SDMDevice& port, LunsAfterwards luns) {
    if (!port.HasAnswered) return {kHbaNotSupported, unsupported_option(port)};
    TargetTable stored;
    const bool readable = stored.read(port, kStored) == SDM_OK;  // a damaged entry can still be removed
    if (readable && stored.entries().empty())
        return {passed_over(kTargetNotFound), about(port, kNothingBound)};
    if (!readable && luns == LunsAfterwards::kAsTheyAre) return {kPersistentDataReadFailed, kStoreUnreadable};
    const u32 status = luns == LunsAfterwards::kNone
                           ? ISDFoDeletePersistentDeviceEntry(port.port().bytes.data())
                           : keep_luns_alone(port, stored);
    if (!readable && status != SDM_OK) return {kPersistentDataReadFailed, kStoreUnreadable};
    return removal_outcome(port, status == SDM_OK);
}

// A port that this host does not have.
Told unbind_absent_port(const base::Wwn& name) {
    const ChangingDriverStore changing;
    const u32 status = ISDFoDeletePersistentDeviceEntry(name.bytes.data());
    if (status == SDM_INVALID_PARAMETER) return {kHbaNotFound, kNoSuchPortText};
    const std::string port = " HBA " + base::to_text(name) + ", which is away";
    if (status != SDM_OK)
        return {kTargetNotBound, "Unable to delete existing target persistent data on" + port + "!"};
    return {kSuccess, "Configuration changed on" + port + ". Changes have been saved to persistent storage.",
            true};
}

// A port that this host has, but that could not be opened when the ports were listed.
Told not_opened(const base::Wwn& name) {
    return {kTargetNotBound, "Unable to delete existing target persistent data on HBA " +
                                 base::to_text(name) + ", which does not answer!"};
}

// The node that a user means: that of the target, or the one that was bound.
base::Wwn node_of(const SDMDevice& port, const BindingList& list, const TargetItem& item) {
    const SDMTarget* target = find_target(port, list.by_port_name, item.node, item.port, item.port_id);
    return target ? target->node() : item.node;
}

}  // namespace

int saveTargetPersistentData(const SDMDevice& port, const BindingList& list) {
    PrintTargetItemList(list.items);
    if (const int status = checkForInvalidAndDuplicateID(list)) {
        VTCXLogMessage(
            kDebug, "%s",
            status == kTargetIdDuplicate ? kDuplicateId : "Configuration aborted. Invalid target id!");
        return status;
    }
    const ChangingDriverStore changing;
    u32 by_port_name = 0;
    if (isBindByPortName(&port, by_port_name) != SDM_OK || (by_port_name != 0) != list.by_port_name)
        return kPersistentDataReadFailed;  // the list has been made for another way
    if (const u32 status = mark_lun_selections(port); status != SDM_OK) {
        VTCXLogMessage(kDebug, "Error: Unable to get lun data (0x%x) (%s)", status, SDGetErrorString(status));
        return kPersistentDataReadFailed;
    }
    mark_bindings(port, list);
    return SaveLinuxDeviceConfiguration(port, keeps_of(list));
}

int saveTargetData(const SDMDevice& port, const BindingList& list) {
    const ChangingDriverStore changing;
    return report(binding_outcome(port, saveTargetPersistentData(port, list)));
}

int UnbindTargetByNodeName(const SDMDevice& port, const BindingList& list) {
    const ChangingDriverStore changing;
    return report(removal_outcome(port, saveTargetPersistentData(port, list) == kSuccess));
}

Told removal_outcome(const SDMDevice& port, bool stored) {
    if (!stored)
        return told_of(port, kTargetNotBound,
                       "Unable to delete existing target persistent data on this HBA (Instance %u)!");
    return told_of(
        port, kSuccess,
        "Configuration changed on HBA instance %u (WWPN %s). Changes have been saved to persistent "
        "storage.\nYou must reload the VKA driver module/rebuild the RAM disk in order for the saved "
        "configuration to become effective.");
}

int bind_targets(const SDMDevice& port, const TargetItems& requests) {
    const ChangingDriverStore changing;
    std::string names;
    Told told = add_bindings(port, [&](BindingList& list) {
        return updateBindingEntriesFromCmdLine(port, requests, list, names);
    });
    if (told.status() == kTargetIdDuplicate) told.text += names;
    if (told.status() == kSuccess && !names.empty()) {
        print_unless_xml(told.text);
        told = {kTargetNotFound, binding_outcome(port, kTargetNotFound).text + names, true};
    }
    return report(told);
}

int unbind_targets(const SDMDevice& port, const TargetItems& targets) {
    const ChangingDriverStore changing;
    BindingList list;
    if (!load_bindings(port, list)) return report(kPersistentDataReadFailed, kStoreUnreadable);
    for (const TargetItem& target : targets) DeleteEntryInTargetItemList(list, target);
    return UnbindTargetByNodeName(port, list);
}

int AutoConfigureTargetPersistentBinding(const SDMDevice& port) {
    const ChangingDriverStore changing;
    return report(bind_all_targets(port).value_or(binding_outcome(port, kNoDevices)));
}

int AutoConfigureTargetPersistentBindingAllHBAs() {
    const DriverStoreLock lock;
    const PortBlocks document;
    const Tally tally = tell_each_port(bind_all_targets);
    XmlStatus status = {.reboot = tally.done > 0};
    if (tally.done == 0)
        status = {1, "Unable to save persistent binding configuration!"};
    else if (tally.failed)
        status = {1, "Configuration saved with some errors!", true};
    xml_status_in_place(status);
    return tally.done || tally.failed ? tally.result() : kNoDevices;
}

int UnbindSingleTarget(const SDMDevice& port, const base::Wwn& node_name) {
    const ChangingDriverStore changing;
    BindingList list;
    if (!load_bindings(port, list)) return report(kPersistentDataReadFailed, kStoreUnreadable);
    // A node may show several ports: each call takes one binding, and first those that are of no use now.
    for (const Presence presence : {Presence::kAway, Presence::kSilent, Presence::kThere}) {
        const auto bound = std::ranges::find_if(list.items, [&](const TargetItem& item) {
            return node_of(port, list, item) == node_name && presence_of(port, list, item) == presence;
        });
        if (bound == list.items.end()) continue;
        list.items.erase(bound);
        return UnbindTargetByNodeName(port, list);
    }
    if (const SDMTarget* first = FindTargetInTargetListByWWNN(port, node_name))
        return report(kTargetNotBound, not_bound(first->port()));
    return report(kTargetNotFound,
                  "Configuration aborted. Target " + base::to_text(node_name) + " is not found!");
}

int UnbindAllTargetsSpecificHBA(const SDMDevice& port) {
    const ChangingDriverStore changing;
    return report(unbind_all_targets(port, LunsAfterwards::kNone));
}

int UnbindAllTargetsAllHBAs() {
    const DriverStoreLock lock;
    return tell_each_port([](SDMDevice& port) { return unbind_all_targets(port, LunsAfterwards::kNone); })
        .result();
}

int UnbindAllTargetsAbsentHBA(const base::Wwn& name) {
    return is_absent(name) ? report(unbind_absent_port(name)) : report_no_such_port();
}

Tally unbind_driver(const SDMDevice& port, LunsAfterwards luns) {
    const DriverStoreLock lock;
    const PortBlocks document;
    const auto driver = driver_of(port.port());
    Tally tally = tell_each_port([&](SDMDevice& other) {
        return driver_of(other.port()) == driver ? std::optional(unbind_all_targets(other, luns))
                                                 : std::nullopt;
    });
    for (const base::Wwn& name : absent_ports(driver.value_or("")))
        if (instance_of(name)) tally.add(document.add(nullptr, not_opened(name)));
    return tally;
}
