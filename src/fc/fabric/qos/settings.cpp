#include "fc/fabric/qos/settings.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "fc/fabric/virtual/marks.h"

namespace {

std::optional<i16> percentage_of(const UservPortQoSParameters& request, const SDMDevice& port,
                                 const SDMDevice& physical) {
    if (request.value < 0 ||
        (request.speed_unit != QOS_BW_SPEED_GBPS && request.speed_unit != QOS_BW_SPEED_MBPS))
        return std::nullopt;
    const float speed = request.speed_unit == QOS_BW_SPEED_MBPS ? request.value / 1024 : request.value;
    // There and back again would lose a point.
    if (port.QoSType == QOS_BY_BANDWIDTH && speed == PercentageToSpeed(port.QoSVal, speed_of(physical)))
        return port.QoSVal;
    const i16 share = SpeedToPercentage(speed, speed_of(port));
    return share >= 0 && share <= MAX_BW_PERCENTAGE ? std::optional(share) : std::nullopt;
}

// What a port had while it was disabled need not fit any more.
bool has_valid_value(const SDMDevice& port) {
    if (port.QoSType == QOS_BY_PRIORITY) return is_priority(port.QoSVal);
    const vPortList* list = GetVirtualPortList(port.port());
    return !list || GetTotalPercentageBW(*list) <= MAX_BW_PERCENTAGE;
}

int store_value(SDMDevice& port, i16 type, i16 value) {
    port.QoSType = type;
    port.QoSVal = value;
    if (QoSvPortEntry* node = GetVirtualPort(port.port())) {
        node->QoSType = type;
        node->QoSVal = value;
    }
    return UpdatevPortQoSTypeAndValue(port, type, value);
}

bool stays_disabled(const SDMDevice& port, i16 enable) {
    if (enable > 0 || GetQoSEnableState(port)) return false;
    VTCXLogMessage(kDebug, "SetvPortQoS: QoS settings is currently disabled with selected virtual port %d",
                   GetVirtualPortID(port));
    return true;
}

}  // namespace

int ValidateQoSvPortUpdateOptions(UservPortQoSParameters& request) {
    const SDMDevice* port = FindDeviceInDeviceListByDeviceWWPN(request.WWPN);
    if (port && !isVirtualPortHBA(*port)) return kVportNameInvalid;
    if (!port || !port->PhysicalPort || !port->PhysicalPort->HasAnswered) return kVportNotFound;
    if (GetVirtualPortID(*port) > kVirtualPortsWithQoS)
        return kQosDisabled;  // lets one more pass than the model counts
    if (request.type == kNotGiven) return kSuccess;

    if (request.type == QOS_BY_BANDWIDTH && request.bandwidth_type == kAsRate) {
        const std::optional<i16> share = percentage_of(request, *port, *port->PhysicalPort);
        if (!share) return kQosSpeedInvalid;
        request.value = *share;
        request.bandwidth_type = kAsPercent;
    }
    if (!(request.value >= 0 && request.value <= INT16_MAX)) return kQosPercentInvalid;
    if (GetQoSLockState(*port) && request.lock != 0) return kVportLocked;
    if (stays_disabled(*port, request.enable)) return kQosDisabled;  // before its neighbours give anything up
    return ValidateQoSTypeAndValue(port->port(), request.type, static_cast<i16>(request.value));
}

int SetvPortQoS(SDMDevice& port, i16 type, i16 lock, i16 enable, i16 value) {
    if (stays_disabled(port, enable)) return kQosDisabled;
    if (type == kNotGiven && lock == kNotGiven && enable == kNotGiven) return -1;
    const bool was_locked = GetQoSLockState(port), was_enabled = GetQoSEnableState(port);
    if (lock != kNotGiven && (lock != 0) != was_locked)
        if (const int status = SetQoSLockState(port, lock)) return status;
    if (enable != kNotGiven && (enable != 0) != was_enabled)
        if (const int status = SetQoSEnableState(port, enable)) return status;

    if (type != kNotGiven) return was_locked && lock != 0 ? kVportLocked : store_value(port, type, value);
    if (was_enabled || has_valid_value(port)) return kSuccess;
    return store_value(port, port.QoSType, port.QoSType == QOS_BY_PRIORITY ? kLowPriority : 0);
}

int AutoAdjustAndUpdateQoS(const SDMDevice& port, i16 type, i16 value) {
    if (value < 0) return kValueNegative;
    if (!GetVirtualPort(port.port())) {
        VTCXLogMessage(kDebug, "AutoAdjustAndUpdateQoS: Couldn't find matching hba index!");
        return -1;
    }
    if (type != QOS_BY_PRIORITY && type != QOS_BY_BANDWIDTH) return -1;
    if (type == QOS_BY_BANDWIDTH && value > MAX_BW_PERCENTAGE) return kQosPercentInvalid;
    return ValidateQoSTypeAndValue(port.port(), type, value);
}

i16 GetCurrentAdapterQoSType(const SDMDevice& port) {
    const std::vector<SDMDevice*> ports = virtual_ports_of(port);
    return ports.empty() ? QOS_BY_PRIORITY : ports[0]->QoSType;
}

bool IsQoSTypeChanged(const SDMDevice& port, i16 new_type) {
    return std::ranges::any_of(virtual_ports_of(port),
                               [&](const SDMDevice* port) { return port->QoSType != new_type; });
}

bool DetectQoSTypeInconsistenciesPerHBA(const SDMDevice& port) {
    const bool differ = IsQoSTypeChanged(port, GetCurrentAdapterQoSType(port));
    if (differ)
        VTCXLogMessage(kDebug, "DetectAndAdjustQoSInconsistenciesPerHBA: Detected QoS type inconsistency!");
    return differ;
}

std::string qos_failure(int status, const base::Wwn& name) {
    const std::string port = base::to_text(name);
    switch (status) {
        case kQosEnableFailed:
            return "Failed to update QoS enable state of vPort " + port + "!";
        case kQosLockFailed:
            return "Failed to update QoS locked state of vPort " + port + "!";
        case kQosLimitExceeded:
            return "Unable to update vPort " + port + ".  The new QoS value exceeds the maximum QoS limit!";
        default:
            return base::format(
                "Unable to set HBA QoS of vPort WWPN: %s (Error=%d).\nPossible causes are:\n"
                "    1. Incorrect/old Firmware Preload Table is loaded for the specific adapter type.\n"
                "    2. The current O/S does not support MSI-X!\n"
                "    3. Insufficient system resources to support QoS!",
                port.c_str(), status);
    }
}
