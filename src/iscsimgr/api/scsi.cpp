// SCSI commands. Only the single command takes the lock, so that others get their turn during a scan.
#include "iscsimgr/api/frame.h"
#include "iscsimgr/targets/luns.h"

using namespace iscsi;

namespace {
base::MutableBytes buffer_at(void* data, u32 length) { return {static_cast<u8*>(data), data ? length : 0}; }
base::Bytes bytes_at(const void* data, u32 length) {
    return {static_cast<const u8*>(data), data ? length : 0};
}

SendScsi sender(u32 handle) {
    return [handle](const ScsiCommand& command) {
        return call({"SDSendScsiPassThruiSCSI", kExitRc}, handle,
                    [&](Slot& port) { return OSD_SDSendScsiPassThruiSCSI(port, command); });
    };
}

template <typename Body>
Status with_lun(const char* name, u32 handle, const ScsiLunAddress* address, Body body) {
    return unlocked([&] {
        TRACE_ENTER(handle, "Enter: %s\n", name);
        const Status status = address ? body(sender(handle)) : ISCSI_INVALID_PARAMETER;
        TRACE(kDetails, kExitRc, name, status);
        return status;
    });
}

Status ask_lun(const char* name, Status (*question)(const SendScsi&, ScsiCommand), u32 handle,
               const ScsiLunAddress* address, base::MutableBytes data, base::MutableBytes sense) {
    return with_lun(name, handle, address, [&](const SendScsi& send) {
        return question(send, {*address, {}, data, sense});
    });
}
}  // namespace

u32 SDSendScsiPassThruiSCSI(u32 handle, const ScsiLunAddress* address, const void* cdb, u32 cdbLength,
                            const void* dataOut, u32 dataOutLength, void* dataIn, u32 dataInLength,
                            void* sense, u32 senseLength) {
    return act({__func__, kExitRc, {address, cdb}}, handle, [&](Slot& port) {
        return OSD_SDSendScsiPassThruiSCSI(
            port, {*address, bytes_at(cdb, cdbLength), buffer_at(dataIn, dataInLength),
                   buffer_at(sense, senseLength), bytes_at(dataOut, dataOutLength)});
    });
}

u32 SDSendScsiReportLunsCmdiSCSI(u32 handle, const ScsiLunAddress* address, void* data, u32 length,
                                 void* sense, u32 senseLength) {
    return ask_lun(__func__, report_luns, handle, address, buffer_at(data, length),
                   buffer_at(sense, senseLength));
}

u32 SDSendScsiInquiryCmdiSCSI(u32 handle, const ScsiLunAddress* address, void* data, u32 length, void* sense,
                              u32 senseLength) {
    return ask_lun(__func__, inquire, handle, address, buffer_at(data, length),
                   buffer_at(sense, senseLength));
}

u32 SDSendScsiReadCapacityCmdiSCSI(u32 handle, const ScsiLunAddress* address, void* data, u32 length,
                                   void* sense, u32 senseLength) {
    return ask_lun(__func__, read_capacity_10, handle, address, buffer_at(data, length),
                   buffer_at(sense, senseLength));
}

u32 cvutil_SendScsiReadCapacity16(u32 handle, const ScsiLunAddress* address, void* data, u32 length,
                                  void* sense, u32 senseLength) {
    return ask_lun(__func__, read_capacity_16, handle, address, buffer_at(data, length),
                   buffer_at(sense, senseLength));
}

u32 SDSendReadMBCapacity(u32 handle, const ScsiLunAddress* address, LunCapacity* capacity) {
    return with_lun(__func__, handle, address, [&](const SendScsi& send) {
        return capacity ? measure_lun(send, *address, *capacity) : ISCSI_INVALID_PARAMETER;
    });
}

u32 SDScanForNewTgts() { return ISCSI_NOT_ON_THIS_SYSTEM; }
