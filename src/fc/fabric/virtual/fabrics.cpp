#include "fc/fabric/virtual/fabrics.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/model/port_state.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"

namespace {

int bind(UserVSAN& fabric, std::span<const VirtualPortKey> ports) {
    int status = kVfabricBindFailed;
    auto& bound = fabric.iVPortBoundIdList;
    for (const VirtualPortKey& port : ports) {
        if (std::ranges::count(bound, port)) return kVfabricAlreadyBound;
        bound.push_back(port);
        status = kSuccess;
    }
    return status;
}

int unbind(UserVSAN* fabric, std::span<const VirtualPortKey> ports) {
    if (!fabric || ports.empty()) return kVfabricNotBound;
    VTCXLogMessage(kDebug, "AddUserVSANParameters: Trying to unbind vport id %d at offset %d", ports[0].id,
                   0);
    return std::erase(fabric->iVPortBoundIdList, ports[0]) ? kSuccess : kVfabricNotBound;
}

VirtualPortKey key_of(const SDMDevice& port) {
    return {port.PhysicalPort ? port.PhysicalPort->port() : base::Wwn(), GetVirtualPortID(port)};
}

}  // namespace

std::optional<int> parse_fabric_number(const std::string& text) {
    const std::optional<u64> number = text.empty() ? 0 : base::parse_number(text);
    if (!number || *number > kLastFabric) return std::nullopt;
    return static_cast<int>(*number);
}

UserVSAN* find_fabric(int id) {
    const auto found = std::ranges::find(GetUserVSANList(), id, &UserVSAN::id);
    return found == GetUserVSANList().end() ? nullptr : &*found;
}

int AddUserVSANParameters(int id, int priority, std::span<const VirtualPortKey> virtual_ports,
                          FabricCommand wanted) {
    VTCXLogMessage(kDebug, "AddUserVSANParameters: iUserCmd=%d vSANid=%d QoS=%d", wanted, id, priority);
    if (id > kLastFabric || priority > kHighestFabricPriority) return -1;
    UserVSAN* fabric = find_fabric(id);
    if (wanted == kUnbindFromFabric) return unbind(fabric, virtual_ports);
    if (!fabric) fabric = &GetUserVSANList().emplace_back(UserVSAN{id, priority});
    if (wanted == kSetFabricPriority) fabric->QoS = priority;
    return wanted == kBindToFabric ? bind(*fabric, virtual_ports) : kSuccess;
}

int bind_to_fabric(SDMDevice& port, const UserVSAN& fabric) {
    const VirtualPortKey ports[] = {key_of(port)};
    const int status = AddUserVSANParameters(fabric.id, fabric.QoS, ports, kBindToFabric);
    if (status == kSuccess) port.vSANBound = static_cast<i16>(fabric.id);
    return status;
}

int unbind_from_fabric(SDMDevice& port) {
    const VirtualPortKey ports[] = {key_of(port)};
    const int status = AddUserVSANParameters(port.vSANBound, 0, ports, kUnbindFromFabric);
    if (status == kSuccess) port.vSANBound = kNoFabric;
    return status;
}

void DisplayUservSANInfo(const UserVSAN& fabric) {
    for (const VirtualPortKey& port : fabric.iVPortBoundIdList)
        dkmoPrint(base::format("Bound to vPort %d", port.id));
    if (fabric.iVPortBoundIdList.empty()) dkmoPrint("No Bound vPorts");
}

void PrintVSANInfo(const UserVSAN& fabric) {
    if (!command.xml()) {
        dkmoPrint(base::format("VF (%d), QoS %d", fabric.id, fabric.QoS));
        return DisplayUservSANInfo(fabric);
    }
    const XmlVirtualFabric element(fabric.id);
    xml_line("\t<QoS Priority=\"%d\"/>", fabric.QoS);
    for (const VirtualPortKey& port : fabric.iVPortBoundIdList)
        xml_line("\t<Bound VirtualPort=\"%d\"/>", port.id);
}

void ListAllvSANs() { std::ranges::for_each(GetUserVSANList(), PrintVSANInfo); }

XmlVirtualFabric::XmlVirtualFabric(int id) : XmlElement("\t<VirtualFabric>") {
    if (command.xml()) xml_line("\t<VF Id=\"%d\"/>", id);
}
