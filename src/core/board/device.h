// The ports of this host as the FC device-management library reports them, with their targets and LUNs.
//
// GetDeviceList() holds one SDMDevice for each instance that the library opened. Commands walk the port list
// of core/model/ports.h instead: the same records in the order that users see.
#pragma once
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/outside/sdm.h"
#include "core/board/failover_tables.h"
#include "core/board/named_list.h"

constexpr u32 UnknownMarker = 0xFEFEFEFE;  // in numeric LUN fields that could not be read

struct SDMLun {
    u16 LunID = 0;
    u8 LunData = 0;     // driver's flag byte
    u8 LunNewData = 0;  // pending flags of the LUN selection
    u8 LunHasPhysicalPath = 0, LunPhysicalPath = 0;
    u8 LunInquiryHeader[8] = {};
    char LunVendorID[8] = {}, LunProductID[16] = {}, LunRevision[4] = {};  // no NUL behind full fields
    bool LunIsCurrentPath = false;  // this port carries the LUN's current failover path
    u8 WWULN[32] = {};              // world-wide LUN name
    u8 LunWWULNSize = 0;
    u64 LunMaxLogicalBlockAddress = UnknownMarker;
    u32 LunBytesPerBlock = UnknownMarker;
    std::string LunOSSDeviceName;   // empty when unknown
    bool LunOnPassivePath = false;  // answered "not ready" in the ready test

    bool has_capacity() const { return LunBytesPerBlock != UnknownMarker; }
};

u32 size_in_mib(u64 last_block, u32 block_size);

// Bits of SDMTarget.
constexpr u16 kTargetUnconfigured = 0x1, kTargetConfigured = 0x2,
              kTargetLunFlagsApplied = 0x10;                                // AgentFlags
constexpr u32 kTargetOnline = 0x1;                                          // Flags
constexpr u32 kTargetBufferTest = 1u << 31, kTargetHasLunNames = 1u << 30;  // AbilityFlags
constexpr u8 kNoDeviceNames = 0xC0;                                         // MultipathControl; either bit

struct SDMTarget {
    DISCTARGETPROPERTY DiscTargetProperty{};
    u8 TargetInquiryHeader[8] = {};
    char TargetVendorID[8] = "N/A", TargetProductID[16] = "N/A", TargetRevision[4] = "N/A";
    u8 TargetMultipathControl = 0, TargetNewMultipathControl = 0;
    u16 TargetAgentFlags = 0;  // configured, or seen only by a fabric or loop query
    u32 TargetFlags = 0;
    u32 TargetBindFlags = 0;
    u16 TargetLoopID = 0xFFFF;  // on no loop
    u16 TargetBaseLunNumber = 0;
    u32 TargetAbilityFlags = 0;
    u16 lunNumberForInquiry = 0;
    std::vector<SDMLun> LunList;  // in the order found
    std::vector<u16> ListedLuns;  // also those that do not answer; empty while not all are known
    u16 LunsNamedForID = 0xFFFF;  // the target id under which their device names were looked up
    u32 TargetType = 999;         // SCSI device type; 999 unknown
    u32 BeaconControlFlags = 0;   // 1: beacon on
    std::string SerialNumber;

    base::Wwn node() const { return base::Wwn(DiscTargetProperty.NodeWWN); }
    base::Wwn port() const { return base::Wwn(DiscTargetProperty.PortWWN); }
    base::PortId port_id() const { return base::PortId(DiscTargetProperty.PortID); }
};

using TargetList = NamedList<SDMTarget>;

// Bits of SDMDevice::PolledStatus that outlive a rebuild, and of DeviceStateFlags.
constexpr u32 kLinkDown = 0x1, kLinkDownNotified = 0x1000;
constexpr u32 kEventsEnabled = 1u << 31, kTargetFailover = 1u << 27, kLunFailover = 1u << 26;

constexpr std::size_t kVirtualPortSlots = 126;  // ids 0 to 125 on each physical port

// A port's record, as host programs hold it from the calls about virtual ports.
struct AdapterEntry {};

struct SDMDevice : AdapterEntry, std::enable_shared_from_this<SDMDevice> {
    u32 DeviceStatus = 0;  // notification bits, as users see them
    u32 PolledStatus = 0;  // likewise, as core/model/changes.h has told management hosts
    u32 DeviceHandle = 0;
    u32 DeviceNumber = 0;     // instance
    bool HasAnswered = true;  // chip, node and port properties are known; if not, nothing is changed on it
    CHIPPROPERTY DeviceChipProperty{};
    DRIVERPROPERTY DeviceDriverProperty{};
    DEVICENODEPROPERTY DeviceNodeProperty{};
    DEVICEPORTPROPERTY DevicePortProperty{};
    STATISTICS DeviceStatistics{};
    u32 LastIOCount = 0, LastMegabyteCount = 0, LastPollTime = 0;  // of the statistics monitor
    std::array<u8, 512> DeviceInitialNVRAM{}, DeviceCurrentNVRAM{};
    u32 DeviceStateFlags = 0;
    std::shared_ptr<TargetList> Targets = std::make_shared<TargetList>();
    u32 BeaconControlFlags = 0;

    // From here on it is what the port list (core/model/ports.h) knows.
    u32 PortNumber = 1;                       // on the board; a virtual port has that of its physical port
    std::optional<std::string> SerialNumber;  // of the board
    std::string Description;
    bool EnableStatus = false;  // the board may be managed
    std::string cAdapterState;  // "Online", "Link Down" ... when the list was built
    bool ConfigStatus = false;  // chosen for the current command or menu page

    // By their ids; null for one that the library names and did not open.
    std::map<u32, std::shared_ptr<SDMDevice>> VirtualPorts;
    SDMDevice* PhysicalPort = nullptr;  // of a virtual port
    i16 vSANBound = -1;                 // its virtual fabric, -1 none
    i16 QoSType = 0;                    // 0 priority, 1 bandwidth
    i16 QoSBwType = 0;                  // of a bandwidth: 1 percent, 2 rate
    i16 QoSVal = 0;                     // priority (1 low, 3 medium, 5 high) or percent
    i16 QoSSettingLock = 0, QoSSettingEnable = 0;

    base::Wwn node() const { return base::Wwn(DeviceNodeProperty.WWN); }
    base::Wwn port() const { return base::Wwn(DevicePortProperty.WWN); }
    base::PortId port_id() const { return base::PortId(DevicePortProperty.PortID); }
    u8 pci_device() const { return static_cast<u8>(DeviceChipProperty.PciSlotNumber >> 3 & 0x1F); }
    u8 pci_function() const { return static_cast<u8>(DeviceChipProperty.PciSlotNumber & 7); }
};

NamedList<SDMDevice>& GetDeviceList();

// Lookups; null when there is none.
SDMDevice* FindDeviceInDeviceList(const SDMDevice& port);  // same names and port id
SDMDevice* FindSDMAPIAdapterByWWPN(const base::Wwn& port_name);
// In all ports, the first in list order.
SDMTarget* FindTargetInTargetListPrim(const base::Wwn* node_name, const base::Wwn& port_name);
SDMTarget* find_target(const SDMDevice& port, bool by_port_name, const base::Wwn& node_name,
                       const base::Wwn& port_name, const base::PortId& id);

struct AdapterPCIProperty {
    u16 DeviceID, ChipType;  // ChipType: chip revision
    u16 Port;                // 1 for functions 0, 2 and 6, else 2
    u16 DeviceNumber, BusNumber, FunctionNumber;
};
int CoreGetAdapterPCIProperty(const SDMDevice* port,
                              AdapterPCIProperty& property);  // 0, or -1 without a port
