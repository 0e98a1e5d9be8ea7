#include "fc/fabric/topology/values.h"

#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/os.h"
#include "core/runtime/text.h"
#include "fc/fabric/switch/commands.h"
#include "fc/fabric/topology/words.h"
#include "port/info/aliases.h"
#include "port/targets/lookup.h"

namespace {

EndValues of_own_port(const SDMDevice& port) {
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    EndValues values;
    values.form = EndValues::kOwnPort;
    values.kind = "Initiator";
    values.node_name = base::to_text(port.node());
    values.port_name = base::to_text(port.port());
    values.vendor = base::field_text(node.Manufacturer);
    values.model = model_text(port);
    values.serial_number = GetAdapterSerialNo(&port);
    values.alias = GetAdapterAlias(port, Alias::Adapter);
    values.port_alias = GetAdapterAlias(port, Alias::Port);
    values.driver = CleanStr(base::field_text(node.DriverVersion));
    values.firmware = CleanStr(base::field_text(node.FirmwareVersion));
    values.device_count = std::to_string(GetDiscTargetCount(port));
    values.host = OSSGetHostName();
    return values;
}

EndValues of_target(const InterConnectAttachedPort& attached) {
    const SDMTarget* target = FindTarget(attached.node_name, attached.port_name);
    EndValues values;
    values.form = EndValues::kTarget;
    values.kind = attached.device_type == attached.kTape ? "Tape" : "Target";
    values.node_name = base::to_text(attached.node_name);
    values.port_name = base::to_text(attached.port_name);
    values.vendor = target ? base::field_text(target->TargetVendorID) : attached.vendor;
    values.product = target ? base::field_text(target->TargetProductID) : attached.product;
    values.revision = target ? base::field_text(target->TargetRevision) : attached.revision;
    values.serial_number = target ? target->SerialNumber : attached.serial_number;
    return values;
}

}  // namespace

ElementValues values_of(const InterConnectElement& element) {
    ElementValues values;
    values.type = word_for(kElementTypes, element.type);
    values.name = base::to_text(element.name);
    values.domain = base::format("%d (0x%x)", element.domain_id, element.domain_id);
    values.management_id = std::to_string(element.management_id);
    values.port_count = std::to_string(element.port_count());
    values.beacon = word_for(kBeaconStates, element.beacon);
    values.address = GetSwitchIP(element);
    if (!values.address) return values;

    const auto login = stored_login(*values.address);
    const SwitchInfoRecord told = login ? GetSwitchAttributes(*login) : SwitchInfoRecord{};
    values.model = told.model;
    values.symbolic_name = told.symbolic_name;
    values.serial_number = told.serial_number;
    values.mac = told.mac_address;
    values.firmware = told.firmware_version;
    return values;
}

EndValues values_of(const InterConnectAttachedPort& attached, const InterConnectElement& element,
                    const InterConnectPort& port) {
    if (attached.device_type != attached.kNoTarget) return of_target(attached);
    if (const SDMDevice* own = FindSDMAPIAdapterByWWPN(attached.port_name)) return of_own_port(*own);
    EndValues values;
    values.port_name = base::to_text(attached.port_name);
    if (element.is_of_fabric() && port.type == kEPort)
        values.kind = "ISL";
    else
        values.kind =
            !element.is_of_fabric() || has_makers_prefix(attached.port_name) ? "Initiator" : "Target";
    return values;
}

EndValues values_of(const InterConnectElement& adapter, const InterConnectPort& its_port) {
    if (const SDMDevice* own = FindSDMAPIAdapterByWWPN(its_port.port_name)) return of_own_port(*own);
    EndValues values;
    values.node_name = base::to_text(its_port.node_name);
    values.port_name = base::to_text(its_port.port_name);
    values.serial_number = adapter.serial_number;
    return values;
}
