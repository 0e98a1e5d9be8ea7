#include "nicmgr/backend/port_interface.h"

#include "nicmgr/backend/port_cache.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
bool is_physical(const CNA_INTERFACE_ATTR& interface) {
    return interface.IsCorvane && !interface.IsTeam && !interface.IsVLAN;
}

const CNA_INTERFACE_ATTR* by_address(const Interfaces& interfaces, const Port& port) {
    const CachedPort cached = FindCacheCNAPortByMacAddr(port.portPhysAddr);
    auto same = [](const CNA_MACADDR& a, const CNA_MACADDR& b) { return is_set(a) && a == b; };
    for (const CNA_INTERFACE_ATTR& interface : interfaces) {
        if (!same(port.portPhysAddr, interface.PhysicalMacAddr) &&
            !same(port.portCurrAddr, interface.PhysicalMacAddr) &&
            !(cached && same(cached->CnaCurrentMacAddr, interface.MacAddr)))
            continue;
        if (is_physical(interface)) return &interface;
        LOG_DEBUG("getPortInterface(%s) fails with NOT PHYS PORT", interface.Name);
        break;
    }
    LOG_DEBUG("getPortInterface(%s) interface not found by portPhysAddr %s", port.netCfgGuid.c_str(),
              text_of(port.portPhysAddr).c_str());
    LOG_DEBUG("getPortInterface(%s) interface not found by portCurrAddr %s", port.netCfgGuid.c_str(),
              text_of(port.portCurrAddr).c_str());
    return nullptr;
}
}  // namespace

CNA_STATUS getPortInterface(const Port& port, CNA_INTERFACE_ATTR& found, bool fresh) {
    Profile profile(__func__);
    const auto interfaces = known_interfaces(fresh);
    const CNA_INTERFACE_ATTR* match = by_address(*interfaces, port);
    if (!match && port.accessMode == AccessMode::Fr)
        for (const CNA_INTERFACE_ATTR& interface : *interfaces)
            if (interface.Name == port.netCfgGuid && is_physical(interface)) match = &interface;
    if (!match) {
        LOG_WARNING("getPortInterface() - port macaddr [%s] not found", text_of(port.portPhysAddr).c_str());
        return profile.leave(CNA_STATUS_NOT_FOUND);
    }
    found = *match;
    return profile.leave(CNA_STATUS_OK);
}
