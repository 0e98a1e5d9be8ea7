// The way from this interface down to the network driver.
#pragma once
#include "nicmgr/driver/registers.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/handles.h"
#include "nicmgr/ground/trace.h"

// A status of the driver layer in this library's terms. A failure is logged.
CNA_STATUS driver_result(const char* operation, const std::string& ifname, CV_STATUS status);

// Whether the interface of a port still has its permanent address, that of an adapter its serial number:
// CNA_STATUS_INVALID_HANDLE for one that doesn't. The names of interfaces change owners while a host runs.
// A port of a board that has lost its addresses is known by the serial number, and learns its address later.
// One that does not tell its address answers questions, but is not changed.
CNA_STATUS check_owner(Use use, Port& port);
CNA_STATUS check_owner(Use use, const Adapter& adapter);

// Opens the interface of a port or an adapter for `work`, in its turn. There is no other way to write to one:
// whose it is gets asked once in a call, and anew before each write.
template <typename Owner, typename Work>
CNA_STATUS with_interface(Use use, Owner& owner, Work work) {
    const NparLock turn(use);
    if (!turn) return CNA_STATUS_MUTEX;
    const nic::OpenInterface open(owner.netCfgGuid);
    if (open.status()) return driver_result("cna_open_handle", owner.netCfgGuid, open.status());
    if (is_change(use)) owner.confirmed = false;
    const CNA_STATUS status = owner.confirmed ? CNA_STATUS_OK : check_owner(use, owner);
    owner.confirmed = !status;
    return status ? status : work();
}

// The same for one operation of the driver layer.
#define ASK_DRIVER(use, owner, operation, ...)                                             \
    with_interface(use, owner, [&] {                                                       \
        return driver_result(#operation, owner.netCfgGuid,                                 \
                             nic::operation(owner.netCfgGuid __VA_OPT__(, ) __VA_ARGS__)); \
    })

// The address that the chip has for the function holds over the one in flash, which is read only without it,
// and given with the status when the chip could not be asked.
CV_STATUS cna_get_permanent_mac(const std::string& ifname, CNA_MACADDR& address);
CV_STATUS cna_get_current_mac(const std::string& ifname, CNA_MACADDR& address);

struct PciLocation {
    u16 bus = 0, device = 0, function = 0;
};
std::optional<PciLocation> parse_pci_location(const std::string& text);  // of cv_get_pci_location()
