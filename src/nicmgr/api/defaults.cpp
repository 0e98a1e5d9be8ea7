// Putting a port back to its default settings. /etc/agent.properties may give another value for each.
#include "nicmgr/api/port_call.h"

namespace {
using namespace setting;

constexpr const char* kPrefix = "host.cna.ethernet.default.linux.";

struct Defaults {
    PropertyFile file;

    bool flag(const std::string& name, bool built_in) const {
        return getPropertyBOOLEAN(file, kPrefix + name, built_in);
    }
    u32 number(const std::string& name, u32 built_in) const {
        return getPropertyUINT32(file, kPrefix + name, built_in);
    }

    u32 link_pause(bool built_in) const {
        return flag("bLinkFlowControlEnabled", built_in) ? CNA_FLOWCONTROL_ON : CNA_FLOWCONTROL_OFF;
    }

    CNA_WAKEONLAN_CFG wake_on_lan() const {
        CNA_WAKEONLAN_CFG config{};
        config.Enabled = flag("bWOLEnabled", true);
        config.WakeUpEvents = 1;
        return config;
    }

    u32 large_send(bool second_version) const {
        u32 bits = flag("bOffloadIPv4LargeSendEnabled", false) ? CNA_LSO_IPV4 : 0;
        bits |= flag("bOffloadIPv4LargeSendV2Enabled", second_version) ? CNA_LSO_IPV4_V2 : 0;
        return bits | (flag("bOffloadIPv6LargeSendV2Enabled", false) ? CNA_LSO_IPV6_V2 : 0);
    }

    // A text that is no address means none.
    CNA_MACADDR local_address() const {
        CNA_MACADDR address;
        const std::string text =
            getPropertyString(file, kPrefix + std::string("LAA"), "<Same as MAC address>");
        cnaStrToMACADDR(text.c_str(), &address);
        return address;
    }

    CNA_TOE_CFG checksums() const {
        CNA_TOE_CFG config{};
        config.IPv4TCPOffload = number("iOffloadTCPIPv4Checksum", 0);
        config.IPv6TCPOffload = number("iOffloadTCPIPv6Checksum", 0);
        config.IPv4UDPOffload = number("iOffloadUDPIPv4Checksum", 0);
        config.IPv6UDPOffload = number("iOffloadUDPIPv6Checksum", 0);
        config.IPv4Offload = number("iOffloadIPv4Checksum", CNA_TOE_RX_TX_ENABLE);
        return config;
    }
};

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
    // One that a port keeps in flash must not be lost silently. What a port cannot take is no loss.
    template <typename T>
    void in_flash(const Setting<T>& row, Given<T> value) {
        const CNA_STATUS status = (*this)(row, value);
        if (!flash_failure && status != CNA_STATUS_OK_REBOOT && status != CNA_STATUS_NOT_SUPPORTED)
            flash_failure = status;
    }
    void checksum_offload(const CNA_TOE_CFG& config) {
        done("Set", ChecksumOffloadConfig.name, set_checksum_offload(port, config, false));
    }
};

CNA_STATUS restore_sd(const Defaults& to, Writer set) {
    set(HeaderDataSplitEnabled, to.flag("bHeaderDataSplit", false));
    CNA_JUMBOFRAMES_CFG jumbo{};
    jumbo.rxEnabled = to.flag("bEnableJumboRX", false);
    jumbo.txEnabled = to.flag("bEnableJumboTX", false);
    set(JumboFramesConfig, jumbo);
    set.in_flash(FlowControl, to.link_pause(false));
    set(RSSModeEnabled, to.flag("bRSSEnabled", true));
    set(WOLConfig, to.wake_on_lan());
    set(LargeSendOffloadEnabled, to.large_send(false));
    set(ConfigLocalAdminAddress, to.local_address());
    set.in_flash(PriorityFlowControl, to.number("iPortFlowControl", CNA_FLOWCONTROL_ON));
    set.checksum_offload(to.checksums());
    set(PortVLANID, to.number("iVlanID", 0));
    return set.flash_failure;
}

CNA_STATUS restore_fr(const Defaults& to, Writer set) {
    set(FlowControl, to.link_pause(true));
    set(RSSModeEnabled, to.flag("bRSSEnabled", true));
    set.in_flash(WOLConfig, to.wake_on_lan());
    set(LargeSendOffloadEnabled, to.large_send(true));
    set(InterruptModerationEnabled, to.flag("bIntModeration", false));
    set(LargeReceiveOffloadEnabled, to.flag("bLroEnabled", false));
    set(ConfigLocalAdminAddress, to.local_address());
    set(MTU, to.number("iLinkMTU", 1500));
    set(MaxJumboBuffers, to.number("iMaxSizeJumboRX", 1024));
    set(ReceiveBufferCount, to.number("iReceiveBuffers", 4096));
    set(TransmitBufferCount, to.number("iTransmitBuffers", 1024));
    set.checksum_offload(to.checksums());
    set(RxCompletionQueueSize, to.number("iCompletionQSize", 0));
    set(RSSRingCount, to.number("iRSSRings", 0));
    set(PortVLANID, to.number("iVlanID", 0));
    set(VLANTaggingEnabled, to.flag("bPVlanTag", true));
    set(PriorityFlowControl, to.number("iPortPriorityFlowControl", CNA_FLOWCONTROL_ON));
    set(HealthMonitoringEnabled, to.flag("bHealthMonitoringEnabled", true));
    set.done("Activate", "ConfigParameters", frActivateConfigParameters(set.port));
    const CNA_STATUS boots = set(PXEEnabled, to.flag("bPXEEnabled", true));
    if (set.flash_failure) return set.flash_failure;
    return !boots && set.needs_reboot ? CNA_STATUS_OK_REBOOT : boots;
}
}  // namespace

CNA_STATUS cnaSetPortDefaultConfigParameters(CNA_HANDLE handle) {
    return on_port(__func__, handle, kParseOnly | kProfiled, true, [](Port& port) {
        if (port.accessMode != AccessMode::Sd && port.accessMode != AccessMode::Fr)
            return CNA_STATUS_NOT_SUPPORTED;
        // As a whole before anything is written: a value that cannot be read is not one that is missing.
        Defaults defaults;
        if (CNA_STATUS status = openPropertyFile(defaults.file)) return status;
        return (port.accessMode == AccessMode::Sd ? restore_sd : restore_fr)(defaults, {port});
    });
}
