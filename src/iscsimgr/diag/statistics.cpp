#include "iscsimgr/diag/statistics.h"

#include "base/outside/iscsi_network.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/mailbox.h"
#include "iscsimgr/route/unsupported.h"

namespace iscsi {

namespace {
constexpr u32 kGeneralBlock = 64, k7610Block = 288, k7620Block = 936;

// Counters that lie side by side in the record, and in the block, where they are big-endian.
struct Run {
    u16 begin, end;  // in the record
    u16 in_block;
    u8 width = sizeof(u64);
    u8 terms = 1;  // how many of the block's make one of the record's
};

// From one member to another.
#define MEMBERS(Record, first, last) offsetof(Record, first), offsetof(Record, last) + sizeof(Record::last)
#define IN_PLACE(Record, first, last) MEMBERS(Record, first, last), offsetof(Record, first)
#define FROM_7620(first, last, source) \
    MEMBERS(IscsiStatsBasic, first, last), offsetof(IscsiStatsExtended, source)

constexpr Run kBasicOf7610[] = {
    {IN_PLACE(IscsiStatsBasic, MacTxFrames, IpDatagramReassemblies)},
    {IN_PLACE(IscsiStatsBasic, IpRxPacketErrors, IscsiSequenceErrors)},
};
constexpr Run kBasicOf7620[] = {
    {FROM_7620(MacTxFrames, MacTxBytes, MacTxFrames)},
    {FROM_7620(MacRxFrames, MacRxBytes, MacRxFrames)},
    {FROM_7620(MacCrcErrors, MacEncodingErrors, MacCrcErrors)},
    {FROM_7620(IpTxPackets, IpDatagramReassemblies, IpTxPackets)},
    {FROM_7620(IpRxPacketErrors, IpRxPacketErrors, IpRxPacketErrors)},
    {FROM_7620(IpReassemblyErrors, IpReassemblyErrors, IpRxFragmentOverlaps), sizeof(u64), 3},
    {FROM_7620(TcpTxSegments, TcpRxBytes, TcpTxSegments)},
    {FROM_7620(TcpTimerExpirations, TcpWindowProbeUpdates, TcpPersistTimerExpirations), sizeof(u64), 2},
    {FROM_7620(IscsiTxPdus, IscsiSequenceErrors, IscsiTxPdus)},
};
constexpr Run kExtended[] = {
    {IN_PLACE(IscsiStatsExtended, MacTxFrames, IpDatagramReassemblies)},
    {IN_PLACE(IscsiStatsExtended, IpRxPacketErrors, IscsiSequenceErrors)},
};
constexpr Run kOf7630[] = {{IN_PLACE(IscsiStats7630, MacTxFrames, IscsiSequenceErrors)}};
constexpr Run kConverged[] = {
    {IN_PLACE(IscsiStats9320, MacTxFrames, IscsiSequenceErrors)},
    {IN_PLACE(IscsiStats9320, ExtraU32A, ExtraU32A), sizeof(u32)},
    {IN_PLACE(IscsiStats9320, ExtraU64, ExtraU64)},
    {IN_PLACE(IscsiStats9320, ExtraU32B, ExtraU32B), sizeof(u32)},
};

constexpr const char* kRequestFailed = "%s: ioctl failed, rc = %#x\n";
constexpr struct {
    Statistics kind;
    u32 model;
    std::span<const Run> runs;
    const char* failure = kRequestFailed;
    u32 level = kErrors;
} kRecords[] = {
    {Statistics::Basic, ISCSI_MODEL_7610, kBasicOf7610},
    {Statistics::Basic, ISCSI_MODEL_7620, kBasicOf7620, "%s: GetStats passthru failed, rc = %#x\n"},
    {Statistics::Extended, ISCSI_MODEL_7620, kExtended, "%s: stats passthru failed, rc = %#x\n", kChecks},
    {Statistics::Of7630, ISCSI_MODEL_7630, kOf7630},
    {Statistics::Converged, ISCSI_MODEL_9320, kConverged},
    {Statistics::Converged, ISCSI_MODEL_9410, kConverged},
    {Statistics::Converged, ISCSI_MODEL_9520, kConverged},
};

void copy_counters(const Run& run, base::Bytes block, base::MutableBytes record) {
    for (u32 to = run.begin, from = run.in_block; to < run.end; to += run.width) {
        u64 sum = 0;
        for (u32 term = 0; term < run.terms; ++term, from += run.width)
            sum += run.width == sizeof(u64) ? base::load_be64(block, from) : base::load_be32(block, from);
        base::store_bytes(record, to, base::bytes_of_record(sum).first(run.width));
    }
}

Status cvutil_GetStatisticsPassthru(const Slot& port, base::MutableBytes block) {
    const MailboxReply reply = mailbox(port, {INT_MB_GET_STATISTICS, 0, 1}, {}, block);
    const Status status = status_of(reply, {"cvutil_GetStatisticsPassthru: set passthru failed, rc = %x\n",
                                            "cvutil_GetStatisticsPassthru: get passthru failed, rc = %x\n"});
    return status ? ISCSI_FAILED : ISCSI_OK;
}

Status fetch_block(const Slot& port, base::MutableBytes block) {
    if (port.isTDRAPIMode) return tdr::GetStatistics(port, block.data());
    if (port.hbaModel == ISCSI_MODEL_7620) return cvutil_GetStatisticsPassthru(port, block.first(k7620Block));
    if (port.hbaModel != ISCSI_MODEL_7610)
        return OSD_ioctl(port, {EXT_CC_GET_DATA, EXT_SC_GET_STATISTICS_BLOCK, {}, block}).status;
    return OSD_ioctl(port, {EXT_CC_GET_DATA, EXT_SC_STATISTICS_ISCSI, {}, block.first(k7610Block)}).status;
}
}  // namespace

Status get_statistics(const Slot& port, Statistics kind, base::MutableBytes record, const char* caller) {
    const auto row = std::ranges::find_if(
        kRecords, [&](auto& any) { return any.kind == kind && any.model == port.hbaModel; });
    if (row == std::end(kRecords))
        return FAIL(ISCSI_NOT_SUPPORTED, kChecks, "%s: Model not support, model = %#x\n", caller,
                    port.hbaModel.get());

    std::array<u8, 4096> block{};
    const Status status = fetch_block(port, block);
    if (kind != Statistics::Converged && library_lacks(status, caller)) return status;
    if (status) return FAIL(status, row->level, row->failure, caller, status);
    for (const Run& run : row->runs) copy_counters(run, block, record);
    return ISCSI_OK;
}

Status reset_statistics(const Slot& port) {
    const std::array<u8, k7610Block> zeros{};
    return OSD_ioctl(port, {EXT_CC_SET_DATA, EXT_SC_STATISTICS_ISCSI, zeros}).status;
}

Status get_driver_statistics(const Slot& port, IscsiGenStats& stats) {
    std::array<u8, kGeneralBlock> block{};
    const Status status = OSD_ioctl(port, {EXT_CC_GET_DATA, EXT_SC_STATISTICS_GEN, {}, block}).status;
    if (status == ISCSI_OK) stats = base::load_record<IscsiGenStats>(block);
    return status;
}

Status reset_driver_statistics(const Slot& port) {
    const std::array<u8, kGeneralBlock> zeros{};
    return OSD_ioctl(port, {EXT_CC_SET_DATA, EXT_SC_STATISTICS_GEN, zeros}).status;
}

}  // namespace iscsi
