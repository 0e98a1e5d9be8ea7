// Target entries, their sessions, and the CHAP table.
#include "iscsimgr/api/frame.h"
#include "iscsimgr/targets/chap.h"
#include "iscsimgr/targets/flash_slots.h"
#include "iscsimgr/targets/lists.h"
#include "iscsimgr/targets/logout.h"
#include "iscsimgr/targets/reading.h"
#include "iscsimgr/targets/writing.h"

using namespace iscsi;

namespace {
Status check_converged(const Slot& port, const char* name) {
    if (port.converged()) return ISCSI_OK;
    return FAIL(ISCSI_WRONG_MODEL, kChecks,
                "%s: Model not supported (Must be VKE93xx or newer), model = %#x\n", name,
                port.hbaModel.get());
}

Status clear_list(IscsiDdbEntry* buffer, u32 size, const char* name) {
    constexpr u32 kLeastRoom = 128;
    if (!buffer || size / sizeof *buffer < kLeastRoom)
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks,
                    "%s: Null Target List Info Structure or buffer size too small\n", name);
    std::memset(buffer, 0, size);
    return ISCSI_OK;
}

// The low-level library cannot read the CHAP table, and the caller need not wait for the lock to hear it.
template <typename Body>
Status reading_chap(const Frame& frame, u32 handle, Body body) {
    if (const Slot* port = open_slot(handle); port && port->isTDRAPIMode)
        return FAIL(ISCSI_WRONG_DRIVER, kDetails, "Enter/Exit: %s not supported by driver\n", frame.name);
    return call(frame, handle, body);
}

Status writing_chap(const char* name, u32 handle, const ChapTableEntry* entries, const u32* count,
                    FirstEntry first) {
    return change({name, kExitRet, {entries, count}}, handle, [&](Slot& port) {
        return set_chap_table(port, {entries, *count}, first, name);
    });
}
}  // namespace

u32 SDGetDDBEntry(u32 handle, IscsiDdbEntry* entry, u32 targetId) {
    return call({__func__, kExitRc, {entry}}, handle,
                [&](Slot& port) { return get_entry(port, *entry, targetId); });
}

u32 SDGetDefaultDDBEntry(u32 handle, IscsiDdbEntry* entry, u32 ipv6) {
    return call({__func__, kExitRet, {entry}}, handle,
                [&](Slot& port) { return get_default_entry(port, *entry, ipv6); });
}

u32 SDGetInitialDDBEntry(u32 handle, IscsiDdbEntry* entry, u32 targetId) {
    return call({__func__, kExitRet, {entry}}, handle,
                [&](Slot& port) { return get_initial_entry(port, *entry, targetId); });
}

u32 SDGetInitialDDBEntryV2(u32 handle, IscsiDdbEntry* ramEntry, IscsiDdbEntry* initialEntry, u32* targetId,
                           u32 ramCount, u32 flashCount, const IscsiDdbEntry* ramList,
                           const IscsiDdbEntry* flashList) {
    return unlocked([&] {
        if (!ramList || !flashList || !ramCount || !flashCount || !ramEntry || !initialEntry || !targetId)
            return FAIL(ISCSI_INVALID_PARAMETER, kChecks,
                        "SDGetInitialDDBEntryV2: Null Input DDB Lists or Size specified as zero.\n");
        const Slot* port = open_slot(handle);
        if (!port) return no_such_port("SDGetInitialDDBEntryV2", handle);
        return initial_entry_from(*port, {{ramList, ramCount}, {flashList, flashCount}}, *targetId, *ramEntry,
                                  *initialEntry);
    });
}

u32 SDGetRamDDBs(u32 handle, u32* count, u32 bufferSize, IscsiDdbEntry* buffer) {
    return call({__func__, kExit, {count}}, handle, [&](Slot& port) {
        if (Status status = clear_list(buffer, bufferSize, "SDGetRamDDBs")) return status;
        return list_ram_entries(port, {buffer, bufferSize / sizeof *buffer}, *count);
    });
}

u32 SDGetFlashDDBs(u32 handle, u32* count, u32 bufferSize, IscsiDdbEntry* buffer) {
    return call({__func__, kExit, {count}}, handle, [&](Slot& port) {
        if (Status status = check_converged(port, "SDGetFlashDDBs")) return status;
        if (Status status = clear_list(buffer, bufferSize, "SDGetFlashDDBs")) return status;
        return list_flash_entries(port, {buffer, bufferSize / sizeof *buffer}, *count);
    });
}

u32 SDGetTargetIDList(u32 handle, TargetIdList* list) {
    return call({__func__}, handle, [&](Slot& port) {
        if (Status status = check_converged(port, "SDGetTargetIDList")) return status;
        if (!list || list->size == 0)
            return FAIL(ISCSI_INVALID_PARAMETER, kChecks,
                        "SDGetTargetIDList: Null Target List Info Structure\n");
        return map_target_ids(port, {list->map, list->size});
    });
}

i32 OSD_GetPhysicalDeviceIndex(u32 handle) {
    return static_cast<i32>(call({__func__}, handle, first_free_id));
}
i32 cvutil_GetPhysicalDeviceIndex(u32 handle) { return OSD_GetPhysicalDeviceIndex(handle); }

u32 SDSetDDBEntry(u32 handle, const IscsiDdbEntry* entry, u32 targetId) {
    return change({__func__, kExitRet, {entry}}, handle,
                  [&](Slot& port) { return set_entry(port, *entry, targetId); });
}

u32 SDSetDDBEntryFlashOnly(u32 handle, const IscsiDdbEntry* entry, u32 targetId) {
    const Status status = change({__func__, kExitRet, {entry}}, handle,
                                 [&](Slot& port) { return set_entry_in_flash(port, *entry, targetId); });
    if (status == ISCSI_NO_LOCK) TRACE(kWarnings, "Exit, no mutex: SDSetDDBEntryFlashOnly\n");
    return status;
}

u32 SetFlashDDBEntry(u32 handle, const IscsiDdbEntry* entry, u32 targetId, u8* failedSteps) {
    return change({__func__, kExitRet, {entry, failedSteps}}, handle,
                  [&](Slot& port) { return flash_step(port, *entry, targetId, *failedSteps); });
}

u32 SDSetRsvTIDDDBEntry(u32 handle, const IscsiDdbEntry* entry, u32 targetId) {
    return change({__func__, kExitRet, {entry}}, handle,
                  [&](Slot& port) { return reserve_id(port, *entry, targetId); });
}

u32 cvutil_GetFLASHDDB(u32 handle, void* slots) {
    return call({__func__, kExit, {slots}}, handle,
                [&](Slot& port) { return read_all_slots(port, static_cast<u8*>(slots)); });
}

u32 cvutil_GetSpecifiedFLASHDDBs(u32 handle, void* slots, u32 first, u32 count) {
    return call({__func__, kExit, {slots}}, handle, [&](Slot& port) {
        return iscsi::cvutil_GetSpecifiedFLASHDDBs(port, {static_cast<u8*>(slots), count * sizeof(FlashSlot)},
                                                   first);
    });
}

u32 cvutil_SetFLASHDDB(u32 handle, const void*, const void* slots) {
    return change({__func__, kExit, {slots}}, handle,
                  [&](Slot& port) { return write_first_slots(port, static_cast<const u8*>(slots)); });
}

u32 SDSendiSCSILogout(u32 handle, const LogoutRequest* request) {
    return act({__func__, kExitRc, {request}}, handle,
               [&](Slot& port) { return OSD_SendiSCSILogout(port, *request); });
}

u32 SDGetCHAPTable(u32 handle, ChapTableEntry* entries, u32* count) {
    return reading_chap({__func__, kExitRc, {entries, count}}, handle,
                        [&](Slot& port) { return get_chap_packed(port, entries, *count); });
}

u32 SDGetCHAPTableMod(u32 handle, ChapTableEntry* entries, u32* count) {
    return reading_chap({__func__, kExitCommaRet, {entries, count}}, handle,
                        [&](Slot& port) { return get_chap_in_place(port, entries, *count); });
}

u32 SDGetCHAPTableEntry(u32 handle, ChapTableEntry* entry, u32 index) {
    return reading_chap({__func__, kExitRc, {entry}}, handle,
                        [&](Slot& port) { return get_chap_entry(port, *entry, index); });
}

u32 SDGetCHAPEntryNum(u32 handle, u32* count) {
    return call({__func__, kExitRc, {count}}, handle,
                [&](Slot& port) { return count_chap_entries(port, *count); });
}

u32 SDSetCHAPTable(u32 handle, const ChapTableEntry* entries, const u32* count) {
    return writing_chap(__func__, handle, entries, count, FirstEntry::MayLackName);
}

u32 SDSetCHAPTableMod(u32 handle, const ChapTableEntry* entries, const u32* count) {
    return writing_chap(__func__, handle, entries, count, FirstEntry::LikeOthers);
}

u32 SDSetCHAPTableEntry(u32 handle, const ChapTableEntry* entry, u32 index) {
    return change({__func__, kExitRet, {entry}}, handle,
                  [&](Slot& port) { return set_chap_entry(port, *entry, index); });
}
