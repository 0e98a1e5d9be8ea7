#include "iscsimgr/targets/flash_slots.h"

#include "base/host.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/lock.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
constexpr u32 kSlotSize = sizeof(FlashSlot);
constexpr std::chrono::milliseconds kBetweenChunks(100);

// Within the region. A port whose number is not known must not guess: the other half is another port's.
std::optional<u32> offset_of(Slot& port, u32 index) {
    learn_port_number(port);
    if (port.physicalPortNum < 0 || !has_slot(port, index)) return std::nullopt;
    return ((port.physicalPortNum ? static_cast<u32>(port.maxFlashDDBs) : 0) + index) * kSlotSize;
}

Status write_slots(const Slot& port, base::Bytes slots, u32 first, u32 options) {
    const Status status = write_item(port, PASSTHRU_DDB_FLASH, slots, first, options);
    if (status) TRACE(kErrors, "cvutil_SetFLASHDDB: set passthru failed, rc = %x\n", status);
    return status;
}

Status read_from_first(const Slot& port, base::MutableBytes slots) {
    return in_chunks(static_cast<u32>(slots.size()), Commit::Never, [&](const Chunk& chunk) {
        return cvutil_GetSpecifiedFLASHDDBs(port, slots.subspan(chunk.offset, chunk.length),
                                            chunk.offset / kSlotSize);
    });
}

// The firmware wants time for its own work between two reads.
void pause_after(u32 chunk, const char* caller) {
    TRACE(kDetails,
          "%s (via Standard Flash, not TDRAPI) chunk#=%d,  maskDisableSleepBetweenFlash=0x%x; "
          "ii_mod_sleepFreq=%d, sleepFrequ=%d, featureMask2=0x%x\n",
          caller, chunk, g_ISDApiFeatures.FeatureMask2 & ISCSI_FEATURE2_NO_FLASH_PAUSE, 0, 1,
          g_ISDApiFeatures.FeatureMask2.load());
    if (feature2(ISCSI_FEATURE2_NO_FLASH_PAUSE)) return;
    base::host::wait(kBetweenChunks);
    TRACE(kDetails,
          "***##%s-Sleep Delay for FW/Drivers between flash read of DDBs num=%d, chunk=%d, delay=%d "
          "milliSeconds\n",
          caller, kSlotsOfChunk, chunk, static_cast<int>(kBetweenChunks.count()));
}
}  // namespace

bool slots_are_raw_flash(const Slot& port) {
    return port.converged() && !feature1(ISCSI_FEATURE1_ENTRIES_BY_SLOT);
}

Status read_raw_slots(Slot& port, u32 first, base::MutableBytes slots) {
    const auto offset = offset_of(port, first);
    return offset ? read_from_region(port, kRegionIscsiTargets, *offset, slots) : ISCSI_INVALID_PARAMETER;
}

Status write_raw_slot(Slot& port, u32 index, const FlashSlot& slot) {
    const auto offset = offset_of(port, index);
    if (!offset) return ISCSI_INVALID_PARAMETER;
    return cvutil_setFlashInRegion(port, kRegionIscsiTargets, slot, *offset);
}

Status cvutil_GetSpecifiedFLASHDDBs(const Slot& port, base::MutableBytes slots, u32 first) {
    TRACE(kDetails, "Enter: cvutil_GetFLASHDDB\n");
    if (Status status = read_item(port, PASSTHRU_DDB_FLASH, slots, first))
        return FAIL(status, kErrors, "cvutil_GetFLASHDDB: get passthru failed, rc = %x\n", status);
    TRACE(kDetails, "Exit: cvutil_GetFLASHDDB\n");
    return ISCSI_OK;
}

Status cvutil_SetOneFLASHDDB(const Slot& port, base::Bytes slot, u32 index) {
    TRACE(kDetails, "Enter: cvutil_SetFLASHDDB\n");
    Status status = write_slots(port, slot, index, port.converged() ? kWholeWrite : kOpensWrite);
    if (status == ISCSI_OK && !port.converged()) status = write_slots(port, slot, index, kCommitsWrite);
    TRACE(kDetails, "Exit: cvutil_SetFLASHDDB\n");
    return status;
}

Status settle_slot(Status status, const Slot& port, u32 index, const FlashSlot& old, const FlashSlot& fresh) {
    return settle(
        status,
        {[&](base::MutableBytes present) { return cvutil_GetSpecifiedFLASHDDBs(port, present, index); },
         [&](base::Bytes slot) { return cvutil_SetOneFLASHDDB(port, slot, index); }},
        old, fresh);
}

Status read_all_slots(const Slot& port, u8* slots) {
    return read_from_first(port, {slots, static_cast<u32>(port.maxFlashDDBs) * kSlotSize});
}

Status write_first_slots(const Slot& port, const u8* slots) {
    const auto write = [&](base::Bytes content) {
        return in_chunks(static_cast<u32>(content.size()), Commit::AtEnd, [&](const Chunk& chunk) {
            return write_slots(port, content.subspan(chunk.offset, chunk.length), chunk.offset / kSlotSize,
                               chunk.options);
        });
    };
    return replace({[&](base::MutableBytes present) { return read_from_first(port, present); }, write},
                   {slots, 2 * kSlotsOfChunk * kSlotSize});
}

bool library_reads_slots(const Slot& port) {
    return port.isTDRAPIMode && feature1(ISCSI_FEATURE1_LOW_LEVEL_ENTRIES);
}
bool library_writes_slots(const Slot& port) {
    return port.isTDRAPIMode &&
           feature1(ISCSI_FEATURE1_LOW_LEVEL_ENTRIES | ISCSI_FEATURE1_LOW_LEVEL_ENTRY_MODE);
}
u32 library_read_mode() { return feature1(ISCSI_FEATURE1_LOW_LEVEL_ENTRY_MODE) ? 3 : 1; }
u32 library_write_mode() {
    return feature1(ISCSI_FEATURE1_LOW_LEVEL_ENTRIES) && !feature1(ISCSI_FEATURE1_LOW_LEVEL_ENTRY_MODE);
}

Status read_library_slot(const Slot& port, u32 index, IscsiDdbEntry& entry) {
    const FlashReading reading;
    RamDdbRecord record{};
    if (Status status = tdr::GetPersistDDB(port, index, library_read_mode(), &record))
        return FAIL(status, kErrors,
                    "Error Returned from IFTDRGetPersistDDB(), TID=%d useFlash=%d , status=0x%x\n", index,
                    library_read_mode(), status);
    to_record(port.hbaModel, record.entry, entry);
    return ISCSI_OK;
}

Status walk_slots(Slot& port, u32 slots, const char* caller,
                  const std::function<void(u32 index, base::Bytes slot)>& visit) {
    const u32 chunks = slots / kSlotsOfChunk;
    TRACE(kDetails,
          "%s (via Standard Flash, not TDRAPI) portOffset=0x%x, numFlashReads=%d, featureMask2=0x%x\n",
          caller, offset_of(port, 0).value_or(0), chunks, g_ISDApiFeatures.FeatureMask2.load());
    std::vector<u8> data(kSlotsOfChunk * kSlotSize);
    for (u32 chunk = 0, total = 0; chunk < chunks; ++chunk) {
        const u32 first = chunk * kSlotsOfChunk, before = total;
        const Status status = read_raw_slots(port, first, data);
        TRACE(kDetails,
              "%s (via Standard Flash, not TDRAPI) chunk#=%d, options=0x%x, offset=0x%x, bufferSize=0x%zx, "
              "DataType=0x%x, rc=0x%x \n",
              caller, chunk, 0, offset_of(port, first).value_or(0), data.size(), PASSTHRU_RAW_FLASH, status);
        if (status)
            return FAIL(status, kErrors, "Error Reading SDGetTargetIDList() DDBs in Flash, status=0x%x\n",
                        status);

        for (u32 i = 0; i < kSlotsOfChunk; ++i) {
            const base::Bytes slot = std::span(data).subspan(i * kSlotSize, kSlotSize);
            if (!is_in_use(slot)) continue;
            visit(first + i, slot);
            ++total;
        }
        TRACE(
            kDetails,
            "%s (via Standard Flash, not TDRAPI) chunk#=%d, numDDBsInThisChunck=%d, TotalFlashDDBsSoFar=%d, "
            "maskAllFlashRead=0x%x\n",
            caller, chunk, total - before, total,
            g_ISDApiFeatures.FeatureMask2 & ISCSI_FEATURE2_ALL_FLASH_READ);
        if (total == before && !feature2(ISCSI_FEATURE2_ALL_FLASH_READ)) break;
        pause_after(chunk, caller);
    }
    return ISCSI_OK;
}

}  // namespace iscsi
