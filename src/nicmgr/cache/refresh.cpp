// Building the port cache anew, and emptying it.
#include "nicmgr/cache/discovery.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
base::Renewed<std::mutex> one_writer;  // else an older list could take the place of a newer one

void number_the_ports(CacheCNAPortList& ports) {
    const CacheCNAPort* previous = nullptr;
    for (const auto& port : ports) {
        const bool same_adapter = previous && previous->serial() == port->serial();
        port->CNAPortIndex = previous ? previous->CNAPortIndex + 1 : 0;
        port->AdapterNumber = previous ? previous->AdapterNumber + !same_adapter : 0;
        port->PortIndex = same_adapter ? previous->PortIndex + 1 : 0;
        if (!same_adapter) LOG_DEBUG("New Adapter #%d Found.", port->AdapterNumber);
        LOG_DEBUG(
            "Index=%d, Current_SN=%s; Current_WWN=%s; Current_FlashMAC=%s Adapter#=%d Port#=%d; "
            "BusInstance=%d;  ",
            port->CNAPortIndex, port->CnaAdapterProperty.SerialNumber,
            colon_text(port->DeviceNodeProperty.WWN).c_str(), text_of(port->CnaFlashMacAddr).c_str(),
            port->AdapterNumber, port->PortNumber, port->bus_instance);
        previous = port.get();
    }
}

// Hosts walk adapters and ports by their numbers up to a count, so a dropped port must leave no gap.
void count_the_ports(CacheCNAPortList& ports, std::size_t before_dropping) {
    if (ports.size() != before_dropping) number_the_ports(ports);
    for (const auto& port : ports) {
        CNA_ADAPTER_PROPERTIES& adapter = port->CnaAdapterProperty;
        adapter.PhysicalPortIDCount = adapter.EthernetPortCount = port->PortCount =
            getNumCNAPorts(port->serial());
        port->CnaPortProperties.PortIndex = port->PortIndex;
    }
}

CNA_STATUS step(const char* name, CNA_STATUS status) {
    if (status) LOG_DEBUG("Status from %s() is (0x%x): %s", name, WITH_TEXT(status));
    return status;
}

CNA_STATUS buildCacheCNAPortList(CacheDraft& cache) {
    buildCacheFrCNAPortList(cache);
    CNA_STATUS status = step("buildCacheFcoeCNAPortList", buildCacheFcoeCNAPortList(cache));
    std::ranges::stable_sort(cache.ports, {}, &CacheCNAPort::serial);
    number_the_ports(cache.ports);
    status |= step("buildCacheNicCNAPortList", buildCacheNicCNAPortList(cache));
    const std::size_t found = cache.ports.size();
    addAdditionalData(cache);
    count_the_ports(cache.ports, found);
    for (const auto& port : cache.ports) port->device.reset();
    return status;
}

CNA_STATUS refresh() {
    static std::once_flag first_refresh;
    std::call_once(first_refresh, cnaInitHandles);
    cnaLoadLibrary();

    const NparLock lock;  // nothing is written, so it goes on without
    std::scoped_lock writer(one_writer);
    CacheDraft cache;
    CNA_STATUS status = CNA_STATUS_OK;
    if (gDemoEnabled)  // real adapters would be entered into the demo file
        forget_interfaces();
    else
        status = buildCacheCNAPortList(cache);
    publish(std::move(cache.ports));
    return status;
}
}  // namespace

IpData ip_data_of(const CacheCNAPort& record) { return read_ip_data(record.WMI_GuidInstName); }

CNA_STATUS cnaRefreshCacheData() {
    return profiled(__func__, [] { return cnaIsCacheDataMode() ? exported(refresh) : CNA_STATUS_OK; });
}

CNA_STATUS cnaRefreshCacheIfIpInfo() {
    Profile profile(__func__);
    return profile.leave(exported([] {
        std::scoped_lock writer(one_writer);
        CacheCNAPortList ports = *GetCacheCNAPortList();
        for (auto& port : ports) {
            port = std::make_shared<CacheCNAPort>(*port);
            port->ip_data = gLibLoaded ? std::optional(ip_data_of(*port)) : std::nullopt;
        }
        publish(std::move(ports));
        return CNA_STATUS_OK;
    }));
}

CNA_STATUS cnaDeleteCacheData() {
    Profile profile(__func__);
    return profile.leave(exported([] {
        std::scoped_lock writer(one_writer);
        forget_interfaces();
        if (!cnaIsCacheDataMode()) return CNA_STATUS_CONFLICT;
        publish({});
        return CNA_STATUS_OK;
    }));
}
