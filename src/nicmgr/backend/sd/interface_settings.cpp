// The settings and counters of a Kallor port that its network interface has.
#include "nicmgr/backend/counters.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/backend/port_interface.h"
#include "nicmgr/backend/sd/ports.h"
#include "nicmgr/backend/sd/settings.h"
#include "nicmgr/driver/queries.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/nic_calls.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
template <typename Work>
CNA_STATUS on_socket(Port& port, Work work) {
    std::string ifname;
    if (CNA_STATUS status = sdGetIfName(port, ifname)) return status;
    if (const auto socket = nic::Device::socket(ifname)) return work(socket);
    LOG_ERROR("Error calling socket(AF_INET, SOCK_DGRAM, 0) for %s", ifname.c_str());
    return CNA_STATUS_SYSTEM_CALL;
}

CNA_STATUS find_interface(const Port& port, CNA_INTERFACE_ATTR& interface) {
    const u32 function = port.devicePortNo;  // of its two Ethernet functions
    const CNA_STATUS status = findInterfaceFromMACAddr(port.portPhysAddr, function, interface);
    return status ? findInterfaceFromMACAddr(port.portCurrAddr, function, interface) : status;
}

// The names of interfaces change owners while a host runs, and the known list is older.
bool has_other_address(const CNA_INTERFACE_ATTR& interface) {
    CNA_MACADDR now;
    return cna_get_current_mac(interface.Name, now) || now != interface.MacAddr;
}

CNA_STATUS wake_on_lan_request(const char* caller, const nic::Device& socket, u32 command,
                               ethtool_wolinfo& wol) {
    wol.cmd = command;
    if (socket.ethtool(wol)) return CNA_STATUS_OK;
    const CNA_STATUS status = errno == EOPNOTSUPP ? CNA_STATUS_NOT_SUPPORTED : CNA_STATUS_SYSTEM_CALL;
    LOG_ERROR("Error %d calling ioctl(fd, SIOCETHTOOL, &ifr) for %s", errno, socket.name().c_str());
    LOG_ERROR("Error %d %s() for %s", status, caller, socket.name().c_str());
    return status;
}

CNA_STATUS nicmgr_lnx_check_wol_status(const nic::Device& socket, CNA_WAKEONLAN_CFG& config) {
    ethtool_wolinfo wol{};
    if (CNA_STATUS status = wake_on_lan_request(__func__, socket, ETHTOOL_GWOL, wol)) return status;
    config.Enabled = (wol.wolopts & WAKE_MAGIC) != 0;
    config.WakeUpEvents = 1;
    return CNA_STATUS_OK;
}

CNA_STATUS nicmgr_lnx_change_wol_status(const nic::Device& socket, bool enable) {
    ethtool_wolinfo wol{};
    if (CNA_STATUS status = wake_on_lan_request(__func__, socket, ETHTOOL_GWOL, wol)) return status;
    wol.wolopts = enable ? WAKE_MAGIC : 0;
    return wake_on_lan_request(__func__, socket, ETHTOOL_SWOL, wol);
}

// A request that fails leaves its members.
void read_link(const nic::Device& device, CNA_LINK_PROPERTIES& link) {
    constexpr u32 kKnownSpeeds[] = {10, 100, 1000, 2500, 10000};
    ethtool_cmd settings{};
    settings.cmd = ETHTOOL_GSET;
    if (device.ethtool(settings)) {
        link.Speed = std::ranges::count(kKnownSpeeds, settings.speed) ? settings.speed : 0;
        link.Duplex = settings.duplex == DUPLEX_HALF   ? CNA_DUPLEX_HALF
                      : settings.duplex == DUPLEX_FULL ? CNA_DUPLEX_FULL
                                                       : CNA_DUPLEX_UNKNOWN;
    } else {
        LOG_WARNING("ioctl SIOCTHTOOL command ETHTOOL_GSET failed for iface %s with %d",
                    device.name().c_str(), errno);
    }
    if (ethtool_value state{ETHTOOL_GLINK, 0}; device.ethtool(state))
        link.Status = state.data ? CNA_LINK_UP : CNA_LINK_DOWN;
    else
        LOG_WARNING("ioctl SIOCTHTOOL command ETHTOOL_GLINK failed for iface %s with %d",
                    device.name().c_str(), errno);
}
}  // namespace

CNA_STATUS sdGetIfName(Port& port, std::string& ifname) {
    CNA_INTERFACE_ATTR interface;
    CNA_STATUS status = find_interface(port, interface);
    if (status || has_other_address(interface)) {
        known_interfaces(true);
        status = find_interface(port, interface);
    }
    if (status)
        LOG_ERROR("sdGetIfName() - findInterfaceFromMACAddr(%s) returned error %u:%s",
                  text_of(port.portPhysAddr).c_str(), WITH_TEXT(status));
    else
        ifname = interface.Name;
    return status;
}

CNA_STATUS sdGetJumboFramesConfig(Port& port, CNA_JUMBOFRAMES_CFG& config) {
    return on_socket(port, [&](const nic::Device& socket) {
        config = {};
        ifreq record{};
        if (!socket.request(SIOCGIFMTU, record)) return CNA_STATUS_SYSTEM_CALL;
        config.rxMaxSize = config.txMaxSize = static_cast<u32>(record.ifr_mtu);
        return CNA_STATUS_OK;
    });
}

CNA_STATUS sdSetMTU(Port& port, u32 mtu, int) {
    return on_socket(port, [&](const nic::Device& socket) {
        ifreq record{};
        record.ifr_mtu = static_cast<int>(mtu);
        if (socket.request(SIOCSIFMTU, record)) return CNA_STATUS_OK;
        LOG_ERROR("Error calling ioctl(cv_fd, SIOCSIFMTU, &cv_request) for %s", socket.name().c_str());
        LOG_ERROR("Error %d nicmgr_lnx_set_mtu() while setting mtu %d for %s", CNA_STATUS_SYSTEM_CALL, mtu,
                  socket.name().c_str());
        return CNA_STATUS_SYSTEM_CALL;
    });
}

CNA_STATUS sdGetMTUCaps(Port&, CNA_PROPERTY_CAPS& caps) {
    return offer(caps, CNA_CAPS_LIST, std::array{1500u, 9000u});
}

CNA_STATUS sdGetWOLConfig(Port& port, CNA_WAKEONLAN_CFG& config) {
    return on_socket(port,
                     [&](const nic::Device& socket) { return nicmgr_lnx_check_wol_status(socket, config); });
}

CNA_STATUS sdSetWOLConfig(Port& port, CNA_WAKEONLAN_CFG config, int) {
    return on_socket(port, [&](const nic::Device& socket) {
        return nicmgr_lnx_change_wol_status(socket, config.Enabled);
    });
}

CNA_STATUS sdGetLinkProperties(Port& port, CNA_LINK_PROPERTIES& link) {
    Profile profile(__func__);
    CNA_INTERFACE_ATTR interface;
    if (CNA_STATUS status = getPortInterface(port, interface, false)) {
        LOG_ERROR("getPortInterface failed with error %u:%s", WITH_TEXT(status));
        return status;
    }
    const auto device = NicMgr_CheckESXType() == CNA_ESX_OS_TYPE_VISOR ? nic::Device::node(interface.Name)
                                                                       : nic::Device::socket(interface.Name);
    if (!device) {
        LOG_ERROR("Error creating IOCTL socket");
        return CNA_STATUS_SYSTEM_CALL;
    }
    read_link(device, link);
    return CNA_STATUS_OK;
}

CNA_STATUS sdGetXGMACStatistics(Port& port, CNA_XGMAC_STATISTICS& statistics) {
    Profile profile(__func__);
    statistics = {};
    return on_socket(port, [&](const nic::Device& socket) {
        std::vector<nic::Counter> counters;
        if (CV_STATUS status = nic::named_counters(socket, counters)) {
            LOG_ERROR("sdGetXGMACStatistics() no statistics from %s, error %u", socket.name().c_str(),
                      status);
            return status == nic::CV_NO_COUNTERS ? CNA_STATUS_NOT_FOUND : CNA_STATUS_SYSTEM_CALL;
        }
        for (const nic::Counter& counter : counters)
            for (const MacCounter& row : kMacCounters)
                if (counter.name == row.driver_name) statistics.*row.member = counter.value;
        return CNA_STATUS_OK;
    });
}

CNA_STATUS sdGetNICStatistics(Port& port, CNA_CV_NIC_STATISTICS& statistics) {
    std::memset(&statistics, 0xFF, sizeof statistics);
    CNA_XGMAC_STATISTICS mac;
    if (CNA_STATUS status = sdGetXGMACStatistics(port, mac)) return status;

    auto& sent = statistics.txs;
    sent.txFramesUcast = mac.txUnicastPkts;
    sent.txFramesMcast = mac.txMulticastPkts;
    sent.txFramesBcast = mac.txBroadcastPkts;
    sent.txBytes = mac.txOctets;
    if (const u64 errors = mac.txUndersizePkts + mac.txOversizePkts; errors <= mac.txPkts) {
        sent.txOk = mac.txPkts - errors;
        sent.txErrorCnt = errors;
    }

    auto& received = statistics.rxs;
    received.rxFramesUcast = mac.rxUnicastPkts;
    received.rxFramesMcast = mac.rxMulticastPkts;
    received.rxFramesBcast = mac.rxBroadcastPkts;
    received.rxOk = mac.rxPktsOK;
    if (mac.rxPkts >= mac.rxPktsOK) received.rxErrorCnt = mac.rxPkts - mac.rxPktsOK;
    received.rxErrorResource = mac.rxDropEvents;
    received.rxBytes = mac.rxOctets;
    received.rxLroFrames = mac.rxLroFrames;
    received.rxLroBytes = mac.rxLroBytes;
    return CNA_STATUS_OK;
}

CNA_STATUS sdGetCNAParamSupportInfo(Port& port, CNA_PARAM_SUPPORT& support) {
    const CachedPort record = cnaIsCacheDataMode() ? FindCacheCNAPortByCNAPortHandle(port) : nullptr;
    std::string ifname;
    u32 wake_modes = 0;
    if (!sdGetIfName(port, ifname)) cnaGetIfSupportsWOL(ifname.c_str(), &wake_modes);
    const bool wakes =
        wake_modes ||
        (record && (record->PortFlashWolAttr.WOLModeAtPowerDown || record->PortFlashWolAttr.WOLModeAtBoot));
    const u32 mask = 0x1000 | (wakes ? CNA_PARAM_WAKE_ON_LAN : 0);
    support = {
        .GetSupportedMask = mask, .SetSupportedMask = mask, .GetSupportedMask2 = 0, .SetSupportedMask2 = 0x4};
    return CNA_STATUS_OK;
}

CNA_STATUS sdGetPhysicalMACAddress(Port& port, CNA_MACADDR& address) {
    const CNA_STATUS status = sdGetPortDeviceHandle(port);
    if (status)
        LOG_ERROR("cnaGetPhysicalMACAddress() invalid port handle - error %d:%s", WITH_TEXT(status));
    else
        address = port.portPhysAddr;
    return status;
}

CNA_STATUS sdGetCurrentAddress(Port& port, CNA_MACADDR& address) {
    Profile profile(__func__);
    address = port.portCurrAddr;
    return CNA_STATUS_OK;
}
