#include "fc/fabric/virtual/fabrics.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "report/xml.h"

namespace {

constexpr i32 kFreePlace = -1;

int bind(UserVSAN& fabric, std::span<const i32> ids) {
    int status = kVfabricBindFailed;
    auto& places = fabric.iVPortBoundIdList;
    for (i32 id : ids) {
        if (std::ranges::count(places, id)) return kVfabricAlreadyBound;
        if (auto free = std::ranges::find(places, kFreePlace); free != places.end()) {
            *free = id;
            status = kSuccess;
        }
    }
    return status;
}

int unbind(UserVSAN* fabric, std::span<const i32> ids) {
    if (!fabric || ids.empty()) return kVfabricNotBound;
    VTCXLogMessage(kDebug, "AddUserVSANParameters: Trying to unbind vport id %d at offset %d", ids[0], 0);
    const auto place = std::ranges::find(fabric->iVPortBoundIdList, ids[0]);
    if (place == fabric->iVPortBoundIdList.end()) return kVfabricNotBound;
    *place = kFreePlace;
    return kSuccess;
}

std::vector<i32> bound_to(const UserVSAN& fabric) {
    std::vector<i32> ids;
    std::ranges::remove_copy(fabric.iVPortBoundIdList, std::back_inserter(ids), kFreePlace);
    return ids;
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

int AddUserVSANParameters(int id, int priority, std::span<const i32> virtual_ports, FabricCommand wanted) {
    VTCXLogMessage(kDebug, "AddUserVSANParameters: iUserCmd=%d vSANid=%d QoS=%d", wanted, id, priority);
    if (id > kLastFabric || priority > kHighestFabricPriority) return -1;
    UserVSAN* fabric = find_fabric(id);
    if (wanted == kUnbindFromFabric) return unbind(fabric, virtual_ports);
    if (!fabric) {
        fabric = &GetUserVSANList().emplace_back(UserVSAN{id, priority, {}});
        fabric->iVPortBoundIdList.fill(kFreePlace);
    }
    if (wanted == kSetFabricPriority) fabric->QoS = priority;
    return wanted == kBindToFabric ? bind(*fabric, virtual_ports) : kSuccess;
}

int bind_to_fabric(AdapterEntry& entry, const UserVSAN& fabric) {
    const i32 ids[] = {entry.vPortId};
    const int status = AddUserVSANParameters(fabric.id, fabric.QoS, ids, kBindToFabric);
    if (status == kSuccess) entry.vSANBound = static_cast<i16>(fabric.id);
    return status;
}

int unbind_from_fabric(AdapterEntry& entry) {
    const i32 ids[] = {entry.vPortId};
    const int status = AddUserVSANParameters(entry.vSANBound, 0, ids, kUnbindFromFabric);
    if (status == kSuccess) entry.vSANBound = kNoFabric;
    return status;
}

void DisplayUservSANInfo(const UserVSAN& fabric) {
    const std::vector<i32> ids = bound_to(fabric);
    for (i32 id : ids) dkmoPrint(base::format("Bound to vPort %d", id));
    if (ids.empty()) dkmoPrint("No Bound vPorts");
}

void PrintVSANInfo(const UserVSAN& fabric) {
    if (!command.xml()) {
        dkmoPrint(base::format("VF (%d), QoS %d", fabric.id, fabric.QoS));
        return DisplayUservSANInfo(fabric);
    }
    XML_EmitVirtualFabricHeaderFooter(fabric.id, true, false);
    xml_line("\t<QoS Priority=\"%d\"/>", fabric.QoS);
    for (i32 id : bound_to(fabric)) xml_line("\t<Bound VirtualPort=\"%d\"/>", id);
    xml_line("\t</VirtualFabric>");
}

void ListAllvSANs() { std::ranges::for_each(GetUserVSANList(), PrintVSANInfo); }

void XML_EmitVirtualFabricHeaderFooter(int id, bool open, bool close) {
    if (open) xml_line("\t<VirtualFabric>");
    xml_line("\t<VF Id=\"%d\"/>", id);
    if (close) xml_line("\t</VirtualFabric>");
}
