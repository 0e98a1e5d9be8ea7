/*
 * Translates the driver's numbers by tables: its statuses into those of the library, and its
 * request codes into names for the trace. One table holds both the translation and whether a
 * status is worth another try, so the functions that test for busy cannot disagree with it. A
 * number without a row gets a fixed fallback and is not taken for busy.
 */
#include "iscsimgr/route/driver_names.h"

#include <algorithm>
#include <array>

namespace iscsi {

namespace {
constexpr bool kBusy = true;
// Several driver statuses may share one library status, as EXT_STATUS_ERR and EXT_STATUS_UNKNOWN
// do, so the table cannot be read backwards without loss. EXT_STATUS_SCSI_STATUS has no row,
// because its meaning lies in DetailStatus. Marking a row with kBusy makes ask_node repeat
// requests that end with it, and isBusy and isLibraryBusy follow.
constexpr struct {
    IscsiDriverStatus driver;
    Status status;
    bool busy = false;
} kStatuses[] = {
    {EXT_STATUS_OK, ISCSI_OK},
    {EXT_STATUS_ERR, ISCSI_FAILED},
    {EXT_STATUS_BUSY, ISCSI_BUSY, kBusy},
    {EXT_STATUS_PENDING, ISCSI_PENDING},
    {EXT_STATUS_SUSPENDED, ISCSI_SUSPENDED},
    {EXT_STATUS_RETRY_PENDING, ISCSI_RETRY_PENDING},
    {EXT_STATUS_INVALID_PARAM, ISCSI_INVALID_PARAMETER},
    {EXT_STATUS_DATA_OVERRUN, ISCSI_DATA_OVERRUN},
    {EXT_STATUS_DATA_UNDERRUN, ISCSI_DATA_UNDERRUN},
    {EXT_STATUS_DEV_NOT_FOUND, ISCSI_DEVICE_NOT_FOUND},
    {EXT_STATUS_COPY_ERR, ISCSI_COPY_FAILED, kBusy},
    {EXT_STATUS_MAILBOX, ISCSI_MAILBOX_FAILED},
    {EXT_STATUS_UNSUPPORTED_SUBCODE, ISCSI_INVALID_SUBCODE},
    {EXT_STATUS_UNSUPPORTED_VERSION, ISCSI_INCOMPATIBLE},
    {EXT_STATUS_BUFFER_TOO_SMALL, ISCSI_BUFFER_TOO_SMALL},
    {EXT_STATUS_NO_MEMORY, ISCSI_NO_MEMORY},
    {EXT_STATUS_UNKNOWN, ISCSI_FAILED},
    {EXT_STATUS_UNKNOWN_DETAIL, ISCSI_UNKNOWN_DETAIL},
    {EXT_STATUS_INVALID_REQUEST, ISCSI_INVALID_REQUEST},
    {EXT_STATUS_DEVICE_NOT_READY, ISCSI_DEVICE_NOT_READY, kBusy},
    {EXT_STATUS_DEVICE_OFFLINE, ISCSI_DEVICE_OFFLINE},
    {EXT_STATUS_HBA_NOT_READY, ISCSI_HBA_NOT_READY, kBusy},
    {EXT_STATUS_HBA_QUEUE_FULL, ISCSI_QUEUE_FULL, kBusy},
    {EXT_STATUS_DUMP_HEADER_TOO_SMALL, ISCSI_DUMP_HEADER_TOO_SMALL},
    {EXT_STATUS_ISNS_DISABLED, ISCSI_ISNS_DISABLED},
};

// By a target's status byte.
constexpr std::pair<u32, Status> kScsiStatuses[] = {
    {0x00, ISCSI_OK},
    {0x02, ISCSI_SCSI_CHECK_CONDITION},
    {0x04, ISCSI_SCSI_CONDITION_MET},
    {0x08, ISCSI_SCSI_BUSY},
    {0x10, ISCSI_SCSI_INTERMEDIATE},
    {0x14, ISCSI_SCSI_INTERMEDIATE_CONDITION_MET},
    {0x18, ISCSI_SCSI_RESERVATION_CONFLICT},
    {0x22, ISCSI_SCSI_COMMAND_TERMINATED},
    {0x28, ISCSI_SCSI_QUEUE_FULL},
};

// The low-level library has numbers of its own for the same conditions.
constexpr Status kOfLibrary = ISCSI_LOW_LEVEL_NOT_SUPPORTED - ISCSI_NOT_SUPPORTED;

constexpr struct {
    IoctlCommandCode code;
    const char* name;
    // Eight places are enough for the longest list, that of Query. Places that a row does not fill
    // are null and come out as "Unknown SubCode".
    std::array<const char*, 8> sub_codes = {};  // from 1 on
} kNames[] = {
    {EXT_CC_QUERY,
     "Query",
     {"HBA iSCSI Node", "iSCSI Portal", "Disc iSCSI Node", "Disc iSCSI Portal", "Disc iSCSI Lun", "Driver",
      "FW", "Chip"}},
    {EXT_CC_REG_AEN, "Reg AEN"},
    {EXT_CC_GET_AEN, "Get AEN"},
    {EXT_CC_GET_DATA,
     "Get Data",
     {"General Statistics", "iSCSI Statistics", "DDB", "InitFW", "InitFW Defaults", "DDB Defaults"}},
    {EXT_CC_SET_DATA, "Set Data", {"Reset General Stats", "Reset iSCSI Stats", "Set DDB", "Set InitFW"}},
    {EXT_CC_SEND_SCSI_PASSTHRU, "Send SCSI Passthru"},
    {EXT_CC_SEND_ISCSI_PASSTHRU, "Send iSCSI Passthru"},
    {INT_CC_GET_DATA, "INT Get Data", {"Get FLASH"}},
    {INT_CC_SET_DATA, "INT Set Data", {"Set FLASH"}},
    {INT_CC_DIAG_PING, "Diag Ping"},
    {INT_CC_DIAG_LOOPBACK, "Diag Loopback"},
    {INT_CC_HBA_RESET, "HBA Reset"},
    {INT_CC_COPY_FW_FLASH, "Copy FW FLASH"},
    {INT_CC_LOGOUT_ISCSI, "Logout iSCSI"},
    {INT_CC_FW_PASSTHRU, "FW Passthru"},
    {INT_CC_CREATE_MINI_DUMP, "HBA Command Driver Create FW Mini-Dump"},
};
}  // namespace

Status cvutil_SDXlateSDMErr(const EXT_IOCTL& header) {
    // Here the driver only passes on the target's answer, so DetailStatus is looked up instead:
    // 0x08 gives ISCSI_SCSI_BUSY, and a byte without a row ISCSI_FAILED.
    if (header.Status == EXT_STATUS_SCSI_STATUS) {
        for (auto [scsi, status] : kScsiStatuses)
            if (scsi == header.DetailStatus) return status;
        return ISCSI_FAILED;
    }
    for (const auto& row : kStatuses)
        if (row.driver == header.Status) return row.status;
    // Differs from the fallback above: a driver status without a row is reported as not supported,
    // not as a failure.
    return ISCSI_NOT_SUPPORTED;
}

// Takes the driver's number, not a library status. A SCSI status has no row and gives false, so a
// busy target does not lead to another try in ask_node.
bool isDriverBusy(u32 driver_status) {
    for (const auto& row : kStatuses)
        if (row.driver == driver_status) return row.busy;
    return false;
}

// Shifts each busy status by the fixed distance between the two numberings, so one table serves
// both. A library status for busy is thus the shifted ISCSI_BUSY, for example.
bool isLibraryBusy(Status status) {
    return std::ranges::any_of(
        kStatuses, [&](const auto& row) { return row.busy && row.status + kOfLibrary == status; });
}

// For callers that do not know which of the two numberings a status comes from; either form of a
// busy status gives true.
bool isBusy(Status status) {
    return isLibraryBusy(status) ||
           std::ranges::any_of(kStatuses, [&](const auto& row) { return row.busy && row.status == status; });
}

// Expects the bare command code, without kIscsiRequestBase, as OSD_SDSendIoctlCmd passes it.
std::string translateIoctlCmds(u32 code, u16 sub_code) {
    const char *name = "Unknown", *sub_name = nullptr;
    for (const auto& row : kNames) {
        if (row.code != code) continue;
        name = row.name;
        // Sub-codes count from 1 and the array from 0: 3 under EXT_CC_GET_DATA gives "Get Data /
        // DDB". The test keeps 0 and numbers above 8 out of the array.
        if (sub_code >= 1 && sub_code <= row.sub_codes.size()) sub_name = row.sub_codes[sub_code - 1];
    }
    return std::string(name) + " / " + (sub_name ? sub_name : "Unknown SubCode");
}

}  // namespace iscsi
