// The last step of a refresh: what the getters of ports and adapters will answer.
#include "base/mpi_config.h"
#include "base/text.h"
#include "nicmgr/backend/port_interface.h"
#include "nicmgr/backend/settings.h"
#include "nicmgr/cache/adapter_facts.h"
#include "nicmgr/cache/discovery.h"
#include "nicmgr/cache/port_properties.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
constexpr const char* kNotAvailable = "N/A";

void add_driver_facts(Port& port, CNA_ADAPTER_PROPERTIES& adapter) {
    CNA_INTERFACE_ATTR interface;
    if (getPortInterface(port, interface, false))
        return LOG_ERROR("getPortInterface() failed, is NIC driver missing?");
    take_driver_facts(interface.Name, adapter);
    if (port.accessMode == AccessMode::Sd || adapter.MPIFirmwareVersion[0]) return;
    if (cnaGetIfFWVersion(interface.Name, adapter.MPIFirmwareVersion, sizeof adapter.MPIFirmwareVersion))
        LOG_DEBUG("cnaGetIfFWVersion( %s ), failed", interface.Name);
    base::set_field(adapter.MPIFirmwareVersion, reformat_version(adapter.MPIFirmwareVersion));
}

void addCacheCNAPortLinkageData(CacheCNAPort& record, Port& port) {
    if (std::string version; port.accessMode == AccessMode::Sd) {
        if (CNA_STATUS status = sdGetMPIFWVersion(port, version))
            LOG_WARNING("addCacheCNAPortLinkageData() sdGetMPIFWVersionreturns returned status=%u - %s",
                        WITH_TEXT(status));
        else
            LOG_DEBUG("addCacheCNAPortLinkageData() sdGetMPIFWVersionreturns [%s]", version.c_str());
        base::set_field(record.CnaAdapterProperty.MPIFirmwareVersion, version);
    }
    LOG_DEBUG("addCacheCNAPortLinkageData() - Get adapter Driver info for adapter %u, port %u",
              record.AdapterNumber, record.PortNumber);
    add_driver_facts(port, record.CnaAdapterProperty);

    Place place;
    const CNA_STATUS status = demoGetPortIndex(port, place);
    if (status == CNA_STATUS_FILE_ACCESS) LOG_WARNING("Alias Data not found as properties file is missing");
    if (status || port.accessMode != AccessMode::Sd) return;
    CNA_FCOE_LINKAGE& linkage = record.flash_ports[record.PortNumber].linkage;
    cnaDemoGet(cnaDemoOpen(),
               adapter_key(place.adapter, "mac.address." + property_text(linkage.MACAddr) + ".alias"),
               linkage.Alias);
}

void getCacheWolFlashParams(CacheCNAPort& record) {
    namespace mpi = base::mpi;
    Profile profile(__func__);
    std::vector<u8> region;
    if (CNA_STATUS status = cnaGetFlashRegion(*record.device, kRegionMpiConfig, region))
        LOG_ERROR("Error reading WOL data from Flash: %u:%s", WITH_TEXT(status));
    const auto stored = mpi::kWolConfig.in(region, record.PortNumber);
    if (!stored) return;
    auto is_on = [&](base::BitField bit) { return bit.get(*stored) != 0; };
    record.PortFlashWolAttr = {
        is_on(mpi::EnableMagicPacket),     is_on(mpi::EnablePatternFilter),   is_on(mpi::EnableWakeOnUnicast),
        is_on(mpi::EnableWakeOnMulticast), is_on(mpi::EnableWakeOnBroadcast), is_on(mpi::EnableLinkUp),
        is_on(mpi::EnableLinkDown),        is_on(mpi::WOLModeAtPowerDown),    is_on(mpi::WOLModeAtBoot)};
}

void add_port_properties(CacheCNAPort& record, Port& port) {
    CNA_PORT_PROPERTIES& properties = record.CnaPortProperties;
    if (record.PortType == AccessMode::Sd) getCacheWolFlashParams(record);
    properties.PortIndex = record.PortIndex;
    read_port_properties(port, properties, true, &record.unread);
    if (is_set(record.CnaCurrentMacAddr)) properties.LocalAdminAddr = record.CnaCurrentMacAddr;
    properties.isReconstructedFCoEPort = record.isReconstructedFCoEPort;
}

// The ports of an adapter follow each other, so its boot code is read once.
struct BootMemo {
    std::optional<std::string> serial;
    BootVersions versions;
};

BootVersions cnaGetCachedNicBootVersions(Port& port, BootMemo& memo) {
    Profile profile(__func__);
    const char* serial = port.serialNo.c_str();
    if (is_vmkernel_console()) {
        LOG_INFO("cnaGetCachedNicBootVersions( sn=%s ) NOP on ESX_OS_TYPE_COS", serial);
        return {};
    }
    LOG_INFO("cnaGetCachedNicBootVersions( sn=%s ) on ESX_OS_TYPE_VISOR", serial);
    const bool known = memo.serial == port.serialNo;
    if (BootVersions fresh; !known) {
        if (CNA_STATUS status = setting::NicBootVersions.get(port, fresh)) {
            LOG_ERROR("cnaGetCachedNicBootVersions( sn=%s ) - cnaGetNicBootVersions() returned error %u",
                      serial, status);
            return {};
        }
        memo = {port.serialNo, fresh};
    }
    LOG_INFO("cnaGetCachedNicBootVersions( sn=%s ) -  %spxeVersion=%s, fcodeVersion=%s, efiVersion=%s",
             serial, known ? "returning CACHED values, " : "", memo.versions.pxe.c_str(),
             memo.versions.fcode.c_str(), memo.versions.efi.c_str());
    return memo.versions;
}

void addAdapterProperties(CacheCNAPort& record, Port& port, BootMemo& memo) {
    Profile profile(__func__);
    CNA_ADAPTER_PROPERTIES& adapter = record.CnaAdapterProperty;
    take_node_facts(record.DeviceNodeProperty, adapter);
    take_chip_facts(record.DeviceChipProperty, adapter);
    base::set_field(adapter.ChipModel, base::format("%X", adapter.DeviceID));
    if (!record.known_to_fc_library)
        for (auto* text : {&adapter.FCoEDriverVersion, &adapter.FCoEFWVersion, &adapter.FCSDMAPIVersion})
            base::set_field(*text, kNotAvailable);
    else
        take_fcoe_versions(record.DeviceNodeProperty, adapter);

    const BootVersions boot = cnaGetCachedNicBootVersions(port, memo);
    base::set_field(adapter.PXEVersion, boot.pxe);
    base::set_field(adapter.FCodeVersion, boot.fcode);
    base::set_field(adapter.EFIVersion, boot.efi);
    if (record.PortType == AccessMode::Fr && !adapter.MPIFirmwareVersion[0])
        base::set_field(adapter.MPIFirmwareVersion,
                        reformat_version(base::field_text(record.DeviceNodeProperty.FirmwareVersion)));
}

// False for a port without a network driver.
bool complete(CacheCNAPort& record, BootMemo& memo) {
    const std::string address = text_of(record.CnaFlashMacAddr);
    LOG_ERROR("addAdditionalData() Port %u, %u PortProperties.PhysicalAddr=%s", record.AdapterNumber,
              record.PortNumber, address.c_str());
    Port port = record.port();
    addCacheCNAPortLinkageData(record, port);
    if (!record.CnaAdapterProperty.DriverVersion[0]) {
        LOG_ERROR("removing port %u, %u PortProperties.PhysicalAddr=%s with NODRIVER", record.AdapterNumber,
                  record.PortNumber, address.c_str());
        return false;
    }
    add_port_properties(record, port);
    addAdapterProperties(record, port, memo);
    record.ip_data = ip_data_of(record);
    return true;
}
}  // namespace

void addAdditionalData(CacheDraft& cache) {
    Profile profile(__func__);
    BootMemo memo;
    for (const auto& record : CacheCNAPortList(cache.ports))
        if (!complete(*record, memo)) std::erase(cache.ports, record);
    for (const auto& record : cache.ports) {
        if (record->CnaAdapterProperty.DriverName[0]) continue;
        if (const CachedPort sibling =
                FindCacheCNAPortBySNAndPortNumber(record->serial(), ~record->PortNumber & 1))
            record->CnaAdapterProperty = sibling->CnaAdapterProperty;
    }
}
