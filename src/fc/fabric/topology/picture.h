// The SAN as each port of this host sees it: the elements of its fabric with their ports and what is attached
// to these. A port without a fabric is an element itself.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/names.h"

enum ElementType : u8 { kSwitchElement = 1, kHubElement = 2, kBridgeElement = 3, kHbaElement = 99 };
enum ElementBeacon : u32 { kElementBeaconOff = 0, kElementBeaconOn = 1, kElementBeaconUnsupported = 100 };
constexpr u8 kEPort = 0x84;  // leads to another switch

struct InterConnectAttachedPort {
    static constexpr u8 kDisk = 0, kTape = 1, kNoTarget = 99;

    base::Wwn port_name, node_name;
    u8 device_type = kNoTarget;  // SCSI's; a disk when only the list of targets knew it
    u8 qualifier = 0, modifier = 0;
    std::string vendor, product, revision;
    // Of a port of this host.
    std::string serial_number;
    u32 beacon = kElementBeaconUnsupported;
};

struct InterConnectPort {
    base::Wwn node_name, port_name;  // only a port of this host has the first
    u8 module_type = 0, transmitter_type = 0;
    u8 type = 0, state = 0;  // the fabric's codes; of a port of this host those of the HBA API
    u32 number = 0;
    std::vector<InterConnectAttachedPort> attached;
};

struct InterConnectElement {
    base::Wwn name;
    u8 type = 0, domain_id = 0, management_id = 0;
    std::string serial_number;  // of an adapter of this host
    u32 beacon = kElementBeaconUnsupported;
    std::vector<std::string> management_addresses;  // "https://192.0.2.10/"
    std::vector<InterConnectPort> ports;

    bool is_of_fabric() const { return type >= kSwitchElement && type <= kBridgeElement; }
    int port_count() const { return static_cast<int>(ports.size()); }
};
using ElementList = std::vector<InterConnectElement>;

// By the adapter's index in the HBA API library; virtual ports have none. It stands until the next scan.
extern std::map<u32, ElementList> g_topoArray;

int OSSUpdateCoreFabricDevices();  // the scan. 0, or 1 when there is no adapter
int OSSCleanupTopo();
int OSSUpdateBeaconTopo(const base::Wwn& name, u32 state);  // of each element and attached port of this name

// What follows the first "//"; empty without a slash.
std::string GetSwitchIPFromMA(const std::string& management_address);
// The same of an element's first address, without slashes at its ends. Nothing when it has none.
std::optional<std::string> GetSwitchIP(const InterConnectElement& element);
// Of a switch to which a port of this host is attached.
std::optional<std::string> FindCVSWAPISwitchIPByWWN(const base::Wwn& name);

bool has_makers_prefix(const base::Wwn& port_name);
