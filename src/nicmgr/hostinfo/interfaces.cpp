/*
 * Builds the list of network interfaces that the library reports and finds single entries in it. A
 * host read first collects the names whose driver is in kDrivers, then opens those nodes again and
 * fills a record for each by ioctl; in demo mode the property file takes the host's place.
 * read_interfaces chooses between the two sources. known_interfaces keeps its last result in
 * g_interfaces for the V2 calls and the MAC address lookup, while cnaGetInterfaces and the lookups
 * by name and index read anew.
 */
#include "nicmgr/hostinfo/interfaces.h"

#include <unistd.h>

#include <ranges>

#include "base/host.h"
#include "nicmgr/driver/family.h"
#include "nicmgr/driver/interfaces.h"
#include "nicmgr/driver/queries.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/nic_calls.h"
#include "nicmgr/ground/state.h"

namespace {
// The name is matched in two ways: cna_check_corvane_interface takes it as a prefix, attributes_of
// as the whole driver name. A driver called "cvge2" would thus be listed, but with IsCorvane
// unset.
constexpr struct {
    std::string_view name;
    bool is_corvane;  // the others are listed, but their ports cannot be opened by name
    // Whether a text is looked up by PCI ids; for the other rows the interface name serves as
    // description.
    bool has_description;
} kDrivers[] = {
    {"fr_nic", false, false}, {"tkm_nic", false, false}, {"cvcnic", true, true}, {"cvge", true, false}};

// Decides by the ethtool driver name whether an interface belongs in the list. Foreign nodes are
// refused before they are opened. A failed open or driver query also counts as a no, so one bad
// interface is logged and the listing goes on.
bool cna_check_corvane_interface(const std::string& name) {
    if (nic::is_foreign_node(name)) return false;
    const auto device = nic::Device::node(name);
    if (!device) {
        LOG_WARNING("Error %u %s calling sock=open(%s)", WITH_ERRNO, name.c_str());
        return false;
    }
    const auto info = nic::driver_info(device);
    // After a failed query the text is empty and matches no row, since no row has an empty name;
    // control then reaches the logging below.
    const std::string driver = info ? base::field_text(info->driver) : "";
    if (std::ranges::any_of(kDrivers, [&](const auto& row) { return driver.starts_with(row.name); }))
        return true;
    if (info)
        LOG_INFO("Unrecognized Driver Name [%s] for iface %s", driver.c_str(), name.c_str());
    else
        LOG_ERROR("Error %u %s calling ioctl(SIOCETHTOOL)) for %s", WITH_ERRNO, name.c_str());
    LOG_ERROR("cna_check_corvane_interface: cna_is_nic(%s) returned error %u", name.c_str(),
              info ? CNA_STATUS_FOREIGN_PORT : CNA_STATUS_SYSTEM_CALL);
    return false;
}

CNA_STATUS cna_get_esx_ifname_list(nic::InterfaceList& names) {
    Profile profile(__func__);
    // A host whose type cannot be read counts as a VISOR too (see cnaCheckESXType), so it also
    // keeps a partial list instead of failing.
    const bool from_nodes = cnaCheckESXType() == CNA_ESX_OS_TYPE_VISOR;
    nic::InterfaceList candidates;
    if (CV_STATUS status = nic::list_interfaces(candidates)) {
        if (!from_nodes) return status;
        LOG_WARNING("Error %u %s calling sock=open(%s)", WITH_ERRNO, kNicNodes);  // those read so far count
    }
    for (const std::string& name : candidates) {
        const bool accepted = cna_check_corvane_interface(name);
        LOG_INFO("cna_get_esx_ifname_list() %s interface %s", accepted ? "adding" : "skipping", name.c_str());
        // The check above used the full name; the shortened one is what later opens use. The cut
        // leaves room for the terminator in a kernel name field of IFNAMSIZ bytes.
        if (accepted) names.push_back(name.substr(0, IFNAMSIZ - 1));
    }
    return CNA_STATUS_OK;
}

// Fills Description from the PCI ids. On failure it reports nothing to the caller, which notices
// the empty field and puts the name there. The status of the open is tested first, so neither id
// is queried on an interface that did not open.
void look_up_description(const std::string& name, CNA_INTERFACE_ATTR& interface) {
    const nic::OpenInterface open(name);
    u32 ids = 0, device = 0;
    CV_STATUS status = open.status();
    if (status || (status = nic::cv_get_ssys_id(name, ids)) ||
        (status = nic::cv_get_chip_model(name, device)))
        return LOG_DEBUG("cnaGetInterfacesLinux: the PCI ids of %s failed with error %u", name.c_str(),
                         status);
    // One value carries two ids, the vendor in the low half: 0x56781234 gives vendor 0x1234 and
    // subsystem 0x5678.
    const u16 vendor = static_cast<u16>(ids), subsystem = static_cast<u16>(ids >> 16);
    if (!cnaGetInterfaceDescription(vendor, subsystem, static_cast<u16>(device), interface.Description,
                                    sizeof interface.Description))
        LOG_INFO("cnaGetInterfaceDescription( %4.4x %4.4x %4.4x ) failed", vendor, subsystem, device);
}

// Fills one record from an open node. A failed query is logged and leaves its own fields at their
// defaults without stopping the others, so the caller gets a record in any case.
CNA_INTERFACE_ATTR attributes_of(const nic::Device& device) {
    const char* name = device.name().c_str();
    CNA_INTERFACE_ATTR interface {};
    base::set_field(interface.Name, name);
    base::set_field(interface.Alias, name);

    // The host reports one address here, which fills both fields; they can differ only in demo
    // mode, where they are separate properties.
    if (ifreq record{}; device.request(SIOCGIFHWADDR, record))
        interface.MacAddr = interface.PhysicalMacAddr =
            address_at<CNA_MACADDR>(base::bytes_of_record(record.ifr_hwaddr.sa_data));
    else
        LOG_ERROR("Error %d calling ioctl(SIOCGIFHWADDR) for %s", errno, name);

    // A failed query is kept apart from a link that is down: it gives CNA_LINK_UNKNOWN.
    if (ethtool_value link{ETHTOOL_GLINK, 0}; device.ethtool(link)) {
        interface.Status = link.data ? CNA_LINK_UP : CNA_LINK_DOWN;
    } else {
        LOG_WARNING("ioctl SIOCTHTOOL command ETHTOOL_GLINK failed for iface %s with %d-%s", name,
                    WITH_ERRNO);
        interface.Status = CNA_LINK_UNKNOWN;
    }

    const auto info = nic::driver_info(device);
    if (!info)
        LOG_WARNING("ioctl SIOCTHTOOL command ETHTOOL_GDRVINFO failed for iface %s with %d-%s", name,
                    WITH_ERRNO);
    const std::string driver = info ? base::field_text(info->driver) : "";
    for (const auto& row : kDrivers) {
        if (driver != row.name) continue;
        interface.IsCorvane = row.is_corvane;
        if (row.has_description) look_up_description(device.name(), interface);
    }
    if (info && !interface.IsCorvane)
        LOG_DEBUG("cnaGetInterfacesLinux: iface %s driver %s is not recognized as Corvane", name,
                  driver.c_str());
    // Covers a driver without a description, a driver that matched no row and a lookup that
    // failed.
    if (!interface.Description[0]) base::set_field(interface.Description, name);
    return interface;
}

// An interface that no longer opens is left out with a warning, so success can come with a short
// or empty list. A failure of the listing itself becomes CNA_STATUS_FILE_ACCESS, whatever its
// first status was.
CNA_STATUS cnaGetInterfacesLinux(Interfaces& interfaces) {
    Profile profile(__func__);
    nic::InterfaceList names;
    if (CNA_STATUS status = cna_get_esx_ifname_list(names)) {
        LOG_ERROR("Error %d calling cna_get_esx_ifname_list", status);
        return CNA_STATUS_FILE_ACCESS;
    }
    if (names.empty()) LOG_DEBUG("cnaGetInterfacesLinux() early exit - no ifnames found");
    for (const std::string& name : names) {
        if (const auto device = nic::Device::node(name))
            interfaces.push_back(attributes_of(device));
        else
            LOG_WARNING("Error %u %s calling cna_linux_open_sock(%s)", WITH_ERRNO, name.c_str());
    }
    return CNA_STATUS_OK;
}

// When cnaDemoOpen gives no file, the result is success with nothing added. A failure to list the
// ports is returned before the first record is added.
CNA_STATUS demo_interfaces(Interfaces& interfaces) {
    const PropertyFile file = cnaDemoOpen();
    if (!file) return CNA_STATUS_OK;
    std::vector<Place> places;
    if (CNA_STATUS status = listed_ports(file, places)) return status;
    for (Place place : places) {
        CNA_INTERFACE_ATTR& interface = interfaces.emplace_back();
        auto read = [&](const char* name, auto& value) { cnaDemoGet(file, place.key(name), value); };
        read("assigned.mac.address", interface.MacAddr);
        read("mac.address", interface.PhysicalMacAddr);
        read("Name", interface.Name);
        read("Description", interface.Description);
        read("port.alias", interface.Alias);
        read("ifindex", interface.IfIndex);
        read("Status", interface.Status);
        read("IfType", interface.IfType);
        read("IsTeam", interface.IsTeam);
        read("IsVLAN", interface.IsVLAN);
        read("IsSlave", interface.IsSlave);
        // The port comes from the place in the file, not from a property, and demo entries all
        // count as Corvane.
        interface.Port = place.port;
        interface.IsCorvane = CNA_TRUE;
    }
    // Stable, so entries with the same IfIndex keep the order of listed_ports. That decides which
    // one a lookup finds, as several lookups take the last match.
    std::ranges::stable_sort(interfaces, {}, &CNA_INTERFACE_ATTR::IfIndex);
    return CNA_STATUS_OK;
}

CNA_STATUS read_interfaces(Interfaces& interfaces) {
    return profiled("cnaGetInterfaces", [&] {
        if (!gLibLoaded) return CNA_STATUS_NOT_LOADED;
        return gDemoEnabled ? demo_interfaces(interfaces) : cnaGetInterfacesLinux(interfaces);
    });
}

// Leaves `found` untouched when nothing matches. Callers that want the last match pass a reversed
// view.
template <typename List, typename Matches>
CNA_STATUS first_of(const List& interfaces, Matches matches, CNA_INTERFACE_ATTR& found) {
    const auto match = std::ranges::find_if(interfaces, matches);
    if (match == std::ranges::end(interfaces)) return CNA_STATUS_NOT_FOUND;
    found = *match;
    return CNA_STATUS_OK;
}

// Reads the interfaces anew, past the known list, and returns a read error as it is. Of several
// matches the last one wins: with indexes 2, 3, 3 a search for 3 gives the third entry.
template <typename Matches>
CNA_STATUS last_of_host(Matches matches, CNA_INTERFACE_ATTR& found) {
    Interfaces interfaces;
    if (CNA_STATUS status = read_interfaces(interfaces)) return status;
    return first_of(std::views::reverse(interfaces), matches, found);
}

// The predicate holds a view, so the string behind `name` must outlive it.
auto named(std::string_view name) {
    return [name](const CNA_INTERFACE_ATTR& interface) { return interface.Name == name; };
}

// Writes through both pointers unchecked; the exported callers test them before they come here.
CNA_STATUS hand_out(const Interfaces& interfaces, CNA_INTERFACE_ATTR** rows, u32* count) {
    *rows = hand_out_rows<CNA_INTERFACE_ATTR>(interfaces);
    *count = static_cast<u32>(interfaces.size());
    return CNA_STATUS_OK;
}

// Replaced as a whole and not edited once stored, so whoever holds an older list can go on reading
// it during a refresh.
Shared<Interfaces> g_interfaces;
}  // namespace

// An empty list does not count as known: a host without interfaces is read again on each call,
// even in cache mode. The new list is stored in either mode.
std::shared_ptr<const Interfaces> known_interfaces(bool fresh) {
    auto known = g_interfaces.get();
    if (!fresh && cnaIsCacheDataMode() && known && !known->empty()) return known;
    auto interfaces = std::make_shared<Interfaces>();
    // The status is dropped. A failed read leaves the list empty, and that list then replaces the
    // one known before.
    read_interfaces(*interfaces);
    g_interfaces.set(interfaces);
    return interfaces;
}

void forget_interfaces() { g_interfaces.set(nullptr); }

CNA_STATUS findInterfaceFromIfName(const std::string& name, CNA_INTERFACE_ATTR& found) {
    return last_of_host(named(name), found);
}

CNA_STATUS findInterfaceFromIfIndex(u32 index, CNA_INTERFACE_ATTR& found) {
    return last_of_host([&](const CNA_INTERFACE_ATTR& one) { return one.IfIndex == index; }, found);
}

// `function` matters only when two or more entries have the address. If eth0 is function 0 and
// eth1 function 1 of one bond, function 1 finds eth1 and function 2 gives CNA_STATUS_NOT_FOUND. An
// entry whose function id cannot be read is passed over.
CNA_STATUS findInterfaceFromMACAddr(const CNA_MACADDR& address, u32 function, CNA_INTERFACE_ATTR& found) {
    const auto interfaces = known_interfaces();
    auto has_address = [&](const CNA_INTERFACE_ATTR& one) {
        return one.MacAddr == address || one.PhysicalMacAddr == address;
    };
    // Counted beforehand, so that a single match needs no driver query.
    const bool is_shared = std::ranges::count_if(*interfaces, has_address) > 1;
    auto is_it = [&](const CNA_INTERFACE_ATTR& one) {
        u32 own = 0;
        return has_address(one) && (!is_shared || (!nic::cv_get_functn_id(one.Name, own) && own == function));
    };
    return first_of(std::views::reverse(*interfaces), is_it, found);
}

// Ports listed before a failure are still searched; the listing's error is returned only if none
// of them matches. `place` is written on a match alone.
CNA_STATUS find_demo_interface(const PropertyFile& file, const std::string& name, Place& place) {
    std::vector<Place> places;
    const CNA_STATUS status = listed_ports(file, places);
    for (Place candidate : places) {
        char its_name[IFNAMSIZ];
        cnaDemoGet(file, candidate.key("Name"), its_name);
        // Without the first test an empty name would match a port whose Name is empty.
        if (name.empty() || name != its_name) continue;
        place = candidate;
        return CNA_STATUS_OK;
    }
    return status ? status : CNA_STATUS_NOT_FOUND;
}

int NicMgr_CheckESXType() {
    if (!base::host::identity().system.sysname[0]) return CNA_STATUS_SYSTEM_CALL;
    return static_cast<int>(nic::CheckESXType());
}

// The return type has no room for an error, so an unreadable type becomes VISOR. The function's
// error and the fallback given to guarded are the same value, which lets one test cover both.
CNA_UINT8 cnaCheckESXType() {
    Profile profile(__func__);
    const int type = base::guarded(CNA_STATUS_SYSTEM_CALL, NicMgr_CheckESXType);
    if (type != CNA_STATUS_SYSTEM_CALL) return static_cast<u8>(type);
    LOG_WARNING("Error %u %s reading the OS type", WITH_ERRNO);
    return CNA_ESX_OS_TYPE_VISOR;
}

// Both signs are needed. A type that could not be read counts as VISOR and so gives false.
bool is_vmkernel_console() {
    return cnaCheckESXType() == CNA_ESX_OS_TYPE_COS &&
           ::access(base::host::path("/proc/vmware").c_str(), F_OK) == 0;
}

// Reads anew without touching the known list and, unlike V2, passes a read error on to the caller.
CNA_STATUS cnaGetInterfaces(CNA_INTERFACE_ATTR** interfaces, CNA_UINT32* count) {
    return when_loaded(cleared(interfaces) && cleared(count), [&] {
        Interfaces list;
        const CNA_STATUS status = read_interfaces(list);
        return status ? status : hand_out(list, interfaces, count);
    });
}

CNA_STATUS cnaGetInterfacesV2(CNA_INTERFACE_ATTR** interfaces, CNA_UINT32* count, CNA_BOOLEAN forceNonCache) {
    Profile profile(__func__);
    if (!cleared(interfaces) || !cleared(count)) return profile.leave(CNA_STATUS_BAD_PARAMETER);
    // The temporary shared_ptr lives until hand_out returns, so a refresh elsewhere cannot free
    // the list during the copy.
    return profile.leave(
        exported([&] { return hand_out(*known_interfaces(forceNonCache), interfaces, count); }));
}

CNA_STATUS cnaGetInterface(const char* ifName, CNA_INTERFACE_ATTR* attributes) {
    return cnaGetInterfaceV2(ifName, attributes, false);
}

// The record is cleared before the search, so a name that is not found leaves it zeroed. Of
// several equal names this takes the first, where findInterfaceFromIfName takes the last.
CNA_STATUS cnaGetInterfaceV2(const char* ifName, CNA_INTERFACE_ATTR* attributes, int forceNonCache) {
    return when_loaded(ifName && attributes, [&] {
        const std::string name = ifName;  // it may lie in the record
        *attributes = {};
        return first_of(*known_interfaces(forceNonCache), named(name), *attributes);
    });
}
