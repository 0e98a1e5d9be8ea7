// The way from this interface down to the network driver.
#pragma once
#include "nicmgr/driver/registers.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/trace.h"

// A status of the driver layer in this library's terms. A failure is logged.
CNA_STATUS driver_result(const char* operation, const std::string& ifname, CV_STATUS status);

// Opens an interface for `work`, in its turn.
template <typename Work>
CNA_STATUS with_interface(Use use, const std::string& ifname, Work work) {
    const NparLock turn(use);
    if (!turn) return CNA_STATUS_MUTEX;
    const nic::OpenInterface open(ifname);
    return open.status() ? driver_result("cna_open_handle", ifname, open.status()) : work();
}

// The same for one operation of the driver layer.
#define ASK_DRIVER(use, ifname, operation, ...)                                                      \
    with_interface(use, ifname, [&] {                                                                \
        return driver_result(#operation, ifname, nic::operation(ifname __VA_OPT__(, ) __VA_ARGS__)); \
    })

// The address that the chip has for the function holds over the one in flash.
CV_STATUS cna_get_permanent_mac(const std::string& ifname, CNA_MACADDR& address);
CV_STATUS cna_get_current_mac(const std::string& ifname, CNA_MACADDR& address);

struct PciLocation {
    u16 bus = 0, device = 0, function = 0;
};
std::optional<PciLocation> parse_pci_location(const std::string& text);  // of cv_get_pci_location()
