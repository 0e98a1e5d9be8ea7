/*
 * Finds ports of the network driver and answers questions about their addresses, link, counters
 * and product data. The open functions look up a record in the port cache, turn it into a Port and
 * try its interface once. The getters take that Port and name the interface by its netCfgGuid;
 * those that ask the driver do so inside with_interface() or ASK_DRIVER, so each can fail by
 * itself even after a successful open. What the driver answers is translated here into the
 * library's own structures and status codes.
 */
#include "nicmgr/backend/fr/ports.h"

#include "nicmgr/backend/flash_regions.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/nic_calls.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/vpd.h"

namespace {
// The port is filled before its interface is tried, so after a failed try the caller holds a
// complete Port beside an error and must go by the status. not_opened is the line to log for that
// failure; when it is null the failure is only returned.
CNA_STATUS open_cached(const char* caller, const CacheCNAPort& record, Port& port,
                       const char* not_opened = nullptr) {
    // Both marks are required. A record that the network driver does not know would make a handle
    // that the calls of this back end cannot serve.
    if (!record.isAnEthernetAdapter || !record.known_to_nic_driver) {
        LOG_DEBUG("%s() not ethernet adapter (or not FR driver)", caller);
        return CNA_STATUS_NOT_FOUND;
    }
    port = record.port();
    // The operation does nothing, so the status is that of with_interface() itself.
    const CNA_STATUS status = with_interface(Use::Asks, port, [] { return CNA_STATUS_OK; });
    if (status && not_opened) LOG_ERROR("%s", not_opened);
    return status;
}

// Asks all four; the first failure is the result.
CNA_STATUS read_link(const std::string& ifname, CNA_LINK_PROPERTIES& link) {
    // The driver counts speed in steps of 100 bit/s: an answer of 100000000 divided by 10000 gives
    // 10000 Mbps.
    constexpr u32 kUnitsPerMegabit = 10000;
    CV_STATUS result = nic::CV_OK;
    u32 value = 0;
    // The four queries share one value, which must be used before the next query and only after a
    // true result, since a failed query can leave the previous answer in it. A failure does not
    // stop the others, and result keeps the first: statuses 0, 5, 0, 7 give 5.
    auto answered = [&](const char* name, auto query) {
        const CV_STATUS status = query(ifname, value);
        if (status) LOG_ERROR("frGetLinkProperties() : %s() failed with error %d", name, status);
        if (!result) result = status;
        return !status;
    };
    if (answered("cv_get_link_status", nic::cv_get_link_status)) {
        // The driver's sense is reversed here: zero means up.
        link.Status = value ? CNA_LINK_DOWN : CNA_LINK_UP;
        LOG_DEBUG("frGetLinkProperties() Status=%s", value ? "DOWN" : "UP");
    }
    if (answered("cv_get_link_speed", nic::cv_get_link_speed)) {
        link.Speed = value / kUnitsPerMegabit;
        LOG_DEBUG("frGetLinkProperties() Speed=%u Mbps", value / kUnitsPerMegabit);
    }
    if (answered("cv_get_duplex_settings", nic::cv_get_duplex_settings)) {
        link.Duplex = value ? CNA_DUPLEX_FULL : CNA_DUPLEX_HALF;
        LOG_DEBUG("frGetLinkProperties() Duplex=%s", value ? "FULL" : "HALF");
    }
    // Set beforehand, so a failed query leaves the type unknown. The other three fields keep what
    // the caller passed in when their query fails.
    link.ConnectionType = CNA_CONNECTION_UNKNOWN;
    // Codes up to PORT_DA, and the one for no connection, pass through unchanged; a code outside
    // these becomes "other".
    if (answered("cv_get_connector_type", nic::cv_get_connector_type))
        link.ConnectionType = value <= PORT_DA || value == CNA_CONNECTION_NONE ? static_cast<u8>(value)
                                                                               : u8{CNA_CONNECTION_OTHER};
    return cnaCVStatusToCNAStatus(result);
}

// The binding takes the four blocks by position, so it depends on the order in which
// CNA_CV_NIC_STATISTICS declares them. A field of the view that gets no value below stays zero.
CNA_XGMAC_STATISTICS mac_view(const CNA_CV_NIC_STATISTICS& driver) {
    const auto& [ctrs, txs, rxs, macs] = driver;
    CNA_XGMAC_STATISTICS view{};
    view.txPkts = macs.macTxFrames;
    view.txBytes = macs.macTxBytes;
    view.txMulticastPkts = macs.macTxMcastPkts;
    view.txBroadcastPkts = macs.macTxBcastPkts;
    view.txControlPkts = macs.macTxCtrlPkt;
    view.txPausePkts = macs.macTxPauseCnt;
    // The driver names a size class by its upper bound alone, the view by both: Lt127b fills 65 to
    // 127, and Gt1518b takes everything longer.
    view.txPkts64Octets = macs.macTxLt64bPkts;
    view.txPkts65to127Octets = macs.macTxLt127bPkts;
    view.txPkts128to255Octets = macs.macTxLt255bPkts;
    view.txPkts256to511Octets = macs.macTxLt511bPkts;
    view.txPkts512to1023Octets = macs.macTxLt1023bPkts;
    view.txPkts1024to1518Octets = macs.macTxLt1518bPkts;
    view.txPkts1519toMaxOctets = macs.macTxGt1518bPkts;
    view.txError = txs.txErrorCnt;
    view.txCalled = txs.txCalled;
    view.xmitOn = txs.xmitOn;
    view.xmitOff = txs.xmitOff;
    view.txDmaMapError = txs.txDmaMapError;

    view.rxPkts = macs.macRxFrames;
    view.rxBroadcastPkts = macs.macRxBcastPkts;
    view.rxMulticastPkts = macs.macRxMcastPkts;
    view.rxControlPkts = macs.macRxCtrlPkt;
    view.rxPausePkts = macs.macRxPauseCnt;
    view.rxUndersizePkts = macs.macRxLengthSmall;
    view.rxOversizePkts = macs.macRxLengthLarge;
    view.rxJabberPkts = macs.macRxJabber;
    view.rxDropEvents = macs.macRxDropped;
    view.rxFCSerrorPkts = macs.macFCSError;
    view.rxAlignError = macs.macAlignError;
    view.rxLengthError = macs.macRxLengthError;
    view.rxPkts64Octets = macs.macRxLt64bPkts;
    view.rxPkts65to127Octets = macs.macRxLt127bPkts;
    view.rxPkts128to255Octets = macs.macRxLt255bPkts;
    view.rxPkts256to511Octets = macs.macRxLt511bPkts;
    view.rxPkts512to1023Octets = macs.macRxLt1023bPkts;
    view.rxPkts1024to1518Octets = macs.macRxLt1518bPkts;
    view.rxPkts1519toMaxOctets = macs.macRxGt1518bPkts;
    view.rxPktsOK = rxs.rxOk;
    view.rxError = rxs.rxErrorResource;
    view.rxLroFrames = rxs.rxLroFrames;
    view.rxLroBytes = rxs.rxLroBytes;
    view.rxBytes = rxs.rxBytes;
    view.nullRxBuf = rxs.nullRxBuf;
    view.rxDmaMapError = rxs.rxDmaMapError;

    view.csummed = ctrs.csummed;
    view.lsoTxOk = ctrs.lsoTxOk;
    view.skbAllocFailure = ctrs.skbAllocFailure;
    return view;
}

// Sets counters that have no count to all ones, so that a reader can tell them from a true zero.
// Call it after the driver has filled the record, or its answer would overwrite the marks.
void mark_uncounted(CNA_CV_NIC_STATISTICS& statistics) {
    auto& [ctrs, txs, rxs, macs] = statistics;
    // Fills from first through last inclusive, with whatever lies between them. Each pair must
    // therefore stay in this order within its block, and a real counter declared between the two
    // would be lost.
    auto mark = [](u64& first, u64& last) {
        auto *begin = reinterpret_cast<u8*>(&first), *end = reinterpret_cast<u8*>(&last + 1);
        std::fill(begin, end, 0xFF);
    };
    mark(ctrs.lroSessions, ctrs.lsoTxOk);
    mark(ctrs.reserved, ctrs.reserved9);
    mark(txs.txFramesUcast, txs.txBytesBcast);
    mark(txs.reserved, txs.reserved9);
    mark(rxs.rxFramesUcast, rxs.rxBytesBcast);
    mark(rxs.reserved, rxs.reserved9);
    mark(macs.reserved0, macs.reserved9);
    txs.AvgTxBF = rxs.rxErrorCnt = rxs.AvgRxBF = rxs.AvgLroBF = ~u64{0};
}
}  // namespace

// The cache tries permanent addresses before current ones. The shared pointer keeps the record
// alive while open_cached() reads it, even if a refresh publishes a new list meanwhile.
CNA_STATUS frOpenPortByPhysMACAddr(const CNA_MACADDR& address, Port& port) {
    if (!cnaIsCacheDataMode()) return CNA_STATUS_CONFLICT;
    if (const CachedPort record = FindCacheCNAPortByMacAddr(address))
        return open_cached(__func__, *record, port, "frOpenPortByPhysMACAddr::FrCreateDevice() failed");
    LOG_WARNING("frOpenPortByPhysMACAddr::FindCacheCNAPortByMacAddr(%s) failed", text_of(address).c_str());
    return CNA_STATUS_NOT_FOUND;
}

// The index is the port's place among its adapter's records (PortIndex), not its number on the
// board.
CNA_STATUS frOpenPortByAdapter(const Adapter& adapter, u32 index, Port& port) {
    Profile profile(__func__);
    if (!cnaIsCacheDataMode()) return CNA_STATUS_CONFLICT;
    if (const CachedPort record = FindCacheCNAPortBySNAndPortIndex(adapter.serialNo, index))
        return open_cached(__func__, *record, port);
    LOG_WARNING("frOpenPortByAdapter::FindCacheCNAPortBySNAndPortIndex( %s, %u ) failed",
                adapter.serialNo.c_str(), index);
    return CNA_STATUS_NOT_FOUND;
}

// The caller already has the record, so neither cache mode nor a look-up is needed.
CNA_STATUS frOpenListedPort(const CacheCNAPort& record, Port& port) {
    return open_cached(__func__, record, port);
}

CNA_STATUS frGetPortDeviceHandle(Port& port) {
    Profile profile(__func__);
    return profile.leave(with_interface(Use::Asks, port, [] { return CNA_STATUS_OK; }));
}

CNA_STATUS frGetAdapterDeviceHandle(Adapter& adapter) {
    return with_interface(Use::Reads, adapter, [] { return CNA_STATUS_OK; });
}

CNA_STATUS frGetPhysicalMACAddress(Port& port, CNA_MACADDR& address) {
    Profile profile(__func__);
    // With partitions enabled, an address already in the handle is the answer and the driver is
    // not asked.
    if (gNPAREnabled && is_set(port.portPhysAddr)) {
        address = port.portPhysAddr;
        return CNA_STATUS_OK;
    }
    return with_interface(Use::Reads, port, [&] {
        const CV_STATUS status = cna_get_permanent_mac(port.netCfgGuid, address);
        if (!status && is_set(address)) return CNA_STATUS_OK;
        if (status)
            LOG_ERROR("frGetPhysicalMACAddress(%s) : cna_get_permanent_mac() failed with error %d",
                      port.netCfgGuid.c_str(), status);
        else
            LOG_WARNING("frGetPhysicalMACAddress(%s) : cna_get_permanent_mac() returned a NULL address",
                        port.netCfgGuid.c_str());
        // Reached when the driver failed or gave an unset address. The handle's address then
        // stands in and the failure is dropped; without one, the driver's status is the result.
        if (!is_set(port.portPhysAddr)) return cnaCVStatusToCNAStatus(status);
        address = port.portPhysAddr;
        return CNA_STATUS_OK;
    });
}

CNA_STATUS frGetCurrentAddress(Port& port, CNA_MACADDR& address) {
    Profile profile(__func__);
    return with_interface(Use::Asks, port, [&] {
        return driver_result("cna_get_current_mac", port.netCfgGuid,
                             cna_get_current_mac(port.netCfgGuid, address));
    });
}

// The handle already carries the name, so this asks nothing and cannot fail.
CNA_STATUS frGetIfName(Port& port, std::string& ifname) {
    ifname = port.netCfgGuid;
    return CNA_STATUS_OK;
}

CNA_STATUS frGetLinkProperties(Port& port, CNA_LINK_PROPERTIES& link) {
    Profile profile(__func__);
    return with_interface(Use::Asks, port, [&] { return read_link(port.netCfgGuid, link); });
}

// The view is written on failure, too. The driver's record starts at zero, so a call that never
// reached the driver gives zero counters.
CNA_STATUS frGetXGMACStatistics(Port& port, CNA_XGMAC_STATISTICS& statistics) {
    CNA_CV_NIC_STATISTICS driver{};
    const CNA_STATUS status = ASK_DRIVER(Use::Asks, port, cv_statistics_info, driver);
    statistics = mac_view(driver);
    return status;
}

CNA_STATUS frGetNICStatistics(Port& port, CNA_CV_NIC_STATISTICS& statistics) {
    statistics = {};
    const CNA_STATUS status = ASK_DRIVER(Use::Asks, port, cv_statistics_info, statistics);
    // Only a successful answer is marked; after a failure the all-ones values would look like part
    // of one.
    if (!status) mark_uncounted(statistics);
    return status;
}

// Reads the VPD region of the flash, then parses it. The parser runs only if the read succeeded,
// and the status is that of the last step taken.
CNA_STATUS frGetVPDInfo2(const std::string& ifname, CNA_VPD_INFO& info) {
    Profile profile(__func__);
    std::vector<u8> vpd;
    CNA_STATUS status = frGetFlashRegion(ifname, kRegionAdapterVpd, vpd);
    if (status)
        LOG_ERROR("frGetVPDInfo2() : frGetFlashRegion(x%x) failed with error %u", kRegionAdapterVpd, status);
    else if ((status = cnaGetVPDInfoFromBuf(vpd, info)))
        LOG_ERROR("frGetVPDInfo2() : cnaGetVPDInfoFromBuffer() failed with error %u", status);
    return status;
}
