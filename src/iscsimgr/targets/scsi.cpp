#include "iscsimgr/targets/scsi.h"

#include "base/outside/iscsi_network.h"
#include "base/text.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/route.h"

namespace iscsi {

namespace {
constexpr u32 kHead = sizeof(ScsiPassThruRecord);

// `start` is given the offset of a row's first byte.
void trace_rows(const char* start, base::Bytes bytes) {
    constexpr std::size_t kOfRow = 8;
    for (std::size_t at = 0; at < bytes.size(); at += kOfRow) {
        std::string row = base::format(start, static_cast<int>(at));
        for (u8 byte : bytes.subspan(at, std::min(kOfRow, bytes.size() - at)))
            row += base::format(" %.2x", byte);
        TRACE(kDetails, "%s\n", row.c_str());
    }
}

void cvutil_SCSI_PassThroughToLogging(base::Bytes record, const char* label, std::size_t size,
                                      bool after_call) {
    constexpr std::size_t kSenseShown = 64, kDataShown = 512;
    if (!trace::wanted(kDetails)) return;
    const auto head = base::load_record<ScsiPassThruRecord>(record);
    TRACE(kDetails, "\nSCSI PassThru Data - %s \n", label);
    TRACE(kDetails, "%s Bus=%d, Target=%d, LUN=%d, Direction=%d (in=1,out=2), CDBLength=%d\n", label,
          head.Bus, head.Target, head.Lun, head.Direction, head.CdbLength);
    TRACE(kDetails, "OSD_SDSendScsiPassThruiSCSI-TDRAPI Input CDB Data: \n");
    trace_rows("Byte %d:", head.Cdb);
    TRACE(kDetails, "%s  Sense Data:\n", label);
    trace_rows("%.2d-", std::span(head.SenseData).first(kSenseShown));

    const base::Bytes data = record.subspan(kHead, std::min(size, kDataShown));
    if (data.empty())
        TRACE(kDetails, "The Request and Response Buffer Sizes are Both Zero\n");
    else
        TRACE(kDetails,
              after_call ? "This is the SCSI Response Buffer After SCSI PassThru Call (size=%zu:%zu):\n"
                         : "This is the SCSI Request Buffer Before SCSI PassThru Call (size=%zu:%zu):\n",
              size, data.size());
    trace_rows("%.2d-", data);
}

std::vector<u8> record_for(const ScsiCommand& command) {
    ScsiPassThruRecord head{};
    head.Bus = command.address.Bus;
    head.Target = command.address.Target;
    head.Lun = command.address.Lun;
    head.Direction = command.data_out.empty() ? ScsiPassThruRecord::kDataIn : ScsiPassThruRecord::kDataOut;
    head.CdbLength = static_cast<u8>(command.cdb.size());
    base::store_bytes(head.Cdb, 0, command.cdb);

    std::vector<u8> record(kHead + std::max(command.data_in.size(), command.data_out.size()));
    base::store_bytes(record, 0, room_of(head));
    base::store_bytes(record, kHead, command.data_out);
    return record;
}

Status send_by_library(const Slot& port, base::MutableBytes record, std::size_t wanted) {
    std::vector<u8> data(wanted);
    u32 result = 0;
    const Status status = tdr::SendSCSIPassThru(port, record.data(), static_cast<u32>(record.size()),
                                                data.data(), static_cast<u32>(wanted), &result);
    base::store_bytes(record, kHead, data);
    if (status) TRACE(kErrors, "OSD_ioctl() failed with status 0x%x (%s)\n", status, status_text(status));
    return status;
}

// Drivers tell a check condition by their status, or by its detail alone.
Status send_by_driver(const Slot& port, base::MutableBytes record) {
    constexpr u32 kCheckCondition = 2;
    const Answer answer =
        OSD_ioctl(port, {EXT_CC_SEND_SCSI_PASSTHRU, 0, record, record}, "OSD_SDSendScsiPassThruiSCSI");
    const int error = errno;
    if (answer.status != ISCSI_OK && answer.status != ISCSI_MINUS_ONE)
        TRACE(kErrors, "OSD_SDSendScsiPassThruiSCSI: ioctl/ioctl failed, errno = %d\n", error);
    if (answer.status)
        return FAIL(answer.status, kErrors,
                    "OSD_SDSendScsiPassThruiSCSI: ioctl/tdrapi failed, rc = %x, errno = %d\n", answer.status,
                    error);
    if (!(answer.header.DetailStatus & kCheckCondition)) return ISCSI_OK;
    const u8* sense = &record[offsetof(ScsiPassThruRecord, SenseData)];
    return FAIL(
        ISCSI_SCSI_CHECK_CONDITION, kErrors,
        "OSD_SDSendScsiPassThruiSCSI: Check Condition. DStatus = %x, Sense Data = %x %x %x %x %x %x %x %x\n",
        answer.header.DetailStatus, sense[0], sense[1], sense[2], sense[3], sense[4], sense[5], sense[6],
        sense[7]);
}
}  // namespace

Status OSD_SDSendScsiPassThruiSCSI(const Slot& port, const ScsiCommand& command) {
    TRACE(kDetails, "Enter:  OSD_SDSendScsiPassThruiSCSI\n");
    if (command.cdb.size() > sizeof(ScsiPassThruRecord::Cdb) ||
        std::max(command.data_in.size(), command.data_out.size()) > UINT32_MAX - kHead)
        return ISCSI_INVALID_PARAMETER;
    std::ranges::fill(command.sense, 0);
    if (command.data_in.empty() && command.data_out.empty())
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "OSD_SDSendScsiPassThruiSCSI(): Null parameter\n");

    std::vector<u8> record = record_for(command);
    cvutil_SCSI_PassThroughToLogging(
        record, "OSD_SDSendScsiPassThruiSCSI-Linux Before SCSI Call:", command.data_out.size(), false);
    const Status status = by_route(
        port, [&] { return send_by_driver(port, record); },
        [&] { return send_by_library(port, record, command.data_in.size()); });
    if (status == ISCSI_OK) std::copy_n(&record[kHead], command.data_in.size(), command.data_in.begin());
    if (status == ISCSI_SCSI_CHECK_CONDITION)
        std::copy_n(&record[offsetof(ScsiPassThruRecord, SenseData)],
                    std::min(command.sense.size(), sizeof(ScsiPassThruRecord::SenseData)),
                    command.sense.begin());
    cvutil_SCSI_PassThroughToLogging(
        record, "OSD_SDSendScsiPassThruiSCSI-Linux After SCSI Call:", command.data_in.size(), true);
    TRACE(kDetails, "Enter:  OSD_SDSendScsiPassThruiSCSI, rc = %x\n", status);
    return status;
}

}  // namespace iscsi
