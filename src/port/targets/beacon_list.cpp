#include "port/targets/beacon_list.h"

#include "base/text.h"
#include "core/model/model.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"

std::list<BeaconTargetEntry> g_BeaconTargetList;

namespace {

const AtModelRelease free_list(FreeBeaconTargetList);
const AnewInChildren anew(g_BeaconTargetList);

void set_option(BeaconTargetEntry& entry, const std::string& option) {
    entry.option_text = option.substr(0, 7);
    entry.option_value = static_cast<u32>(base::parse_number(entry.option_text, 16).value_or(0));
}

auto entry_of(const base::Wwn& target) {
    return std::ranges::find(g_BeaconTargetList, target, &BeaconTargetEntry::port_name);
}

}  // namespace

void AddTargetToBeaconTargetList(const SDMDevice* port, const TargetKey& target, const std::string& option,
                                 u16 index) {
    BeaconTargetEntry& entry = g_BeaconTargetList.emplace_back();
    entry.index = index;
    if (port) {
        entry.adapter_port_name = port->port();
        entry.adapter_node_name = port->node();
        entry.adapter_port_id = port->port_id();
    }
    entry.by_port_id = std::holds_alternative<base::PortId>(target);
    if (entry.by_port_id)
        entry.port_id = std::get<base::PortId>(target);
    else
        entry.port_name = std::get<base::Wwn>(target);
    set_option(entry, option);
    VTCXLogMessage(kDebug, "AddTargetToBeaconTargetList: Added entry %d (%s)", index,
                   entry.option_text.c_str());
}

BeaconTargetEntry* FindDeviceInFlashDeviceBeaconList(const base::Wwn& target) {
    auto entry = entry_of(target);
    return entry == g_BeaconTargetList.end() ? nullptr : &*entry;
}

BeaconTargetEntry* FindTargetInBeaconList(const base::Wwn& target) {
    VTCXLogMessage(kDebug, "FindTargetInBeaconList: enter...");
    BeaconTargetEntry* entry = FindDeviceInFlashDeviceBeaconList(target);
    if (entry)
        VTCXLogMessage(kDebug, "FindTargetInBeaconList: Found %s, option value 0x%x",
                       base::to_text(target).c_str(), entry->option_value);
    return entry;
}

void UpdateEntryInBeaconTargetList(const SDMDevice* port, const base::Wwn& target,
                                   const std::string& option) {
    for (BeaconTargetEntry& entry : g_BeaconTargetList) {
        bool of_port =
            !port || (entry.adapter_node_name == port->node() && entry.adapter_port_name == port->port() &&
                      entry.adapter_port_id == port->port_id());
        if (entry.port_name == target && of_port) return set_option(entry, option);
    }
}

void DeleteBeaconEntryInBeaconTargetList(const base::Wwn& target) {
    if (auto entry = entry_of(target); entry != g_BeaconTargetList.end())
        g_BeaconTargetList.erase(entry);
    else
        VTCXLogMessage(
            kDebug,
            "DeleteBeaconEntryInBeaconTargetList: Target %02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X not found!",
            NAME_BYTES(target.bytes));
}

void FreeBeaconTargetList() {
    for (const BeaconTargetEntry& entry : g_BeaconTargetList)
        VTCXLogMessage(kDebug, "FreeBeaconTargetList: Freeing entry %d...", entry.index);
    g_BeaconTargetList.clear();
}
