#include "fc/diag/exclusions.h"

#include <map>

#include "core/model/model.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"
#include "report/report.h"

namespace {

PerCommand<std::map<base::Wwn, DisableDiagDeviceEntry>> g_SDMDisableDiagDeviceList;
const AtModelRelease free_list(DeleteAllDeviceFromDisableDiagList);

std::vector<DisableDiagDeviceEntry> by_number() {
    std::vector<DisableDiagDeviceEntry> entries;
    for (const auto& [name, entry] : *g_SDMDisableDiagDeviceList) entries.push_back(entry);
    std::ranges::stable_sort(entries, {}, &DisableDiagDeviceEntry::number);
    return entries;
}

}  // namespace

void AddDeviceToDisableList(const base::Wwn& port_name, int number) {
    VTCXLogMessage(kDebug, "AddDeviceToDisableList:: Entry %u: %s ", number,
                   base::to_text(port_name).c_str());
    g_SDMDisableDiagDeviceList->insert({port_name, {port_name, number}});
}

const DisableDiagDeviceEntry* FindDeviceInDisableDiagList(const base::Wwn& port_name) {
    auto found = g_SDMDisableDiagDeviceList->find(port_name);
    return found == g_SDMDisableDiagDeviceList->end() ? nullptr : &found->second;
}

void DeleteDeviceFromDisableDiagList(const base::Wwn& port_name) {
    g_SDMDisableDiagDeviceList->erase(port_name);
}

void DeleteAllDeviceFromDisableDiagList() {
    for (const DisableDiagDeviceEntry& entry : by_number())
        VTCXLogMessage(kDebug, "DeleteAllDeviceFromDisableDiagList: Removing node %d...", entry.number);
    g_SDMDisableDiagDeviceList->clear();
}

int CountDisableDiagDeviceList() { return static_cast<int>(g_SDMDisableDiagDeviceList->size()); }

void PrintDisableDiagDeviceList() {
    for (const DisableDiagDeviceEntry& entry : by_number())
        VTCXLogMessage(kDebug, "PrintDisableDiagDeviceList: Entry %d WWPN=%s", entry.number,
                       base::to_text(entry.port_name).c_str());
}

int CheckExDevicesToRunDiagnostics(const SDMDevice& port) {
    if (port.Targets->empty()) return report(kNoDevices, kNoTargetToTest);
    std::size_t found = 0;
    for (const DisableDiagDeviceEntry& entry : by_number()) {
        if (!port.Targets->find(entry.port_name))
            return report(kDiagTargetMissing,
                          "Specified target device (" + base::to_text(entry.port_name) + ") is missing!");
        if (++found == port.Targets->size())  // the pings say the same
            return report(kDiagAllDisabled, "Unable to run R/W buffer test (No fabric attached devices)!");
    }
    return 0;
}
