// Whether an image file fits an adapter: its layout table names the adapter, every component meant for it is
// sound, and the family's regions are there and fit the flash.
#pragma once
#include <optional>

#include "flash/lib/host.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/regions.h"

namespace flash {

// One component by the rules of a family: 0, or the region's code for a bad one.
i8 check_component(const FamilyRules& family, const ILT_Region_t& entry, base::Bytes file,
                   MultibootVersions& versions);

// Components meant for a card type and chip revision; and how many of them are good, -1 at the first bad one.
int count_components(const LayoutTable& table, i16 card_type, u16 chip_revision);
int check_components(const FamilyRules* family, const LayoutTable& table, i16 card_type, u16 chip_revision,
                     MultibootVersions& versions);

struct FittingImage {
    LayoutTable table;
    i16 card_type;               // the adapter's, for this file
    MultibootVersions versions;  // of the components
};
// Without the adapter's flash regions no sizes are compared.
CVFU_STATUS validate(base::Bytes file, const cvfuHbaIdentifiers& adapter,
                     const std::vector<FlashRegion>* flash, std::optional<FittingImage>& image);

}  // namespace flash
