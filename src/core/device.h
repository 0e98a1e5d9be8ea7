// The ports of this host as the FC device-management library reports them, with their targets and LUNs.
//
// GetDeviceList() holds one SDMDevice for each instance that the library opened. Commands walk the port list
// of core/ports.h instead: copies of these records in the order that users see. A copy shares the targets.
#pragma once
#include <array>
#include <memory>
#include <string>
#include <vector>

#include "base/names.h"
#include "base/outside/sdm.h"

constexpr u32 UnknownMarker = 0xFEFEFEFE;  // in numeric LUN fields that could not be read

struct SDMLun {
    u16 LunID = 0;
    u8 LunData = 0;     // driver's flags; 0x80: enabled
    u8 LunNewData = 0;  // pending flags of the LUN selection
    u8 LunHasPhysicalPath = 0, LunPhysicalPath = 0;
    u8 LunInquiryHeader[8] = {};
    char LunVendorID[8] = {}, LunProductID[16] = {}, LunRevision[4] = {};
    bool LunIsCurrentPath = false;  // this port carries the LUN's current failover path
    u8 WWULN[32] = {};              // world-wide LUN name
    u8 LunWWULNSize = 0;
    u64 LunMaxLogicalBlockAddress = 0;
    u32 LunBytesPerBlock = 0;
    u32 LunOSSDeviceNumber = UnknownMarker;
    std::string LunOSSDeviceName;  // empty when unknown
    u32 LunOSSRaidType = UnknownMarker, LunOSSNumberOfPartitions = UnknownMarker;
    bool LunOnPassivePath = false;  // answered "not ready" in the ready test
};

struct SDMTarget {
    DISCTARGETPROPERTY DiscTargetProperty{};
    u8 TargetInquiryHeader[8] = {};
    char TargetVendorID[8] = {}, TargetProductID[16] = {}, TargetRevision[4] = {};
    u8 TargetMultipathControl = 0, TargetNewMultipathControl = 0;
    u16 TargetAgentFlags = 0;  // 2 configured; 1 seen only by a fabric or loop query; 0x10 LUN flags applied
    u32 TargetFlags = 0;       // bit 0: online
    u32 TargetBindFlags = 0;
    u16 TargetLoopID = 0, TargetBaseLunNumber = 0;
    u32 TargetAbilityFlags = 0;  // bit 31: for the buffer test; bit 30: the LUN name can be read
    u32 TargetWWULNOffset = 0;
    u16 lunNumberForInquiry = 0;
    std::vector<SDMLun> LunList;  // in the order found
    u32 TargetType = 999;         // SCSI device type; 999 unknown
    u32 BeaconControlFlags = 0;   // 1: beacon on
    u32 TargetSerialOffset = 0;
    std::string SerialNumber;

    base::Wwn node() const { return base::Wwn(DiscTargetProperty.NodeWWN); }
    base::Wwn port() const { return base::Wwn(DiscTargetProperty.PortWWN); }
    base::PortId port_id() const { return base::PortId(DiscTargetProperty.PortID); }
};

using TargetList = std::vector<std::unique_ptr<SDMTarget>>;  // in the order found; addresses stay

struct SDMDevice {
    u32 DeviceStatus = 0;  // notification bits
    u32 DeviceHandle = 0;
    u32 DeviceNumber = 0;  // instance
    CHIPPROPERTY DeviceChipProperty{};
    DRIVERPROPERTY DeviceDriverProperty{};
    DEVICENODEPROPERTY DeviceNodeProperty{};
    DEVICEPORTPROPERTY DevicePortProperty{};
    STATISTICS DeviceStatistics{};
    u32 LastIOCount = 0, LastMegabyteCount = 0, LastPollTime = 0;  // of the statistics monitor
    u32 HardwarePortNumber = 0;                                    // from 1; set on the port list's copies
    std::array<u8, 512> DeviceInitialNVRAM{}, DeviceCurrentNVRAM{};
    u32 DeviceStateFlags = 0;  // bit 31: events enabled; 27: target-level failover; 26: LUN-level failover
    std::shared_ptr<TargetList> Targets = std::make_shared<TargetList>();
    u32 BeaconControlFlags = 0;
    u32 vPortQoSValue = 0, vPortQoSType = 0;  // of a virtual port; type 0 priority, 1 bandwidth

    base::Wwn node() const { return base::Wwn(DeviceNodeProperty.WWN); }
    base::Wwn port() const { return base::Wwn(DevicePortProperty.WWN); }
    base::PortId port_id() const { return base::PortId(DevicePortProperty.PortID); }
    u8 pci_device() const { return static_cast<u8>(DeviceChipProperty.PciSlotNumber >> 3 & 0x1F); }
    u8 pci_function() const { return static_cast<u8>(DeviceChipProperty.PciSlotNumber & 7); }
};

using DeviceList = std::vector<std::unique_ptr<SDMDevice>>;
DeviceList& GetDeviceList();
