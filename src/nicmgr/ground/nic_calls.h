// The way from this interface down to the network driver.
#pragma once
#include "nicmgr/driver/registers.h"
#include "nicmgr/ground/trace.h"

// Translates a status of the driver layer. For a failure the line is logged, which may name it as `why`.
#define DRIVER_RESULT(status, ...)          \
    [&](CV_STATUS why) {                    \
        if (why) LOG_ERROR(__VA_ARGS__);    \
        return cnaCVStatusToCNAStatus(why); \
    }(status)

// Opens an interface for `work`, which answers a status of this interface. A failed open is logged for
// `caller`.
template <typename Work>
CNA_STATUS with_interface(const char* caller, const std::string& ifname, Work work) {
    const nic::OpenInterface open(ifname);
    if (!open.status()) return work();
    return DRIVER_RESULT(open.status(), "%s() : cna_open_handle(%s) failed with error %d", caller,
                         ifname.c_str(), why);
}

// The same for one operation of the driver layer, whose failure is logged and translated.
template <typename Operation>
CNA_STATUS ask_driver(const char* caller, const char* name, const std::string& ifname, Operation operation) {
    return with_interface(caller, ifname, [&] {
        return DRIVER_RESULT(operation(), "%s() : %s(%s) failed with error %d", caller, name, ifname.c_str(),
                             why);
    });
}
#define ASK_DRIVER(ifname, operation, ...)   \
    ask_driver(__func__, #operation, ifname, \
               [&] { return nic::operation(ifname __VA_OPT__(, ) __VA_ARGS__); })

// In the words of the calls about virtual functions and the temperature.
template <typename Operation>
CNA_STATUS call_driver(const char* caller, const char* name, const std::string& ifname, Operation operation) {
    return with_interface("frGetPortDeviceHandle", ifname, [&] {
        return DRIVER_RESULT(operation(), "%s() call to %s failed with error %d", caller, name, why);
    });
}

// The address that the chip has for the function holds over the one in flash.
CV_STATUS cna_get_permanent_mac(const std::string& ifname, CNA_MACADDR& address);
CV_STATUS cna_get_current_mac(const std::string& ifname, CNA_MACADDR& address);

struct PciLocation {
    u16 bus = 0, device = 0, function = 0;
};
std::optional<PciLocation> parse_pci_location(const std::string& text);  // of cv_get_pci_location()
