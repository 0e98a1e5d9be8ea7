// A new virtual port: on the adapter, then with its physical port.
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/model/qos.h"
#include "core/model/qos_flags.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/writing.h"
#include "fc/fabric/virtual/ports.h"
#include "report/report.h"

namespace {

// Its own record comes with the next build. Until then it has that of its physical port, under its own name.
void AddNewvPortToAdapterList(SDMDevice& port, const base::Wwn& name, u32 id) {
    const bool by_bandwidth =
        std::ranges::count(virtual_ports_of(port), QOS_BY_BANDWIDTH, &SDMDevice::QoSType) > 0;
    const auto made = std::make_shared<SDMDevice>(port);
    name.store(made->DeviceNodeProperty.WWN);
    name.store(made->DevicePortProperty.WWN);
    made->DeviceNodeProperty.InterfaceType = kVirtualInterface;
    made->DeviceNodeProperty.NumberOfPorts = static_cast<u16>(id);
    made->cAdapterState.clear();
    made->VirtualPorts.clear();
    made->PhysicalPort = &port;
    made->QoSType = by_bandwidth ? QOS_BY_BANDWIDTH : QOS_BY_PRIORITY;
    made->QoSVal = by_bandwidth ? 0 : kLowPriority;
    port.VirtualPorts[id] = made;
    FreeQoSList();
    SetQoSEnableState(*made, true);
    if (GetQoSLockState(*made)) SetQoSLockState(*made, false);  // left by an earlier port with this id
}

}  // namespace

VirtualCreateResult create_on_adapter(const SDMDevice& port, RemoteHBAVirtualPortInfo& request) {
    const WritingAdapter writing;
    const CoreLockGuard lock;
    VirtualCreateResult result{};
    result.status = SDCreateVport(port.DeviceHandle, request.WWNN, request.WWPN, request.options, &result.id);
    if (result.status != SDM_OK) {
        CoreLogMessage(
            kDebug,
            "CreateVirtualPortAdapter: Error creating VPort from physical port instance %d - %s (0x%x - %s)!",
            port.DeviceNumber, model_text(port).c_str(), result.status, SDGetErrorString(result.status));
        return result;
    }
    const std::optional<VPORT_INFO> found = FindVPortByVPortID(port, result.id);
    if (!found) return {result.id, 0, 0, kVportNotFound};
    request.vport_id = result.id;
    VTCXLogMessage(kDebug, "CreateVirtualPortAdapter: VPort WWPN: %s", base::hex_pairs(request.WWPN).c_str());
    return {result.id, found->free, found->used, SDM_OK};
}

std::optional<VPORT_INFO> FindVPortByVPortID(const SDMDevice& port, u32 id) {
    for (const VPORT_INFO& found : read_virtual_ports(port)) {
        if (found.id != id) continue;
        VTCXLogMessage(kDebug, "FindVPortByVPortID: Found matching vport %d", id);
        return found;
    }
    return std::nullopt;
}

int CreateVirtualPortHBA(SDMDevice& port, std::optional<u8> user_byte) {
    if (!chip_of(port).virtual_ports) return report_unsupported_feature(port, kHbaNotSupported);
    base::Wwn name;
    const int refused = GenerateVPortWWN(port, user_byte, name);
    const std::string shown = base::to_text(name), model = model_text(port);
    if (refused)
        return report(refused, base::format("Duplicate vPort WWPN %s (HBA instance %u - %s!", shown.c_str(),
                                            port.DeviceNumber, model.c_str()));
    VTCXLogMessage(kDebug, "CreateVirtualPortHBA: vPort WWN=%s", shown.c_str());
    RemoteHBAVirtualPortInfo request{};
    request.device_number = port.DeviceNumber;
    name.store(request.WWNN);
    name.store(request.WWPN);

    const WritingAdapter writing;
    const VirtualCreateResult result = create_on_adapter(port, request);
    // A port that the library made and does not list is taken back; if it stays, it is there.
    const bool exists =
        result.status == SDM_OK || (result.status == kVportNotFound && !delete_on_adapter(port, result.id));
    if (exists) AddNewvPortToAdapterList(port, name, result.id);
    if (result.status != SDM_OK)
        return report(kVportCreateFailed, base::format("Unable to create vPort %s of HBA instance %u - %s!",
                                                       shown.c_str(), port.DeviceNumber, model.c_str()));
    return report(kSuccess, base::format("New vPort %s of HBA instance %d was created successfully",
                                         shown.c_str(), port.DeviceNumber));
}
