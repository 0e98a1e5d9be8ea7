/* A port's table of CHAP names and secrets, in its flash. The low-level library can write it, but not read.
 */
#ifndef ISCSIMGR_CHAP_H
#define ISCSIMGR_CHAP_H

#include "iscsimgr/entries.h"

ISCSI_BEGIN

/* Those in use among the first 128, packed, so that they lose their indexes. *count: the room, afterwards the
 * entries. */
ISCSI_API uint32_t SDGetCHAPTable(uint32_t handle, ChapTableEntry* entries, uint32_t* count);
ISCSI_API uint32_t SDGetCHAPEntryNum(uint32_t handle, uint32_t* count);
/* Each at its index, free ones as zeros. *count: the room (0: the whole table), afterwards the places filled.
 * Entries behind 64 free places are not read and look free, too, unless ISCSI_FEATURE2_FULL_CHAP_READ is set.
 * ISCSI_CHAP_NEEDS_CONVERSION (a 7610 whose free places were never written) comes with the whole table. */
ISCSI_API uint32_t SDGetCHAPTableMod(uint32_t handle, ChapTableEntry* entries, uint32_t* count);
/* A free place comes as it is stored: one that was never written is all 0xFF, the name included. */
ISCSI_API uint32_t SDGetCHAPTableEntry(uint32_t handle, ChapTableEntry* entry, uint32_t index);

/* These replace all of the first 128 entries. Entry 0 may have a secret without a name, but not with ...Mod.
 * Targets name entries by their indexes: a table from SDGetCHAPTable that is written back gives them the
 * logins of others. To change one entry, write it alone. A whole table comes back as it was only with both
 * ...Mod calls, read with a *count of 128 and ISCSI_FEATURE2_FULL_CHAP_READ, and with a name in entry 0. */
ISCSI_API uint32_t SDSetCHAPTable(uint32_t handle, const ChapTableEntry* entries, const uint32_t* count);
ISCSI_API uint32_t SDSetCHAPTableMod(uint32_t handle, const ChapTableEntry* entries, const uint32_t* count);
ISCSI_API uint32_t SDSetCHAPTableEntry(uint32_t handle, const ChapTableEntry* entry, uint32_t index);

ISCSI_END

#endif
