#include "nicmgr/ground/nic_calls.h"

#include "base/soundness.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/addresses.h"

namespace {
constexpr u32 kLastListedFunction = 7;

CV_STATUS pci_function(const std::string& ifname, u32& function) {
    CV_STATUS status = nic::cv_get_functn_id(ifname, function);
    if (!status) return status;
    LOG_DEBUG("cv_get_functn_id() failed with error %u, try pci_location", status);
    std::string text;
    if ((status = nic::cv_get_pci_location(ifname, text))) {
        LOG_ERROR("cv_get_pci_location(%s) failed with error %u", ifname.c_str(), status);
        return status;
    }
    const auto location = parse_pci_location(text);
    if (!location) {
        LOG_ERROR("Unable to parse cv_get_pci_location(%s) response [%s]", ifname.c_str(), text.c_str());
        return nic::CV_DEVICE_FAILED;
    }
    function = location->function;
    return nic::CV_OK;
}

// The one that the chip works with, if it has one.
CV_STATUS running_address(const std::string& ifname, u32 function, CNA_MACADDR& address) {
    nic::MacList list;
    if (function > kLastListedFunction) return nic::CV_OK;
    const CV_STATUS status = nic::cv_get_camram_macaddr(ifname, list);
    if (status) LOG_DEBUG("cv_get_camram_macaddr() failed with error %u", status);
    if (status || function >= list.size() || list[function].empty()) return status;
    address = address_at<CNA_MACADDR>(list[function].bytes);
    LOG_DEBUG("mac_list[%d]=%s overides perm_macaddr", function, text_of(address).c_str());
    return nic::CV_OK;
}

CNA_STATUS check_serial(const std::string& ifname, const std::string& expected) {
    const NparLock turn;  // it lies in the flash
    std::string serial;
    const CV_STATUS status = nic::cv_get_serial_id(ifname, serial);
    if (status) return driver_result("cv_get_serial_id", ifname, status);
    return serial.substr(0, 31) == expected ? CNA_STATUS_OK : CNA_STATUS_INVALID_HANDLE;
}

// A failed read is no sign of it: R7V has one status for both.
bool has_lost_configuration(const std::string& ifname) {
    const NparLock turn;
    std::vector<u8> board(1024);
    return !nic::cv_r7v_read_flash_region(ifname, kRegionBoardConfig, board) && base::is_erased(board);
}

CV_STATUS read_permanent_mac(const std::string& ifname, CNA_MACADDR& address) {
    u32 function = 0;
    address = {};
    CV_STATUS status = pci_function(ifname, function);
    if (status)
        LOG_ERROR("cv_get_functn_id(), failed with error %u", status);
    else
        status = running_address(ifname, function, address);
    if (is_set(address)) return nic::CV_OK;

    const NparLock turn;  // another process may be writing there
    std::string text;
    const CV_STATUS from_flash = nic::cv_get_permanent_mac(ifname, text);
    cnaStrToMACADDR(from_flash ? "" : text.c_str(), &address);
    return status ? status : from_flash;
}
}  // namespace

CNA_STATUS driver_result(const char* operation, const std::string& ifname, CV_STATUS status) {
    if (status) LOG_ERROR("%s(%s) failed with error %u", operation, ifname.c_str(), status);
    return cnaCVStatusToCNAStatus(status);
}

CNA_STATUS check_owner(Use use, Port& port) {
    CNA_MACADDR address;
    const CV_STATUS status = cna_get_permanent_mac(port.netCfgGuid, address);
    if (!is_set(address) || !is_set(port.portPhysAddr)) {
        // The board has lost its configuration, or had when the port was opened. With any other failure this
        // may be the interface of the board's other port.
        CNA_STATUS other = check_serial(port.netCfgGuid, port.serialNo);
        if (!other && !is_set(address) && !has_lost_configuration(port.netCfgGuid))
            other = driver_result("cna_get_permanent_mac", port.netCfgGuid, status);
        if (other) return is_change(use) || other == CNA_STATUS_INVALID_HANDLE ? other : CNA_STATUS_OK;
        if (!is_set(address)) return CNA_STATUS_OK;
        port.portPhysAddr = address;
        remember(port);
    }
    if (address == port.portPhysAddr) return CNA_STATUS_OK;
    if (status) return driver_result("cna_get_permanent_mac", port.netCfgGuid, status);
    LOG_ERROR("%s is no longer the interface of port %s, but of %s", port.netCfgGuid.c_str(),
              text_of(port.portPhysAddr).c_str(), text_of(address).c_str());
    return CNA_STATUS_INVALID_HANDLE;
}

CNA_STATUS check_owner(Use, const Adapter& adapter) {
    return check_serial(adapter.netCfgGuid, adapter.serialNo);
}

CV_STATUS cna_get_permanent_mac(const std::string& ifname, CNA_MACADDR& address) {
    return profiled(__func__, [&] {
        const CV_STATUS status = read_permanent_mac(ifname, address);
        return status ? read_permanent_mac(ifname, address) : status;  // the driver may be busy for a moment
    });
}

CV_STATUS cna_get_current_mac(const std::string& ifname, CNA_MACADDR& address) {
    std::string text;
    const CV_STATUS status = nic::cv_get_current_mac(ifname, text);
    cnaStrToMACADDR(status ? "" : text.c_str(), &address);
    return status;
}

std::optional<PciLocation> parse_pci_location(const std::string& text) {
    // The driver's numbers are all hexadecimal.
    PciLocation at;
    const int fields =
        std::sscanf(text.c_str(), "PCI bus %hx, device %hx, function %hu", &at.bus, &at.device, &at.function);
    return fields == 3 ? std::optional(at) : std::nullopt;
}
