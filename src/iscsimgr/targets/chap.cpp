#include "iscsimgr/targets/chap.h"

#include <ranges>

#include "base/host.h"
#include "iscsimgr/ground/features.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/records/entry.h"
#include "iscsimgr/route/flash_regions.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
using Table = std::vector<FlashChapEntry>;

// The calls for the whole table know 128 entries, also where a port has more.
constexpr u32 kWholeTable = 128, kOfChunk = 32;

base::MutableBytes bytes_of(std::span<FlashChapEntry> entries) {
    return {reinterpret_cast<u8*>(entries.data()), entries.size_bytes()};
}
base::MutableBytes chunk_at(Table& table, u32 first) {
    return bytes_of(std::span(table).subspan(first, kOfChunk));
}

u32 table_size(const Slot& port) { return static_cast<u32>(port.maxCHAPEntries); }
bool is_used(const FlashChapEntry& stored) { return stored.cookie == FlashChapEntry::kInUse; }
bool is_in_region(const Slot& port) { return port.converged() && !feature2(ISCSI_FEATURE2_CHAP_BY_ITEM); }

// Each of two ports has half the region, and nothing may reach into the other's.
Status place_in_region(Slot& port, u32 index, std::size_t length, u32& offset) {
    FlashLayoutTableEntry region;
    if (Status status = GetGen2FlashLayoutEntry(port, kRegionIscsiChap, region)) return status;
    const u32 half = region.size / 2;
    offset = index * static_cast<u32>(sizeof(FlashChapEntry));
    learn_port_number(port);
    if (port.physicalPortNum < 0 || offset + length > half) return ISCSI_INVALID_PARAMETER;
    if (port.physicalPortNum != 0) offset += half;
    return ISCSI_OK;
}

Status read_entries(Slot& port, u32 first, base::MutableBytes data) {
    if (!is_in_region(port)) return read_item(port, PASSTHRU_CHAP_TABLE, data, first);
    u32 offset = 0;
    if (Status status = place_in_region(port, first, data.size(), offset)) return status;
    return cvutil_GetFlashInRegion(port, kRegionIscsiChap, data, offset);
}

Status write_entry(Slot& port, u32 index, base::Bytes data) {
    if (!is_in_region(port)) {
        const Status opened = write_item(port, PASSTHRU_CHAP_TABLE, data, index, kOpensWrite);
        return opened | write_item(port, PASSTHRU_CHAP_TABLE, data, index, kCommitsWrite);
    }
    u32 offset = 0;
    if (Status status = place_in_region(port, index, data.size(), offset)) return status;
    return cvutil_setFlashInRegion(port, kRegionIscsiChap, data, offset);
}

// All parts are tried.
template <typename Bytes, typename Move>
Status move_whole_table(Bytes table, Move move) {
    constexpr u32 kEntry = sizeof(FlashChapEntry);
    Status statuses = ISCSI_OK;
    for (u32 first = 0; first < kWholeTable; first += kOfChunk)
        statuses |= move(first, table.subspan(first * kEntry, kOfChunk * kEntry));
    return statuses;
}

Status read_whole_table(const Slot& port, base::MutableBytes table) {
    return move_whole_table(table, [&](u32 first, base::MutableBytes part) {
        return read_item(port, PASSTHRU_CHAP_TABLE, part, first);
    });
}

Status write_whole_table(const Slot& port, base::Bytes table) {
    return move_whole_table(table, [&](u32 first, base::Bytes part) {
        const u32 options = first == 0 ? kOpensWrite : first + kOfChunk == kWholeTable ? kCommitsWrite : 0;
        return write_item(port, PASSTHRU_CHAP_TABLE, part, first, options);
    });
}

// Reads until `wanted` entries in use are found, or two chunks in a row have none.
Status search_table(Slot& port, u32 wanted, Table& table) {
    table.resize((wanted + kOfChunk - 1) / kOfChunk * kOfChunk);
    for (u32 first = 0, found = 0, empty_chunks = 0; first < table.size(); first += kOfChunk) {
        if (Status status = read_entries(port, first, chunk_at(table, first))) return status;
        const u32 before = found;
        for (u32 index = first; index < first + kOfChunk; ++index) {
            if (!is_used(table[index])) continue;
            ++found;
            TRACE(kDetails, "SDGetCHAPTableMod: found CHAP[%d], Name=%.256s, Flags=0x%x\n", index,
                  table[index].entry.name, table[index].entry.chapFlags);
        }
        empty_chunks = found == before ? empty_chunks + 1 : 0;
        TRACE(kDetails, "SDGetCHAPTableMod: found=%d, maskFullCHAPRead=%d, maskDisableSleepBetweenFlash=%d\n",
              found, feature2(ISCSI_FEATURE2_FULL_CHAP_READ), feature2(ISCSI_FEATURE2_NO_FLASH_PAUSE));
        if (!feature2(ISCSI_FEATURE2_FULL_CHAP_READ) && (found >= wanted || empty_chunks == 2)) break;
        if (!feature2(ISCSI_FEATURE2_NO_FLASH_PAUSE)) base::host::wait(std::chrono::milliseconds(100));
    }
    return ISCSI_OK;
}

FlashChapEntry stored_form(const ChapTableEntry& entry, bool may_lack_name) {
    FlashChapEntry stored{};
    cvutil_sdmToIntCHAPConversion(entry, stored);
    if (may_lack_name && entry.secret[0]) stored.cookie = FlashChapEntry::kInUse;
    return stored;
}

Status check_secret(const ChapTableEntry& entry, const char* caller) {
    if (entry.secretLength <= sizeof entry.secret) return ISCSI_OK;
    return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "%s: Invalid CHAPSECRET len! %x\n", caller,
                entry.secretLength);
}

// Of a table, only the first entry is looked at. Its name is too long when it runs on into the second.
Status check_first(std::span<const ChapTableEntry> entries, const char* caller) {
    if (entries.empty()) return ISCSI_OK;
    constexpr std::size_t kLongest = sizeof entries[0].name;
    if (entries.size() > 1 && strnlen(entries[0].name, kLongest) == kLongest && (entries[1].chapWord0 & 0xFF))
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "%s: Invalid CHAPNAME len! %zx\n", caller,
                    kLongest + 1);
    return check_secret(entries[0], caller);
}

// The low-level library keeps a copy of the table.
Status after_write(const Slot& port, Status status) {
    if (port.isTDRAPIMode) tdr::RefreshCHAP(port);
    return status;
}
}  // namespace

Status get_chap_packed(const Slot& port, ChapTableEntry* entries, u32& count) {
    const u32 room = count;
    if (room > table_size(port))
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDGetCHAPTable: invalid num chaps = %d\n", room);
    Table table(kWholeTable);
    if (Status status = read_whole_table(port, bytes_of(table)))
        return FAIL(status, kErrors, "SDGetCHAPTable, getpassthru failed, rc = %#x\n", status);
    count = 0;
    for (const FlashChapEntry& stored : table)
        if (is_used(stored) && count < room) entries[count++] = stored.entry;
    return ISCSI_OK;
}

Status count_chap_entries(const Slot& port, u32& count) {
    count = 0;
    Table table(kWholeTable);
    if (Status status = read_whole_table(port, bytes_of(table))) {
        TRACE(kErrors, "SDGetFWPassThru failed!\n");
        return FAIL(status, kErrors, "SDGetCHAPEntryNum: getpassthru failed, rc = %#x\n", status);
    }
    count = static_cast<u32>(std::ranges::count_if(table, is_used));
    return ISCSI_OK;
}

// All places when one of the first five is in use, else those up to the last one in use.
Status get_chap_in_place(Slot& port, ChapTableEntry* entries, u32& count) {
    constexpr u32 kReserved = 5;
    const u32 wanted = count == 0 || count > table_size(port) ? table_size(port) : count;
    Table table;
    const Status status = search_table(port, wanted, table);
    count = 0;
    if (status) return FAIL(status, kErrors, "SDGetCHAPTableMod: get passthru failed.\n");

    const bool all = std::ranges::any_of(table | std::views::take(kReserved), is_used);
    const auto last_used = std::ranges::find_if(table | std::views::reverse, is_used).base();
    table.resize(all ? wanted : std::min<std::size_t>(last_used - table.begin(), wanted));
    for (const FlashChapEntry& stored : table)
        entries[count++] = is_used(stored) ? stored.entry : ChapTableEntry{};

    const bool old_format = port.hbaModel == ISCSI_MODEL_7610 &&
                            std::ranges::count_if(table | std::views::drop(kReserved), is_used) >= 2 &&
                            !std::ranges::count(table, FlashChapEntry::kFree, &FlashChapEntry::cookie);
    return old_format ? ISCSI_CHAP_NEEDS_CONVERSION : ISCSI_OK;
}

Status get_chap_entry(Slot& port, ChapTableEntry& entry, u32 index) {
    if (index >= table_size(port))
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDGetCHAPTableEntry: invalid index = %d\n", index);
    FlashChapEntry stored{};
    if (Status status = read_entries(port, index, room_of(stored)))
        return FAIL(status, kErrors, "SDGetCHAPTableEntry: getpassthru failed, rc = %#x\n", status);
    entry = stored.entry;
    return ISCSI_OK;
}

Status set_chap_table(const Slot& port, std::span<const ChapTableEntry> entries, FirstEntry first,
                      const char* caller) {
    if (entries.size() > kWholeTable)
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "%s: Invalid CHAP num! %zx\n", caller, entries.size());
    if (Status status = check_first(entries, caller)) return status;

    Table table(kWholeTable);
    for (u32 index = 0; index < entries.size(); ++index)
        table[index] = stored_form(entries[index], index == 0 && first == FirstEntry::MayLackName);
    return after_write(port,
                       replace({[&](base::MutableBytes present) { return read_whole_table(port, present); },
                                [&](base::Bytes content) { return write_whole_table(port, content); }},
                               bytes_of(table)));
}

Status set_chap_entry(Slot& port, const ChapTableEntry& entry, u32 index) {
    if (Status status = check_secret(entry, "SDSetCHAPTableEntry")) return status;
    if (index >= table_size(port))
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDSetCHAPTableEntry: Invalid CHAP num! %x\n", index);
    const FlashChapEntry stored = stored_form(entry, index == 0);
    return after_write(
        port, replace({[&](base::MutableBytes present) { return read_entries(port, index, present); },
                       [&](base::Bytes content) { return write_entry(port, index, content); }},
                      base::bytes_of_record(stored)));
}

}  // namespace iscsi
