// Virtual ports go: from the adapter, and only then from the lists.
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/model/qos.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/writing.h"
#include "fc/fabric/virtual/fabrics.h"
#include "fc/fabric/virtual/ports.h"
#include "report/report.h"

namespace {

// The library deletes by id alone, and another port's virtual port may have the same.
bool is_on_adapter(const SDMDevice& port, const SDMDevice& own) {
    const std::optional<VPORT_INFO> found = FindVPortByVPortID(port, GetVirtualPortID(own));
    return found && base::Wwn(found->wwpn) == own.port();
}

bool remove(SDMDevice& port, SDMDevice& own) {
    if (!delete_on_adapter(port, GetVirtualPortID(own))) return false;
    if (own.vSANBound != kNoFabric) unbind_from_fabric(own);
    DeleteSDMDeviceFromSDMDeviceList(&own);
    std::erase_if(port.VirtualPorts, [&own](const auto& row) { return row.second.get() == &own; });
    FreeQoSList();
    return true;
}

int delete_named(SDMDevice& port, const base::Wwn& name) {
    const WritingAdapter writing;
    SDMDevice* own = FindAdapterInAdapterListByWWN(name);
    if (!own || !is_on_adapter(port, *own))
        return report(kVportNotFound, no_such_virtual_port(name, port.DeviceNumber));
    const std::string shown = base::to_text(name);
    if (!remove(port, *own))
        return report(kVportDeleteFailed,
                      base::format("Unable to delete vPort %s of HBA instance %u - %s!", shown.c_str(),
                                   port.DeviceNumber, model_text(port).c_str()));
    return report(kSuccess,
                  base::format("Configuration changed, vPort %s of HBA instance %d has been deleted.",
                               shown.c_str(), port.DeviceNumber));
}

enum class Which { kMarked, kAll };

int delete_several(SDMDevice& port, Which which) {
    const WritingAdapter writing;
    int deleted = 0, failed = 0;
    for (SDMDevice* own : virtual_ports_of(port))
        if (own->ConfigStatus || which == Which::kAll)
            ++(is_on_adapter(port, *own) && remove(port, *own) ? deleted : failed);
    if (which == Which::kAll) {
        // Those that did not answer while the ports were listed have no entry.
        for (const VPORT_INFO& left : read_virtual_ports(port))
            if (!FindAdapterInAdapterListByWWN(base::Wwn(left.wwpn)))
                ++(delete_on_adapter(port, left.id) ? deleted : failed);
        VPORT_INFO first{};
        failed += SDVportGetinfo(port.DeviceHandle, 0, &first) != SDM_NOT_FOUND;
    }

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

}  // namespace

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

int DeleteVirtualPortHBA(SDMDevice& port, const std::optional<base::Wwn>& name) {
    if (!chip_of(port).virtual_ports) return report_unsupported_feature(port, kHbaNotSupported);
    return name ? delete_named(port, *name) : delete_several(port, Which::kMarked);
}

int CmdLineDeleteVirtualPortHBA(SDMDevice& port, const std::optional<base::Wwn>& name) {
    if (name || !chip_of(port).virtual_ports) return DeleteVirtualPortHBA(port, name);
    return delete_several(port, Which::kAll);
}
