#include "fc/fabric/switch/commands.h"

#include "base/text.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/writing.h"
#include "fc/fabric/topology/words.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

constexpr Word kErrors[] = {
    {kSwitchAddressUnusable, "Error: Supplied IP address is unusable !"},
    {kSwitchNameInvalid, "Error: Value is not a valid WWN!"},
    {kSwitchLoginRejected, "Error: Login values rejected by switch !"},
    {kSwitchNoDevice, "Error: No device found at this wwn!"},
    {kSwitchConnectionDataInvalid, "Error: Supplied Connection Data is invalid!"},
    {kSwitchTimeout, "Error: Timeout waiting for response from switch!"},
    {kSwitchAnswerGarbled, "Error: Response from switch is garbled!"},
    {kSwitchNotOpened, "Error: Unable to open connection with switch!"},
    {kSwitchConnectionLost, "Error: An existing connection is no longer valid!"},
    {kAnyCode, "Error: Unable to open TCP connection (Sockets error)!"},
};

struct Line {
    const char *label, *tag;
    std::string value;
};

std::vector<Line> information(const SwitchAttributeRecord& record, bool as_xml) {
    const u32 state = record.operational_state;
    const bool reserved = !has_word(kFabricPortStates, state);
    return {
        {"Symbolic Name", "SymbolicName", record.symbolic_name},
        {"Model", "Model", record.model},
        {"World-wide Name", "WWPN", base::hex_pairs(record.wwn)},
        {"Serial Number", "SerialNumber", record.serial_number},
        {"MAC Address", "MACAddress", record.mac_address},
        {"Firmware Version", "FirmwareVersion", record.firmware_version},
        {"IP Address", "IPAddress", record.ip_address},
        {"Domain ID", "DomainID", base::format("0x%x", record.domain_id)},
        {"Port Count", "PortCount", base::format("%d", record.port_count)},
        {"Operational State", "OperationalState",
         as_xml && reserved ? "VendorSpecific/ReservedState" : word_for(kFabricPortStates, state)},
        {"Operational Status", "OperationalStatus", record.operational_status == 0 ? "Good" : "Unknown"},
    };
}

}  // namespace

SwitchInfoRecord GetSwitchAttributes(const SwitchLoginInfo& login) {
    const CoreLockGuard lock;
    SwitchInfoRecord record{};
    record.status = SwitchGetAttributes(login, &record);
    record.error = record.status ? word_for(kErrors, static_cast<u32>(record.status)) : "";
    if (record.status)
        VTCXLogMessage(kDebug, "GetSwitchAttributes: failed with error %x (%s)", record.status, record.error);
    return record;
}

std::optional<SwitchAttributeRecord> QuerySwitchInfo(const SwitchLoginInfo& login) {
    const SwitchInfoRecord record = GetSwitchAttributes(login);
    if (record.status == kSwitchOk) return record;
    report(kSwitchQueryFailed, record.error);
    return std::nullopt;
}

int DisplaySwitchInformation(const SwitchLoginInfo& login) {
    const auto record = QuerySwitchInfo(login);
    if (!record) return kSwitchQueryFailed;
    for (const Line& line : information(*record, false))
        dkmoPrint(base::format("%-25s: %s", line.label, line.value.c_str()));
    return kSuccess;
}

int XML_DisplaySwitchInformation(const SwitchLoginInfo& login) {
    const XmlDocument document;
    const auto record = QuerySwitchInfo(login);
    if (!record) return kSwitchQueryFailed;
    const XmlElement element("Switch");
    for (const Line& line : information(*record, true))
        xml_line("<%s>%s</%s>", line.tag, line.value.c_str(), line.tag);
    return kSuccess;
}

bool change_switch_address(const base::Wwn& switch_name, const SwitchAddresses& wanted) {
    VTCXLogMessage(kDebug, "SetSwitchIPAddress: New IP=%s", to_text(wanted.address).c_str());
    VTCXLogMessage(kDebug, "SetSwitchIPAddress: New subnet=%s", to_text(wanted.mask).c_str());
    VTCXLogMessage(kDebug, "SetSwitchIPAddress: New gateway=%s", to_text(wanted.gateway).c_str());
    const WritingAdapter writing;  // no signal between the request and its commit
    const SwitchCallStatus status = SwitchSetIPAddress(switch_name, wanted);
    report(status,
           status ? "Error: Unable to update the switch IP address!" : "Switch IP address update complete.");
    return status == kSwitchOk;
}

int SetSwitchIPAddress(const base::Wwn& switch_name, const SwitchAddresses& wanted) {
    change_switch_address(switch_name, wanted);
    return kSwitchAddressDone;
}

int SwitchChangeUserPassword(const SwitchLoginInfo& login, const std::string& new_password) {
    const int status = SwitchChangePassword(login, login.user, login.password, new_password.c_str());
    if (status == kSwitchOk) return report(status, "Switch admin password has been changed successfully.");
    return report(status, base::format("Unable to change the switch admin password for switch %s (0x%x)!",
                                       login.address, status));
}
