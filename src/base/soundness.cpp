#include "base/soundness.h"

#include "base/checksum.h"
#include "base/flash_regions.h"
#include "base/mpi_config.h"

namespace base {

namespace {
Bytes range(Bytes content, u64 from, u64 to) {
    const auto found = part(content, from, to - from);
    if (!found) throw OutOfView();
    return *found;
}
bool sums_up(Bytes content, u64 from, u64 to) {
    const Bytes summed = range(content, from, to);
    const bool holds_any = std::ranges::any_of(summed, [](u8 byte) { return byte != 0; });
    return holds_any && sum32(summed) == 0;
}

// R7V boards have the short one, where a checksum of 0 says that there is none.
bool is_board_config(Bytes content) {
    constexpr u32 kLength = 20480, kShortLength = 4096, kMagic = 0x12345678;
    if (sums_up(content, 0, content.size())) return true;  // as the flash-update library leaves it
    if (content.size() > kLength && sums_up(content, 0, kLength)) return true;
    const bool has_sum = load_le32(content, kShortLength - sizeof(u32)) != 0;
    return has_sum ? sums_up(content, 0, kShortLength) : load_le32(content, 296) == kMagic;
}

// A record for each PCI function. A board has some of them.
bool are_partitions(Bytes content) {
    constexpr u32 kFunctions = 8, kSize = 256;
    bool holds_any = false;
    for (u64 start = 0; start < kFunctions * kSize; start += kSize)
        holds_any |= is_partition(range(content, start, start + kSize));
    return holds_any;
}

bool is_feature_config(Bytes content) {
    return load_le32(content, 0) == 0x47434647 && sums_up(content, 0, 256);
}

// The board's part and the serdes table behind it, each with a sum of its own.
bool is_fc_board_config(Bytes content) {
    constexpr u32 kOfTamber = 0x27464243;  // Orvell boards have several signatures
    const bool is_tamber = load_le32(content, 0) == kOfTamber;
    const u32 table = is_tamber ? 4608 : 2048, end = is_tamber ? 60928 : 12288;
    return sums_up(content, 0, table) && sums_up(content, table, end);
}

bool is_xtb_board_config(Bytes content) {
    return load_le32(content, 0) == 0x5F4C545F && sums_up(content, 0, 0x20000);
}

// R7V boards keep settings there that have neither signature nor sum.
bool is_user_info(Bytes content) {
    return load_le32(content, 0) == 0x5A5A5A5A ? sums_up(content, 0, 3072) : !is_erased(content);
}

bool are_iscsi_parameters(Bytes content) { return sum16(range(content, 0, 2048)) == 0; }

// Its sum is whatever the file said that it came from.
bool is_serdes_table(Bytes content) { return load_le32(content, 0) == 0x53434656; }

constexpr std::pair<u32, bool (*)(Bytes)> kForms[] = {
    {kRegionBoardConfig, is_board_config},          {kRegionFcBoardConfig, is_fc_board_config},
    {kRegionFeatureConfig, is_feature_config},      {kRegionActivePartitions, are_partitions},
    {kRegionDefaultPartitions, are_partitions},     {kRegionMpiConfig, mpi::is_sound},
    {kRegionIscsiParameters, are_iscsi_parameters}, {kRegionUserInfo, is_user_info},
    {kRegionXtbBoardConfig, is_xtb_board_config},   {kRegionSerdesTable, is_serdes_table},
};
}  // namespace

bool is_erased(Bytes content) {
    return std::ranges::all_of(content, [](u8 byte) { return byte == 0xFF; });
}

bool is_partition(Bytes record) { return load_le32(record, 0) == 0xFADEFADE; }

// Nothing in a table tells its length. The erased flash behind it is left out, and a run of erased words
// counts as one: each is -1 to the sum, and just enough of them would make up for a flipped bit.
u64 preload_table_size(Bytes content) {
    constexpr u32 kOfOrvell = 0xCABA9130, kErased = 0xFFFFFFFF;
    const u32 signature = load_le32(content, 0);
    u64 size = signature == kOfOrvell ? 10752 : 1024, end = content.size();
    if (end < size) return 0;
    while (end > size && content[end - 1] == 0xFF) --end;
    u32 sum = sum32(content.first(size));
    while (sum != 0 && size < end) {
        do {
            sum += load_le32(content, size);
            size += sizeof(u32);
        } while (size < end && load_le32(content, size) == kErased);
    }
    return signature != 0 && sum == 0 ? size : 0;
}

bool is_sound(u32 region, Bytes content) try {
    for (const auto& [code, has_right_form] : kForms)
        if (code == region) return has_right_form(content);
    return !is_erased(content);
} catch (const OutOfView&) {  // too short
    return false;
}

}  // namespace base
