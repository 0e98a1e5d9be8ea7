// Discovery through the host's list of interfaces.
#include "nicmgr/cache/discovery.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
bool is_port_of_the_maker(const CNA_INTERFACE_ATTR& interface) {
    return interface.Name[0] && (is_set(interface.MacAddr) || is_set(interface.PhysicalMacAddr)) &&
           !interface.IsVLAN && !interface.IsTeam && interface.IsCorvane &&
           !std::string_view(interface.Description).starts_with("Corvane VT-IM");
}

void log_interface(const char* what, const CNA_INTERFACE_ATTR& i) {
    LOG_DEBUG(
        "%s: "
        "**IF=%s;Ifidx=%d;Stat=%x;FStat=%x;OSFlg=%x;Port=%x;iQ=%d;iT=%d;iV=%d;iS=%d;Vid=%d;IfType=%d;MTU=%d;"
        "CurMac=%s;PhMac=%s;Alias=%s;Desc=%s",
        what, i.Name, i.IfIndex, i.Status, i.FullOperStatus, i.OSFlags, i.Port, i.IsCorvane, i.IsTeam,
        i.IsVLAN, i.IsSlave, i.VLAN_ID, i.IfType, i.MTU, text_of(i.MacAddr).c_str(),
        text_of(i.PhysicalMacAddr).c_str(), i.Alias, i.Description);
}

CachedPort record_of(const CNA_INTERFACE_ATTR& interface) {
    CachedPort record = FindCacheCNAPortByMacAddr(interface.PhysicalMacAddr);
    if (record || (record = FindCacheCNAPortByMacAddr(interface.MacAddr))) {
        LOG_DEBUG("Physical Port Match: GUID-%s", interface.Name);
        return record;
    }
    LOG_DEBUG("FindeCacheNCAPortByMacAddr() failed with physmac=%s",
              text_of(interface.PhysicalMacAddr).c_str());
    LOG_DEBUG("FindeCacheNCAPortByMacAddr() failed with currmac=%s", text_of(interface.MacAddr).c_str());
    return FindCacheCNAPortByIFGuid(interface.Name);
}

void join(CacheCNAPort& record, const CNA_INTERFACE_ATTR& interface) {
    if (!is_set(record.CnaCurrentMacAddr)) record.CnaCurrentMacAddr = interface.MacAddr;
    if (record.WMI_GuidInstName.empty()) record.WMI_GuidInstName = interface.Name;
    if (record.WMI_GuidInstName == interface.Name) record.PortInterface = interface;
    log_interface("Add To Existing", interface);
}

// It counts as an adapter of its own, whose serial number is made of the interface's name.
void add_alone(CacheDraft& cache, const CNA_INTERFACE_ATTR& interface) {
    auto record = std::make_shared<CacheCNAPort>();
    const std::string_view serial = interface.Name + 1;
    base::set_field(record->DeviceNodeProperty.SerialNumber, serial);
    base::store_text(record->DevicePortProperty.WWN, 0, serial.substr(0, 7));
    record->AdapterNumber = cache.ports.back()->AdapterNumber + 1;
    record->CNAPortIndex = cache.ports.back()->CNAPortIndex + 1;
    record->PortNumber = 0;
    record->CnaFlashMacAddr = record->CnaCurrentMacAddr = interface.MacAddr;
    record->WMI_GuidInstName = interface.Name;
    record->PortInterface = interface;
    if (cache.add(record)) log_interface("Add To New", interface);
}
}  // namespace

CNA_STATUS buildCacheNicCNAPortList(CacheDraft& cache) {
    Profile profile(__func__);
    const auto interfaces = known_interfaces(true);
    for (const CNA_INTERFACE_ATTR& interface : *interfaces) {
        if (!is_port_of_the_maker(interface)) continue;
        if (const CachedPort record = record_of(interface))
            join(cache.change(record), interface);
        else if (!cache.ports.empty())
            add_alone(cache, interface);
    }
    return interfaces->empty() ? CNA_STATUS_SYSTEM_CALL : CNA_STATUS_OK;
}
