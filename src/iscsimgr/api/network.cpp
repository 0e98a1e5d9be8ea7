// Discovery, the state of the network, and bridging.
#include "iscsimgr/api/frame.h"
#include "iscsimgr/network/dcbx_settings.h"
#include "iscsimgr/network/dcbx_state.h"
#include "iscsimgr/network/ip_state.h"
#include "iscsimgr/network/isns.h"
#include "iscsimgr/targets/send_targets.h"

using namespace iscsi;

namespace {
template <typename List>
Status isns_list(const char* name, List list, u32 handle, u32* count, IsnsDiscoveredTarget* buffer,
                 u32 size) {
    return call({name, kExitCommaRet}, handle, [&](Slot& port) {
        if (!count || !buffer) return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "%s: Null parameters\n", name);
        return list(port, std::span(buffer, size / sizeof *buffer), *count);
    });
}

Status table_size(const char* name, const Ipv6Table& table, u32 handle, u32* count) {
    return call({name, kExitRc, {count}}, handle,
                [&](Slot& port) { return count_rows(port, table, *count, name); });
}

Status table_rows(const char* name, const Ipv6Table& table, u32 handle, void* rows, u32* count) {
    return call({name, kExitRc, {count}}, handle,
                [&](Slot& port) { return list_rows(port, table, rows, *count, name); });
}

Status no_buffer(const char* name) {
    return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "%s: Null Input Buffer\n", name);
}
constexpr const char* kExitWithName = "%s: rc=x0%x\n";
}  // namespace

u32 SDSetSendTarget(u32 handle, IscsiIpAddress portal, u16 chapIndex, u32 bidirectionalChap,
                    SendTargetsRecord* targets, u32* count) {
    if (!count) {
        const Slot* port = open_slot(handle);
        TRACE(kDetails, "SDSetSendTarget: Invalid Null parameter for NumTargets, isTDRAPI mode=%d.\n",
              port && port->isTDRAPIMode);
        return FAIL(ISCSI_INVALID_PARAMETER, kDetails,
                    "Enter/Exit: SDSetSendTarget, NULL pNumTargets Buffer\n");
    }
    const Status status = act({__func__, kExitRet}, handle, [&](Slot& port) {
        u32 found = 0;
        const Status result =
            targets ? discover_targets(port, {portal, chapIndex, bidirectionalChap, {targets, *count}}, found)
                    : probe_discovery(port);
        *count = found;
        return result;
    });
    if (status == ISCSI_NO_LOCK) TRACE(kDetails, "Enter/Exit: SDSetSendTarget, unable to reserve mutex\n");
    return status;
}

u32 SDGet_iSNSDiscoveryConfig(u32 handle, IsnsServerConfig* config) {
    return call({__func__}, handle, [&](Slot& port) {
        if (!config)
            return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDGet_iSNSDiscoveryConfig: Null Parameter\n");
        return get_isns_server(port, *config);
    });
}

u32 SDSet_iSNSDiscoveryConfig(u32 handle, IsnsServerConfig config) {
    return act(
        {__func__, kExitRet}, handle, [&](Slot& port) { return set_isns_server(port, config); },
        Silent::Refused);
}

u32 SDGetAlliSNSDiscoveredTargets(u32 handle, u32* count, IsnsDiscoveredTarget* buffer, u32 bufferSize) {
    return isns_list(__func__, list_isns_targets, handle, count, buffer, bufferSize);
}

u32 SDGetAlliSNSDiscoveredTargets_V2(u32 handle, u32* count, IsnsDiscoveredTarget* buffer, u32 bufferSize) {
    return isns_list(__func__, list_isns_portals, handle, count, buffer, bufferSize);
}

u32 SDGetIPState(u32 handle, u32 index, IpStateRecord* state) {
    return call({__func__, kExitRc, {state}}, handle,
                [&](Slot& port) { return get_ip_state(port, index, *state); });
}

u32 SDQueryDeviceCurrentIP(u32 handle, u32 targetId, DeviceIpRecord* address) {
    return call({__func__, kExitRc, {address}}, handle,
                [&](Slot& port) { return get_session_address(port, targetId, *address); });
}

u32 SDGetNeighborCacheSize(u32 handle, u32* count) {
    return table_size(__func__, kNeighborCache, handle, count);
}
u32 SDGetDestinationCacheSize(u32 handle, u32* count) {
    return table_size(__func__, kDestinationCache, handle, count);
}

u32 SDGetNeighborCache(u32 handle, u32, NeighborCacheEntry* rows, u32* count) {
    return table_rows(__func__, kNeighborCache, handle, rows, count);
}
u32 SDGetDestinationCache(u32 handle, u32, DestinationCacheEntry* rows, u32* count) {
    return table_rows(__func__, kDestinationCache, handle, rows, count);
}
u32 SDGetDefaultRouterList(u32 handle, DefaultRouterEntry* rows, u32* count) {
    return table_rows(__func__, kDefaultRouters, handle, rows, count);
}
u32 SDGetLocalPrefixList(u32 handle, LocalPrefixEntry* rows, u32* count) {
    return table_rows(__func__, kLocalPrefixes, handle, rows, count);
}

u32 SDSendIPv6RouterSolic(u32 handle, RouterSolicitRequest request) {
    return call({__func__, kExitRet}, handle, [&](Slot& port) { return solicit_routers(port, request); });
}

u32 SDGetiDCBXData(u32 handle, DcbxControl* control, DcbxData* data) {
    return call({__func__, "Exit: SDGetDCBX_TLVs\n"}, handle,
                [&](Slot& port) { return get_dcbx_state(port, control, data); });
}

u32 SDGetiDCBXConfig(u32 handle, DcbxConfig* config) {
    if (!config) return no_buffer(__func__);
    return call({__func__, kExitWithName}, handle,
                [&](Slot& port) { return cvutil_GetDCBXFlashConfig(port, *config); });
}

u32 SDSetiDCBXConfig(u32 handle, const DcbxConfig* config) {
    if (!config) return no_buffer(__func__);
    return change({__func__, kExitWithName}, handle,
                  [&](Slot& port) { return cvutil_SetDCBXFlashConfig(port, *config); });
}

u32 cvutil_GetBandwidthConfig(u32 handle, _cna_bandwidth_config* bandwidth) {
    return call({__func__, kExit, {bandwidth}}, handle,
                [&](Slot& port) { return get_bandwidth(port, *bandwidth); });
}
