#include "nicmgr/backend/demo/settings.h"

#include "nicmgr/backend/counters.h"
#include "nicmgr/diagnostics.h"

namespace {
enum PortStatus : u32 { kEnabled = 1, kDisabled = 2, kTesting = 3 };

// `visit` gets each key of a record with its member.
void keys_of(CNA_JUMBOFRAMES_CFG& config, auto visit) {
    visit("jumbo.rxMaxSize", config.rxMaxSize);
    visit("jumbo.txMaxSize", config.txMaxSize);
    visit("jumbo.rxEnabled", config.rxEnabled);
    visit("jumbo.txEnabled", config.txEnabled);
}

void keys_of(CNA_TOE_CFG& config, auto visit) {
    visit("tcp.ipv4.checksumOptions", config.IPv4TCPOffload);
    visit("tcp.ipv6.checksumOptions", config.IPv6TCPOffload);
    visit("udp.ipv4.checksumOptions", config.IPv4UDPOffload);
    visit("udp.ipv6.checksumOptions", config.IPv6UDPOffload);
}

// The records are packed, so their 64-bit members go through a variable.
void keys_of(CNA_WAKEONLAN_CFG& config, auto visit) {
    u64 events = config.WakeUpEvents;
    visit("wol.enabled", config.Enabled);
    visit("wol.wakeupEvents", events);
    config.WakeUpEvents = events;
}

void keys_of(CNA_LINK_PROPERTIES& link, auto visit) {
    u64 speed = 0;
    visit("link.speed", speed);
    visit("link.status", link.Status);
    visit("link.duplex", link.Duplex);
    visit("link.flowControlEnabled", link.FlowControlEnabled);
    link.Speed = speed;
}

void keys_of(CNA_XGMAC_STATISTICS& statistics, auto visit) {
    for (const MacCounter& counter : std::span(kMacCounters).first(kCountersOfDemoFile))
        visit(std::string("stats.gmac.") + counter.member_name, statistics.*counter.member);
}

CNA_STATUS read_record(Port& port, auto& record) {
    return read_demo_port(port, [&](KeyReader& keys) {
        keys_of(record, [&](std::string_view key, auto& value) { keys.read(key, value); });
    });
}

CNA_STATUS write_record(Port& port, auto& record) {
    return write_demo_port(port, [&](KeyWriter& keys) {
        keys_of(record, [&](std::string_view key, auto value) { keys.write(key, value); });
    });
}
}  // namespace

CNA_STATUS read_demo_port(Port& port, const std::function<void(KeyReader&)>& read) {
    Place place;
    if (CNA_STATUS status = demoGetPortIndex(port, place)) return status;
    const PropertyFile file = cnaDemoOpen();
    KeyReader keys(file, place);
    read(keys);
    return keys.status;
}

CNA_STATUS write_demo_port(Port& port, const std::function<void(KeyWriter&)>& write) {
    Place place;
    if (CNA_STATUS status = demoGetPortIndex(port, place)) return status;
    return change_properties([&](PropertyFile& file) {
        KeyWriter keys(file, place);
        write(keys);
        return keys.status;
    });
}

CNA_STATUS demoGetPortEnabled(Port& port, CNA_BOOLEAN& enabled) {
    u32 state = 0;
    if (CNA_STATUS status = get_demo_key<u32, "Status">(port, state)) return status;
    if (state < kEnabled || state > kTesting) return CNA_STATUS_NO_PROPERTY;
    enabled = state == kEnabled;
    return CNA_STATUS_OK;
}

CNA_STATUS demoSetPortEnabled(Port& port, int enabled, int) {
    return set_demo_key<u32, "Status">(port, enabled ? kEnabled : kDisabled, 0);
}

CNA_STATUS demoGetJumboFramesConfig(Port& port, CNA_JUMBOFRAMES_CFG& config) {
    const CNA_STATUS status = read_record(port, config);
    if (!status) config.rxTxCombined = CNA_TRUE;
    return status;
}

CNA_STATUS demoSetJumboFramesConfig(Port& port, CNA_JUMBOFRAMES_CFG config, int) {
    return write_record(port, config);
}

CNA_STATUS demoGetLargeSendOffloadEnabled(Port& port, u32& bits) {
    return read_demo_port(port, [&](KeyReader& keys) {
        CNA_BOOLEAN ipv4 = CNA_FALSE, ipv6 = CNA_FALSE;
        keys.read("ipv4.lsoEnabled", ipv4);
        keys.read("ipv6.v2.lsoEnabled", ipv6);
        bits = (ipv4 ? CNA_LSO_IPV4 : 0) | (ipv6 ? CNA_LSO_IPV6_V2 : 0);
    });
}

CNA_STATUS demoSetLargeSendOffloadEnabled(Port& port, u32 bits, int) {
    return write_demo_port(port, [&](KeyWriter& keys) {
        keys.write("ipv4.lsoEnabled", (bits & CNA_LSO_IPV4) != 0);
        keys.write("ipv4.v2.lsoEnabled", (bits & CNA_LSO_IPV4) != 0);
        keys.write("ipv6.v2.lsoEnabled", (bits & CNA_LSO_IPV6_V2) != 0);
    });
}

CNA_STATUS demoGetChecksumOffloadConfig(Port& port, CNA_TOE_CFG& config) { return read_record(port, config); }
CNA_STATUS demoSetChecksumOffloadConfig(Port& port, CNA_TOE_CFG config, int) {
    return write_record(port, config);
}

CNA_STATUS demoGetChecksumOffloadCapabilities(Port&, CNA_TOE_CAPABILITIES& caps) {
    constexpr u32 kOffOrOn[] = {CNA_TOE_DISABLE, CNA_TOE_RX_TX_ENABLE};
    constexpr u32 kAll[] = {CNA_TOE_DISABLE, CNA_TOE_AUTO, CNA_TOE_RX_ENABLE, CNA_TOE_TX_ENABLE,
                            CNA_TOE_RX_TX_ENABLE};
    caps = {};
    list_values(kOffOrOn, caps.CheckSumOffloadValues, caps.CheckSumOffloadValueCnt);
    list_values(kAll, caps.IPv4OffloadValues, caps.IPv4OffloadValueCnt);
    list_values(kAll, caps.IPv4TCPOffloadValues, caps.IPv4TCPOffloadValueCnt);
    list_values(kAll, caps.IPv6TCPOffloadValues, caps.IPv6TCPOffloadValueCnt);
    list_values(kAll, caps.IPv4UDPOffloadValues, caps.IPv4UDPOffloadValueCnt);
    list_values(kAll, caps.IPv6UDPOffloadValues, caps.IPv6UDPOffloadValueCnt);
    return CNA_STATUS_OK;
}

CNA_STATUS demoGetWOLConfigV2(Port& port, CNA_WAKEONLAN_CFG& config) { return read_record(port, config); }
CNA_STATUS demoSetWOLConfig(Port& port, CNA_WAKEONLAN_CFG config, int) { return write_record(port, config); }
CNA_STATUS demoGetLinkProperties(Port& port, CNA_LINK_PROPERTIES& link) { return read_record(port, link); }
CNA_STATUS demoGetXGMACStatistics(Port& port, CNA_XGMAC_STATISTICS& statistics) {
    return read_record(port, statistics);
}

CNA_STATUS demoGetPortNo(Port& port, u32& number) {
    Place place;
    const CNA_STATUS status = demoGetPortIndex(port, place);
    if (!status) number = place.port;
    return status;
}

// An adapter has one beacon, under its first port.
CNA_STATUS demoGetPortBeaconStatus(Port& port, u32& beacon) {
    Place place;
    u32 on = 0;
    if (CNA_STATUS status = demoGetPortIndex(port, place)) return status;
    if (CNA_STATUS status = cnaDemoGet(cnaDemoOpen(), Place{place.adapter, 0}.key("beacon"), on))
        return status;
    beacon = on ? CNA_BEACON_ON : CNA_BEACON_OFF;
    return CNA_STATUS_OK;
}
