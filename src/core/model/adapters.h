// The adapter list: what commands and menus ask about a listed port without going to the adapter again.
//
// One entry for each port of the port list (core/model/ports.h), virtual ports included; a bridge engine's
// entry there shares the entry of its port. Virtual ports that a command makes or deletes come and go between
// two builds.
#pragma once
#include <list>

#include "core/board/device.h"

constexpr std::size_t kVirtualPortSlots = 126;  // ids 0 to 125 on each physical port

struct AdapterEntry {
    u32 Number = 0;       // instance
    u32 PortNumber = 0;   // on the board, from 1; a virtual port has the number of its physical port
    u32 Handle = 0;       // of the FC device-management library
    u8 ConfigStatus = 0;  // 1: chosen for the current command or menu page
    u8 PciDeviceNumber = 0, PciBusNumber = 0, PciFunctionNumber = 0;
    u32 BeaconStatus = 0;  // the beacon word that the menus show
    u32 EnableStatus = 0;  // 1: the board may be managed
    u16 NVRAMType = 0;     // 1: images of 256 bytes, 2: of 512
    u16 vPortId = 0;       // of a virtual port; on a physical port the last id in use
    u16 SubVendorID = 0, SubSystemID = 0, DeviceID = 0, ChipType = 0;  // ChipType: chip revision
    base::Wwn WWNN, WWPN;
    base::Mac MacAddress;  // ENode address of a converged adapter's FC function
    std::string Model;
    std::string SerialNumber;
    std::string Description;
    base::PortId PortID;
    u16 InterfaceType = 0;  // InterfaceKind
    i16 vSANBound = -1;     // virtual fabric, -1 none
    i16 QoSType = 0;        // 0 priority, 1 bandwidth
    i16 QoSBwType = 0;      // of a bandwidth: 1 percent, 2 rate
    i16 QoSSettingLock = 0, QoSSettingEnable = 0;
    i16 QoSVal = 0;                            // priority (1 low, 3 medium, 5 high) or percent
    u32 PortSpeed = 0;                         // of a virtual port, Gb/s
    std::vector<base::Wwn> WindowsVPortArray;  // virtual ports by id: 126 slots, or none on older chips
    std::string cAdapterState;                 // "Online", "Link Down" ... when the list was built
    u32 FlashAccess = 0;                       // session of a running flash update

    bool is_virtual() const { return InterfaceType == kVirtualInterface; }
};

// In the order of the port list. Change fields in place; entries come and go through the functions below
// only. Their addresses stay until the next build.
std::list<AdapterEntry>& GetAdapterList();
// The build has met a converged adapter, a bridge engine. The page that offers them clears both.
extern bool bFoundFcoEDevice, bHasVestraDevice;

int AddAdapterToAdapterList(AdapterEntry entry);     // in order of port names; -1 when its names are listed
int AddNewAdapterToAdapterList(AdapterEntry entry);  // at the end; likewise
int DeleteAdapterNodeFromAdapterList(const AdapterEntry* entry);  // the one with these names; -1 when none
void RemoveAllAdaptersFromAdapterList();

// What the record tells; the serial number is read by the caller, once for all ports that share it.
AdapterEntry CreateAdapterEntryFromSDMDevice(SDMDevice& port, const std::string& serial_number);
// Names the virtual ports that the port has now, by their ids. 0, 8 without a port, 286 for a virtual port.
int UpdatePhysicalAdapterEntryVportArray(const SDMDevice* port, AdapterEntry& entry);
u32 ConvertPortSpeedToDecimal(u32 code);  // Gb/s

AdapterEntry* FindAdapterInAdapterListBySDMDevice(const SDMDevice* port);
AdapterEntry* FindAdapterInAdapterListByWWN(const base::Wwn& port_name);
AdapterEntry* FindVirtualPortInAdapterListByVPortID(u16 id);
std::vector<AdapterEntry*> virtual_ports_of(const AdapterEntry& physical);
// The physical port that lists it; for one that none lists, the first on its board.
AdapterEntry* FindPhysicalAdapterEntryByVirtualPortInAdapterList(const AdapterEntry* entry);

// Whether the installation's adapters file lets this board be managed. `chip_type` receives the chip
// revision.
bool isAdapterSupported(const SDMDevice* port, u16* chip_type = nullptr);
bool DetectSupportedAdapter();
int GetPortIndex(const SDMDevice* port);  // number of the port on its board; 1 when it has no entry

// Stores the QoS settings, port number and virtual port id of `entry` in the listed entry with its names.
AdapterEntry* UpdateAdapterEntryInAdapterList(const AdapterEntry* entry);
int UpdateFlashAccessAdapterEntry(const SDMDevice* port,
                                  u32 session);  // 0, or 8 for other than a physical port
