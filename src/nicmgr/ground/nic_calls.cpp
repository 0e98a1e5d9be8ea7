#include "nicmgr/ground/nic_calls.h"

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
}  // namespace

CNA_STATUS driver_result(const char* operation, const std::string& ifname, CV_STATUS status) {
    if (status) LOG_ERROR("%s(%s) failed with error %u", operation, ifname.c_str(), status);
    return cnaCVStatusToCNAStatus(status);
}

CV_STATUS cna_get_permanent_mac(const std::string& ifname, CNA_MACADDR& address) {
    return profiled(__func__, [&]() -> CV_STATUS {
        std::string text;
        const CV_STATUS from_flash = nic::cv_get_permanent_mac(ifname, text);
        cnaStrToMACADDR(from_flash ? "" : text.c_str(), &address);

        u32 function = 0;
        if (CV_STATUS status = pci_function(ifname, function)) {
            LOG_ERROR("cv_get_functn_id(), failed with error %u", status);
            return status;
        }
        if (function > kLastListedFunction) return from_flash;
        nic::MacList list;
        if (CV_STATUS status = nic::cv_get_camram_macaddr(ifname, list)) {
            LOG_DEBUG("cv_get_camram_macaddr() failed with error %u", status);
            return from_flash;
        }
        if (function >= list.size() || list[function].empty()) return from_flash;
        address = address_at<CNA_MACADDR>(list[function].bytes);
        LOG_DEBUG("mac_list[%d]=%s overides perm_macaddr", function, text_of(address).c_str());
        return nic::CV_OK;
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
