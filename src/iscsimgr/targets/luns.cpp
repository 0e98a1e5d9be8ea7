#include "iscsimgr/targets/luns.h"

#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
constexpr u32 kSenseKey = 2, kSenseCode = 12, kSenseQualifier = 13;  // places in sense data
constexpr u32 kLunEntry = 8;                                         // the list's head is as long

u8 sense_key(base::Bytes sense) { return sense.size() > kSenseKey ? sense[kSenseKey] & 0x0F : 0; }

// Without the lock or the port, each further command would only wait as long again.
bool is_hopeless(Status status) { return status == ISCSI_NO_LOCK || status == ISCSI_INVALID_HANDLE; }

Status look_for_lun(const SendScsi& send, ScsiLunAddress address, bool& present) {
    constexpr u8 kQualifier = 0xE0, kDiskNotConnected = 0x20;
    std::array<u8, 256> data{};
    const Status status = inquire(send, {.address = address, .data_in = data});
    present =
        status == ISCSI_OK && ((data[0] & kQualifier) == 0 || (data[0] == kDiskNotConnected && data[1] != 0));
    return status;
}

// Nothing when no LUN could be listed.
std::optional<Status> scan_luns(const SendScsi& send, const ScsiCommand& command) {
    constexpr u8 kScanned = 150;
    u32 length = 0;
    bool overflow = false;
    for (u8 lun = 0; lun < kScanned; ++lun) {
        bool present = false;
        const Status status = look_for_lun(send, {command.address.Bus, command.address.Target, lun}, present);
        if (is_hopeless(status)) return status;
        if (!present) continue;
        if (const auto entry = base::part(command.data_in, kLunEntry + length, kLunEntry)) {
            base::store_bytes(*entry, 0, std::array<u8, kLunEntry>{0, lun});
            length += kLunEntry;
        } else {
            overflow = true;
        }
    }
    if (length == 0) return std::nullopt;
    base::store_be32(command.data_in, 0, length);
    std::ranges::fill(command.sense, 0);
    return overflow ? ISCSI_BUFFER_TOO_SMALL : ISCSI_LIST_MADE_BY_LIBRARY;
}

// The low bits of a large address are given up, so that the product stays within 64 bits.
u32 megabytes_of(u64 last_block, u64 block_length) {
    constexpr u64 kLarge = 0x1000000;
    const bool large = last_block >= kLarge;
    u64 product = 0;
    if (__builtin_mul_overflow(large ? last_block >> 12 : last_block, block_length, &product))
        return UINT32_MAX;
    return static_cast<u32>(std::min<u64>(product >> (large ? 8 : 20), UINT32_MAX));
}

Status measure_large_lun(const SendScsi& send, ScsiLunAddress address, LunCapacity& capacity) {
    TRACE(kDetails, "SDSendReadMBCapacity: ReadCap failed, do ReadCap16\n");
    std::array<u8, 32> data{};
    std::array<u8, 320> sense{};
    const Status status = read_capacity_16(send, {.address = address, .data_in = data, .sense = sense});
    if (status == ISCSI_SCSI_CHECK_CONDITION)
        TRACE(kErrors,
              "SDSendReadMBCapacity: ReadCapacity16 Check Condition, key = %#x, ASC = %#x, ASCQ = %#x\n",
              sense_key(sense), sense[kSenseCode], sense[kSenseQualifier]);
    if (status) return status;
    const u64 last_block = base::load_be64(data, 0), block_length = base::load_be32(data, 8);
    capacity = {last_block, block_length, megabytes_of(last_block, block_length)};
    return ISCSI_OK;
}
}  // namespace

Status inquire(const SendScsi& send, ScsiCommand command) {
    constexpr std::size_t kStandardData = 36;
    const u8 cdb[6] = {0x12, 0, 0, 0, static_cast<u8>(std::min(command.data_in.size(), kStandardData))};
    command.cdb = cdb;
    return send(command);
}

Status read_capacity_10(const SendScsi& send, ScsiCommand command) {
    const u8 cdb[10] = {0x25};
    command.cdb = cdb;
    return send(command);
}

Status read_capacity_16(const SendScsi& send, ScsiCommand command) {
    u8 cdb[16] = {0x9E, 0x10};
    base::store_be32(cdb, 10, static_cast<u32>(command.data_in.size()));
    command.cdb = cdb;
    return send(command);
}

Status report_luns(const SendScsi& send, ScsiCommand command) {
    constexpr u8 kIllegalRequest = 5;
    u8 cdb[12] = {0xA0};
    base::store_be32(cdb, 6, static_cast<u32>(command.data_in.size()));
    command.cdb = cdb;
    const Status status = send(command);
    TRACE(kErrors,
          status
              ? "Exit: SDSendScsiReportLunsCmdiSCSI, scsi passthru failed, rc = %#x, if not check condition, "
                "then manual scan\n"
              : "Exit: SDSendScsiReportLunsCmdiSCSI, scsi passthru successful, rc = %#x\n",
          status);
    if (status == ISCSI_OK || is_hopeless(status)) return status;
    if (status == ISCSI_SCSI_CHECK_CONDITION) {
        TRACE(kChecks, "*****SDSendScsiReportLunsCmdiSCSI check cond\n");
        trace::dump(kData, command.sense);
        if (sense_key(command.sense) != kIllegalRequest)
            return FAIL(status, kErrors,
                        "Exit: SDSendScsiReportLunsCmdiSCSI, check condition bad, rc = %#x\n", status);
    }
    return scan_luns(send, command).value_or(status);
}

Status measure_lun(const SendScsi& send, ScsiLunAddress address, LunCapacity& capacity) {
    capacity = {};
    std::array<u8, 8> data{};
    std::array<u8, 320> sense{};
    const ScsiCommand command = {.address = address, .data_in = data, .sense = sense};
    Status status = read_capacity_10(send, command);
    if (status && !is_hopeless(status))
        status = read_capacity_10(send, command);  // the first may have met a unit attention
    if (status == ISCSI_SCSI_CHECK_CONDITION)
        return FAIL(status, kErrors, "SDSendReadMBCapacity: ReadCapacity Check Condition, key = %#x\n",
                    sense_key(sense));
    if (status) return FAIL(status, kErrors, "SDSendReadMBCapacity: ReadCapacity Failed, rc = %#x\n", status);

    const u64 last_block = base::load_be32(data, 0), block_length = base::load_be32(data, 4);
    if (last_block == UINT32_MAX) return measure_large_lun(send, address, capacity);
    capacity = {last_block, block_length,
                static_cast<u32>(std::min<u64>(last_block * block_length >> 20, UINT32_MAX))};
    return ISCSI_OK;
}

}  // namespace iscsi
