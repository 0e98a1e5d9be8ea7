#include "iscsimgr/targets/lists.h"

#include <set>

#include "base/text.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/lock.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/entries.h"
#include "iscsimgr/route/tdr_calls.h"
#include "iscsimgr/targets/flash_slots.h"

namespace iscsi {

namespace {
// Each entry names the next one in use, so that free ones cost no request. `visit` says whether to go on.
Status walk_ram(const Slot& port, u32 most_steps, const char* caller,
                const std::function<bool(const IscsiDdbEntry&)>& visit) {
    std::set<u32> seen;
    for (u32 id = 0, found = 0; seen.size() < most_steps && seen.insert(id).second;) {
        IscsiDdbEntry entry{};
        u32 in_use = 0;
        if (Status status = cvutil_GetDDBEntryPassthru(port, entry, id, in_use))
            return FAIL(status, kDetails, "%s - Error Getting Ram DDB ID=%d, Error=0x%x (%s)\n", caller, id,
                        status, status_text(status));
        if (entry.ddbState) {
            ++found;
            if (!visit(entry)) break;
        }
        if (found >= in_use) break;
        id = entry.nextDdbIndex;
    }
    return ISCSI_OK;
}

std::string dotted(const IscsiIpAddress& address) {
    std::string text;
    for (u8 byte : address.address) text += base::format(text.empty() ? "%d" : ".%d", byte);
    return text;
}

void trace_entries(std::span<const IscsiDdbEntry> list, u32 count) {
    for (u32 i = 0; i < count && i < list.size(); ++i)
        TRACE(kDetails, "Count=%.3d : TID=%.3d, State=%d, TypeIP=%d IP=%s : iSCSI Name=%s\n", i,
              list[i].ddbIndex, list[i].ddbState, list[i].targetAddress.addressType,
              dotted(list[i].targetAddress).c_str(), list[i].iscsiName);
}

// The slots that the low-level library knows to be in use; nothing when it cannot tell.
std::optional<std::vector<u32>> slots_by_library(const Slot& port) {
    constexpr u32 kMap = offsetof(TargetIdList, map);
    TRACE(kDetails, "SDGetFlashDDBs (via TDRAPI) useFlash=0x%x, featureMask1=0x%x\n", library_read_mode(),
          g_ISDApiFeatures.FeatureMask1.load());
    const u32 slots = static_cast<u32>(port.maxFlashDDBs);
    std::vector<u8> list(kMap + slots);
    base::store_le32(list, offsetof(TargetIdList, size), slots);
    const FlashReading reading;
    if (Status status = tdr::GetTargetList(port, list.data())) {
        TRACE(kErrors,
              "Error Returned from IFTDRGetTargetList(), will attempt to used standard flash DDB methods, "
              "status=0x%x\n",
              status);
        return std::nullopt;
    }
    std::vector<u32> in_use;
    for (u32 index = 0; index < slots; ++index)
        if (list[kMap + index] & library_read_mode()) in_use.push_back(index);  // a mode is its own mask
    return in_use;
}

// A slot that cannot be read is left out, and the first such failure is the result.
Status list_by_library(const Slot& port, const std::vector<u32>& slots, std::span<IscsiDdbEntry> list,
                       u32& count) {
    Status result = ISCSI_OK;
    for (u32 index : slots) {
        IscsiDdbEntry entry{};
        entry.ddbIndex = index;
        if (Status status = read_library_slot(port, index, entry)) {
            if (result == ISCSI_OK) result = status;
            continue;
        }
        if (count++ >= list.size())
            return FAIL(
                result, kDetails,
                "SDGetFlashDDBs (via TDRAPI)***NOTE: Discovered  %zu Flash DDBs, but buffer Only Allocated "
                "for %zu DDBs. **RETURNED DDB LIST TRUNCATED\n",
                slots.size(), list.size());
        list[count - 1] = entry;
    }
    return result;
}

Status list_raw_slots(Slot& port, std::span<IscsiDdbEntry> list, u32& count) {
    return walk_slots(port, static_cast<u32>(port.maxFlashDDBs), "SDGetFlashDDBs",
                      [&](u32 index, base::Bytes slot) {
                          if (count < list.size()) {
                              to_record(port.hbaModel, slot, list[count]);
                              list[count].ddbIndex = index;
                          }
                          ++count;
                      });
}

void trace_map(base::Bytes map) {
    constexpr u32 kOfLine = 10;
    auto marked = [&](u8 bit) { return std::ranges::count_if(map, [&](u8 marks) { return marks & bit; }); };
    TRACE(kDetails, "SDGetTargetIDList - Discovered  %td RAM Tgts, %td Flash Tgts\n", marked(ISCSI_ID_IN_RAM),
          marked(ISCSI_ID_IN_FLASH));
    TRACE(kDetails, "Discovered Target Map - RAM Tgt mask=0x%x, Flash Tgt mask=0x%x:\n", ISCSI_ID_IN_RAM,
          ISCSI_ID_IN_FLASH);
    for (std::size_t id = 0; id + kOfLine <= map.size(); id += kOfLine) {
        const u8* at = &map[id];
        TRACE(kDetails, "TID=%.3zu : %x : %x : %x : %x : %x : %x : %x : %x : %x : %x\n", id, at[0], at[1],
              at[2], at[3], at[4], at[5], at[6], at[7], at[8], at[9]);
    }
}
}  // namespace

Status list_ram_entries(const Slot& port, std::span<IscsiDdbEntry> list, u32& count) {
    const Status status =
        walk_ram(port, static_cast<u32>(port.maxRamDDBs), "SDGetRamDDBs", [&](const IscsiDdbEntry& entry) {
            if (count < list.size()) list[count++] = entry;
            return count < list.size();
        });
    TRACE(kDetails, "SDGetRamDDBs - Discovered  %d RAM Tgts\n", count);
    trace_entries(list, count);
    return status;
}

Status list_flash_entries(Slot& port, std::span<IscsiDdbEntry> list, u32& count) {
    const auto slots = library_reads_slots(port) ? slots_by_library(port) : std::nullopt;
    u32 found = count;
    const Status status =
        slots ? list_by_library(port, *slots, list, found) : list_raw_slots(port, list, found);
    count = found;
    TRACE(kDetails,
          count > list.size()
              ? "SDGetFlashDDBs ***NOTE: Discovered  %d Flash DDBs, but buffer Only Allocated for "
                "%zu DDBs. **RETURNED DDB LIST TRUNCATED\n"
              : "SDGetFlashDDBs ***NOTE: Discovered  %d Flash DDBs, buffer Allocated for %zu DDBs.\n",
          count, list.size());
    TRACE(kDetails, "SDGetFlashDDBs - Returned  %d Flash DDBs\n", count);
    trace_entries(list, count);
    return status;
}

Status map_target_ids(Slot& port, std::span<u8> map) {
    auto within_map = [&](i32 ids) {
        return static_cast<u32>(std::min(static_cast<std::size_t>(ids), map.size()));
    };
    std::ranges::fill(map, 0);
    const Status of_ram =
        walk_ram(port, within_map(port.maxRamDDBs), "SDGetTargetIDList", [&](const IscsiDdbEntry& entry) {
            if (entry.ddbIndex < map.size()) map[entry.ddbIndex] |= ISCSI_ID_IN_RAM;
            return true;
        });
    if (Status status = walk_slots(port, within_map(port.maxFlashDDBs), "SDGetTargetIDList",
                                   [&](u32 index, base::Bytes) { map[index] |= ISCSI_ID_IN_FLASH; }))
        return status;
    trace_map(map);
    return of_ram;  // after a failure, ids of live sessions look free
}

}  // namespace iscsi
