#include "nicmgr/backend/fr/parameters.h"

#include "base/host.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/trace.h"

namespace {
constexpr const char *kLocalAddress = "LocallyAdministeredAddress",
                     *kLargeSend = "Large Send Offload V1 IPv4";
constexpr u32 kStandardMtu = 1500, kJumboMtu = 9600;

// Two settings share this one.
enum TagBit : u32 { kPriorityTag = 1, kVlanTag = 2 };
constexpr u32 kTagBits[] = {0, kPriorityTag, kVlanTag, kPriorityTag | kVlanTag};
constexpr DriverParameter frPriorityTag{"PriorityFlowControl", "PriorityVLANTag", kTagBits},
    frVlanTag{"VLANTaggingEnabled", "PriorityVLANTag", kTagBits};

CNA_STATUS read_text(const Port& port, const char* setting, const char* name, std::string& value) {
    Profile profile("cv_read_nic_param");
    std::string answer;
    if (CV_STATUS status = nic::cv_read_nic_param(port.netCfgGuid, name, answer)) {
        LOG_ERROR("frGet%s: cv_read_nic_param(%s) failed with error %d", setting, name, status);
        return profile.leave(cnaCVStatusToCNAStatus(status));
    }
    LOG_DEBUG("%s=%s", name, answer.c_str());
    value = frStripParamStr(answer);
    return profile.leave(CNA_STATUS_OK);
}

CNA_STATUS write_text(const Port& port, const char* setting, const char* name, const std::string& value,
                      bool reset) {
    Profile profile("cv_write_nic_param");
    const CV_STATUS status =
        nic::cv_write_nic_param(port.netCfgGuid, name, value, reset ? "Reset" : "NoReset");
    if (status)
        LOG_ERROR("frSet%s: cv_write_nic_param(%s,%s) failed with error %d", setting, name, value.c_str(),
                  status);
    return profile.leave(cnaCVStatusToCNAStatus(status));
}

CNA_STATUS switch_tag(Port& port, const DriverParameter& parameter, u32 bit, bool on, int need_reset) {
    u32 bits = 0;
    if (CNA_STATUS status = parameter.get(port, bits)) return status;
    return parameter.set(port, on ? bits | bit : bits & ~bit, need_reset);
}
}  // namespace

std::string frStripParamStr(std::string_view answer) {
    answer = answer.substr(0, answer.find(']'));
    const std::size_t bracket = answer.find('[');
    return bracket == answer.npos ? "" : std::string(answer.substr(bracket + 1));
}

CNA_STATUS DriverParameter::get(Port& port, u32& value) const {
    value = preset;
    std::string text;
    if (CNA_STATUS status = read_text(port, setting, name, text)) return status;
    const auto number = static_cast<u32>(std::strtol(text.c_str(), nullptr, 10));
    if (!values.empty() && number >= values.size()) return CNA_STATUS_OUT_OF_RANGE;
    value = values.empty() ? number : values[number];
    return CNA_STATUS_OK;
}

CNA_STATUS DriverParameter::set(Port& port, u32 value, int need_reset) const {
    const auto position = static_cast<u32>(std::ranges::find(values, value) - values.begin());
    if (!values.empty() && position == values.size()) return CNA_STATUS_OUT_OF_RANGE;
    return write_text(port, setting, name, std::to_string(values.empty() ? value : position),
                      always_resets || need_reset == 1);
}

CNA_STATUS frGetConfigLocalAdminAddress(Port& port, CNA_MACADDR& address) {
    address = {};
    std::string text;
    if (CNA_STATUS status = read_text(port, "ConfigLocalAdminAddress", kLocalAddress, text)) return status;
    if (!cnaStrToMACADDR(text.c_str(), &address))
        LOG_ERROR("frGetConfigLocalAdminAddress: unable to convert NetworkAddress [%s] to MACADDR",
                  text.c_str());
    return CNA_STATUS_OK;
}

CNA_STATUS frSetConfigLocalAdminAddress(Port& port, CNA_MACADDR address, int need_reset) {
    return write_text(port, "ConfigLocalAdminAddress", kLocalAddress, property_text(address),
                      need_reset == 1);
}

CNA_STATUS frGetJumboFramesConfig(Port& port, CNA_JUMBOFRAMES_CFG& config) {
    config = {};
    if (CNA_STATUS status = frMTU.get(port, config.rxMaxSize)) return status;
    config.txMaxSize = config.rxMaxSize;
    config.rxEnabled = config.txEnabled = config.rxMaxSize > kStandardMtu;
    config.rxTxCombined = CNA_TRUE;
    return CNA_STATUS_OK;
}

CNA_STATUS frSetJumboFramesConfig(Port& port, CNA_JUMBOFRAMES_CFG config, int need_reset) {
    return frMTU.set(port, config.rxEnabled || config.txEnabled ? kJumboMtu : kStandardMtu, need_reset);
}

CNA_STATUS frGetLargeSendOffloadEnabled(Port& port, u32& bits) {
    std::string text;
    read_text(port, "LargeSendOffloadEnabled", kLargeSend, text);
    bits = text == "1" ? CNA_LSO_IPV4 : 0;
    return CNA_STATUS_NOT_SUPPORTED;  // whatever was read: the other two bits are not known
}

CNA_STATUS frSetLargeSendOffloadEnabled(Port& port, u32 bits, int need_reset) {
    return write_text(port, "LargeSendOffloadEnabled", kLargeSend, bits & CNA_LSO_IPV4 ? "1" : "0",
                      need_reset == 1);
}

CNA_STATUS frGetChecksumOffloadConfig(Port& port, CNA_TOE_CFG& config) {
    config = {};
    std::string text;
    if (CNA_STATUS status = read_text(port, "ChecksumOffloadConfig", "IPv4ChecksumOffload", text))
        return status;
    config.IPv4Offload = text == "1"   ? CNA_TOE_TX_ENABLE
                         : text == "2" ? CNA_TOE_RX_ENABLE
                         : text == "3" ? CNA_TOE_RX_TX_ENABLE
                                       : CNA_TOE_DISABLE;
    return CNA_STATUS_OK;
}

CNA_STATUS frSetChecksumOffloadConfig(Port& port, CNA_TOE_CFG config, int need_reset) {
    const u32 setting = config.IPv4Offload;
    const bool receive = setting == CNA_TOE_RX_ENABLE || setting == CNA_TOE_RX_TX_ENABLE,
               transmit = setting == CNA_TOE_TX_ENABLE || setting == CNA_TOE_RX_TX_ENABLE;
    if (!receive && !transmit && setting != CNA_TOE_DISABLE) return CNA_STATUS_OK;
    if (CNA_STATUS status =
            write_text(port, "ChecksumOffloadConfig", "rx-checksumming", receive ? "1" : "0", false))
        return status;
    return write_text(port, "ChecksumOffloadConfig", "tx-checksumming", transmit ? "1" : "0",
                      need_reset != 0);
}

CNA_STATUS frSetFlowControl(Port& port, u32 setting, int need_reset) {
    // These chips always heed a pause that they receive.
    if (isR7VDevice(port.deviceID) && setting != CNA_FLOWCONTROL_RX && setting != CNA_FLOWCONTROL_ON)
        return CNA_STATUS_OUT_OF_RANGE;
    return frFlowControl.set(port, setting, need_reset);
}

CNA_STATUS frGetPriorityFlowControl(Port& port, u32& setting) {
    constexpr u32 kNotKnown = 2;
    u32 bits = 0;
    const CNA_STATUS status = frPriorityTag.get(port, bits);
    setting = status ? kNotKnown : bits & kPriorityTag ? u32{CNA_FLOWCONTROL_ON} : u32{CNA_FLOWCONTROL_OFF};
    return status;
}

CNA_STATUS frSetPriorityFlowControl(Port& port, u32 setting, int need_reset) {
    return switch_tag(port, frPriorityTag, kPriorityTag, setting == CNA_FLOWCONTROL_ON, need_reset);
}

CNA_STATUS frGetVLANTaggingEnabled(Port& port, CNA_BOOLEAN& enabled) {
    u32 bits = 0;
    const CNA_STATUS status = frVlanTag.get(port, bits);
    enabled = (bits & kVlanTag) != 0;
    return status;
}

CNA_STATUS frSetVLANTaggingEnabled(Port& port, int enabled, int need_reset) {
    return switch_tag(port, frVlanTag, kVlanTag, enabled, need_reset);
}

CNA_STATUS frSetRSSModeEnabled(Port& port, int enabled, int need_reset) {
    return frRSSMode.set(port, enabled == 1, need_reset);
}

// Writing any parameter with "Reset" restarts the interface.
CNA_STATUS frActivateConfigParameters(Port& port) {
    Profile profile(__func__);
    const DriverParameter& any = frMaxJumboBuffers;
    std::string text;
    if (CNA_STATUS status = read_text(port, any.setting, any.name, text)) return status;
    CNA_STATUS status = write_text(port, any.setting, any.name, text, true);
    if (status && (status = write_text(port, any.setting, any.name, text, true)))
        LOG_ERROR("frActivateConfigParameters: RETRY cv_write_nic_param(%s,%s) failed with error %d",
                  any.name, text.c_str(), status);
    if (!status) base::host::wait(std::chrono::seconds(10));
    return status;
}
