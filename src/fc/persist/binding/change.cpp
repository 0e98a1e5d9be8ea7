#include "fc/persist/binding/change.h"

#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "fc/persist/save.h"
#include "hbacli/failover.h"
#include "port/targets/lookup.h"
#include "report/xml.h"

namespace {

constexpr char kDuplicateId[] = "Configuration aborted. Duplicate target id!";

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
    return told_of(port, status, find_message(kMessages, status)->pattern);
}

void mark_bindings(const SDMDevice& port, const BindingList& list) {
    for (const auto& target : *port.Targets) {
        const TargetItem* item = SearchTargetInTargetItemList(list, item_of(*target));
        if (item) target->DiscTargetProperty.TargetID = item->id;
        target->TargetNewMultipathControl = item ? 0 : kNotConfigured;
        target->TargetBindFlags = item ? kBound : kUnbound;
    }
}

// What is stored counts, also when the driver has not loaded it yet.
u32 mark_lun_selections(const SDMDevice& port) {
    LunTable stored, live;
    if (const u32 status = stored.read(port, kStored); status != SDM_OK) return status;
    if (const u32 status = live.read(port, kLive); status != SDM_OK) return status;
    for (const auto& target : *port.Targets) {
        const FOEXTERNALLUNDATAENTRY* entry = stored.find(*target);
        take_lun_selection(*target, entry ? entry : live.find(*target), kLunPreferred);
    }
    return SDM_OK;
}

// The save knows a target as its driver does: one that is named otherwise would be left out without a word.
bool is_discovered(const SDMDevice& port, const TargetItem& wanted, bool by_port_name) {
    const SDMTarget* target = FindTargetInTargetListByWWPN(port, wanted.port);
    return target && (by_port_name ? target->node() == wanted.node : target->port_id() == wanted.port_id);
}

int updateBindingEntriesFromCmdLine(const SDMDevice& port, const TargetItems& requests, BindingList& list) {
    for (const TargetItem& wanted : requests) {
        if (!is_discovered(port, wanted, list.by_port_name)) return kTargetNotFound;
        if (const int status = AddNewEntryToTargetItemList(list, wanted)) return status;
    }
    return kSuccess;
}

Told add_bindings(const SDMDevice& port, const std::function<int(BindingList&)>& add) {
    BindingList list;
    int status = load_bindings(port, list) ? add(list) : kPersistentDataReadFailed;
    if (status == kSuccess) status = saveTargetPersistentData(port, list);
    return binding_outcome(port, status);
}

Told bind_all_targets(const SDMDevice& port) {
    return add_bindings(port, [&](BindingList& list) { return AddDevicesToHBABindingList(port, list); });
}

int store_live_luns(const SDMDevice& port) {
    LunTable luns;
    u32 status = luns.read(port, kLive);
    for (FOEXTERNALLUNDATAENTRY& entry : luns.entries())
        if (const SDMTarget* target = target_of(port, entry))
            entry.TargetId = static_cast<u8>(target->DiscTargetProperty.TargetID);
    if (status == SDM_OK) status = luns.write(port, kStored);
    if (status == SDM_OK) return kSuccess;
    VTCXLogMessage(kError, "UpdateDeviceConfiguration: Unable to update lun data - (0x%x) (%s)", status,
                   SDGetErrorString(status));
    return -1;
}

Told unbind_all_targets(const SDMDevice& port, LunsAfterwards luns) {
    TargetTable stored;
    if (stored.read(port, kStored) != SDM_OK) return {kPersistentDataReadFailed, kStoreUnreadable};
    if (stored.entries().empty()) return {passed_over(kTargetNotFound), about(port, kNothingBound)};
    const Told told =
        removal_outcome(port, ISDFoDeletePersistentDeviceEntry(port.port().bytes.data()) == SDM_OK);
    if (told.status() != kSuccess || luns == LunsAfterwards::kNone) return told;
    const int status = store_live_luns(port);
    return status == kSuccess ? told : binding_outcome(port, status);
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
    if (const u32 status = mark_lun_selections(port); status != SDM_OK) {
        VTCXLogMessage(kDebug, "Error: Unable to get lun data (0x%x) (%s)", status, SDGetErrorString(status));
        return kPersistentDataReadFailed;
    }
    mark_bindings(port, list);
    return SaveLinuxDeviceConfiguration(port);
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
    return report(add_bindings(
        port, [&](BindingList& list) { return updateBindingEntriesFromCmdLine(port, requests, list); }));
}

int unbind_targets(const SDMDevice& port, const TargetItems& targets) {
    const ChangingDriverStore changing;
    BindingList list;
    if (!load_bindings(port, list)) return report(kPersistentDataReadFailed, kStoreUnreadable);
    for (const TargetItem& target : targets) DeleteEntryInTargetItemList(list, target);
    return UnbindTargetByNodeName(port, list);
}

int AutoConfigureTargetPersistentBinding(const SDMDevice& port) {
    if (const int status = refuse_failover_driver()) return status;
    const ChangingDriverStore changing;
    return report(bind_all_targets(port));
}

int AutoConfigureTargetPersistentBindingAllHBAs() {
    if (const int status = refuse_failover_driver()) return status;
    const DriverStoreLock lock;
    const PortBlocks document;
    bool skipped = false;
    const Tally tally = tell_each_port([&](SDMDevice& port) -> std::optional<Told> {
        skipped |= port.Targets->empty();
        return port.Targets->empty() ? std::nullopt : std::optional(bind_all_targets(port));
    });
    const char* problem = tally.done == 0           ? "Unable to save persistent binding configuration!"
                          : tally.failed || skipped ? "Configuration saved with some errors!"
                                                    : nullptr;
    if (command.xml()) XML_EmitStatusMessage(problem != nullptr, problem, tally.done > 0, false, false);
    return tally.done || tally.failed ? tally.result() : kNoDevices;
}

int UnbindSingleTarget(const SDMDevice& port, const base::Wwn& node_name) {
    const ChangingDriverStore changing;
    BindingList list;
    if (!load_bindings(port, list)) return report(kPersistentDataReadFailed, kStoreUnreadable);
    const SDMTarget* first = FindTargetInTargetListByWWNN(port, node_name);
    if (!first)
        return report(kTargetNotFound,
                      "Configuration aborted. Target " + base::to_text(node_name) + " is not found!");
    // A node may show several ports: each call takes the first that is still bound.
    for (const auto& target : *port.Targets)
        if (target->node() == node_name && DeleteEntryInTargetItemList(list, item_of(*target)) == kSuccess)
            return UnbindTargetByNodeName(port, list);
    return report(kTargetNotBound, not_bound(first->port()));
}

int UnbindAllTargetsSpecificHBA(const SDMDevice& port) {
    const ChangingDriverStore changing;
    return report(unbind_all_targets(port, LunsAfterwards::kNone));
}

int UnbindAllTargetsAllHBAs(LunsAfterwards luns) {
    const DriverStoreLock lock;
    return tell_each_port([&](SDMDevice& port) { return unbind_all_targets(port, luns); }).result();
}
