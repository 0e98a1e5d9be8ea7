// The virtual fabrics of the FC library.
#include "hbacli/virtual_ports.h"

#include <cstdlib>

#include "core/model/ports.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "fc/fabric/virtual/ports.h"

namespace {

constexpr u32 kFabricSlots = 126, kFabricOfUnboundPorts = 999;

int with_port(const VirtualPortRequest* request, const base::Borrowed<u32(const SDMDevice&)>& work) {
    return at_work([&] {
        const CoreLockGuard lock;
        const SDMDevice* port =
            request ? FindDeviceInDeviceListByDeviceNumber(request->device_number) : nullptr;
        return port ? static_cast<int>(work(*port)) : -1;
    });
}

int change_binding(const VirtualPortRequest* request, u32 (*call)(u32, u32, u32), const char* failure) {
    return with_port(request, [&](const SDMDevice& port) {
        const u32 status = call(port.DeviceHandle, request->fabric_id, request->vport_id);
        if (status)
            CoreLogMessage(kError, failure, request->vport_id, request->fabric_id, status,
                           SDGetErrorString(status));
        return status;
    });
}

std::vector<VSAN_INFO> read_fabrics(const SDMDevice& port) {
    std::vector<VSAN_INFO> fabrics;
    for (u32 slot = 0; slot < kFabricSlots; ++slot) {
        VSAN_INFO fabric{};
        const u32 status = SDVsanGetinfo(port.DeviceHandle, slot, &fabric);
        if (status == SDM_OK) {
            VTCXLogMessage(kDebug, "Call to _SDGetVSANInfo (VSAN: %d) returned %u.", slot, status);
            fabrics.push_back(fabric);
        } else {
            VTCXLogMessage(kError, "%s error (%u) from SDVsanGetinfo call, VSAN ID: %d",
                           status == 1 ? "Fatal" : "Unknown", status, slot);
        }
    }
    return fabrics;
}

std::optional<VSAN_INFO> FindVSANByVSANID(const SDMDevice& port, u32 id) {
    for (const VSAN_INFO& fabric : read_fabrics(port))
        if (fabric.id == id) return fabric;
    VTCXLogMessage(kWarning, "FindVSANByVSANID: Could not find a matching VSAN from SDVSANGetInfo call!");
    return std::nullopt;
}

// A record of zeros at the end of a chain that the host program will release.
template <typename Record>
Record& append(Record*& first, Record* Record::*next) {
    Record** end = &first;
    while (*end) end = &((*end)->*next);
    *end = static_cast<Record*>(std::calloc(1, sizeof(Record)));
    if (*end) return **end;
    VTCXLogMessage(kError, "Error allocating memory for RemoteVirtualSANInfo, returning!");
    throw std::bad_alloc();
}

void CopySdmToRpcVPortInfo(RemoteVirtualSANInfo& fabric, const VPORT_INFO& source) {
    RemoteHBAVirtualPortInfo& target = append(fabric.pVirtualPort, &RemoteHBAVirtualPortInfo::pNextEntry);
    target.device_number = fabric.device_number;
    target.vport_id = source.id;
    base::Wwn(source.wwnn).store(target.WWNN);
    base::Wwn(source.wwpn).store(target.WWPN);
    target.free = source.free;
    target.used = source.used;
}

bool CopySdmToRpcVSANInfo(RemoteVirtualSANInfo& target, const VSAN_INFO& source,
                          const std::vector<VPORT_INFO>& ports) {
    VTCXLogMessage(kDebug, "The Vport count is: %u", source.vp_count);
    target.fabric_id = source.id;
    target.vport_count = std::min<u32>(source.vp_count, std::size(source.vp_id));
    target.free = source.free;
    target.used = source.used;
    for (u32 id : std::span(source.vp_id, target.vport_count)) {
        const auto found = std::ranges::find(ports, id, &VPORT_INFO::id);
        if (found == ports.end()) {
            VTCXLogMessage(kError,
                           "CopySdmToRpcVSANInfo: Error finding matching VPORT_INFO for VPort ID "
                           "(pSdm->vp_id[iter]): %u",
                           id);
            return false;
        }
        CopySdmToRpcVPortInfo(target, *found);
    }
    return true;
}

void describe_fabrics(const SDMDevice& port, VirtualSANInfoResult& result) {
    auto add_fabric = [&]() -> RemoteVirtualSANInfo& {
        RemoteVirtualSANInfo& added = append(result.first, &RemoteVirtualSANInfo::next);
        added.device_number = port.DeviceNumber;
        return added;
    };
    const std::vector<VPORT_INFO> ports = read_virtual_ports(port);
    for (const VSAN_INFO& fabric : read_fabrics(port))
        if (!CopySdmToRpcVSANInfo(add_fabric(), fabric, ports))
            VTCXLogMessage(kError, "Error copying from Sdm to Rpc for VSAN: %d", fabric.id);
    if (!result.first) VTCXLogMessage(kDebug, "No VSAN found on HBA %d!\n", port.DeviceNumber);

    VTCXLogMessage(kDebug, "bFirst = %s; creating fictitious VSAN with ID 999",
                   result.first ? "false" : "true");
    RemoteVirtualSANInfo& unbound = add_fabric();
    unbound.fabric_id = kFabricOfUnboundPorts;
    VTCXLogMessage(kDebug, "Copying VPort Info for fake VSAN (999)...");
    for (const VPORT_INFO& found : ports)
        if (found.bound == 0) CopySdmToRpcVPortInfo(unbound, found);
    if (!unbound.pVirtualPort) VTCXLogMessage(kDebug, "No VPorts returned on this physical HBA...\n");
}

}  // namespace

int BindHBAVportToVSAN(const VirtualPortRequest* request) {
    return change_binding(request, SDVsanBind, "Failed to bind Vport %d to VSAN %d, error 0x%x (%s)");
}

int UnbindHBAVportFromVSAN(const VirtualPortRequest* request) {
    return change_binding(request, SDVsanUnbind, "Failed to unbind Vport %d to VSAN %d, error 0x%x (%s)");
}

VirtualCreateResult* CreateVirtualSAN(const VirtualPortRequest* request) {
    static VirtualCreateResult result;
    result = {};
    result.status = static_cast<u32>(with_port(request, [](const SDMDevice& port) -> u32 {
        u32 id = 0;
        if (const u32 status = SDVsanCreate(port.DeviceHandle, &id)) return status;
        const std::optional<VSAN_INFO> found = FindVSANByVSANID(port, id);
        if (!found) return ~0u;
        result = {id, found->free, found->used, SDM_OK};
        VTCXLogMessage(kDebug, "Available VSANs: %d, Used VSANs: %d\n", found->free, found->used);
        return SDM_OK;
    }));
    return &result;
}

int DeleteVirtualSAN(const VirtualPortRequest* request) {
    return with_port(request, [&](const SDMDevice& port) {
        for (u32 id = 1; id < kVirtualPortSlots; ++id)
            SDVsanUnbind(port.DeviceHandle, request->fabric_id, id);
        const u32 status = SDVsanDelete(port.DeviceHandle, request->fabric_id);
        if (status)
            VTCXLogMessage(kError, "Failed to delete VSAN id %d, error 0x%x (%s)", request->fabric_id, status,
                           SDGetErrorString(status));
        return status;
    });
}

VirtualSANInfoResult* GetVirtualSANInfo(const VirtualPortRequest* request) {
    auto* result = static_cast<VirtualSANInfoResult*>(std::calloc(1, sizeof(VirtualSANInfoResult)));
    if (!result) return nullptr;
    const int status = with_port(request, [&](const SDMDevice& port) {
        describe_fabrics(port, *result);
        return SDM_OK;
    });
    result->status = status == 0 ? 0 : -1;
    return result;
}
