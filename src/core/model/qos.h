// Quality of service of virtual ports: a priority, or a share of the physical port's bandwidth in percent.
// All virtual ports of a physical port have the same type.
//
// The settings live in the ports' records. Changes are worked out in a model of it, because a port's share is
// taken from those of the others. The model is built when it is needed, and freed with the port list.
#pragma once
#include "core/board/device.h"

constexpr i16 QOS_BY_PRIORITY = 0, QOS_BY_BANDWIDTH = 1;
constexpr i16 kAsPercent = 1, kAsRate = 2;  // how a bandwidth is entered and shown
constexpr i16 kLowPriority = 1, kMediumPriority = 3, kHighPriority = 5;
inline bool is_priority(int value) {
    return value == kLowPriority || value == kMediumPriority || value == kHighPriority;
}
constexpr i16 MAX_BW_PERCENTAGE = 100;
constexpr u16 kVirtualPortsWithQoS = 15;  // ids 0 to 14
constexpr int kNoSuchQosPort = 10;        // no status of a command

struct QoSvPortEntry {
    base::Wwn WWPN;
    i16 QoSType = 0, QoSBwType = 0;                // a bandwidth is entered as 1 percent or 2 rate
    i16 QoSVal = 0;                                // priority 1, 3 or 5, or percent
    i16 QoSSettingLock = 0, QoSSettingEnable = 0;  // a locked share is never taken from
    u16 vPortId = 0;
    u32 PortSpeed = 0;  // Gb/s
};

struct vPortList {
    base::Wwn WWPN;  // of the physical port
    i16 QoSType = 0;
    std::vector<QoSvPortEntry> ports;
    i16 MaxPercentageBW = MAX_BW_PERCENTAGE;  // what they may have together
};

// One list for each physical port that is capable of it.
std::vector<vPortList>& GetQoSList();
void FreeQoSList();
int CommitChangesToAdapterList();

// By the name of a virtual port; null when it is not in the model.
vPortList* GetVirtualPortList(const base::Wwn& port_name);
QoSvPortEntry* GetVirtualPort(const base::Wwn& port_name);
vPortList* GetPhysicalPortList(const base::Wwn& physical_name);

// What is left for ports that are enabled and not locked; nothing when the locked ones have too much already.
std::optional<int> CalculateRemainingPercentageBW(const vPortList& list);
int GetTotalPercentageBW(const vPortList& list);
int GetLockedPercentBw(const vPortList& list);
int GetUnlockedPercentBw(const vPortList& list);
int GetMaxQoSBandWidthValue(const base::Wwn& port_name);  // the largest share that it can be given

// In the model alone. 0, 374 for a port with a priority, 376, 378.
int SetPercentBwFor(QoSvPortEntry& port, vPortList& list, i16 share);
int SetQoSValType(QoSvPortEntry& port, vPortList& list, i16 share);  // takes nothing from the others

// Gives a virtual port a type and value, and all its neighbours the type. 0; 10 not in the model, 374 no such
// type, 375 no such priority, 376 no percentage, 378 does not fit.
int ValidateQoSTypeAndValue(const base::Wwn& port_name, i16 type, i16 value);

// In Gb/s: what the line of a port of this speed carries, and a share of it.
float GetQoSMaxLineRate(u32 port_speed);
float PercentageToSpeed(i16 share, u32 port_speed);
i16 SpeedToPercentage(float speed, u32 port_speed);  // negative when it is far too much

// A port's settings in words: "[Priority]", "[High]" or "[4.25 Gbps]", "[Locked]".
std::string GetAdapterQoSType(i16 type);
std::string GetAdapterQoSValue(i16 type, i16 bandwidth_type, i16 value, u32 port_speed);
std::string GetAdapterLock(i16 lock);
std::string GetAdapterEnable(i16 enable);

// QOS_BY_BANDWIDTH when one of its virtual ports has that, else the type of the last; 8 without a port.
int CheckVirtualPortsQoSType(const SDMDevice* port);

// For the build of the lists: shares that exceed 100 percent together are worked out anew. 0, 8 without a
// port.
int AddjustVirtualPortsQoS(const SDMDevice* port);
