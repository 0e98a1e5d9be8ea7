// Small tables that converged and network chips keep beside their firmware.
#pragma once
#include "sim/machine/chip/firmware.h"

namespace sim {

Content new_global_nvram(const ChipFacts& chip, const Region& region);
Content new_edc_firmware(const ChipFacts& chip, const Region& region);
Content new_mac_entry(const ChipFacts& chip, const Region& region);
Content new_bridging_settings(const ChipFacts& chip, const Region& region);
Content new_user_settings(const ChipFacts& chip, const Region& region);
Content new_feature_mask(const ChipFacts& chip, const Region& region);
Content new_partitions(const ChipFacts& chip, const Region& region);
Content new_image_status(const ChipFacts& chip, const Region& region);
bool is_image_status(base::Bytes record);
bool starts_second_set(base::Bytes first_record, base::Bytes second_record);

// The oldest network chips keep a digest of each sector of their flash beside the board's data.
Content new_r7_board_data(const ChipFacts& chip, const Region& region);
void store_digests(std::vector<Piece>& pieces, u64 flash_size);

}  // namespace sim
