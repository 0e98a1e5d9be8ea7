// Tests of a port, and its counters.
#include "iscsimgr/api/frame.h"
#include "iscsimgr/diag/port_tests.h"
#include "iscsimgr/diag/statistics.h"
#include "iscsimgr/ground/record.h"

using namespace iscsi;

namespace {
constexpr const char* kExitWithoutColon = "Exit %s, rc = %#x\n";

template <typename Record>
Status statistics(const char* name, const char* exit, Statistics kind, u32 handle, Record* record) {
    return call({name, exit, {record}}, handle,
                [&](Slot& port) { return get_statistics(port, kind, room_of(*record), name); });
}
}  // namespace

u32 SDPerformLoopBackTest(u32 handle, u32 testType) {
    return act({__func__, kExitRc}, handle, [&](Slot& port) { return run_loopback(port, testType); });
}

u32 SDSetBeaconing(u32 handle, u32 on) {
    return act({__func__, kExitRc}, handle, [&](Slot& port) { return set_beacon(port, on); });
}

u32 SDDiagPing(u32 handle, const DiagPingRequest* request, u16 options) {
    return call({__func__, kExitRc, {request}}, handle,
                [&](Slot& port) { return ping(port, *request, options); });
}

u32 SDGetStatisticsiSCSI(u32 handle, IscsiStatsBasic* stats) {
    return statistics(__func__, kExitRc, Statistics::Basic, handle, stats);
}
u32 SDGetStatisticsiSCSIExtend(u32 handle, IscsiStatsExtended* stats) {
    return statistics(__func__, kExitWithoutColon, Statistics::Extended, handle, stats);
}
u32 SDGetStatisticsiSCSI7630(u32 handle, IscsiStats7630* stats) {
    return statistics(__func__, kExitRc, Statistics::Of7630, handle, stats);
}
u32 SDGetStatisticsiSCSI9320(u32 handle, IscsiStats9320* stats) {
    return statistics(__func__, kExitWithoutColon, Statistics::Converged, handle, stats);
}

u32 SDGetStatisticsGen(u32 handle, IscsiGenStats* stats) {
    return call({__func__, kExitRc, {stats}}, handle,
                [&](Slot& port) { return get_driver_statistics(port, *stats); });
}

u32 SDResetStatisticsGen(u32 handle, u16) {
    return act({__func__, kExitRet}, handle, reset_driver_statistics);
}
u32 SDResetStatisticsiSCSI(u32 handle, u16) { return act({__func__, kExitRet}, handle, reset_statistics); }
