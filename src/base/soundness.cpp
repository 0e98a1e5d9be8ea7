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
bool sums_up(Bytes content, u64 from, u64 to) { return sum32(range(content, from, to)) == 0; }

// R7V boards have the short one, where a checksum of 0 says that there is none.
bool is_board_config(Bytes content) {
    constexpr u32 kLength = 20480, kShortLength = 4096;
    if (content.size() > kShortLength) return sums_up(content, 0, kLength);
    return load_le32(content, kShortLength - sizeof(u32)) == 0 || sums_up(content, 0, kShortLength);
}

// A record for each PCI function.
bool are_partitions(Bytes content) {
    constexpr u32 kSignature = 0xFADEFADE, kFunctions = 8, kSize = 256;
    for (u64 start = 0; start < kFunctions * kSize; start += kSize)
        if (load_le32(content, start) != kSignature || sum16(range(content, start, start + kSize)) != 0)
            return false;
    return true;
}

bool is_feature_config(Bytes content) {
    return load_le32(content, 0) == 0x47434647 && sums_up(content, 0, 256);
}

// The board's part and the serdes table behind it, each with a sum of its own.
bool is_fc_board_config(Bytes content) {
    constexpr struct {
        u32 signature, table, end;
    } kForms[] = {{0x42434647, 2048, 12288}, {0x27464243, 4608, 60928}};  // Orvell, Tamber
    for (const auto& form : kForms)
        if (load_le32(content, 0) == form.signature)
            return sums_up(content, 0, form.table) && sums_up(content, form.table, form.end);
    return false;
}

bool are_iscsi_parameters(Bytes content) { return sum16(range(content, 0, 2048)) == 0; }

constexpr std::pair<u32, bool (*)(Bytes)> kForms[] = {
    {kRegionBoardConfig, is_board_config},          {kRegionFcBoardConfig, is_fc_board_config},
    {kRegionFeatureConfig, is_feature_config},      {kRegionActivePartitions, are_partitions},
    {kRegionDefaultPartitions, are_partitions},     {kRegionMpiConfig, mpi::is_sound},
    {kRegionIscsiParameters, are_iscsi_parameters},
};
}  // namespace

bool is_erased(Bytes content) {
    return std::ranges::all_of(content, [](u8 byte) { return byte == 0xFF; });
}

bool is_sound(u32 region, Bytes content) try {
    for (const auto& [code, has_right_form] : kForms)
        if (code == region) return has_right_form(content);
    return !is_erased(content);
} catch (const OutOfView&) {  // too short
    return false;
}

}  // namespace base
