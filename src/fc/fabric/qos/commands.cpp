#include "fc/fabric/qos/commands.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "fc/fabric/virtual/fabrics.h"
#include "fc/fabric/virtual/ports.h"
#include "port/walk/told.h"
#include "report/xml.h"

namespace {

int carry_out(UservPortQoSParameters request) {
    if (const int status = ValidateQoSvPortUpdateOptions(request)) return status;
    const i16 value = request.type == kNotGiven ? kNotGiven : static_cast<i16>(request.value);
    SDMDevice& own = *FindAdapterInAdapterListByWWN(base::Wwn(request.WWPN));
    return SetvPortQoS(own, request.type, request.lock, request.enable, value);
}

Told outcome_of(int status, const UservPortQoSParameters& request) {
    const base::Wwn name(request.WWPN);
    const std::string port = base::to_text(name);
    switch (status) {
        case kSuccess:
            return {status, "Successfully updated QoS Settings for vPort WWPN: " + port};
        case kVportNameInvalid:
            return {status, "Specified WWPN=" + port + " is not a virtual port!"};
        case kVportNotFound:
            return {status, "Unable to find maching vPort " + port + "!"};
        case kVportLocked:
            return {status, "Unable to update vPort " + port + ".  The selected vPort is currently locked!"};
        case kQosSpeedInvalid:
            return {
                status,
                base::format(
                    "Unable to update vPort %s.  The new QoS bandwidth speed (%.02f %s) is out of range!",
                    port.c_str(), request.value, request.speed_unit == QOS_BW_SPEED_MBPS ? "Mbps" : "Gbps")};
        case kQosDisabled:
            return {status, "QoS is unsupported with vPort " + port + "!"};
        case kQosEnableFailed:
        case kQosLockFailed:
        case kQosLimitExceeded:
            return {status, qos_failure(status, name)};
        default:
            return {kQosUpdateFailed, qos_failure(kQosUpdateFailed, name)};
    }
}

bool ends_the_run(int status) {
    return status == kVportNameInvalid || status == kVportNotFound || status == kQosSpeedInvalid ||
           status == kQosLimitExceeded;
}

std::string no_such_fabric(int id) { return base::format("Virtual Fabric %d does not exist!", id); }

const char* PrintPriorityLevel(i16 value) {
    return value == kHighPriority     ? "[High]"
           : value == kMediumPriority ? "[Medium]"
           : value == kLowPriority    ? "[Low]"
                                      : "[Unspecified]";
}
const char* PrintBwType(i16 type) {
    return type == kAsPercent ? "[Percent]" : type == kAsRate ? "[Rate]" : "[Unspecified]";
}
// Both are spelt as scripts know them.
const char* PrintLock(i16 lock) { return lock ? "[QoSSettingLock]" : "[Unlocked]"; }
const char* PrintEnable(i16 enable) { return enable ? "[QoSSettingEnable]" : "[Diabled]"; }

std::string settings_of(const QoSvPortEntry& port) {
    if (port.QoSType == QOS_BY_PRIORITY)
        return base::format("[Priority] %s %s", PrintPriorityLevel(port.QoSVal),
                            PrintEnable(port.QoSSettingEnable));
    if (port.QoSType != QOS_BY_BANDWIDTH) return "";
    const std::string share =
        port.QoSBwType == kAsPercent ? base::format("[%d%%]", port.QoSVal)
        : port.QoSBwType == kAsRate
            ? base::format("[%1.02f Gbps]", PercentageToSpeed(port.QoSVal, port.PortSpeed))
            : "[X]";
    return base::format("[BW] %s %s %s %s", PrintBwType(port.QoSBwType), share.c_str(),
                        PrintEnable(port.QoSSettingEnable), PrintLock(port.QoSSettingLock));
}

void show(const QoSvPortEntry& port) {
    const std::string name = base::to_text(port.WWPN);
    const bool hides_lock = port.QoSType == QOS_BY_PRIORITY && port.QoSSettingLock;  // only a share names it
    if (command.xml())
        xml_line("\t<VirtualPort Id=\"%d\" WWPN=\"%s\" QoS=\"%s\" Enabled=\"%d\" Locked=\"%d\"/>",
                 port.vPortId, name.c_str(), settings_of(port).c_str(), port.QoSSettingEnable,
                 port.QoSSettingLock);
    else
        dkmoPrint(base::format("vPort %d: %s", port.vPortId, name.c_str()) + GetVirtualPortStr(port) +
                  (hides_lock ? std::string(" ") + PrintLock(port.QoSSettingLock) : ""));
}

}  // namespace

std::string GetVirtualPortStr(const QoSvPortEntry& port) {
    const std::string line = " " + settings_of(port);
    if (port.QoSType != QOS_BY_BANDWIDTH) return line;
    const std::string bar(static_cast<std::size_t>(std::max(0, (port.QoSVal + 1) / 2)), '\xFE');
    return (line + "\n    " + bar).substr(0, 255);
}

// The status of the last request that failed.
int UpdateVirtualPorts(std::span<const UservPortQoSParameters> requests) {
    const PortBlocks document;
    int status = kSuccess;
    for (const UservPortQoSParameters& request : requests) {
        const Told told = outcome_of(carry_out(request), request);
        if (command.xml())
            document.add(nullptr, told);
        else
            dkmoPrint(told.text);  // whole: one of them is longer than messages are
        if (told.status() != kSuccess) status = told.status();
        if (ends_the_run(told.status())) break;
    }
    return status;
}

int UpdateVirtualFabrics(const SDMDevice& port, std::span<const FabricPriority> requests) {
    const PortBlocks document;
    const XmlPort element(&port);
    for (const auto [id, priority] : requests) {
        { const XmlVirtualFabric named(id); }
        if (!DoesVSANExist(id)) {
            report_in_place({kVfabricNotFound, no_such_fabric(id)});
            return kVfabricNotFound;
        }
        if (const int status = AddUserVSANParameters(id, priority, {}, kSetFabricPriority)) return status;
        report_in_place({kSuccess,
                         base::format("VF QoS Priority Settings completed with good status for VF %d", id),
                         true});
    }
    return kSuccess;
}

int show_virtual_port_qos(const SDMDevice& port, const std::optional<base::Wwn>& name, i16 view) {
    if (!IsQoSSupportedDevice(port.DeviceChipProperty.DeviceID)) return report_unsupported_feature(port);
    const XmlDocument document;
    const XmlPort element(&port);
    bool shown = false;
    for (const SDMDevice* own : virtual_ports_of(port)) {
        const QoSvPortEntry* node = GetVirtualPort(own->port());
        if (!node || (name && *name != own->port())) continue;
        QoSvPortEntry viewed = *node;
        viewed.QoSBwType = view;
        show(viewed);
        shown = true;
    }
    if (shown) return kSuccess;
    return name ? report(kVportNone, no_such_virtual_port(*name, port.DeviceNumber))
                : report_no_virtual_ports(port);
}

int show_fabric_qos(const SDMDevice& port, std::optional<int> id) {
    const XmlDocument document;
    const XmlPort element(&port);
    if (id && !DoesVSANExist(*id)) return report(kVfabricNotFound, no_such_fabric(*id));
    id ? PrintVSANInfo(*find_fabric(*id)) : ListAllvSANs();
    return kSuccess;
}
