// A new virtual port: on the adapter, then in the adapter list.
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
#include "port/info/port_text.h"
#include "report/report.h"

namespace {

AdapterEntry entry_for(const SDMDevice& port, const base::Wwn& name, u32 id) {
    const CHIPPROPERTY& chip = port.DeviceChipProperty;
    AdapterEntry entry;
    entry.Number = port.DeviceNumber;  // its own comes with the next build
    entry.Handle = port.DeviceHandle;
    entry.BeaconStatus = port.BeaconControlFlags;
    entry.EnableStatus = 1;
    entry.NVRAMType = chip_of(port).nvram_size == 256 ? 1 : 2;
    entry.vPortId = static_cast<u16>(id);
    entry.SubVendorID = chip.SubVendorID;
    entry.SubSystemID = chip.SubSystemID;
    entry.DeviceID = chip.DeviceID;
    entry.ChipType = static_cast<u16>(std::atoi(base::format("%x", chip.DeviceID).c_str()));
    entry.WWNN = entry.WWPN = name;
    entry.Model = model_text(port);
    entry.SerialNumber = GetAdapterSerialNo(&port);
    entry.Description = GetAdapterDescription(port).substr(0, 128);
    entry.PortID = port.port_id();
    entry.PortSpeed = ConvertPortSpeedToDecimal(port.DevicePortProperty.PortSpeed);
    entry.InterfaceType = kVirtualInterface;
    const bool by_bandwidth =
        std::ranges::count(virtual_ports_of(port), QOS_BY_BANDWIDTH, &AdapterEntry::QoSType) > 0;
    entry.QoSType = by_bandwidth ? QOS_BY_BANDWIDTH : QOS_BY_PRIORITY;
    entry.QoSVal = by_bandwidth ? 0 : kLowPriority;
    return entry;
}

void AddNewvPortToAdapterList(const SDMDevice& port, const base::Wwn& name, u32 id) {
    if (AddAdapterToAdapterList(entry_for(port, name, id)) != 0) return;
    AdapterEntry* physical = FindAdapterInAdapterListBySDMDevice(&port);
    if (physical && id < physical->WindowsVPortArray.size()) {
        physical->WindowsVPortArray[id] = name;
        VTCXLogMessage(kDebug, "AddNewvPortToAdapterList: Adding physical HBA vPort array [%d] vPort %s", id,
                       base::to_text(name).c_str());
    }
    FreeQoSList();
    AdapterEntry& entry = *FindAdapterInAdapterListByWWN(name);
    SetQoSEnableState(entry, true);
    if (GetQoSLockState(entry)) SetQoSLockState(entry, false);  // left by an earlier port with this id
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
