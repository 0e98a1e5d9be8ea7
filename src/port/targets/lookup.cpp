#include "port/targets/lookup.h"

#include "base/text.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"

namespace {
template <typename Fits>
SDMTarget* first_target(const SDMDevice& port, Fits fits) {
    for (const auto& target : *port.Targets)
        if (fits(*target)) return target.get();
    return nullptr;
}
}  // namespace

u32 refresh_target(const SDMDevice& port, std::size_t index) {
    SDMTarget& target = *(*port.Targets)[index];
    DISCTARGETPROPERTY fresh{};
    u32 status = SDGetDiscTargetProperty(port.DeviceHandle, 0, static_cast<u16>(index), 0, &fresh);
    // When a target goes, those behind it move up: their names must not get its LUNs.
    if (status == SDM_OK && base::Wwn(fresh.PortWWN) == target.port()) target.DiscTargetProperty = fresh;
    return status;
}

bool is_named(const SDMTarget& target, const TargetKey& key) {
    return key == TargetKey(target.port()) || key == TargetKey(target.port_id());
}

std::string target_not_found(const TargetKey& key) {
    std::string name = std::visit([](const auto& given) { return base::to_text(given); }, key);
    return "Specified device not found (" + name + ")!";
}

SDMTarget* FindTargetInTargetListByPortID(const SDMDevice& port, const base::PortId& id) {
    return first_target(port, [&](const SDMTarget& target) { return target.port_id() == id; });
}

SDMTarget* FindTargetInTargetListByWWNN(const SDMDevice& port, const base::Wwn& node_name) {
    return first_target(port, [&](const SDMTarget& target) { return target.node() == node_name; });
}

SDMTarget* FindTargetInTargetListByWWPN(const SDMDevice& port, const base::Wwn& port_name) {
    for (std::size_t i = 0; i < port.Targets->size(); ++i) {
        SDMTarget& target = *(*port.Targets)[i];
        if (target.port() != port_name) continue;
        refresh_target(port, i);
        return &target;
    }
    return nullptr;
}

SDMTarget* FindTargetInTargetList(const SDMDevice& port, const TargetKey& key) {
    if (const auto* name = std::get_if<base::Wwn>(&key)) return FindTargetInTargetListByWWPN(port, *name);
    return FindTargetInTargetListByPortID(port, std::get<base::PortId>(key));
}

SDMTarget* FindTargetInSpecificHBA(const SDMDevice& port, const base::Wwn& node_name,
                                   const base::Wwn& port_name) {
    return port.Targets->find(node_name, port_name);
}

SDMTarget* FindFirstTargetFromDevice(const SDMDevice& port) {
    SDMTarget* found = first_target(
        port, [](const SDMTarget& target) { return target.LunList.empty() || target.LunList[0].LunID == 0; });
    return found && !found->LunList.empty() ? found : nullptr;
}

SDMTarget* FindTargetInAllDeviceList(const base::Wwn& port_name) {
    for (const auto& port : GetMyDeviceList())
        if (SDMTarget* target = FindTargetInTargetListByWWPN(*port, port_name)) return target;
    return nullptr;
}

SDMTarget* FindTarget(const base::Wwn& node_name, const base::Wwn& port_name) {
    SDMTarget* last = nullptr;
    for (const auto& port : GetMyDeviceList())
        if (SDMTarget* target = FindTargetInSpecificHBA(*port, node_name, port_name)) last = target;
    return last;
}

SDMDevice* FindWhichHBAConnected(const SDMDevice& port, const base::Wwn& node_name,
                                 const base::Wwn& port_name) {
    for (const auto& listed : GetMyDeviceList())
        if (listed->node() == port.node() && listed->port() == port.port() &&
            FindTargetInSpecificHBA(*listed, node_name, port_name))
            return listed.get();
    return nullptr;
}

SDMLun* find_lun(SDMTarget& target, u16 number) {
    auto lun = std::ranges::find(target.LunList, number, &SDMLun::LunID);
    return lun == target.LunList.end() ? nullptr : &*lun;
}

int GetTotalTargetCount() {
    int count = 0;
    for (const auto& port : GetMyDeviceList()) count += GetDiscTargetCount(*port);
    return count;
}

u16 GetCurrentTargetID(const SDMTarget& target) {
    VTCXLogMessage(kDebug, "Target ID=%d", target.DiscTargetProperty.TargetID);
    return target.DiscTargetProperty.TargetID;
}

std::string no_targets(const SDMDevice& port) {
    return base::format("No fabric attached devices on selected HBA (Instance %u)!", port.DeviceNumber);
}
