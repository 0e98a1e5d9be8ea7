// The counters of the 10 Gb MAC under their names: in the demo file, and in the Kallor network driver.
#pragma once
#include "base/types.h"
#include "nicmgr/statistics.h"

struct MacCounter {
    u64 CNA_XGMAC_STATISTICS::*member;
    const char* member_name;
    const char* driver_name;
};

#define COUNTER(member, driver_name) \
    { &CNA_XGMAC_STATISTICS::member, #member, driver_name }
// In the order of the record.
inline constexpr MacCounter kMacCounters[] = {
    COUNTER(txPkts, "tx_pkts"),
    COUNTER(txOctets, "tx_bytes"),
    COUNTER(txMulticastPkts, "tx_mcast_pkts"),
    COUNTER(txBroadcastPkts, "tx_bcast_pkts"),
    COUNTER(txUnicastPkts, "tx_ucast_pkts"),
    COUNTER(txControlPkts, "tx_ctl_pkts"),
    COUNTER(txPausePkts, "tx_pause_pkts"),
    COUNTER(txPkts64Octets, "tx_64_pkts"),
    COUNTER(txPkts65to127Octets, "tx_65_to_127_pkts"),
    COUNTER(txPkts128to255Octets, "tx_128_to_255_pkts"),
    COUNTER(txPkts256to511Octets, "tx_256_511_pkts"),
    COUNTER(txPkts512to1023Octets, "tx_512_to_1023_pkts"),
    COUNTER(txPkts1024to1518Octets, "tx_1024_to_1518_pkts"),
    COUNTER(txPkts1519toMaxOctets, "tx_1519_to_max_pkts"),
    COUNTER(txUndersizePkts, "tx_undersize_pkts"),
    COUNTER(txOversizePkts, "tx_oversize_pkts"),
    COUNTER(rxOctets, "rx_bytes"),
    COUNTER(rxOctetsOK, "rx_bytes_ok"),
    COUNTER(rxPkts, "rx_pkts"),
    COUNTER(rxPktsOK, "rx_pkts_ok"),
    COUNTER(rxBroadcastPkts, "rx_bcast_pkts"),
    COUNTER(rxMulticastPkts, "rx_mcast_pkts"),
    COUNTER(rxUnicastPkts, "rx_ucast_pkts"),
    COUNTER(rxUndersizePkts, "rx_undersize_pkts"),
    COUNTER(rxOversizePkts, "rx_oversize_pkts"),
    COUNTER(rxJabberPkts, "rx_jabber_pkts"),
    COUNTER(rxUndersizeFCSerrorPkts, "rx_undersize_fcerr_pkts"),
    COUNTER(rxDropEvents, "rx_drop_events"),
    COUNTER(rxFCSerrorPkts, "rx_fcerr_pkts"),
    COUNTER(rxAlignError, "rx_align_err"),
    COUNTER(rxLengthError, "rx_len_err_pkts"),
    COUNTER(rxSymbolError, "rx_symbol_err"),
    COUNTER(rxInternalMACError, "rx_mac_err"),
    COUNTER(rxPkts64Octets, "rx_64_pkts"),
    COUNTER(rxPkts65to127Octets, "rx_65_to_127_pkts"),
    COUNTER(rxPkts128to255Octets, "rx_128_255_pkts"),
    COUNTER(rxPkts256to511Octets, "rx_256_511_pkts"),
    COUNTER(rxPkts512to1023Octets, "rx_512_to_1023_pkts"),
    COUNTER(rxPkts1024to1518Octets, "rx_1024_to_1518_pkts"),
    COUNTER(rxPkts1519toMaxOctets, "rx_1519_to_max_pkts"),
    COUNTER(rxControlPkts, "rx_ctl_pkts"),
    COUNTER(rxPausePkts, "rx_pause_pkts"),
    COUNTER(txCBFCPauseFrames0, "tx_cbfc_pause_frames0"),
    COUNTER(txCBFCPauseFrames1, "tx_cbfc_pause_frames1"),
    COUNTER(txCBFCPauseFrames2, "tx_cbfc_pause_frames2"),
    COUNTER(txCBFCPauseFrames3, "tx_cbfc_pause_frames3"),
    COUNTER(txCBFCPauseFrames4, "tx_cbfc_pause_frames4"),
    COUNTER(txCBFCPauseFrames5, "tx_cbfc_pause_frames5"),
    COUNTER(txCBFCPauseFrames6, "tx_cbfc_pause_frames6"),
    COUNTER(txCBFCPauseFrames7, "tx_cbfc_pause_frames7"),
    COUNTER(rxCBFCPauseFrames0, "rx_cbfc_pause_frames0"),
    COUNTER(rxCBFCPauseFrames1, "rx_cbfc_pause_frames1"),
    COUNTER(rxCBFCPauseFrames2, "rx_cbfc_pause_frames2"),
    COUNTER(rxCBFCPauseFrames3, "rx_cbfc_pause_frames3"),
    COUNTER(rxCBFCPauseFrames4, "rx_cbfc_pause_frames4"),
    COUNTER(rxCBFCPauseFrames5, "rx_cbfc_pause_frames5"),
    COUNTER(rxCBFCPauseFrames6, "rx_cbfc_pause_frames6"),
    COUNTER(rxCBFCPauseFrames7, "rx_cbfc_pause_frames7"),
    COUNTER(rxNICfifoDrop, "rx_nic_fifo_drop"),
};
#undef COUNTER

constexpr std::size_t kCountersOfDemoFile = 42;  // the first ones, up to rxPausePkts
