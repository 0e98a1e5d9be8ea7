#include "nicmgr/backend/demo/ports.h"

#include "nicmgr/backend/property_index.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/identifiers.h"
#include "nicmgr/ground/trace.h"

namespace {
// A port needs its address and its FCoE name, and its adapter a serial number.
CNA_STATUS open_at(const PropertyFile& file, Place place, Port& port) {
    port = {{.accessMode = AccessMode::Demo,
             .deviceID = kKallorNic,
             .demoAdapterIndex = place.adapter,
             .demoPortIndex = place.port}};
    CNA_WWN wwn;
    if (CNA_STATUS status = cnaDemoGet(file, place.key("mac.address"), port.portPhysAddr)) return status;
    if (CNA_STATUS status = cnaDemoGet(file, place.fc_key("wwpn"), wwn)) return status;
    return read_serial(file, {place.adapter, 0}, port.serialNo);
}

template <typename Fits>
CNA_STATUS open_first(Fits fits, Port& port) {
    const PropertyFile file = cnaDemoOpen();
    std::vector<Place> places;
    const CNA_STATUS status = listed_ports(file, places);
    for (Place place : places)
        if (CNA_WWN wwn; !cnaDemoGet(file, place.fc_key("wwpn"), wwn) && fits(file, place, wwn))
            return open_at(file, place, port);
    return status ? status : CNA_STATUS_NOT_FOUND;
}
}  // namespace

CNA_STATUS demoInitPortIdentifiers() {
    const PropertyFile file = cnaDemoOpen();
    u32 adapters;
    CNA_STATUS status = cnaDemoGet(file, kAdapterCountKey, adapters);  // the last read decides
    for (u32 adapter = 0; adapter < std::min(adapters, kMostListed); ++adapter) {
        cna_port_data port;
        if ((status = read_serial(file, {adapter, 0}, port.serialNo))) continue;
        const u32 ports = std::min(port_count(file, adapter), kMostListed);
        for (Place place{adapter, 0}; place.port < ports; ++place.port)
            if (!(status = cnaDemoGet(file, place.key("mac.address"), port.portPhysAddr))) getPortID(port);
    }
    return status;
}

CNA_STATUS demoOpenPortByPhysMACAddr(const CNA_MACADDR& address, Port& port) {
    auto fits = [&](const PropertyFile& file, Place place, const CNA_WWN&) {
        CNA_MACADDR stored;
        return !cnaDemoGet(file, place.key("mac.address"), stored) && stored == address;
    };
    return open_first(fits, port);
}

CNA_STATUS demoOpenPortByPortWWN(const CNA_WWN& wwn, Port& port) {
    return open_first([&](const PropertyFile&, Place, const CNA_WWN& stored) { return stored == wwn; }, port);
}

CNA_STATUS demoOpenPortByAdapter(Adapter& adapter, u32 index, Port& port) {
    Place place{0, index};
    if (CNA_STATUS status = getAdapterDemoIndex(adapter, place.adapter)) return status;
    const PropertyFile file = cnaDemoOpen();
    const u32 ports = port_count(file, place.adapter);
    if (index < ports) return open_at(file, place, port);
    LOG_DEBUG("cnaOpenPortByAdapter() index %u does not match portcount %u", index, ports);
    return CNA_STATUS_NOT_FOUND;
}
