#include "nicmgr/cache/open.h"

#include "nicmgr/backend/demo/ports.h"
#include "nicmgr/backend/fr/ports.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/backend/sd/ports.h"
#include "nicmgr/backend/settings.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
// Once. It reads flash, so its turn comes first: others may have theirs while they open a port, too.
CNA_STATUS initPortIdentifiers() {
    static std::atomic<bool> gPortIDsInitialized = false;
    static base::Renewed<std::mutex> one_thread;
    if (gPortIDsInitialized) return CNA_STATUS_OK;
    const NparLock turn(gDemoEnabled || cnaIsCacheDataMode() ? Use::Asks : Use::Reads);
    std::scoped_lock held(one_thread);
    if (gPortIDsInitialized) return CNA_STATUS_OK;
    CNA_STATUS status = CNA_STATUS_OK;
    if (gDemoEnabled)
        status = demoInitPortIdentifiers();
    else
        sdInitPortIdentifiers();
    gPortIDsInitialized = true;
    return status;
}

CNA_STATUS logged(const char* check, CNA_STATUS status) {
    if (status) LOG_ERROR("%s() failed with error %d:%s", check, WITH_TEXT(status));
    return status;
}
}  // namespace

CNA_STATUS open_port_by_address(const CNA_MACADDR& address, Port& port) {
    if (CNA_STATUS status = initPortIdentifiers()) return status;
    if (gDemoEnabled) return demoOpenPortByPhysMACAddr(address, port);
    return frOpenPortByPhysMACAddr(address, port) ? sdOpenPortByPhysMACAddr(address, port) : CNA_STATUS_OK;
}

CNA_STATUS open_port_by_interface(const std::string& ifname, Port& port) {
    CNA_INTERFACE_ATTR interface;
    if (CNA_STATUS status = initPortIdentifiers()) return status;
    if (CNA_STATUS status = findInterfaceFromIfName(ifname, interface)) return status;
    if (!interface.IsCorvane) return CNA_STATUS_FOREIGN_PORT;
    if (interface.IsTeam || interface.IsVLAN) return CNA_STATUS_WRONG_PORT_TYPE;
    // The interfaces of a bond have one address in common, but the cache knows them by their names, too.
    const CachedPort listed = cnaIsCacheDataMode() ? FindCacheCNAPortByIFGuid(ifname) : nullptr;
    const CNA_STATUS status = listed && listed->PortType == AccessMode::Fr
                                  ? frOpenListedPort(*listed, port)
                                  : open_port_by_address(interface.PhysicalMacAddr, port);
    if (status && open_port_by_address(interface.MacAddr, port)) return status;
    std::string own;
    return !setting::IfName.get(port, own) && own != ifname ? CNA_STATUS_NOT_FOUND : CNA_STATUS_OK;
}

CNA_STATUS open_port_by_wwn(const CNA_WWN& wwn, Port& port) {
    if (CNA_STATUS status = initPortIdentifiers()) return status;
    return gDemoEnabled ? demoOpenPortByPortWWN(wwn, port) : sdOpenPortByPortWWN(wwn, port);
}

CNA_STATUS open_port_of_adapter(CNA_HANDLE handle, u32 index, Port& port) {
    Adapter adapter;
    if (CNA_STATUS status = initPortIdentifiers()) return status;
    if (cnaParseAdapterHandle(handle, adapter)) return CNA_STATUS_INVALID_HANDLE;
    if (gDemoEnabled) return demoOpenPortByAdapter(adapter, index, port);
    return frOpenPortByAdapter(adapter, index, port) ? sdOpenPortByAdapter(adapter, index, port)
                                                     : CNA_STATUS_OK;
}

CNA_STATUS confirm(Port& port) {
    if (port.accessMode == AccessMode::Sd)
        return logged("sdGetPortDeviceHandle", sdGetPortDeviceHandle(port));
    if (port.accessMode == AccessMode::Fr)
        return logged("frGetPortDeviceHandle", frGetPortDeviceHandle(port));
    return port.accessMode == AccessMode::Demo ? CNA_STATUS_OK : CNA_STATUS_NOT_SUPPORTED;
}

CNA_STATUS validatePortHandle(CNA_HANDLE handle, Port& port) {
    return cnaParsePortHandle(handle, port) ? CNA_STATUS_INVALID_HANDLE : confirm(port);
}

CNA_STATUS validateAdapterHandle(CNA_HANDLE handle, Adapter& adapter) {
    if (cnaParseAdapterHandle(handle, adapter)) return CNA_STATUS_INVALID_HANDLE;
    if (adapter.accessMode == AccessMode::Sd)
        return logged("sdGetAdapterDeviceHandle", sdGetAdapterDeviceHandle(adapter));
    if (adapter.accessMode == AccessMode::Fr)
        return logged("frGetAdapterDeviceHandle", frGetAdapterDeviceHandle(adapter));
    return adapter.accessMode == AccessMode::Demo ? CNA_STATUS_OK : CNA_STATUS_NOT_SUPPORTED;
}
