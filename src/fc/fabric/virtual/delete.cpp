// Virtual ports go: from the adapter, and only then from the lists.
#include "base/text.h"
#include "core/board/chip_fabric.h"
#include "core/model/ports.h"
#include "core/model/qos.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/writing.h"
#include "fc/fabric/virtual/fabrics.h"
#include "fc/fabric/virtual/ports.h"
#include "report/report.h"

namespace {

bool delete_on_adapter(const SDMDevice& port, u32 id) {
    const WritingAdapter writing;
    const CoreLockGuard lock;
    VTCXLogMessage(kDebug, "DeleteVirtualPort: HBA instance = %d", port.DeviceNumber);
    const u32 status = SDDeleteVport(port.DeviceHandle, id);
    if (status != SDM_OK)
        VTCXLogMessage(kDebug, "DeleteVirtualPort: Error deleting vPort %d of HBA instance %d (0x%x - %s)",
                       id, port.DeviceNumber, status, SDGetErrorString(status));
    return status == SDM_OK;
}

// The library deletes by id alone, and another port's virtual port may have the same.
bool is_on_adapter(const SDMDevice& port, const AdapterEntry& entry) {
    const std::optional<VPORT_INFO> found = FindVPortByVPortID(port, entry.vPortId);
    return found && base::Wwn(found->wwpn) == entry.WWPN;
}

bool remove(const SDMDevice& port, AdapterEntry& entry) {
    if (!delete_on_adapter(port, entry.vPortId)) return false;
    if (AdapterEntry* physical = FindAdapterInAdapterListBySDMDevice(&port))
        std::ranges::replace(physical->WindowsVPortArray, entry.WWPN, base::Wwn());
    if (entry.vSANBound != kNoFabric) unbind_from_fabric(entry);
    DeleteSDMDeviceFromSDMDeviceList(FindDeviceInDeviceListByAdapterEntry(&entry));
    DeleteAdapterNodeFromAdapterList(&entry);
    FreeQoSList();
    return true;
}

int delete_named(const SDMDevice& port, const base::Wwn& name) {
    const WritingAdapter writing;
    AdapterEntry* entry = FindAdapterInAdapterListByWWN(name);
    if (!entry || !is_on_adapter(port, *entry))
        return report(kVportNotFound, no_such_virtual_port(name, port.DeviceNumber));
    const std::string shown = base::to_text(name);
    if (!remove(port, *entry))
        return report(kVportDeleteFailed,
                      base::format("Unable to delete vPort %s of HBA instance %u - %s!", shown.c_str(),
                                   port.DeviceNumber, model_text(port).c_str()));
    return report(kSuccess,
                  base::format("Configuration changed, vPort %s of HBA instance %d has been deleted.",
                               shown.c_str(), port.DeviceNumber));
}

int delete_marked(const SDMDevice& port) {
    const WritingAdapter writing;
    int deleted = 0, failed = 0;
    for (AdapterEntry* entry : virtual_ports_of(port))
        if (entry->ConfigStatus == 1)
            ++(is_on_adapter(port, *entry) && remove(port, *entry) ? deleted : failed);

    const std::string model = model_text(port);
    if (failed)
        return report(kVportDeleteFailed,
                      base::format("Unable to delete selected virtual port(s) of HBA instance %u - %s!",
                                   port.DeviceNumber, model.c_str()));
    if (deleted)
        return report(
            kSuccess,
            base::format("Configuration changed, %d vPort(s) of HBA instance %d - %s have been deleted.",
                         deleted, port.DeviceNumber, model.c_str()));
    report(kSuccess, base::format("No virtual port(s) of HBA instance %d were selected!", port.DeviceNumber));
    return kHbaNotFound;  // though XML calls it a success
}

const SDMDevice* physical_port_of(const AdapterEntry& entry) {
    for (const auto& port : GetMyDeviceList())
        if (std::ranges::count(virtual_ports_of(*port), &entry)) return port.get();
    return nullptr;
}

}  // namespace

int DeleteVirtualPortHBA(SDMDevice& port) {
    if (!chip_fabric(port).virtual_port_commands) return report_unsupported_feature(port, kHbaNotSupported);
    return g_UserVPortOption->name ? delete_named(port, *g_UserVPortOption->name) : delete_marked(port);
}

int CmdLineDeleteVirtualPortHBA(SDMDevice& port) {
    if (!g_UserVPortOption->name) UpdateAllAdapterEntryNodesInAdapterList(&port, 1);
    return DeleteVirtualPortHBA(port);
}

int DeleteVirtualPort(const VirtualPortRequest* request) {
    return at_work([&] {
        const SDMDevice* port =
            request ? FindDeviceInDeviceListByDeviceNumber(request->device_number) : nullptr;
        return port && delete_on_adapter(*port, request->vport_id) ? kSuccess : kVportDeleteFailed;
    });
}

int DeletevPortInAdapterList(AdapterEntry* entry) {
    return at_work([&]() -> int {
        if (!entry) return report_no_adapters();
        const std::optional<base::Wwn> name = g_UserVPortOption->name;
        if (!name) {
            SDMDevice* port = FindDeviceInDeviceListByAdapterEntry(entry);
            return port ? CmdLineDeleteVirtualPortHBA(*port) : report_no_adapters();
        }
        if (entry->WWPN != *name) return kHbaNotFound;
        const SDMDevice* port = physical_port_of(*entry);
        return port ? delete_named(*port, *name)
                    : report(kVportNotFound, no_such_virtual_port(*name, entry->Number));
    });
}
