/*
 * Changes single settings of the model's entries and answers questions about them. Most steps that
 * take pointers first check by address that list and port are the model's own, then set a flag and
 * let CalculateRemainingPercentageBW() judge the locked shares. Nothing is rolled back here when
 * that judgement fails. GetRemainingPercentageBW() is the exception that reads the records, so it
 * sees model changes only after a commit.
 */
#include "core/model/qos_nodes.h"

#include <algorithm>

#include "base/cli_status.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/log.h"

namespace {

bool has_qos(const QoSvPortEntry* port) { return port && port->vPortId < kVirtualPortsWithQoS; }

bool in_model(const QoSvPortEntry* port, const vPortList* list) {
    return IsVirtualListValid(list) && IsVirtualPortValid(port);
}

// The flag is set before the check, since the sum must include this port, and it stays set on
// failure. Unlocking fails as well when the other locked shares alone are too large.
int set_lock(QoSvPortEntry& port, const vPortList& list, bool locked) {
    port.QoSSettingLock = locked;
    return CalculateRemainingPercentageBW(list) ? kSuccess : kQosLimitExceeded;
}

// Does not ask whether the entry is the model's own, so it works on a copy, too. Enabling comes
// first because only enabled ports count in the locked sum.
int enable_with_lock(QoSvPortEntry* port, const vPortList* list, bool locked) {
    if (!has_qos(port) || !list) return kQosUpdateFailed;
    port->QoSSettingEnable = 1;
    return set_lock(*port, *list, locked);
}

}  // namespace

// The name is read through the pointer, so one kept from before FreeQoSList() must not be passed.
bool IsVirtualListValid(const vPortList* list) { return list && list == GetPhysicalPortList(list->WWPN); }
bool IsVirtualPortValid(const QoSvPortEntry* port) { return port && port == GetVirtualPort(port->WWPN); }

// The look-up returns an address inside the model's vector, so the distance from its start is the
// index.
int GetVirtualPortListIndex(const base::Wwn& port_name) {
    const vPortList* list = GetVirtualPortList(port_name);
    return list ? static_cast<int>(list - GetQoSList().data()) : -1;
}

int GetVirtualPortIndex(const base::Wwn& port_name) {
    const vPortList* list = GetVirtualPortList(port_name);
    return list ? static_cast<int>(GetVirtualPort(port_name) - list->ports.data()) : -1;
}

// A name that is known under another id gives -1, as an unknown name does.
int FindTargetVirtualList(const QoSvPortEntry& port) {
    const QoSvPortEntry* known = GetVirtualPort(port.WWPN);
    return known && known->vPortId == port.vPortId ? GetVirtualPortListIndex(port.WWPN) : -1;
}

// Changes this entry alone; the list and the neighbours keep their type. It has to come before
// SetPriority(), which refuses a port of another type.
int SetQosType(QoSvPortEntry& port, i16 type) {
    if (type != QOS_BY_PRIORITY && type != QOS_BY_BANDWIDTH) return kQosTypeInvalid;
    port.QoSType = type;
    return kSuccess;
}

int SetBwType(QoSvPortEntry& port, i16 bandwidth_type) {
    if (bandwidth_type != kAsPercent && bandwidth_type != kAsRate) return kQosTypeInvalid;
    port.QoSBwType = bandwidth_type;
    return kSuccess;
}

int SetPriority(QoSvPortEntry& port, i16 level) {
    if (port.QoSType != QOS_BY_PRIORITY) return kQosTypeInvalid;
    if (!is_priority(level)) return kQosPriorityInvalid;
    port.QoSVal = level;
    return kSuccess;
}

// The locked shares are not compared: with 60 locked, a limit of 50 is accepted, and
// CalculateRemainingPercentageBW() then returns nothing.
int SetMaxPercentageBW(vPortList& list, i16 most) {
    if (most < 0 || most > MAX_BW_PERCENTAGE) return kQosPercentInvalid;
    list.MaxPercentageBW = most;
    return kSuccess;
}

int LockVirtualPort(QoSvPortEntry* port, const vPortList* list) {
    return in_model(port, list) ? set_lock(*port, *list, true) : kNoSuchQosPort;
}

int UnlockVirtualPort(QoSvPortEntry* port, const vPortList* list) {
    return in_model(port, list) ? set_lock(*port, *list, false) : kNoSuchQosPort;
}

int LockAndEnableVirtualPort(QoSvPortEntry* port, const vPortList* list) {
    return enable_with_lock(port, list, true);
}

int UnlockAndEnableVirtualPort(QoSvPortEntry* port, const vPortList* list) {
    return enable_with_lock(port, list, false);
}

int EnableVirtualPort(QoSvPortEntry* port, const vPortList* list) {
    if (!in_model(port, list)) return kNoSuchQosPort;
    if (!has_qos(port)) return kQosDisabled;
    // An enabled port keeps its value unchecked.
    if (port->QoSSettingEnable) {
        VTCXLogMessage(kDebug, "EnableVirtualPort: Port %s is already enabled",
                       base::to_text(port->WWPN).c_str());
        return kSuccess;
    }
    // Set before the type is looked at, so the port stays enabled when kQosTypeInvalid is
    // returned.
    port->QoSSettingEnable = 1;
    if (port->QoSType == QOS_BY_PRIORITY)
        return is_priority(port->QoSVal) ? kSuccess : SetPriority(*port, kLowPriority);
    if (port->QoSType != QOS_BY_BANDWIDTH) return kQosTypeInvalid;
    // A locked share counts again from now on: 30 beside another 80 locked makes 110, and this
    // port falls to 0.
    if (!CalculateRemainingPercentageBW(*list)) port->QoSVal = 0;
    return kSuccess;
}

// Share and lock stay, and CalculateRemainingPercentageBW() keeps the share reserved.
int DisableVirtualPort(QoSvPortEntry* port, const vPortList* list) {
    if (!in_model(port, list)) return kNoSuchQosPort;
    port->QoSSettingEnable = 0;
    return kSuccess;
}

// A null port counts as locked, and in the next method as disabled.
bool IsVirtualPortLocked(const QoSvPortEntry* port) { return !has_qos(port) || port->QoSSettingLock; }
bool IsVirtualPortEnabled(const QoSvPortEntry* port) { return has_qos(port) && port->QoSSettingEnable; }

int GetNumOfUnlockedPorts(const vPortList& list) {
    return static_cast<int>(std::ranges::count(list.ports, 0, &QoSvPortEntry::QoSSettingLock));
}

int GetNumOfLockedPorts(const vPortList& list) {
    return static_cast<int>(list.ports.size()) - GetNumOfUnlockedPorts(list);
}

// Disabled ports count, too. Of four ports with one of the others locked, the result is 2.
int GetUnlockedReservedPercentBw(const QoSvPortEntry& port, const vPortList& list) {
    return static_cast<int>(std::ranges::count_if(list.ports, [&](const QoSvPortEntry& other) {
        return !other.QoSSettingLock && other.WWPN != port.WWPN;
    }));
}

// Unlike the sum in the model, this ignores disabled shares and does not go below 0: 70 and 50
// locked leave 0, not -20.
int GetRemainingPercentageBW(const SDMDevice* port) {
    if (!port) return kHbaNotFound;
    int remaining = MAX_BW_PERCENTAGE;
    for (const SDMDevice* own : virtual_ports_of(*port))
        if (own->QoSType == QOS_BY_BANDWIDTH && own->QoSSettingLock && own->QoSSettingEnable)
            remaining -= own->QoSVal;
    return std::max(remaining, 0);
}

void PrintQoSList() {
    for (const vPortList& list : GetQoSList()) {
        VTCXLogMessage(kDebug, "PrintQoSList: Physical port %s", base::to_text(list.WWPN).c_str());
        for (const QoSvPortEntry& port : list.ports)
            VTCXLogMessage(kDebug, "PrintQoSList: vPort %d %s", port.vPortId,
                           base::to_text(port.WWPN).c_str());
    }
}
