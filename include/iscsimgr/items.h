/* Raw access for service tools: items of an adapter's flash and memory, and control blocks. */
#ifndef ISCSIMGR_ITEMS_H
#define ISCSIMGR_ITEMS_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

/* The top byte of an item word; the low 24 bits are an offset. */
#define PASSTHRU_ROM 0x00000000u
#define PASSTHRU_FW_IMAGE2 0x01000000u
#define PASSTHRU_SYS_INFO 0x02000000u
#define PASSTHRU_SYS_INFO2 0x03000000u
#define PASSTHRU_INIT_FW_FLASH 0x04000000u
#define PASSTHRU_CHAP_TABLE 0x06000000u /* the index counts entries of 364 bytes */
#define PASSTHRU_FW_IMAGE1 0x07000000u
#define PASSTHRU_CRASH_RECORD 0x08000000u
#define PASSTHRU_BOOTCODE_IMAGE 0x0D000000u
#define PASSTHRU_INIT_FW_RAM 0x14000000u
#define PASSTHRU_FW_DETAIL_INFO 0x81000000u
#define PASSTHRU_MAILBOX 0x83000000u
#define PASSTHRU_LOGS 0x88000000u
#define PASSTHRU_TYPE_89 0x89000000u   /* the ARP table */
#define PASSTHRU_DDB_FLASH 0x8A000000u /* the index counts slots of 512 bytes */
#define PASSTHRU_ALL_FLASH 0x8C000000u
#define PASSTHRU_IOCB 0x8D000000u
#define PASSTHRU_RAW_FLASH 0x8E000000u
#define PASSTHRU_DDB_RAM 0x9A000000u /* the index counts entries of 512 bytes */

/* Options of a read with which the index counts bytes. */
#define PASSTHRU_DDB_FLASH_ABSOLUTE 0x20000000u
#define PASSTHRU_CHAP_ABSOLUTE 0x50000000u

/* At most 16384 bytes. wideRequest is not used. */
ISCSI_API uint32_t SDGetDataPassthru(uint32_t handle, uint32_t itemWord, uint32_t dataLen, uint32_t options,
                                     uint32_t index, void* buffer);
ISCSI_API uint32_t SDSetDataPassthru(uint32_t handle, uint32_t itemWord, uint32_t dataLen, uint32_t options,
                                     uint32_t index, const void* buffer);
ISCSI_API uint32_t SDGetDataPassthru2(uint32_t handle, uint32_t itemWord, uint32_t dataLen, uint32_t options,
                                      uint32_t index, void* buffer, uint32_t wideRequest);
ISCSI_API uint32_t SDSetDataPassthru2(uint32_t handle, uint32_t itemWord, uint32_t dataLen, uint32_t options,
                                      uint32_t index, const void* buffer, uint32_t wideRequest);

/* One control block with up to 1500 bytes each way. *rspLen: the room, then the length of the answer. */
ISCSI_API uint32_t SDSendIOCB(uint32_t handle, const uint8_t iocb[64], uint32_t word0, uint32_t word1,
                              uint32_t cmdLen, const void* cmd, uint32_t* rspLen, void* rsp);

ISCSI_END

#endif
