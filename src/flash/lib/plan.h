// All that an update writes from an image file to one adapter. Every component is made once before the first
// write, so that a file that cannot be written whole leaves the flash as it is; the read-back compares the
// flash with the same plan.
#pragma once
#include "flash/lib/host.h"
#include "flash/lib/regions.h"
#include "flash/lib/validate.h"

namespace flash {

struct Write {
    const RegionRule* rule;
    std::size_t component;  // its index in the file's layout table
    u32 size;               // of the flash region
};

struct Plan {
    const FamilyRules& family;
    const cvfuHbaIdentifiers& adapter;
    FittingImage image;
    std::vector<u8> table;      // the file's layout table with a new time stamp, for behind boot code
    std::vector<Write> writes;  // in their order

    std::size_t component_size(const Write& write) const {
        return size_of(image.table.regions[write.component]);
    }
    // The whole flash region as it will be: the component as the adapter gets it, what belongs behind it, and
    // filler.
    void make_content(const Write& write, std::vector<u8>& content) const;
};

// `caller` names the step in the log.
CVFU_STATUS make_plan(const FamilyRules& family, const cvfuHbaIdentifiers& adapter, base::Bytes file,
                      const std::vector<FlashRegion>& flash, const char* caller, std::optional<Plan>& plan);

// Some firmware of iSCSI functions does not take the register table (CRBInit).
bool is_refused(const Write& write, const Port& port, const cvfuHbaIdentifiers& adapter, const char* caller);

}  // namespace flash
