/* SCSI commands to the LUNs of a target that is logged in. With ISCSI_SCSI_CHECK_CONDITION the sense data
 * come to `sense`, which may be null. */
#ifndef ISCSIMGR_SCSI_H
#define ISCSIMGR_SCSI_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

typedef struct {
    uint16_t Bus, Target, Lun;
} ScsiLunAddress;

/* The command must move data, one way or the other. */
ISCSI_API uint32_t SDSendScsiPassThruiSCSI(uint32_t handle, const ScsiLunAddress* address, const void* cdb,
                                           uint32_t cdbLength, const void* dataOut, uint32_t dataOutLength,
                                           void* dataIn, uint32_t dataInLength, void* sense,
                                           uint32_t senseLength);

/* For a target that does not know REPORT LUNS, the list is made by asking the first 150 LUNs. */
#define ISCSI_LIST_MADE_BY_LIBRARY 0x20000077u
ISCSI_API uint32_t SDSendScsiReportLunsCmdiSCSI(uint32_t handle, const ScsiLunAddress* address, void* data,
                                                uint32_t length, void* sense, uint32_t senseLength);
ISCSI_API uint32_t SDSendScsiInquiryCmdiSCSI(uint32_t handle, const ScsiLunAddress* address, void* data,
                                             uint32_t length, void* sense, uint32_t senseLength);
ISCSI_API uint32_t SDSendScsiReadCapacityCmdiSCSI(uint32_t handle, const ScsiLunAddress* address, void* data,
                                                  uint32_t length, void* sense, uint32_t senseLength);
ISCSI_API uint32_t cvutil_SendScsiReadCapacity16(uint32_t handle, const ScsiLunAddress* address, void* data,
                                                 uint32_t length, void* sense, uint32_t senseLength);

#pragma pack(push, 4)
typedef struct {
    uint64_t lastBlock, blockLength;
    uint32_t megabytes; /* without the last block; 0xFFFFFFFF: more */
} LunCapacity;
#pragma pack(pop)
ISCSI_SIZE(LunCapacity, 20);
ISCSI_API uint32_t SDSendReadMBCapacity(uint32_t handle, const ScsiLunAddress* address,
                                        LunCapacity* capacity);

ISCSI_API uint32_t SDScanForNewTgts(void); /* always ISCSI_NOT_ON_THIS_SYSTEM */

ISCSI_END

#endif
