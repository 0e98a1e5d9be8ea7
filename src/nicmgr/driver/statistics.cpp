// The driver's counters, which come as a list of names and a list of values.
#include "base/bytes.h"
#include "nicmgr/driver/queries.h"

namespace nic {

namespace {
constexpr u32 kMostCounters = 0x10000;

// Older drivers write blanks where newer ones write underscores.
#define FIELD(name) [](CNA_CV_NIC_STATISTICS& stats) -> u64& { return stats.name; }
constexpr struct {
    std::string_view name, other_name;
    u64& (*field)(CNA_CV_NIC_STATISTICS&);
} kFields[] = {
    {"lso frames", "lso_frames", FIELD(ctrs.lsoTxOk)},
    {"skb alloc failure", "skb_alloc_failure", FIELD(ctrs.skbAllocFailure)},
    {"csummed", "csummed", FIELD(ctrs.csummed)},
    {"xmit finished", "xmit_finished", FIELD(txs.txOk)},
    {"tx dropped", "tx_dropped", FIELD(txs.txErrorCnt)},
    {"xmit called", "xmit_called", FIELD(txs.txCalled)},
    {"tx bytes", "tx_bytes", FIELD(txs.txBytes)},
    {"tx dma map error", "tx_dma_map_error", FIELD(txs.txDmaMapError)},
    {"xmit on", "xmit_on", FIELD(txs.xmitOn)},
    {"xmit off", "xmit_off", FIELD(txs.xmitOff)},
    {"uphappy", "rx_pkts", FIELD(rxs.rxOk)},
    {"updropped", "rx_dropped", FIELD(rxs.rxErrorResource)},
    {"lro_pkts", "lro_pkts", FIELD(rxs.rxLroFrames)},
    {"lro_bytes", "lro_bytes", FIELD(rxs.rxLroBytes)},
    {"rx bytes", "rx_bytes", FIELD(rxs.rxBytes)},
    {"rx dma map error", "rx_dma_map_error", FIELD(rxs.rxDmaMapError)},
    {"null rxbuf", "null_rxbuf", FIELD(rxs.nullRxBuf)},
};
#undef FIELD
}  // namespace

CV_STATUS named_counters(const Device& device, std::vector<Counter>& counters) {
    if (!device) return CV_DEVICE_FAILED;
    const auto info = driver_info(device);
    if (!info || info->n_stats > kMostCounters) return CV_NO_DRIVER_INFO;
    const u32 count = info->n_stats;
    if (count == 0) return CV_NO_COUNTERS;

    std::vector<u8> names(sizeof(ethtool_gstrings) + count * ETH_GSTRING_LEN);
    base::store_le32(names, offsetof(ethtool_gstrings, cmd), ETHTOOL_GSTRINGS);
    base::store_le32(names, offsetof(ethtool_gstrings, string_set), ETH_SS_STATS);
    base::store_le32(names, offsetof(ethtool_gstrings, len), count);
    if (!device.send(SIOCETHTOOL, names.data())) return CV_NO_COUNTER_NAMES;

    std::vector<u8> values(sizeof(ethtool_stats) + count * sizeof(u64));
    base::store_le32(values, offsetof(ethtool_stats, cmd), ETHTOOL_GSTATS);
    base::store_le32(values, offsetof(ethtool_stats, n_stats), count);
    if (!device.send(SIOCETHTOOL, values.data())) return CV_NO_COUNTER_VALUES;

    counters.clear();
    for (u32 i = 0; i < count; ++i)
        counters.push_back(
            {base::text_at(names, sizeof(ethtool_gstrings) + i * ETH_GSTRING_LEN, ETH_GSTRING_LEN),
             base::load_le64(values, sizeof(ethtool_stats) + i * sizeof(u64))});
    return CV_OK;
}

CV_STATUS cv_statistics_info(Interface ifname, CNA_CV_NIC_STATISTICS& stats) {
    std::vector<Counter> counters;
    if (CV_STATUS status = named_counters(Device::node(ifname), counters)) return status;
    for (const Counter& counter : counters)
        for (const auto& row : kFields)
            if (counter.name == row.name || counter.name == row.other_name) row.field(stats) = counter.value;
    return CV_OK;
}

}  // namespace nic
