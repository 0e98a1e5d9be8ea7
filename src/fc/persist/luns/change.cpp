#include "fc/persist/luns/change.h"

#include <map>

#include "core/driver/binding.h"
#include "core/driver/failover.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "fc/persist/change.h"
#include "fc/persist/save.h"
#include "port/targets/lookup.h"

namespace {

using base::to_text;

constexpr int kDetail = 4;  // a level of debugPrint()
constexpr char kNoLunData[] = "Unable to get Target/LUN data!";
constexpr char kSaved[] =
    "Configuration saved on HBA instance %u (WWPN %s). LUN persistent data saved successfully.\n"
    "Please reload the VKA driver module for the saved configuration to take effect.";

// The discovered targets that are bound, each with its entry of the stored table.
using BoundTargets = std::map<SDMTarget*, const FOPORTSUMMARYENTRY*>;

BoundTargets bound_targets(const SDMDevice& port, const TargetTable& stored) {
    BoundTargets bound;
    for (const FOPORTSUMMARYENTRY& entry : stored.entries())
        if (SDMTarget* target = target_of(port, entry)) bound.emplace(target, &entry);
    return bound;
}

// Marks all targets and LUNs as they are stored, so that a save changes only what is selected afterwards.
bool mark_as_stored(const SDMDevice& port, const BoundTargets& bound, const char* caller) {
    LunTable luns;
    if (luns.read(port, kStored) != SDM_OK) return false;
    for (int index = 0; const FOEXTERNALLUNDATAENTRY& entry : luns.entries())
        VTCXLogMessage(kDebug, "%s: pPSFoLunDataEntry[%d]=%s", caller, index++,
                       to_text(base::Wwn(entry.PortName)).c_str());
    for (const auto& target : *port.Targets) {
        const std::string name = to_text(target->port());
        const auto binding = bound.find(target.get());
        if (binding == bound.end()) {
            VTCXLogMessage(kDebug, "%s: Setting %s to unconfigured (0x%x)...", caller, name.c_str(),
                           kNotConfigured);
            target->TargetNewMultipathControl = kNotConfigured;
            continue;
        }
        take_lun_selection(*target, luns.find(*target));
        target->TargetAgentFlags |= kTargetLunsEdited;
        target->TargetBindFlags = kBound;
        target->DiscTargetProperty.TargetID = binding->second->TargetId;
        target->TargetNewMultipathControl = binding->second->MultipathControl;
        VTCXLogMessage(kDebug, "%s: Setting target agent flag=0x%x (%s)", caller, target->TargetAgentFlags,
                       name.c_str());
        VTCXLogMessage(kDebug, "%s: Setting target bind flag=0x%x (%s)", caller, kBound, name.c_str());
    }
    return true;
}

void select(SDMLun& lun, bool selected) { lun.LunNewData = selected ? lun.LunNewData | kLunEnabled : 0; }
void select_all(SDMTarget& target, bool selected) {
    for (SDMLun& lun : target.LunList) select(lun, selected);
}

int updateLunPersistentList(const SDMDevice& port, const LunItems& requests) {
    VTCXLogMessage(kDebug, "updateLunPersistentList: enter...");
    TargetTable stored;
    if (stored.read(port, kStored) != SDM_OK) return kPersistentDataReadFailed;
    const BoundTargets bound = bound_targets(port, stored);

    std::vector<std::pair<SDMLun*, bool>> changes;
    for (const LunItem& wanted : requests) {
        SDMTarget* target = port.Targets->find(wanted.node, wanted.port);
        if (!bound.contains(target)) return kTargetNotFound;
        SDMLun* lun = find_lun(*target, wanted.lun);
        if (!lun || wanted.lun >= kLunsInTable) return kLunNotFound;
        VTCXLogMessage(kDebug, "updateLunPersistentList (step4): Setting target bind flag=0x%x (%s)", kBound,
                       to_text(wanted.port).c_str());
        changes.emplace_back(lun, wanted.selected);
    }
    if (!mark_as_stored(port, bound, __func__)) return kPersistentDataReadFailed;
    for (const auto& [lun, selected] : changes) {
        VTCXLogMessage(
            kDebug,
            "updateLunPersistentList: Found matched lun (pLunIter->LunID=%d, pLunItem->lunid=%d lunData=%d",
            lun->LunID, lun->LunID, selected);
        select(*lun, selected);
        VTCXLogMessage(kDebug, "updateLunPersistentList: Set LUN %d to 0x%x", lun->LunID, lun->LunNewData);
    }
    const int status = SaveLinuxDeviceConfiguration(port);
    VTCXLogMessage(kDebug, "updateLunPersistentList: return with status=%d", status);
    return status;
}

bool is_stored(const TargetTable& stored, const base::Wwn& node_name, const base::Wwn& port_name) {
    for (const FOPORTSUMMARYENTRY& entry : stored.entries()) {
        VTCXLogMessage(kDebug, "saveLunDataSpecificTarget: Port (%s %s)",
                       to_text(base::Wwn(entry.PortName)).c_str(), to_text(port_id_of(entry)).c_str());
        if (base::Wwn(entry.NodeName) != node_name || base::Wwn(entry.PortName) != port_name) continue;
        debugPrint(kDetail, "Debug: Matched %s/%s", to_text(node_name).c_str(), to_text(port_name).c_str());
        return true;
    }
    return false;
}

}  // namespace

void AddLunItemToList(LunItems& requests, const LunItem& wanted) {
    const std::string name = to_text(wanted.port);
    VTCXLogMessage(kDebug, "AddLunItemToList: Adding LUN Item %s ID=%d ...", name.c_str(), wanted.lun);
    for (LunItem& item : requests) {
        if (item.node != wanted.node || item.port != wanted.port || item.lun != wanted.lun) continue;
        VTCXLogMessage(kDebug, "AddLunItemToList: Set pLunitem lundata");
        item = wanted;
        return;
    }
    VTCXLogMessage(kDebug, "AddLunItemToList*: Added as %s node %s", requests.empty() ? "first" : "next",
                   name.c_str());
    requests.push_back(wanted);
}

int saveLunDataSpecificTargetSpecificLun(const SDMDevice& port, const LunItems& requests) {
    constexpr Message kMessages[] = {
        {kSuccess, kSaved},
        {kLunNotFound, "Configuration aborted. Invalid LUN number!"},
        {kTargetNotFound, kNothingBound},
        {kPersistentDataReadFailed, kNoLunData},
        {kAnyOther, ""},
    };
    VTCXLogMessage(kDebug, "saveLunDataSpecificTargetSpecificLun: enter...");
    const ChangingDriverStore changing;
    const int status = updateLunPersistentList(port, requests);
    tell(told_of(port, status, find_message(kMessages, status)->pattern));
    VTCXLogMessage(kDebug, "saveLunDataSpecificTargetSpecificLun: return with status=%d", status);
    return status;
}

int saveLunDataSpecificTarget(const SDMDevice& port, const base::Wwn& node_name, const base::Wwn& port_name,
                              bool selected) {
    const ChangingDriverStore changing;
    TargetTable stored;
    if (stored.read(port, kStored) != SDM_OK) return report(kPersistentDataReadFailed, kStoreUnreadable);
    VTCXLogMessage(kDebug, "SaveLunDataSpecificTarget: Port entry count: %zu\n", stored.entries().size());
    if (u32 by_port_name = 0; isBindByPortName(&port, by_port_name) != SDM_OK)
        return report(kPersistentDataReadFailed, kNoLunData);
    if (!is_stored(stored, node_name, port_name)) return report(kTargetNotFound, not_bound(node_name));
    if (port.Targets->empty()) return report(kTargetNotFound, no_targets(port));
    // The save would drop the binding of a target that is away, instead of changing its LUNs.
    SDMTarget* target = port.Targets->find(node_name, port_name);
    if (!target) return report(kTargetNotFound, target_not_found(port_name));

    const BoundTargets bound = bound_targets(port, stored);
    for (const auto& other : *port.Targets)
        if (!bound.contains(other.get()))
            debugPrint(kDetail, "Debug: Setting %s %s to unconfigured.", to_text(other->port()).c_str(),
                       to_text(other->port_id()).c_str());
    if (!mark_as_stored(port, bound, __func__)) return report(kPersistentDataReadFailed, kNoLunData);
    select_all(*target, selected);
    if (const int status = SaveLinuxDeviceConfiguration(port))
        return report(status, "Unable to save selective LUN configuration of selected target!");
    return report(told_of(port, kSuccess, kSaved));
}

int saveLunDataAll(const SDMDevice& port, bool selected) {
    const ChangingDriverStore changing;
    TargetTable stored;
    if (stored.read(port, kStored) != SDM_OK) return report(kPersistentDataReadFailed, kStoreUnreadable);
    debugPrint(kDetail, "saveLunDataAll: Total FO Port entry count: %zu\n", stored.entries().size());
    if (port.Targets->empty()) return report(kTargetNotFound, no_targets(port));
    const BoundTargets bound = bound_targets(port, stored);
    if (bound.empty())
        return report(kTargetNotFound, "Configuration aborted. Device(s) not currently bound!");

    if (!mark_as_stored(port, bound, __func__)) return report(kPersistentDataReadFailed, kNoLunData);
    for (const auto& [target, entry] : bound) select_all(*target, selected);
    if (SaveLinuxDeviceConfiguration(port) != 0)
        return report(
            told_of(port, kSelectiveLunSaveFailed,
                    "Unable to save selective LUN configuration of all targets on this HBA (Instance %u)!"));
    return report(told_of(port, kSuccess, kSaved));
}
