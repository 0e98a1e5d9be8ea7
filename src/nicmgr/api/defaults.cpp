// Putting a port back to its default settings. /etc/agent.properties may give another value for each.
#include "nicmgr/api/port_call.h"

namespace {
using namespace setting;

constexpr const char* kPrefix = "host.cna.ethernet.default.linux.";

bool flag(const std::string& name, bool built_in) { return getPropertyBOOLEAN(kPrefix + name, built_in); }
u32 number(const std::string& name, u32 built_in) { return getPropertyUINT32(kPrefix + name, built_in); }

u32 link_pause(bool built_in) {
    return flag("bLinkFlowControlEnabled", built_in) ? CNA_FLOWCONTROL_ON : CNA_FLOWCONTROL_OFF;
}

CNA_WAKEONLAN_CFG wake_on_lan() {
    CNA_WAKEONLAN_CFG config{};
    config.Enabled = flag("bWOLEnabled", true);
    config.WakeUpEvents = 1;
    return config;
}

u32 large_send(bool second_version) {
    u32 bits = flag("bOffloadIPv4LargeSendEnabled", false) ? CNA_LSO_IPV4 : 0;
    bits |= flag("bOffloadIPv4LargeSendV2Enabled", second_version) ? CNA_LSO_IPV4_V2 : 0;
    return bits | (flag("bOffloadIPv6LargeSendV2Enabled", false) ? CNA_LSO_IPV6_V2 : 0);
}

// A text that is no address means none.
CNA_MACADDR local_address() {
    CNA_MACADDR address;
    cnaStrToMACADDR(getPropertyString(kPrefix + std::string("LAA"), "<Same as MAC address>").c_str(),
                    &address);
    return address;
}

CNA_TOE_CFG checksums() {
    CNA_TOE_CFG config{};
    config.IPv4TCPOffload = number("iOffloadTCPIPv4Checksum", 0);
    config.IPv6TCPOffload = number("iOffloadTCPIPv6Checksum", 0);
    config.IPv4UDPOffload = number("iOffloadUDPIPv4Checksum", 0);
    config.IPv6UDPOffload = number("iOffloadUDPIPv6Checksum", 0);
    config.IPv4Offload = number("iOffloadIPv4Checksum", CNA_TOE_RX_TX_ENABLE);
    return config;
}

// Writes without a reset. A write that fails is logged, and the next one follows.
struct Writer {
    Port& port;
    bool needs_reboot = false;
    CNA_STATUS flash_failure = CNA_STATUS_OK;

    CNA_STATUS done(const char* verb, const char* name, CNA_STATUS status) {
        needs_reboot |= status == CNA_STATUS_OK_REBOOT;
        return noted(port, verb, name, status);
    }
    template <typename T>
    CNA_STATUS operator()(const Setting<T>& row, Given<T> value) {
        return done("Set", row.name, row.set(port, value, false));
    }
    // Most settings are refused by every port. One that a port keeps in flash must not be lost silently.
    template <typename T>
    void in_flash(const Setting<T>& row, Given<T> value) {
        const CNA_STATUS status = (*this)(row, value);
        if (!flash_failure && status != CNA_STATUS_OK_REBOOT) flash_failure = status;
    }
    void checksum_offload() {
        done("Set", ChecksumOffloadConfig.name, set_checksum_offload(port, checksums(), false));
    }
};

CNA_STATUS restore_sd(Writer set) {
    set(HeaderDataSplitEnabled, flag("bHeaderDataSplit", false));
    CNA_JUMBOFRAMES_CFG jumbo{};
    jumbo.rxEnabled = flag("bEnableJumboRX", false);
    jumbo.txEnabled = flag("bEnableJumboTX", false);
    set(JumboFramesConfig, jumbo);
    set.in_flash(FlowControl, link_pause(false));
    set(RSSModeEnabled, flag("bRSSEnabled", true));
    set(WOLConfig, wake_on_lan());
    set(LargeSendOffloadEnabled, large_send(false));
    set(ConfigLocalAdminAddress, local_address());
    set.in_flash(PriorityFlowControl, number("iPortFlowControl", CNA_FLOWCONTROL_ON));
    set.checksum_offload();
    set(PortVLANID, number("iVlanID", 0));
    return set.flash_failure;
}

CNA_STATUS restore_fr(Writer set) {
    set(FlowControl, link_pause(true));
    set(RSSModeEnabled, flag("bRSSEnabled", true));
    set.in_flash(WOLConfig, wake_on_lan());
    set(LargeSendOffloadEnabled, large_send(true));
    set(InterruptModerationEnabled, flag("bIntModeration", false));
    set(LargeReceiveOffloadEnabled, flag("bLroEnabled", false));
    set(ConfigLocalAdminAddress, local_address());
    set(MTU, number("iLinkMTU", 1500));
    set(MaxJumboBuffers, number("iMaxSizeJumboRX", 1024));
    set(ReceiveBufferCount, number("iReceiveBuffers", 4096));
    set(TransmitBufferCount, number("iTransmitBuffers", 1024));
    set.checksum_offload();
    set(RxCompletionQueueSize, number("iCompletionQSize", 0));
    set(RSSRingCount, number("iRSSRings", 0));
    set(PortVLANID, number("iVlanID", 0));
    set(VLANTaggingEnabled, flag("bPVlanTag", true));
    set(PriorityFlowControl, number("iPortPriorityFlowControl", CNA_FLOWCONTROL_ON));
    set(HealthMonitoringEnabled, flag("bHealthMonitoringEnabled", true));
    set.done("Activate", "ConfigParameters", frActivateConfigParameters(set.port));
    set.in_flash(PXEEnabled, flag("bPXEEnabled", true));
    return !set.flash_failure && set.needs_reboot ? CNA_STATUS_OK_REBOOT : set.flash_failure;
}
}  // namespace

CNA_STATUS cnaSetPortDefaultConfigParameters(CNA_HANDLE handle) {
    return on_port(__func__, handle, kParseOnly | kProfiled, true, [](Port& port) {
        if (port.accessMode == AccessMode::Sd) return restore_sd({port});
        return port.accessMode == AccessMode::Fr ? restore_fr({port}) : CNA_STATUS_NOT_SUPPORTED;
    });
}
