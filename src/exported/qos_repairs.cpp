// One type for all virtual ports, and settings made to agree with it.
#include "hbacli/qos.h"

#include <utility>

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "fc/fabric/qos/settings.h"

namespace {

int change_list(const u8* port_name8, bool is_allowed, const base::Borrowed<void(vPortList&)>& change) {
    return at_work([&]() -> int {
        if (!port_name8) return kNoSuchQosPort;
        vPortList* list = GetPhysicalPortList(base::load_record<base::Wwn>({port_name8, 8}));
        if (!list) return kSuccess;
        if (!is_allowed) return kQosTypeInvalid;
        change(*list);
        return kSuccess;
    });
}

// `total` runs over the shares of all physical ports.
int problem_of(QoSvPortEntry& node, i16 type, int& total) {
    if (std::exchange(node.QoSType, type) != type) return kQosTypeInvalid;
    if (type == QOS_BY_PRIORITY) return is_priority(node.QoSVal) ? kSuccess : kQosPriorityInvalid;
    if (node.QoSVal < 0 || total + node.QoSVal > MAX_BW_PERCENTAGE) return kQosPercentInvalid;
    total += node.QoSVal;
    return kSuccess;
}

int adjust_model(const SDMDevice* port, i16 type, i16 value) {
    if (GetQoSList().empty()) {
        VTCXLogMessage(kDebug, "ValidateAndAdjustQoSList: QoS List is empty");
        return kSuccess;
    }
    if (!port) return kNoSuchQosPort;
    int total = 0, last_problem = kSuccess;
    for (vPortList& list : GetQoSList())
        for (QoSvPortEntry& node : list.ports) {
            if (node.WWPN == port->port()) {
                node.QoSType = type;
                node.QoSVal = value;
            }
            const int problem = problem_of(node, type, total);
            if (problem == kSuccess) continue;
            last_problem = problem;
            const SDMDevice* listed = FindDeviceInDeviceListByDeviceWWPN(node.WWPN);
            if (!listed) return kVportNotFound;
            if (const int status = UpdatevPortQoSTypeAndValue(*listed, type, node.QoSVal)) return status;
        }
    if (last_problem) CommitChangesToAdapterList();
    return last_problem;
}

int DetectAndAdjustQoSInconsistenciesPerHBA(const SDMDevice& port) {
    return DetectQoSTypeInconsistenciesPerHBA(port) ? UpdateQoSForVPortsPerHBA(port, QOS_BY_BANDWIDTH)
                                                    : kSuccess;
}

}  // namespace

// The values stay: a priority is read as a percentage from then on, and the reverse.
int SetAdapterListQoSType(const u8* port_name8, int type) {
    return change_list(port_name8, type == QOS_BY_PRIORITY || type == QOS_BY_BANDWIDTH, [&](vPortList& list) {
        list.QoSType = static_cast<i16>(type);
        for (QoSvPortEntry& node : list.ports) node.QoSType = list.QoSType;
    });
}

int SetAdapterListQoSBwType(const u8* port_name8, int type) {
    return change_list(port_name8, type == kAsPercent || type == kAsRate, [&](vPortList& list) {
        for (QoSvPortEntry& node : list.ports) node.QoSBwType = static_cast<i16>(type);
    });
}

int DetectAndReAdjustQoSSettings() {
    return at_work([] {
        int status = kSuccess;
        for (const auto& port : GetDeviceList())
            if (IsQoSSupportedDevice(port->DeviceChipProperty.DeviceID) && !isVirtualPortHBA(*port))
                status = DetectAndAdjustQoSInconsistenciesPerHBA(*port);
        return status;
    });
}

int ValidateAndAdjustQoSList(const AdapterEntry* entry, int type, int value) {
    return at_work([&] {
        return adjust_model(static_cast<const SDMDevice*>(entry), static_cast<i16>(type),
                            static_cast<i16>(value));
    });
}

AdapterEntry* ModifyAdapterEntryQoSAdapterEntryQoS(const SDMDevice* port, int type, int value) {
    const AtWork scope;
    SDMDevice* listed = scope && port ? FindAdapterInAdapterListByWWN(port->port()) : nullptr;
    if (!listed) return nullptr;
    listed->QoSType = static_cast<i16>(type);
    listed->QoSVal = static_cast<i16>(value);
    FreeQoSList();
    return listed;
}
