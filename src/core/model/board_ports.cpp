#include "core/model/board_ports.h"

#include <algorithm>

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/host_info.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"

namespace {

bool same_names(const SDMDevice& a, const SDMDevice& b) {
    return a.node() == b.node() && a.port() == b.port();
}

bool same_subsystem(const SDMDevice& a, const SDMDevice& b) {
    return a.DeviceChipProperty.SubVendorID == b.DeviceChipProperty.SubVendorID &&
           a.DeviceChipProperty.SubSystemID == b.DeviceChipProperty.SubSystemID;
}

void copy_versions(SDMDevice& port, const DEVICENODEPROPERTY& from) {
    DEVICENODEPROPERTY& to = port.DeviceNodeProperty;
    std::copy(std::begin(from.FirmwareVersion), std::end(from.FirmwareVersion), to.FirmwareVersion);
    std::copy(std::begin(from.OptionRomVersion), std::end(from.OptionRomVersion), to.OptionRomVersion);
    std::copy(std::begin(from.BIEfiVersion), std::end(from.BIEfiVersion), to.BIEfiVersion);
    std::copy(std::begin(from.BIFCodeVersion), std::end(from.BIFCodeVersion), to.BIFCodeVersion);
    std::copy(std::begin(from.BIFwVersion), std::end(from.BIFwVersion), to.BIFwVersion);
}

// Ports 1 and 2 have a flash chip, 3 and 4 the next one. On Tamber boards one serves all four.
bool share_flash(const SDMDevice& port, const SDMDevice& other) {
    // Two boards may have one serial number. The functions of a chip are on one PCI device, unless a guest
    // sees each of them as a device of its own, with function 0 alone.
    auto place_of = [](const SDMDevice& one) {
        return std::pair(one.DeviceChipProperty.PciBusNumber, one.pci_device());
    };
    if ((port.pci_function() || other.pci_function()) && place_of(port) != place_of(other)) return false;
    const int number = GetAdapterPciPhysicalPortNumber(&port),
              others = GetAdapterPciPhysicalPortNumber(&other);
    return number != others &&
           (chip_of(port).flash.method == FlashUpdateMethod::Tamber || (number + 1) / 2 == (others + 1) / 2);
}

// Null when the port's flash chip is written through the port itself.
SDMDevice* find_other_flash_port(const SDMDevice& port) {
    if (chip_of(port).loop_era || isAlwaysUpdatedWithAllPorts(port)) return nullptr;
    SDMDevice* found = nullptr;
    for (SDMDevice* other : physical_ports_of(port))
        if (share_flash(port, *other) && comes_before(*other, found ? *found : port)) found = other;
    return found;
}

// Two ports with one boot code chip, which belongs to the port with an even or an odd index.
UpdatePort shared_boot_chip(const SDMDevice& port) {
    if (isHostSystemType("IA64") || isHostSystemType("ia64")) return UpdatePort::WrongHost;
    int index = GetPortIndexOEM(&port);
    switch (hasSingleBIOSChip(port)) {
        case 0:
            return UpdatePort::Yes;
        case 1:
            return index % 2 == 0 ? UpdatePort::Yes : UpdatePort::ThroughFirst;
        case 2:
            return index % 2 == 0 ? UpdatePort::ThroughFirst : UpdatePort::Yes;
        default:
            return UpdatePort::NotSupported;
    }
}

UpdatePort logged(const SDMDevice& port, UpdatePort answer) {
    VTCXLogMessage(kDebug, "CheckPortUpdateOption: HBA instance %d (%s) Port %d %s: updateStatus=%d",
                   port.DeviceNumber, model_text(port).c_str(), GetPortIndex(&port),
                   base::to_text(port.port()).c_str(), static_cast<int>(answer));
    return answer;
}

}  // namespace

bool same_board(const SDMDevice& a, const SDMDevice& b) {
    std::string serial = GetAdapterSerialNo(&a);
    return !serial.empty() && base::same_word(serial, GetAdapterSerialNo(&b));
}

int GetNumberOfPortsOnThisHBA(const SDMDevice* port) { return static_cast<int>(ports_of_board(port).size()); }

bool QueryHBAType(const SDMDevice* port) { return GetNumberOfPortsOnThisHBA(port) > 1; }

SDMDevice* FindAdapterPortMultiPortHBA(const SDMDevice* port) {
    SDMDevice* first = nullptr;
    for (SDMDevice* other : ports_of_board(port))
        if (other->node() != port->node() && other->port() != port->port() &&
            other->DeviceNumber != port->DeviceNumber &&
            (!first || other->DeviceNumber < first->DeviceNumber))
            first = other;
    return first;
}

const SDMDevice* port_of_board(const SDMDevice& port, int number) {
    if (GetAdapterPciPhysicalPortNumber(&port) == number) return &port;
    const SDMDevice* found = nullptr;
    for (const SDMDevice* other : physical_ports_of(port))
        if (GetAdapterPciPhysicalPortNumber(other) == number && (!found || !found->HasAnswered))
            found = other;
    return found;
}

bool comes_before(const SDMDevice& port, const SDMDevice& other) {
    auto place = [](const SDMDevice& one) {
        const int number = GetAdapterPciPhysicalPortNumber(&one);
        return std::tuple(!one.HasAnswered, number % 2 == 0, number);
    };
    return place(port) < place(other);
}

int GetPortIndexOEM(const SDMDevice* port) {
    if (!port) return 0;
    int index = -1;
    for (const auto& other : GetMyDeviceList()) {
        if (index == 1) index = -1;
        if (same_subsystem(*other, *port)) ++index;
        if (same_names(*other, *port)) break;
    }
    return index;
}

int GetNumberOfPortsOEMHBA(const SDMDevice* port) {
    int count = 0;
    if (!port) return count;
    for (const auto& other : GetMyDeviceList()) {
        if (count > 2) count = 0;
        if (same_subsystem(*other, *port)) ++count;
    }
    return count;
}

UpdatePort CheckAdapterFlashUpdateStatus(const SDMDevice* port, bool allPorts) {
    UpdatePort status = !isAdapterSupported(port) || isKXP6530(*port) ? UpdatePort::NotSupported
                        : isFCOeHBA(*port)                            ? UpdatePort::BridgeEngine
                                                                      : CheckPortUpdateOption(port, allPorts);
    VTCXLogMessage(kDebug, "CheckAdapterFlashUpdateStatus: return=%d", static_cast<int>(status));
    return status;
}

UpdatePort CheckPortUpdateOption(const SDMDevice* port, bool allPorts) {
    if (!port) return UpdatePort::NotSupported;
    allPorts = allPorts || isAlwaysUpdatedWithAllPorts(*port);
    bool own_flash = !chip_of(*port).loop_era;  // later ports are told by their number on the board
    std::vector<SDMDevice*> board = ports_of_board(port);
    if (own_flash && board.size() == 1) return UpdatePort::Yes;
    if (std::none_of(board.begin(), board.end(), [&](auto* other) { return same_names(*other, *port); }))
        return UpdatePort::NotSupported;
    if (!own_flash) return logged(*port, shared_boot_chip(*port));
    int index = GetPortIndex(port);
    bool first_pair = index == 1 || index == 2;
    UpdatePort itself = first_pair ? UpdatePort::Yes : UpdatePort::SecondPair;
    if (index % 2 == 1) return itself;
    return logged(*port, allPorts || !find_other_flash_port(*port) ? itself
                         : first_pair                              ? UpdatePort::ThroughFirst
                                                                   : UpdatePort::ThroughThird);
}

SDMDevice& FindSDMDeviceToUpdateFlash(SDMDevice& port) {
    SDMDevice* other = find_other_flash_port(port);
    return other ? *other : port;
}

bool holds_board_flash(const SDMDevice& port) {
    const UpdatePort role = CheckAdapterFlashUpdateStatus(&port, false);
    return (role == UpdatePort::Yes || role == UpdatePort::SecondPair) && !isVirtualPortHBA(port) &&
           !find_other_flash_port(port);
}

int UpdateHBADeviceNodeProperty(const SDMDevice* port) {
    if (!port) return kHbaNotFound;
    DEVICENODEPROPERTY fresh{};
    if (SDGetHbaDeviceNodeProperty(port->DeviceHandle, &fresh) != SDM_OK) {
        VTCXLogMessage(kDebug, "Failed retrieving device node property of HBA (%d)", port->DeviceNumber);
        return kHbaTypeUnknown;
    }
    int status = 0;
    for (SDMDevice* listed : ports_of_board(port)) {
        if (!same_names(*listed, *port)) continue;
        copy_versions(*listed, fresh);
        int index = GetPortIndex(listed);
        if (Get4GbAnd8GbKXPType(*listed) > 0 && QueryHBAType(listed) && (index == 1 || index == 3))
            status = UpdateOtherPortDeviceNodeProperty(listed, fresh);
    }
    return status;
}

int UpdateOtherPortDeviceNodeProperty(const SDMDevice* port, const DEVICENODEPROPERTY& properties) {
    int status = kHbaNotFound;
    for (SDMDevice* other : ports_of_board(port)) {
        if (other->node() == port->node() || other->port() == port->port() ||
            other->DeviceNumber == port->DeviceNumber || GetPortIndex(other) == GetPortIndex(port) ||
            !share_flash(*port, *other))
            continue;
        copy_versions(*other, properties);
        status = 0;
    }
    return status;
}

bool updateModelStrForSingleBIOSHBA(SDMDevice* port) {
    // By the subsystem id alone, whatever its vendor.
    constexpr u16 kRenamed = 0x0A20, kBoards[] = {kRenamed, 0x0A21, 0x0F21, 0x0F01};
    u16 id = port ? port->DeviceChipProperty.SubSystemID : 0;
    if (std::find(std::begin(kBoards), std::end(kBoards), id) == std::end(kBoards)) return false;
    if (id == kRenamed) base::set_field(port->DeviceNodeProperty.Model, "OX4420");
    return true;
}

// On the riser card function 1 carries the boot code and knows its versions.
int UpdateHBAVersionForOEM(SDMDevice* port) {
    if (!port) return kHbaNotFound;
    if (!isVornTolvaneHBA(*port) || port->pci_function() != 0) return 0;
    for (const auto& partner : GetMyDeviceList()) {
        if (partner->DeviceChipProperty.PciBusNumber != port->DeviceChipProperty.PciBusNumber ||
            partner->pci_device() != port->pci_device() || partner->pci_function() != 1)
            continue;
        VTCXLogMessage(kDebug, "Updating BIOS version on HBA (port %d %s wwpn %s...", port->DeviceNumber,
                       model_text(*port).c_str(), base::to_text(port->port()).c_str());
        const DEVICENODEPROPERTY& from = partner->DeviceNodeProperty;
        DEVICENODEPROPERTY& to = port->DeviceNodeProperty;
        base::set_field(to.OptionRomVersion, CleanStr(base::field_text(from.OptionRomVersion)));
        std::copy_n(from.BIFwVersion, 3, to.BIFwVersion);
        break;
    }
    return 0;
}
