#include "iscsimgr/targets/writing.h"

#include "base/outside/iscsi_network.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/entries.h"
#include "iscsimgr/route/driver_names.h"
#include "iscsimgr/route/mailbox.h"
#include "iscsimgr/targets/flash_slots.h"
#include "iscsimgr/targets/logout.h"
#include "iscsimgr/targets/reading.h"

namespace iscsi {

namespace {
// By the bits ISCSI_STEP_...
constexpr Status kStatusOfSteps[] = {
    ISCSI_OK,
    ISCSI_LOGOUT_FAILED,
    ISCSI_RAM_SAVE_FAILED,
    ISCSI_LOGOUT_AND_RAM_SAVE_FAILED,
    ISCSI_FLASH_SAVE_FAILED,
    ISCSI_PASSTHRU_FAILED,
    ISCSI_RAM_AND_FLASH_SAVE_FAILED,
    ISCSI_ALL_STEPS_FAILED,
};

bool is_disabled(const IscsiDdbEntry& entry) { return entry.options & ISCSI_ENTRY_DISABLED; }
bool is_for_flash(const Slot& port, const IscsiDdbEntry& entry, u32 id) {
    return has_slot(port, id) && !entry.ramOnlyFlag;
}

// Stored as 0, the index would make the target log in with another entry's secret.
Status check_chap_index(const Slot& port, const IscsiDdbEntry& entry) {
    const bool uses_chap = entry.ddbState && (entry.settings.iscsiOptions & ISCSI_LOGIN_CHAP);
    if (!uses_chap || has_chap_index(port.hbaModel, entry)) return ISCSI_OK;
    return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDSetDDBEntry: invalid CHAP index = %d\n",
                entry.chapIndex);
}

Status write_by_mailbox(const Slot& port, const IscsiDdbEntry& entry, u32 id, base::Bytes block) {
    const MailboxReply reply = mailbox(port, {INT_MB_SET_DDB, id, 1}, block);
    if (reply.good()) return ISCSI_OK;
    if (reply.sent)
        return FAIL(reply.sent, kErrors, "SDSetDDBEntry: set passthru failed, ret = %x.\n", reply.sent);
    TRACE(kErrors, "SDSetDDBEntry: get passthru failed, Set DDB[%d] mbx failed! statusRet: %x mbx: %x\n", id,
          reply.received, reply.out[0]);
    return FAIL(ISCSI_FAILED, is_disabled(entry) ? kChecks : kErrors,
                is_disabled(entry)
                    ? "SDSetDDBEntry: Set Disabled DDB[%d] mbx failed! statusRet: %x fwReturnCode: "
                      "%x, mbx1 = %x, mbx2 = %x, mbx3 = %x\n"
                    : "SDSetDDBEntry: Set DDB[%d] mbx failed! statusRet: %x failureCode: %x, mbx1 = "
                      "%x, mbx2 = %x, mbx3 = %x\n",
                id, reply.received, reply.firmware, reply.out[1], reply.out[2], reply.out[3]);
}

// A firmware may refuse to show a disabled entry: then it is written anew. The low-level library does not
// tell a refusal from a failure, unless it is busy.
Status read_running(const Slot& port, u32 id, FlashSlot& slot) {
    RamDdbRecord record{};
    record.id = id;
    const Status status = read_ram_entry(port, true, record);
    if (port.isTDRAPIMode ? isLibraryBusy(status) : status != ISCSI_OK) return status;
    std::copy_n(record.entry, kEntrySize, slot.begin());
    mark_in_use(slot, record.state);
    return ISCSI_OK;
}

// What a record does not carry comes from the slot, as after a reset: the same settings run before and after
// it. An entry that is not stored keeps it as it runs.
Status running_form(const Slot& port, const IscsiDdbEntry& entry, u32 id, FlashSlot& slot, u8& failed_steps) {
    constexpr u32 kLink = 448, kNoSlot = 0xFFFF;
    const bool is_stored = is_for_flash(port, entry, id);
    FlashSlot present{};
    if (is_stored) {
        // The flash step may still succeed, but the entry will run without those bytes.
        if (cvutil_GetSpecifiedFLASHDDBs(port, present, id)) failed_steps |= ISCSI_STEP_FLASH;
    } else if (Status status = read_running(port, id, present)) {
        return status;
    }
    slot = slot_of(port, entry, present);
    base::store_le16(slot, kLink, static_cast<u16>(is_stored ? id : kNoSlot));
    return ISCSI_OK;
}

void ram_steps(const Slot& port, const IscsiDdbEntry& entry, u32 id, u8& failed_steps) {
    FlashSlot slot;
    if (running_form(port, entry, id, slot, failed_steps)) {  // before a logout frees the entry
        failed_steps |= ISCSI_STEP_RAM;
        return;
    }
    if (is_disabled(entry) && log_out(port, id) != ISCSI_OK) failed_steps |= ISCSI_STEP_LOGOUT;
    if (by_route(
            port, [&] { return write_by_mailbox(port, entry, id, std::span(slot).first(kEntrySize)); },
            [&] {
                RamDdbRecord record = library_record(entry, id, slot);
                return tdr::SetRamDDB(port, id, &record);
            }))
        failed_steps |= ISCSI_STEP_RAM;
}

Status write_slot(Slot& port, const IscsiDdbEntry& entry, u32 id, const FlashSlot& slot) {
    if (library_writes_slots(port)) {
        RamDdbRecord record = library_record(entry, id, slot);
        return tdr::SetPersistDDB(port, id, library_write_mode(), &record);
    }
    if (!slots_are_raw_flash(port)) {
        TRACE(kErrors, "SetFlashDDBEntry(), Set Flash DDB via relative Flash (old CV7xxx Std)\n");
        return cvutil_SetOneFLASHDDB(port, slot, id);
    }
    const Status status = write_raw_slot(port, id, slot);
    if (status)
        TRACE(kErrors, "SetFlashDDBEntry (New Raw Flash Method): set passthru failed, rc = %x\n", status);
    return status;
}

// The library may refuse to delete what is not there, so a refusal counts only while the entry may stand.
void delete_by_library(const Slot& port, const IscsiDdbEntry& entry, u32 id, u8& failed_steps) {
    TdrDeleteRecord request = {id, is_for_flash(port, entry, id) ? library_write_mode() : 0, {}};
    const Status status = tdr::DeleteDDB(port, &request);
    TRACE(kChecks, "SDSetDDBEntry-TDRDeleteDDB(): TID= %d, ReturnStatus=0x%x (%s)\n", id, status,
          status_text(status));
    if (status == ISCSI_OK) return;
    if (IscsiDdbEntry left{}; get_entry(port, left, id) || left.ddbState) failed_steps |= ISCSI_STEP_RAM;
}
}  // namespace

FlashSlot slot_of(const Slot& port, const IscsiDdbEntry& entry, const FlashSlot& stored) {
    FlashSlot slot = stored;
    cvutil_SetFLASHDDBConversion(port.hbaModel, entry, slot);
    return slot;
}

RamDdbRecord library_record(const IscsiDdbEntry& entry, u32 id, const FlashSlot& slot) {
    RamDdbRecord record{};
    record.id = static_cast<u16>(id);
    record.state = entry.ddbState;
    record.is_ipv6 = (entry.options & ISCSI_ENTRY_IPV6) != 0;
    copy_field(record.entry, slot);
    return record;
}

Status flash_step(Slot& port, const IscsiDdbEntry& entry, u32 id, u8& failed_steps) {
    constexpr u32 kCookie = 508;
    if (Status status = check_chap_index(port, entry)) return status;
    if (!is_for_flash(port, entry, id))
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks,
                    "SetFlashDDBEntry: possible invalid targetID = %d or RamOnly: SetDDBRAMOnlyFlag=%d.\n",
                    id, entry.ramOnlyFlag);
    auto failed = [&](Status status) {
        TRACE(kErrors, "SDSetDDBEntry: Call to SetFlashDDBEntry failed (%#x)\n", status);
        failed_steps |= ISCSI_STEP_FLASH;
    };

    TRACE(kChecks,
          "SDSetDDBEntry: calling  SetFlashDDBEntry, device=%d, TID=%d to determine if flash write needed\n",
          port.device(), id);
    FlashSlot stored{};
    const Status read = cvutil_GetSpecifiedFLASHDDBs(port, stored, id);
    if (read) failed(read);
    const bool needed = read == ISCSI_OK && (entry.ddbState || !is_disabled(entry) || is_in_use(stored));
    TRACE(kChecks,
          "SDSetDDBEntry: calling  SetFlashDDBEntry-afterGet, device=%d, TID=%d, options=0x%x, state=%d, "
          "cookie=0x%x, flashUpdateRqd=%d, status=0x%x\n",
          port.device(), id, entry.options, entry.ddbState, base::load_le16(stored, kCookie), needed, read);
    if (!needed) return ISCSI_OK;

    const FlashSlot slot = slot_of(port, entry, stored);
    const Status written = settle_slot(write_slot(port, entry, id, slot), port, id, stored, slot);
    TRACE(kChecks,
          "SDSetDDBEntry: calling  SetFlashDDBEntry-afterFlashwrite, device=%d, TID=%d, status=0x%x\n",
          port.device(), id, written);
    if (written) failed(written);
    return library_writes_slots(port) ? written : ISCSI_OK;
}

// The low-level library wants the flash first, the driver last.
Status set_entry(Slot& port, const IscsiDdbEntry& entry, u32 id) {
    if (Status status = check_chap_index(port, entry)) return status;
    u8 failed_steps = 0;
    Status of_flash = ISCSI_OK;
    if (port.isTDRAPIMode) of_flash = flash_step(port, entry, id, failed_steps);
    if (entry.ddbState) ram_steps(port, entry, id, failed_steps);
    if (!port.isTDRAPIMode) of_flash = flash_step(port, entry, id, failed_steps);

    TRACE(kDetails, "Exit: SDSetDDBEntry-SetFlashDDBEntry(): ret = 0x%x, DDBStatus=0x%x\n", of_flash,
          kStatusOfSteps[failed_steps]);
    if (port.isTDRAPIMode && !entry.ddbState) delete_by_library(port, entry, id, failed_steps);
    return kStatusOfSteps[failed_steps];
}

Status set_entry_in_flash(Slot& port, const IscsiDdbEntry& entry, u32 id) {
    u8 failed_steps = 0;
    const Status status = flash_step(port, entry, id, failed_steps);
    return failed_steps ? kStatusOfSteps[failed_steps] : status;
}

Status reserve_id(Slot& port, const IscsiDdbEntry& entry, u32 id) {
    if (entry.iscsiName[0] || !entry.ddbState || !port.converged() || is_disabled(entry)) return ISCSI_OK;
    IscsiDdbEntry holder = entry;
    holder.options |= ISCSI_ENTRY_DISABLED;
    const Status status = set_entry(port, holder, id);
    if (status) TRACE(kDetails, "SDSetRsvTIDDDBEntry: Reserved Target ID = %x\n", id);
    return status;
}

}  // namespace iscsi
