// The port cache: a record for each port that the last refresh found, sorted by the adapters' serial numbers.
//
// A refresh builds a new list and then puts it in the old one's place, so no other thread sees half a cache,
// and a record that was looked up stays good.
#pragma once
#include <vector>

#include "nicmgr/adapters.h"
#include "nicmgr/bridging.h"
#include "nicmgr/ground/handles.h"
#include "nicmgr/hostinfo/ip_data.h"

struct CNA_WOL_PORT_ATTR {
    bool EnableMagicPacket, EnablePatternFilter, EnableWakeOnUnicast, EnableWakeOnMulticast,
        EnableWakeOnBroadcast, EnableLinkUp, EnableLinkDown, WOLModeAtPowerDown, WOLModeAtBoot;
};

// What a Kallor adapter's flash says of each of its two ports.
struct FlashPort {
    CNA_MACADDR address{}, current_address{};
    CNA_WWN wwn{};
    CNA_FCOE_LINKAGE linkage{};
};

struct CacheCNAPort {
    AccessMode PortType = AccessMode::None;  // who found it
    bool known_to_fc_library = false, known_to_nic_driver = false;
    bool isAnEthernetAdapter = false;
    bool isReconstructedFCoEPort = false;  // the FC library shows only its sibling

    u32 AdapterNumber = ~0u, CNAPortIndex = ~0u;  // in the list
    u32 PortIndex = 0, PortCount = ~0u;           // among its adapter's records
    u32 PortNumber = ~0u;                         // on the board

    CNA_MACADDR CnaFlashMacAddr{}, CnaCurrentMacAddr{};  // the first is its identity
    std::string WMI_GuidInstName;                        // its interface
    CNA_INTERFACE_ATTR PortInterface{};
    std::optional<IpData> ip_data;

    // The FC library's records; for a port of the network driver, what it tells in their terms.
    CHIPPROPERTY DeviceChipProperty{};
    DRIVERPROPERTY DeviceDriverProperty{};
    DEVICENODEPROPERTY DeviceNodeProperty{};
    DEVICEPORTPROPERTY DevicePortProperty{};

    // Kallor.
    u32 bus_instance = 0;
    SharedFcDevice device;  // only while the list is being built
    FlashPort flash_ports[2];
    CNA_WOL_PORT_ATTR PortFlashWolAttr{};
    STATISTICS DeviceStatistics{};
    u32 BeaconControlFlags = 0;
    u8 DeviceInitialNVRAM[512]{}, DeviceCurrentNVRAM[512]{};

    // As the getters answer.
    CNA_ADAPTER_PROPERTIES CnaAdapterProperty{};
    CNA_PORT_PROPERTIES CnaPortProperties{};
    // The settings, by name, that could not be read. For these a getter asks the adapter.
    std::vector<std::string_view> unread;

    bool knows(std::string_view setting) const {
        return PortType != AccessMode::None && !std::ranges::count(unread, setting);
    }

    std::string_view serial() const;
    Port port() const;  // served by the back end that found it
};
using CachedPort = std::shared_ptr<const CacheCNAPort>;

using CacheCNAPortList = std::vector<std::shared_ptr<CacheCNAPort>>;
std::shared_ptr<const CacheCNAPortList> GetCacheCNAPortList();  // its records must not be changed
void publish(CacheCNAPortList list);

// A list in the making. While it lives, the look-ups of its thread go through it.
class CacheDraft {
  public:
    CacheDraft();
    ~CacheDraft();
    CacheDraft(const CacheDraft&) = delete;
    CacheDraft& operator=(const CacheDraft&) = delete;

    bool add(std::shared_ptr<CacheCNAPort> record);  // among its adapter's; false for a port that is there
    CacheCNAPort& change(const CachedPort& found);   // a record that a look-up gave

    CacheCNAPortList ports;
};

// The first record that fits, or null. They work without cache mode, too.
CachedPort FindCacheCNAPortByIFGuid(std::string_view ifname);
CachedPort FindCacheCNAPortByMacAddr(const CNA_MACADDR& address);  // permanent, or else current
CachedPort FindCacheCNAPortByWWN(const CNA_WWN& wwn);              // of port or node
CachedPort FindCacheCNAAdapterBySN(std::string_view serial);
CachedPort FindCacheCNAPortBySNAndPortNumber(std::string_view serial, u32 number);
CachedPort FindCacheCNAPortBySNAndPortIndex(std::string_view serial, u32 index);
CachedPort FindCacheCNAPortByAdapterAndPortIndex(u32 adapter, u32 index);
CachedPort FindCacheCNAPortByCNAPortHandle(const Port& port);

u32 getNumCNAPorts(std::string_view serial);
u32 getNumCNAAdapters();
u32 getNumNicCNAPorts();   // those with an interface
u32 getNumFcoeCNAPorts();  // all

// A Kallor adapter is reported with the ids of its NIC function, although the FCoE function was asked.
struct PciIds {
    u16 vendor, device, sub_vendor, subsystem;
};
PciIds reported_ids(const CHIPPROPERTY& chip);
CNA_STATUS getCacheAdapterDeviceID(std::string_view serial, PciIds& ids);
