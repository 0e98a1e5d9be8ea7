/*
 * Divides a physical port's bandwidth, or hands out priorities, among its virtual ports. The first
 * look-up copies the records of capable ports into masterList; changes are tried on that model, or
 * on a copy of one of its lists, and reach the records through CommitChangesToAdapterList().
 * ValidateQoSTypeAndValue() takes one port along this whole path, and AddjustVirtualPortsQoS()
 * sends the ports along it whose shares pass 100 together. Pointers into the model end with
 * FreeQoSList(), those to entries already when ValidateQoSTypeAndValue() replaces their list.
 */
#include "core/model/qos.h"

#include <algorithm>
#include <cmath>

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/model/qos_flags.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"

namespace {

std::vector<vPortList> masterList;
const AnewInChildren anew(masterList);

// Lock and enable come from the alias file where it has them, the rest from the record. QoSBwType
// starts as 0, neither percent nor rate, which GetAdapterQoSValue() shows as percent.
vPortList model_of(const SDMDevice& physical) {
    vPortList list{physical.port(), physical.QoSType, {}};
    for (const SDMDevice* port : virtual_ports_of(physical))
        if (IsQoSSupportedDevice(port->DeviceChipProperty.DeviceID))
            list.ports.push_back({port->port(), port->QoSType, 0, port->QoSVal, GetQoSLockState(*port),
                                  GetQoSEnableState(*port), GetVirtualPortID(*port), speed_of(*port)});
    return list;
}

template <typename Counts>
int sum_of_shares(const vPortList& list, Counts counts) {
    int sum = 0;
    for (const QoSvPortEntry& port : list.ports)
        if (counts(port)) sum += port.QoSVal;
    return sum;
}

// Lowers the shares of the others by a fraction, then one by one until `share` fits.
void StealPercentFromOthers(const QoSvPortEntry& port, vPortList& list, int share, float fraction) {
    int total = share;
    for (QoSvPortEntry& other : list.ports) {
        // Compared by address, so `port` must be the list's own element; a copy would lose part of
        // its own share here.
        if (&other == &port) continue;
        // The fraction can be above 1, hence the floor of 0: a port with 60 beside one with 40
        // that asks for 80 gets 80 / 40 = 2.
        if (!other.QoSSettingLock && other.QoSSettingEnable && other.QoSVal > 0)
            other.QoSVal = static_cast<i16>(
                std::max(0.0f, std::round((1 - fraction) * static_cast<float>(other.QoSVal))));
        total += other.QoSVal;
    }
    // Rounding can leave the sum too high: three others of 33 and a share of 50 give 3 * 17 + 50 =
    // 101, so the first one drops to 16. Disabled ports give here, too. A round that lowers
    // nothing ends the loop, since only locked or empty shares are left.
    for (bool lowered = true; total > list.MaxPercentageBW && lowered;) {
        lowered = false;
        for (QoSvPortEntry& other : list.ports) {
            if (&other == &port || other.QoSSettingLock || other.QoSVal <= 0 || total <= list.MaxPercentageBW)
                continue;
            --other.QoSVal;
            --total;
            lowered = true;
        }
    }
}

}  // namespace

// A disabled port's share stays reserved and is subtracted once, even when it is locked as well.
// The result can be negative: 80 locked and 30 disabled leave -10. Only the locked sum is held
// against the limit.
std::optional<int> CalculateRemainingPercentageBW(const vPortList& list) {
    int locked = sum_of_shares(
        list, [](const QoSvPortEntry& port) { return port.QoSSettingEnable && port.QoSSettingLock; });
    int disabled = sum_of_shares(list, [](const QoSvPortEntry& port) { return !port.QoSSettingEnable; });
    if (locked <= list.MaxPercentageBW) return list.MaxPercentageBW - locked - disabled;
    VTCXLogMessage(kDebug, "CalculateRemainingPercentageBW: Percentage overflow: %d", locked);
    return std::nullopt;
}

int GetTotalPercentageBW(const vPortList& list) {
    return sum_of_shares(list, [](const QoSvPortEntry&) { return true; });
}

// Counts locked ports that are disabled, too, unlike the locked sum in
// CalculateRemainingPercentageBW().
int GetLockedPercentBw(const vPortList& list) {
    return sum_of_shares(list, [](const QoSvPortEntry& port) { return port.QoSSettingLock; });
}

int GetUnlockedPercentBw(const vPortList& list) {
    return GetTotalPercentageBW(list) - GetLockedPercentBw(list);
}

int GetMaxQoSBandWidthValue(const base::Wwn& port_name) {
    vPortList* list = GetVirtualPortList(port_name);
    if (!list) {
        VTCXLogMessage(kDebug, "GetMaxQoSBandWidthValue: Detected an invalid vPort or vPort List");
        return 0;
    }
    // This stays in the model, so a lower limit from SetMaxPercentageBW() does not outlast the
    // call.
    list->MaxPercentageBW = MAX_BW_PERCENTAGE;
    return CalculateRemainingPercentageBW(*list).value_or(MAX_BW_PERCENTAGE - GetLockedPercentBw(*list));
}

int SetQoSValType(QoSvPortEntry& port, vPortList& list, i16 share) {
    if (share < 0 || share > MAX_BW_PERCENTAGE) return kQosPercentInvalid;
    if (port.QoSType != QOS_BY_BANDWIDTH) return kQosTypeInvalid;
    // The new value must be in the list for the check; `share` holds the old one meanwhile, so
    // that it can be put back.
    std::swap(port.QoSVal, share);
    if (CalculateRemainingPercentageBW(list)) return 0;
    port.QoSVal = share;  // a locked port must not take more than there is
    return kQosLimitExceeded;
}

int SetPercentBwFor(QoSvPortEntry& port, vPortList& list, i16 share) {
    if (share < 0) return kQosPercentInvalid;
    if (port.QoSType != QOS_BY_BANDWIDTH) return kQosTypeInvalid;
    // A smaller share needs nothing from the others and goes straight to SetQoSValType().
    if (share >= port.QoSVal) {
        auto remaining = CalculateRemainingPercentageBW(list);
        if (!remaining || share > *remaining) {
            VTCXLogMessage(kDebug, "SetPercentBwFor: Percentage overflow error");
            return kQosLimitExceeded;
        }
        // A port with 0 beside two of 40 asks for 60: 100 remain, 100 - 80 = 20 are free, and the
        // others have 100 - 0 - 20 = 80. Both lose (60 - 20) / 80, one half, and keep 20.
        int free = *remaining - GetUnlockedPercentBw(list);
        int others = *remaining - port.QoSVal - free;
        if (share > free)
            StealPercentFromOthers(
                port, list, share,
                others ? static_cast<float>(share - free) / static_cast<float>(others) : 0);
    }
    return SetQoSValType(port, list, share);
}

float GetQoSMaxLineRate(u32 port_speed) {
    constexpr struct {
        u32 port_speed;
        float rate;
    } kLineRates[] = {{1, 1.0625f}, {2, 2.125f}, {4, 4.25f}, {8, 8.5f}, {10, 10.52f}, {16, 14.025f}};
    for (const auto& row : kLineRates)
        if (row.port_speed == port_speed) return row.rate;
    // Every speed that is not in the table, 0 included, gets this rate.
    return 21.04f;
}

float PercentageToSpeed(i16 share, u32 port_speed) {
    float speed = static_cast<float>(share) * GetQoSMaxLineRate(port_speed) / 100;
    return speed < 1 ? speed * 1024 / 1000 : speed;
}

// Cuts off fractions: 1 Gb/s at speed 8 is 11.76 and gives 11. What an i16 cannot hold, or is no
// number, becomes INT16_MIN, which the setters refuse as negative.
i16 SpeedToPercentage(float speed, u32 port_speed) {
    const double share = static_cast<double>(speed) / GetQoSMaxLineRate(port_speed) * 100;
    return share > INT16_MIN && share <= INT16_MAX ? static_cast<i16>(share) : i16{INT16_MIN};
}

std::string GetAdapterQoSType(i16 type) {
    return type == QOS_BY_BANDWIDTH  ? "[Bandwidth]"
           : type == QOS_BY_PRIORITY ? "[Priority]"
                                     : "[Unspecified]";
}

std::string GetAdapterQoSValue(i16 type, i16 bandwidth_type, i16 value, u32 port_speed) {
    // Every value other than 1 and 3 reads as high, also one that is no level.
    if (type == QOS_BY_PRIORITY) return value == 1 ? "[Low]" : value == 3 ? "[Medium]" : "[High]";
    if (type != QOS_BY_BANDWIDTH) return "[Unspecified]";
    if (bandwidth_type != kAsRate) return base::format("[%d%%]", value);
    float speed = PercentageToSpeed(value, port_speed);
    return speed != 0 && speed < 1 ? base::format("[%01.02f Mbps]", speed * 1000)
                                   : base::format("[%01.02f Gbps]", speed);
}

std::string GetAdapterLock(i16 lock) { return lock ? "[Locked]" : "[Unlocked]"; }
std::string GetAdapterEnable(i16 enable) { return enable ? "[Enabled]" : "[Disabled]"; }

// An empty list counts as not built, so without a capable port each call walks the ports again.
std::vector<vPortList>& GetQoSList() {
    if (masterList.empty())
        for (const auto& port : GetMyDeviceList())
            if (port->DeviceNodeProperty.InterfaceType == kPhysicalInterface &&
                IsQoSSupportedDevice(port->DeviceChipProperty.DeviceID))
                masterList.push_back(model_of(*port));
    return masterList;
}

void FreeQoSList() { masterList.clear(); }

vPortList* GetVirtualPortList(const base::Wwn& port_name) {
    for (vPortList& list : GetQoSList())
        if (std::ranges::count(list.ports, port_name, &QoSvPortEntry::WWPN)) return &list;
    return nullptr;
}

// The search cannot fail, because the list was chosen for having this name.
QoSvPortEntry* GetVirtualPort(const base::Wwn& port_name) {
    vPortList* list = GetVirtualPortList(port_name);
    return list ? &*std::ranges::find(list->ports, port_name, &QoSvPortEntry::WWPN) : nullptr;
}

vPortList* GetPhysicalPortList(const base::Wwn& physical_name) {
    const auto list = std::ranges::find(GetQoSList(), physical_name, &vPortList::WWPN);
    return list == masterList.end() ? nullptr : &*list;
}

// Reads masterList directly: when no model has been built there is nothing to commit, and none is
// built for it. Ports that have left the adapter list are skipped.
int CommitChangesToAdapterList() {
    for (const vPortList& list : masterList) {
        if (SDMDevice* physical = FindAdapterInAdapterListByWWN(list.WWPN)) {
            physical->QoSType = list.QoSType;
            physical->QoSVal = list.QoSType == QOS_BY_PRIORITY;
        }
        for (const QoSvPortEntry& port : list.ports) {
            SDMDevice* entry = FindAdapterInAdapterListByWWN(port.WWPN);
            if (!entry) continue;
            entry->QoSSettingEnable = port.QoSSettingEnable;
            entry->QoSSettingLock = port.QoSSettingLock;
            entry->QoSType = port.QoSType;
            entry->QoSBwType = port.QoSBwType;
            // A neighbour that was switched to priority still has its percentage in the model; 40,
            // say, goes into the record as 1.
            entry->QoSVal = port.QoSType == QOS_BY_PRIORITY && !is_priority(port.QoSVal) ? 1 : port.QoSVal;
        }
    }
    return 0;
}

// Type -1 means that no change is wanted. Otherwise the first list with this port is changed as a
// whole or not at all.
int ValidateQoSTypeAndValue(const base::Wwn& port_name, i16 type, i16 value) {
    if (type == -1) return 0;
    for (vPortList& list : GetQoSList()) {
        // All steps work on this copy, so every early return leaves model and records as they
        // were.
        vPortList wanted = list;
        auto port = std::find_if(wanted.ports.begin(), wanted.ports.end(),
                                 [&](const QoSvPortEntry& entry) { return entry.WWPN == port_name; });
        if (port == wanted.ports.end()) continue;

        if (type != QOS_BY_PRIORITY && type != QOS_BY_BANDWIDTH) return kQosTypeInvalid;
        wanted.QoSType = type;
        for (QoSvPortEntry& entry : wanted.ports) entry.QoSType = type;
        if (type == QOS_BY_PRIORITY) {
            if (!is_priority(value)) return kQosPriorityInvalid;
            port->QoSVal = value;
        } else {
            for (QoSvPortEntry& entry : wanted.ports) entry.QoSBwType = kAsPercent;
            // What it has had is free for it, also when it was locked or disabled until now.
            const auto flags = std::pair(port->QoSSettingLock, port->QoSSettingEnable);
            std::tie(port->QoSSettingLock, port->QoSSettingEnable) = std::pair(0, 1);
            if (int status = SetPercentBwFor(*port, wanted, value)) return status;
            std::tie(port->QoSSettingLock, port->QoSSettingEnable) = flags;
            // The check has to come again with the real flags: a locked port lowered from 80 to 60
            // beside another with 50 locked passes while it counts as unlocked, but makes 110 now.
            if (!CalculateRemainingPercentageBW(wanted)) return kQosLimitExceeded;
        }
        list = std::move(wanted);
        return CommitChangesToAdapterList();
    }
    return kNoSuchQosPort;
}

// The first bandwidth type found sticks. Without virtual ports, or on a chip without QoS for them,
// the answer is priority.
int CheckVirtualPortsQoSType(const SDMDevice* port) {
    if (!port) return kHbaNotFound;
    int type = QOS_BY_PRIORITY;
    if (chip_of(*port).virtual_port_qos)
        for (const SDMDevice* own : virtual_ports_of(*port))
            if (type != QOS_BY_BANDWIDTH) type = own->QoSType;
    return type;
}

// Ports keep their shares in list order while the running total is within 100. With 60, 30 and 30,
// all unlocked, and the model not yet built, the third makes 120 and asks anew from 0: 10 are
// free, the others lose 20 / 90 and end with 47 and 23.
int AddjustVirtualPortsQoS(const SDMDevice* port) {
    if (!port) return kHbaNotFound;
    if (CheckVirtualPortsQoSType(port) != QOS_BY_BANDWIDTH) return 0;

    int total = 0;
    for (SDMDevice* own : virtual_ports_of(*port)) {
        if (GetVirtualPortID(*own) >= kVirtualPortsWithQoS || own->QoSSettingEnable != 1) continue;
        i16 share = own->QoSVal;
        total += share;
        if (total <= MAX_BW_PERCENTAGE) continue;
        // From here on each port gives its share back and asks for it again.
        own->QoSType = QOS_BY_BANDWIDTH;
        // Must precede the call, which may build the model from this record. When the call refuses
        // the share, the record keeps the 0.
        if (share > 1) own->QoSVal = 0;
        ValidateQoSTypeAndValue(own->port(), QOS_BY_BANDWIDTH, share);
    }
    return 0;
}
