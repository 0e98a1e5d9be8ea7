// The low-level library's calls about a port's network, its tests and its counters.
#include "sim/machine/iscsi/diagnostics.h"
#include "sim/tdrapi/door.h"

using namespace tdr;

// Questions about a port's addresses, caches, tests and counters are answered by the simulated
// driver. All but the statistics are one driver request each, made by request with the caller's
// record and its size; the handle must come from an earlier open.
u32 TDRGetIPState(u32 handle, u32 index, void* record) {
    return request(__func__, handle, EXT_CC_QUERY, EXT_SC_QUERY_IP_STATE, record, 32, index);
}

// The size is the caller's word for how many bytes the table holds; the unnamed argument has no
// effect.
u32 TDRGetNeighborCache(u32 handle, u32, u32 size, void* table) {
    return request(__func__, handle, EXT_CC_GET_DATA, EXT_SC_GET_NEIGHBOR_CACHE, table, size);
}
u32 TDRGetDestinationCache(u32 handle, u32, u32 size, void* table) {
    return request(__func__, handle, EXT_CC_GET_DATA, EXT_SC_GET_DESTINATION_CACHE, table, size);
}
u32 TDRGetDefaultRouter(u32 handle, u32, u32 size, void* table) {
    return request(__func__, handle, EXT_CC_GET_DATA, EXT_SC_GET_DEFAULT_ROUTERS, table, size);
}
u32 TDRGetLocalPrefixList(u32 handle, u32, u32 size, void* table) {
    return request(__func__, handle, EXT_CC_GET_DATA, EXT_SC_GET_LOCAL_PREFIXES, table, size);
}

u32 TDRDiagPing(u32 handle, void* record) {
    return request(__func__, handle, INT_CC_DIAG_PING, 0, record, sizeof(DriverPingRecord));
}
u32 TDRDiagTest(u32 handle, void* record) {
    return request(__func__, handle, INT_CC_DIAG_TEST, 0, record, sizeof(DiagTestBlock));
}

u32 TDRGetStatistics(u32 handle, void* record) {
    return on_port({__func__}, handle, [&](Port& port) {
        // No size comes in, so the record must have room for the whole counter block.
        std::ranges::copy(counter_block(port), static_cast<u8*>(record));
        return EXT_STATUS_OK;
    });
}
