#include "nicmgr/chip/undo.h"

#include <utility>

#include "base/checksum.h"
#include "base/host.h"
#include "base/settle.h"
#include "base/soundness.h"
#include "base/text.h"
#include "base/vpd.h"
#include "nicmgr/chip/npar_flash.h"
#include "nicmgr/chip/regions.h"
#include "nicmgr/driver/family.h"
#include "nicmgr/driver/interfaces.h"
#include "nicmgr/driver/registers.h"

namespace nic {

namespace {
constexpr u8 kErasedByte = 0xFF;
constexpr u64 kSearchAgainUs = 10'000'000;

bool holds(Road& road, u32 address, base::Bytes bytes) {
    std::vector<u8> present(bytes.size());
    return road.read(address, present) == CV_OK && std::ranges::equal(present, bytes);
}

bool write_back(Road& road, u32 address, base::Bytes sectors) {
    return replace_sectors(road, address, sectors) == CV_OK && holds(road, address, sectors);
}

// A cut can leave signatures over the wrong settings, and as few records as a board with fewer partitions
// has.
bool are_whole_partitions(base::Bytes content) {
    for (u64 start = 0; start < kNparBlocksSize; start += kNparBlockSize) {
        const auto record = base::part(content, start, kNparBlockSize);
        if (!record || !base::is_partition(*record) || base::sum16(*record) != 0) return false;
    }
    return true;
}

// By its own sum or tags, if it has any.
bool is_right(u32 region, base::Bytes content) {
    if (region == kRegionActivePartitions || region == kRegionDefaultPartitions)
        return are_whole_partitions(content);
    const bool is_vpd = region == kRegionAdapterVpd || region == kRegionVpd0 || region == kRegionVpd1;
    return is_vpd ? base::has_vpd_tags(content) && base::vpd_sum(content).value_or(0) == 0
                  : base::is_sound(region, content);
}

// A byte behind all signatures is changed: only a sum tells.
bool has_right_sum(u32 region, base::Bytes content) {
    constexpr std::size_t kSummed = 4;
    std::vector<u8> changed(content.begin(), content.end());
    if (changed.size() <= kSummed || !is_right(region, content)) return false;
    ++changed[kSummed];
    return !is_right(region, changed);
}

// Flash is set to zeros, erased, and programmed word by word. So a cut leaves zeros, holes and a mixture of
// both contents, in which one word may be half programmed: some of its bits are still set.
bool is_mixture(base::Bytes now, base::Bytes old, base::Bytes fresh) {
    std::optional<std::size_t> half_programmed;
    for (std::size_t i = 0; i < now.size(); ++i) {
        const u8 byte = now[i];
        if (byte == old[i] || byte == fresh[i] || byte == 0 || byte == kErasedByte) continue;
        const std::size_t word = i / sizeof(u32);
        const bool has_all_bits = (byte & fresh[i]) == fresh[i] || (byte & old[i]) == old[i];
        if (!has_all_bits || half_programmed.value_or(word) != word) return false;
        half_programmed = word;
    }
    return true;
}

// What is to be put back: the old sectors, but for regions that somebody else has written whole since.
// Nothing when nothing was cut.
std::vector<u8> find_lost(base::Bytes table, const std::vector<u8>& now, const base::SectorChange& change) {
    std::vector<u8> lost = change.old, beside = now;
    bool was_cut = false;
    for (const FlashLayoutTableEntry& entry : base::flash_layout_entries(table)) {
        const u64 at = u64{entry.begin_address} - change.address;
        const auto present = base::part(base::Bytes(now), at, entry.size);
        if (!present) continue;
        const base::Bytes old = base::Bytes(change.old).subspan(at, entry.size),
                          fresh = base::Bytes(change.fresh).subspan(at, entry.size);
        base::store_bytes(beside, at, old);
        if (std::ranges::equal(*present, old) || std::ranges::equal(*present, fresh)) continue;
        const bool was_damaged = is_right(entry.region_code, old) && !is_right(entry.region_code, *present);
        if (was_damaged || (!has_right_sum(entry.region_code, *present) && is_mixture(*present, old, fresh)))
            was_cut = true;
        else
            base::store_bytes(lost, at, *present);
    }
    was_cut |= beside != change.old && is_mixture(beside, change.old, change.fresh);
    return was_cut ? lost : std::vector<u8>();
}

CV_STATUS read_layout(Road& road, const base::SectorChange& change, std::vector<u8>& table) {
    const u64 at = u64{FlashLayoutAddress} - change.address;
    if (at >= change.old.size()) return read_table(road, table);
    table.assign(change.old.begin() + static_cast<std::ptrdiff_t>(at), change.old.end());
    return CV_OK;
}

bool undo(Road& road, u32 address, base::Bytes lost) {
    const bool done =
        road.check_protection() == CV_OK && road.unprotect() == CV_OK && write_back(road, address, lost);
    if (!done) road.protect();
    tell_administrator(done ? "A change of an adapter's flash was cut, and has been undone"
                            : "A change of an adapter's flash was cut, and cannot be undone now");
    return done;
}

// CV_OK when nothing is left to undo, CV_NOT_LISTED when this is another adapter.
CV_STATUS settle(Road& road, const base::SectorChange& change) {
    std::vector<u8> present(change.witness.bytes.size()), now(change.old.size());
    if (CV_STATUS status = road.read(change.witness.address, present)) return status;
    if (present != change.witness.bytes) return CV_NOT_LISTED;
    if (CV_STATUS status = road.read(change.address, now)) return status;
    if (now == change.old || now == change.fresh) return CV_OK;
    std::vector<u8> table;
    if (CV_STATUS status = read_layout(road, change, table)) return status;
    const std::vector<u8> lost = find_lost(table, now, change);
    return lost.empty() || undo(road, change.address, lost) ? CV_OK : CV_FLASH_WRITE_FAILED;
}
constinit const Action<const base::SectorChange&> settle_at = {nullptr, over<r7v_road, settle>,
                                                               over<orvell_road, settle>};

// The same, when some adapter was not understood: then it may be the one.
CV_STATUS settle_somewhere(const base::SectorChange& change, const InterfaceList& interfaces) {
    CV_STATUS result = CV_NOT_LISTED;
    for (const std::string& name : interfaces) {
        if (check_corvane_interface_common(name) != CV_OK) continue;
        const OpenInterface open(name);
        const CV_STATUS status = settle_at(name, change);
        if (status == CV_OK) return CV_OK;
        if (status != CV_NOT_LISTED && status != CV_NOT_SUPPORTED) result = status;
    }
    return result;
}

}  // namespace

CV_STATUS change_sectors(Road& road, const base::SectorChange& change) {
    const std::string name = base::name_for_undo(change.witness);
    if (!base::keep_for_undo(name, change))
        tell_administrator("An adapter's flash is changed, but its old content cannot be kept in " + name);

    const CV_STATUS status = replace_sectors(road, change.address, change.fresh);
    const bool arrived = base::has_arrived(
        change.old, change.fresh,
        [&](base::MutableBytes present) { return road.read(change.address, present) == CV_OK; },
        [&](base::Bytes old) { return write_back(road, change.address, old); });
    if (arrived || holds(road, change.address, change.old)) base::forget_cut_write(name);
    return arrived ? CV_OK : status ? status : CV_FLASH_WRITE_FAILED;
}

void put_back_cut_writes() {
    if (!base::can_trust_cut_writes()) return;
    // In vain: an adapter that is away comes back with its interfaces, or takes over those of another.
    thread_local std::pair<InterfaceList, std::vector<std::string>> searched;
    thread_local u64 searched_us = 0;
    std::pair<InterfaceList, std::vector<std::string>> search = {{}, base::cut_writes()};
    list_interfaces(search.first);
    if (search == searched && base::host::now_us() - searched_us < kSearchAgainUs) return;
    bool was_in_vain = true;
    for (const std::string& name : search.second) {
        const auto change = base::read_cut_write(name);
        const CV_STATUS status = change ? settle_somewhere(*change, search.first) : CV_NOT_LISTED;
        if (status == CV_OK) base::forget_cut_write(name);
        was_in_vain &= status == CV_NOT_LISTED;
    }
    searched_us = base::host::now_us();
    searched = was_in_vain ? std::move(search) : decltype(search)();
}

}  // namespace nic
