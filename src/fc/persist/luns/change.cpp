#include "fc/persist/luns/change.h"

#include "core/driver/binding.h"
#include "core/driver/failover.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "fc/persist/refusals.h"
#include "fc/persist/tables.h"
#include "port/targets/lookup.h"

namespace {

using base::to_text;

constexpr int kDetail = 4;  // a level of debugPrint()
constexpr int kNotSaved = -1;
constexpr char kTargetNotSaved[] = "Unable to save selective LUN configuration of selected target!";
constexpr char kNoLunData[] = "Unable to get Target/LUN data!";
constexpr char kSaved[] =
    "Configuration saved on HBA instance %u (WWPN %s). LUN persistent data saved successfully.\n"
    "Please reload the VKA driver module for the saved configuration to take effect.";

// The entries of a port's stored table are changed in their place, so that a save changes nothing else.

void select(u8& lun, bool selected) { lun = selected ? lun | kLunEnabled : 0; }

// Those that the array lists, for a hidden one that it does not may be another host's. All that a target may
// have are hidden while its LUNs are not known yet, and come back together: an array that has none for this
// host yet lists LUN 0 all the same.
void select_all(const SDMTarget& target, FOEXTERNALLUNDATAENTRY& entry, bool selected) {
    const bool all_hidden = std::ranges::none_of(entry.Data, [](u8 lun) { return lun & kLunEnabled; });
    if (all_hidden || target.LunList.empty() || target.ListedLuns.empty())
        for (u8& lun : entry.Data) select(lun, selected);
    for (const u16 lun : target.ListedLuns)
        if (lun < kLunsInTable) select(entry.Data[lun], selected);
}

bool save(const SDMDevice& port, const LunTable& luns) {
    const u32 status = luns.write(port, kStored);
    if (status != SDM_OK)
        CoreLogMessage(kError, "SaveLinuxDeviceConfiguration: Unable to update lun data - (0x%x) (%s)",
                       status, SDGetErrorString(status));
    return status == SDM_OK;
}

int updateLunPersistentList(const SDMDevice& port, const LunItems& requests) {
    VTCXLogMessage(kDebug, "updateLunPersistentList: enter...");
    LunTable stored;
    if (stored.read(port, kStored) != SDM_OK) return kPersistentDataReadFailed;
    for (int index = 0; const FOEXTERNALLUNDATAENTRY& entry : stored.entries())
        VTCXLogMessage(kDebug, "updateLunPersistentList: pPSFoLunDataEntry[%d]=%s", index++,
                       to_text(base::Wwn(entry.PortName)).c_str());
    for (const LunItem& wanted : requests) {
        SDMTarget* target = port.Targets->find(wanted.node, wanted.port);
        FOEXTERNALLUNDATAENTRY* entry = target ? stored.find(*target) : nullptr;
        if (!entry) return kTargetNotFound;
        if (!find_lun(*target, wanted.lun) || wanted.lun >= kLunsInTable) return kLunNotFound;
        VTCXLogMessage(
            kDebug,
            "updateLunPersistentList: Found matched lun (pLunIter->LunID=%d, pLunItem->lunid=%d lunData=%d",
            wanted.lun, wanted.lun, wanted.selected);
        select(entry->Data[wanted.lun], wanted.selected);
        VTCXLogMessage(kDebug, "updateLunPersistentList: Set LUN %d to 0x%x", wanted.lun,
                       entry->Data[wanted.lun]);
    }
    const int status = save(port, stored) ? kSuccess : kNotSaved;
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
        {kAnyOther, kTargetNotSaved},
    };
    VTCXLogMessage(kDebug, "saveLunDataSpecificTargetSpecificLun: enter...");
    const ChangingDriverStore changing;
    const int status = updateLunPersistentList(port, requests);
    report(told_of(port, status, find_message(kMessages, status)->pattern));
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
    const SDMTarget* target = port.Targets->find(node_name, port_name);
    if (!target) return report(kTargetNotFound, target_not_found(port_name));

    LunTable luns;
    FOEXTERNALLUNDATAENTRY* entry = luns.read(port, kStored) == SDM_OK ? luns.find(*target) : nullptr;
    if (!entry) return report(kPersistentDataReadFailed, kNoLunData);
    select_all(*target, *entry, selected);
    if (!save(port, luns)) return report(kNotSaved, kTargetNotSaved);
    return report(told_of(port, kSuccess, kSaved));
}

int saveLunDataAll(const SDMDevice& port, bool selected) {
    const ChangingDriverStore changing;
    LunTable stored;
    if (stored.read(port, kStored) != SDM_OK) return report(kPersistentDataReadFailed, kStoreUnreadable);
    debugPrint(kDetail, "saveLunDataAll: Total FO Port entry count: %zu\n", stored.entries().size());
    if (port.Targets->empty()) return report(kTargetNotFound, no_targets(port));
    bool any_bound = false;
    for (FOEXTERNALLUNDATAENTRY& entry : stored.entries()) {
        const SDMTarget* target = target_of(port, entry);
        if (target) select_all(*target, entry, selected);
        any_bound |= target != nullptr;
    }
    if (!any_bound) return report(kTargetNotFound, "Configuration aborted. Device(s) not currently bound!");
    if (!save(port, stored))
        return report(
            told_of(port, kSelectiveLunSaveFailed,
                    "Unable to save selective LUN configuration of all targets on this HBA (Instance %u)!"));
    return report(told_of(port, kSuccess, kSaved));
}
