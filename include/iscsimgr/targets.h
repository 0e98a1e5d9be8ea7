/* A port's target entries. The firmware logs in to those in its RAM, which a target id numbers; at a reset it
 * loads them from the flash, where each has the slot of its id. */
#ifndef ISCSIMGR_TARGETS_H
#define ISCSIMGR_TARGETS_H

#include "iscsimgr/entries.h"

ISCSI_BEGIN

#define ISCSI_ENTRY_LOG_IN 1u      /* ddbState of an entry that is written */
#define ISCSI_ENTRY_DISCOVERING 2u /* of a discovery session that is logged in */
#define ISCSI_LOGIN_CHAP 0x0080u   /* settings.iscsiOptions; with the CHAP entry of chapIndex */
#define ISCSI_LOGIN_MUTUAL_CHAP 0x0010u

/* As the entry runs; to change a stored one, read it with SDGetInitialDDBEntry. A free id is read like any
 * other, with ddbState 0. Both calls leave ramOnlyFlag as it is: zero the record before the first read. */
ISCSI_API uint32_t SDGetDDBEntry(uint32_t handle, IscsiDdbEntry* entry, uint32_t targetId);
/* What a new entry begins with. Zero the record before: the call fills in a part of it. */
ISCSI_API uint32_t SDGetDefaultDDBEntry(uint32_t handle, IscsiDdbEntry* entry, uint32_t ipv6);
/* The stored entry of the id, with the ddbState of the one in RAM; where none is stored, the one in RAM. That
 * of a target that is logged out has the ddbState 0, with which a write clears the slot: set it before the
 * record is written back. An id without a slot is ISCSI_INVALID_PARAMETER. */
ISCSI_API uint32_t SDGetInitialDDBEntry(uint32_t handle, IscsiDdbEntry* entry, uint32_t targetId);
/* The same from the two lists, without asking the adapter. *targetId moves on past entries of the RAM list
 * with the ddbState 0. SDGetRamDDBs lists none of these: with its list, an id that is free in RAM is
 * ISCSI_DEVICE_NOT_FOUND. */
ISCSI_API uint32_t SDGetInitialDDBEntryV2(uint32_t handle, IscsiDdbEntry* ramEntry,
                                          IscsiDdbEntry* initialEntry, uint32_t* targetId, uint32_t ramCount,
                                          uint32_t flashCount, const IscsiDdbEntry* ramList,
                                          const IscsiDdbEntry* flashList);

/* The entries in use, stored from buffer[*count] on, after the whole buffer was cleared; bufferSize counts
 * bytes, and must hold 128 entries. Those from flash have the ddbState 0, too. The flash list is for
 * converged chips. Its count may exceed the room; it ends at the first 32 free slots unless
 * ISCSI_FEATURE2_ALL_FLASH_READ is set. */
ISCSI_API uint32_t SDGetRamDDBs(uint32_t handle, uint32_t* count, uint32_t bufferSize, IscsiDdbEntry* buffer);
ISCSI_API uint32_t SDGetFlashDDBs(uint32_t handle, uint32_t* count, uint32_t bufferSize,
                                  IscsiDdbEntry* buffer);

#define ISCSI_ID_IN_FLASH 0x01u
#define ISCSI_ID_IN_RAM 0x04u
typedef struct {
    uint32_t size; /* of the map, which the caller provides */
    uint8_t reserved[48];
    uint8_t map[]; /* ISCSI_ID_... for each id */
} TargetIdList;
ISCSI_OFFSET(TargetIdList, map, 52);
ISCSI_API uint32_t SDGetTargetIDList(uint32_t handle, TargetIdList* list); /* converged chips */

/* The first id below 128 that is free in RAM and has no stored target, or -1; a status when that cannot be
 * read. */
ISCSI_API int32_t cvutil_GetPhysicalDeviceIndex(uint32_t handle);
ISCSI_API int32_t OSD_GetPhysicalDeviceIndex(uint32_t handle);

/* A write tries all its steps, and its status names those that failed (iscsimgr/status.h). With the logout
 * and the flash it is ISCSI_PASSTHRU_FAILED. */
#define ISCSI_ALL_STEPS_FAILED 0x20000081u
#define ISCSI_LOGOUT_AND_RAM_SAVE_FAILED 0x20000082u
#define ISCSI_STEP_LOGOUT 0x01u
#define ISCSI_STEP_RAM 0x02u
#define ISCSI_STEP_FLASH 0x04u

/* A slot in use keeps what the record does not carry, and its flashDdbLink; so does a running entry that is
 * not stored, but for the link, unless the firmware does not show it. To RAM and, unless ramOnlyFlag is set
 * or the id has no slot, to flash. ddbState 0 clears the slot; through the driver it is the logout that frees
 * the entry in RAM. */
ISCSI_API uint32_t SDSetDDBEntry(uint32_t handle, const IscsiDdbEntry* entry, uint32_t targetId);
ISCSI_API uint32_t SDSetDDBEntryFlashOnly(uint32_t handle, const IscsiDdbEntry* entry, uint32_t targetId);
/* The flash step alone; adds ISCSI_STEP_FLASH to *failedSteps. */
ISCSI_API uint32_t SetFlashDDBEntry(uint32_t handle, const IscsiDdbEntry* entry, uint32_t targetId,
                                    uint8_t* failedSteps);
/* Converged chips: holds an id with a disabled entry. Does nothing, with status 0, for an entry that has a
 * name or the ddbState 0. */
ISCSI_API uint32_t SDSetRsvTIDDDBEntry(uint32_t handle, const IscsiDdbEntry* entry, uint32_t targetId);

/* Slots of 512 bytes as they are stored: all (64, or 512 on converged chips), at most 32, the first 64. */
ISCSI_API uint32_t cvutil_GetFLASHDDB(uint32_t handle, void* slots);
ISCSI_API uint32_t cvutil_GetSpecifiedFLASHDDBs(uint32_t handle, void* slots, uint32_t first, uint32_t count);
ISCSI_API uint32_t cvutil_SetFLASHDDB(uint32_t handle, const void* header, const void* slots);

typedef struct {
    uint16_t targetId, connectionId;
    uint16_t options; /* 0, 1 or 0x8000 */
    uint16_t word6;
    int8_t retries; /* how often to wait for the session's end; 0: as usual, negative: never */
} LogoutRequest;
ISCSI_SIZE(LogoutRequest, 10);
ISCSI_API uint32_t SDSendiSCSILogout(uint32_t handle, const LogoutRequest* request);

ISCSI_END

#endif
