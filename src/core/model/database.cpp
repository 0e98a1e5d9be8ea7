/*
 * Opens the library's instances one after another and turns each one that answers into a record of
 * the device list. A record gets its failover level and properties first, then the check that it
 * is not a duplicate, then its targets and LUNs, and its events last. Each record stands for an
 * open library handle, so the list is emptied through RemoveAllDevicesFromDeviceList(), which
 * closes the handles before it drops the records. A rebuild saves the link states, empties and
 * refills the list, starts the fabric scan, puts the states back and then raises an alarm.
 */
#include "core/model/database.h"

#include <map>
#include <optional>

#include "base/host.h"
#include "core/board/board.h"
#include "core/driver/binding.h"
#include "core/driver/failover.h"
#include "core/driver/features.h"
#include "core/model/discovery.h"
#include "core/model/fabric_scan.h"
#include "core/model/port_state.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/alarm.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/settings.h"

namespace {

// Sets the flag that find_targets() later tests to decide whether paths are asked for. A failed
// call, or a capability that is not in the table, leaves the flags alone and is logged as unknown.
// The loop tests the status too, because after a failure the capability is still 0 and must not be
// taken for an answer.
void find_failover_level(SDMDevice& port) {
    const struct {
        u32 capability, flag;
        const char* text;
    } levels[] = {{kNoFailover, 0, "**No**"},
                  {kByTarget, kTargetFailover, "Target-Level"},
                  {kByLun, kLunFailover, "Lun-Level"}};
    u32 capability = 0;
    u32 status = ISDFoGetFoCapability(port.DeviceHandle, &capability);
    if (status != SDM_OK)
        VTCXLogMessage(kInfo, "ISDFoGetFoCapability failed (0x%x) (%s)", status, SDGetErrorString(status));
    const char* text = "**Unknown**";
    for (const auto& level : levels)
        if (status == SDM_OK && level.capability == capability) {
            port.DeviceStateFlags |= level.flag;
            text = level.text;
        }
    VTCXLogMessage(kInfo, "HBA has %s failover capabilities...", text);
}

// What cannot be read stays zero; the port is listed all the same, to be seen.
void read_properties(SDMDevice& port) {
    auto check = [](const char* call, u32 status) {
        if (status != SDM_OK)
            VTCXLogMessage(kInfo, "%s failed (0x%x) (%s)", call, status, SDGetErrorString(status));
        return status == SDM_OK;
    };
    // For what later changes hang on: an adapter may be busy for a moment.
    auto insist = [&](const char* call, const std::function<u32()>& read) {
        // The second read runs only when the first has failed, and either success is enough. Each
        // failure is logged.
        return check(call, read()) || check(call, read());
    };
    const u32 handle = port.DeviceHandle;
    const bool has_chip = insist("SDGetHbaDeviceChipProperty", [&] {
        return SDGetHbaDeviceChipProperty(handle, &port.DeviceChipProperty);
    });
    check("SDGetHbaDeviceDriverProperty", SDGetHbaDeviceDriverProperty(handle, &port.DeviceDriverProperty));
    const bool has_node = insist("SDGetHbaDeviceNodeProperty", [&] {
        return SDGetHbaDeviceNodeProperty(handle, &port.DeviceNodeProperty);
    });
    const bool has_port = insist("SDGetHbaDevicePortProperty", [&] {
        return SDGetHbaDevicePortProperty(handle, 0, &port.DevicePortProperty);
    });
    // Chip, node and port properties decide this; a failure of driver properties, statistics or
    // NVRAM does not count. When it is false, CreateNewSDMDevice() lets complete() fill the gaps.
    port.HasAnswered = has_chip && has_node && has_port;

    // Only one family must have a beacon.
    u32 status = SDGetBeaconControl(handle, &port.BeaconControlFlags);
    if (base::field_text(port.DeviceNodeProperty.Model).find("64") != std::string::npos)
        check("SDGetBeaconControl", status);

    constexpr i32 kCurrent = 1, kInitial = 2;
    check("SDGetStatistics", SDGetStatistics(handle, 0, &port.DeviceStatistics));
    auto read_nvram = [&](i32 type, std::array<u8, 512>& image) {
        insist("SDGetNVRam",
               [&] { return SDGetNVRam(handle, 0, type, image.data(), static_cast<u32>(image.size())); });
    };
    read_nvram(kInitial, port.DeviceInitialNVRAM);
    read_nvram(kCurrent, port.DeviceCurrentNVRAM);
}

bool is_its_virtual_port(const SDMDevice& physical, const SDMDevice& port, const VPORT_INFO& named) {
    // A port that knows its own name is judged by that name alone. Without one, the virtual port
    // id must match together with PCI bus and slot, since an id by itself does not tell which
    // adapter it belongs to.
    if (!port.port().empty()) return port.port() == base::Wwn(named.wwpn);
    return isVirtualPortHBA(port) && GetVirtualPortID(port) == named.id &&
           port.DeviceChipProperty.PciBusNumber == physical.DeviceChipProperty.PciBusNumber &&
           port.DeviceChipProperty.PciSlotNumber == physical.DeviceChipProperty.PciSlotNumber;
}

// What a virtual port did not tell of itself is known by its physical port, which was opened before it. Any
// other port is a physical one.
void complete(SDMDevice& port) {
    DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    for (const auto& physical : GetDeviceList()) {
        if (isVirtualPortHBA(*physical) || !chip_of(*physical).virtual_ports) continue;
        for (const VPORT_INFO& named : read_virtual_ports(*physical)) {
            if (!is_its_virtual_port(*physical, port, named)) continue;
            base::Wwn(named.wwpn).store(port.DevicePortProperty.WWN);
            if (isVirtualPortHBA(port)) return;
            // The copy overwrites the whole node record, so the virtual port's own node name,
            // interface type and id have to be stored after it. NumberOfPorts carries the id of a
            // virtual port here.
            node = physical->DeviceNodeProperty;
            base::Wwn(named.wwnn).store(node.WWN);
            node.InterfaceType = kVirtualInterface;
            node.NumberOfPorts = static_cast<u16>(named.id);
            return;
        }
    }
    // Reached when no physical port names this one. An interface type that was read is kept.
    if (node.InterfaceType == 0) node.InterfaceType = kPhysicalInterface;
}

// Whether drivers bind targets by port name. The ports of a driver share its settings, which are read once.
using Bindings = std::map<std::optional<std::string>, bool>;

bool binds_by_port_name(const SDMDevice& port, Bindings& known) {
    // The new entry is a placeholder until the next line reads the settings. Ports for which
    // driver_of() gives no driver share one entry.
    auto [driver, is_new] = known.try_emplace(driver_of(port.DeviceHandle));
    if (is_new) driver->second = binds_by_port_name(port);
    return driver->second;
}

void find_targets(SDMDevice& port, bool by_port_name) {
    // The order matters: targets must exist before failover data can be laid over them.
    // RetrieveTargetDataForTargets() tests the LUN flags that RetrieveLunDataForTargets() sets,
    // and it sets the multipath control by which the path query picks its address.
    RetrieveTargetSummaryForDevice(port);
    if (RetrievePortSummaryForDevice(port, by_port_name) != 0) port.DeviceStateFlags |= kTargetsUnread;
    if (!by_port_name) RetrieveTargetPersistForDevice(port);
    RetrieveLunDataForTargets(port);
    RetrieveTargetDataForTargets(port, by_port_name);
    if (port.DeviceStateFlags & kLunFailover) RetrievePathInfoForTargets(port);
}

// Ends the library's side of a port; the record itself is left to the caller. Events are switched
// off first, while the handle is still open, and a failure there does not keep the handle from
// being closed.
void DeleteDevice(SDMDevice& port) {
    if (port.DeviceStateFlags & kEventsEnabled)
        if (u32 status = SDDisableAen(port.DeviceHandle))
            CoreLogMessage(kError, "SDDisableAen: Failed on device[%d]: (0x%x) (%s)", port.DeviceNumber,
                           status, SDGetErrorString(status));
    if (u32 status = SDCloseDevice(port.DeviceHandle))
        CoreLogMessage(kError, "SDCloseDevice: Unable to close device[%d]: (0x%x) (%s)", port.DeviceNumber,
                       status, SDGetErrorString(status));
}

void CreateNewSDMDevice(u32 handle, u32 instance, Bindings& bindings) {
    auto device = std::make_shared<SDMDevice>();
    device->DeviceHandle = handle;
    device->DeviceNumber = instance;
    find_failover_level(*device);
    read_properties(*device);
    if (!device->HasAnswered) complete(*device);
    // This check comes after complete(), which may just have supplied the port name. The handle is
    // closed here because a duplicate never enters the list, where
    // RemoveAllDevicesFromDeviceList() would find it.
    if (FindDeviceInDeviceList(*device)) {
        VTCXLogMessage(kWarning, "Duplicate device found: Instance = (%d)", instance);
        DeleteDevice(*device);
        return;
    }
    // From here on the list holds the record and `device` is empty, so the rest works through this
    // reference.
    SDMDevice& port = *GetDeviceList().add(std::move(device));
    find_targets(port, binds_by_port_name(port, bindings));
    if (u32 status = SDEnableAen(handle))
        VTCXLogMessage(kInfo, "SDEnableAen failed (0x%x) (%s)", status, SDGetErrorString(status));
    else
        port.DeviceStateFlags |= kEventsEnabled;
}

}  // namespace

int CoreInitialize() {
    CoreClearSingleRefresh();
    CoreLoadPollingInterval();
    VTCXLogMessage(kDebug, "CoreInitialize: g_configurationFileName is '%sagent.properties' \n",
                   OSSGetConfigPath().c_str());
    RemoveAllDevicesFromDeviceList();
    return 0;
}

int CoreUninitialize() {
    VTCXLogMessage(kDebug, "Deallocating Core resources...");
    RemoveAllDevicesFromDeviceList();
    return 0;
}

int CoreInitializeDevices() {
    constexpr u32 kLastInstance = 4095;
    constexpr int kRetries = 6;
    int retries = 0;  // in a row: several adapters without a driver are waited for once
    // Lives for one pass, so a later rebuild reads the drivers' settings afresh.
    Bindings bindings;
    for (u32 instance = 0; instance <= kLastInstance;) {
        u32 handle = 0;
        u32 status = SDOpenDevice(instance, &handle);
        // The checks below see the status of the second attempt, which may itself be "not found"
        // or "not ready".
        if (status != SDM_OK && status != SDM_NOT_FOUND && status != SDM_NOT_READY)
            status = SDOpenDevice(instance, &handle);  // it may have been busy for a moment
        if (status == SDM_NOT_FOUND) break;
        // The instance is not advanced, so the same one is opened again. If instance 0 stays not
        // ready, it is tried seven times with six waits of 5 seconds, 30 in all, and then logged
        // as unsupported. If instance 1 is not ready either, `retries` is still 6 and it is passed
        // over without a wait. An adapter that opens sets the count back to 0.
        if (status == SDM_NOT_READY && retries < kRetries) {
            VTCXLogMessage(kDebug, "SDOpenDevice(%d, xx) failed (0x%x) (%s), Retrying after a sleep...",
                           instance, status, SDGetErrorString(status));
            ++retries;
            base::host::wait(std::chrono::seconds(5));
            continue;
        }
        if (status == SDM_OK) {
            VTCXLogMessage(kInfo, "Found Corvane HBA - instance (%d)", instance);
            CreateNewSDMDevice(handle, instance, bindings);
            retries = 0;
        } else if (status == SDM_NOT_READY) {
            VTCXLogMessage(
                kInfo,
                "Found *UNSUPPORTED* Corvane HBA - instance (%d) -- Please check the README file for "
                "supported adapters and driver versions.",
                instance);
        } else {
            CoreLogMessage(kError, "SDOpenDevice(%d, xx) failed (0x%x) (%s) skipping", instance, status,
                           SDGetErrorString(status));
        }
        ++instance;
    }
    return 0;
}

void RemoveAllDevicesFromDeviceList() {
    for (const auto& port : GetDeviceList()) DeleteDevice(*port);
    GetDeviceList().clear();
}

KnownLinks::KnownLinks() {
    for (const auto& port : GetDeviceList())
        links_.push_back(
            {port->DeviceNumber, port->port(), port->PolledStatus & (kLinkDown | kLinkDownNotified)});
}

void KnownLinks::give_back() const {
    // Ports are found by name, because a rebuild may give them other instance numbers. The whole
    // status word is replaced by the two saved link bits.
    for (const Link& link : links_)
        if (SDMDevice* port = GetDeviceList().find(link.port))  // its port id has gone with the link
            port->PolledStatus = link.status;
        else
            VTCXLogMessage(kDebug, "DeviceStatePersist: Cannot find HBA - instance (%d) to maintain",
                           link.instance);
}

int CoreReinitializeDevices(int event) {
    // Must be taken before the list is emptied, and given back once the new records exist. The
    // alarm names the first port of the new list, so an empty list raises none.
    const KnownLinks links;
    RemoveAllDevicesFromDeviceList();
    CoreInitializeDevices();
    OSSUpdateCoreDevices();
    links.give_back();
    if (!GetDeviceList().empty())
        CoreGenerateHostNotificationAlarm(static_cast<int>(GetDeviceList()[0]->DeviceNumber), event, 0,
                                          nullptr);
    return 0;
}
