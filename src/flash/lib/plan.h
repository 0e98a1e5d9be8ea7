// All that an update writes from an image file to one adapter. Every component is made once before the first
// write, so that a file that cannot be written whole leaves the flash as it is; the read-back compares the
// flash with the same plan.
#pragma once
#include <map>

#include "flash/lib/host.h"
#include "flash/lib/regions.h"
#include "flash/lib/validate.h"

namespace flash {

struct Write {
    const RegionRule* rule;
    std::size_t component;  // its index in the file's layout table
    u32 size;               // of the flash region
};

// Boot code as the adapter gets it, by component. All else goes from the file to the flash as it is.
using Rewritten = std::map<std::size_t, std::vector<u8>>;

struct Plan {
    const FamilyRules& family;
    const cvfuHbaIdentifiers& adapter;
    FittingImage image;
    Rewritten rewritten;
    std::vector<u8> table;      // the file's layout table with a new time stamp, for behind boot code
    std::vector<Write> writes;  // in their order

    std::size_t component_size(const Write& write) const {
        return size_of(image.table.regions[write.component]);
    }
    // The whole flash region as it will be: the component as the adapter gets it, what belongs behind it, and
    // filler.
    void make_content(const Write& write, std::vector<u8>& content) const;
};

// Who asks for a plan, as the log shows it.
struct Planner {
    const char* name;
    bool says_fail;  // marks its failures with "FAIL - ", and is silent about a good file
    bool names_vpd;  // in the sequence of regions
};

// The adapter's regions, which may be none; a failure is logged.
bool read_layout(const Port& port, const Planner& planner, std::vector<FlashRegion>& flash);

CVFU_STATUS make_plan(const FamilyRules& family, const cvfuHbaIdentifiers& adapter, base::Bytes file,
                      const std::vector<FlashRegion>& flash, const Planner& planner,
                      std::optional<Plan>& plan);

// Some firmware of iSCSI functions does not take the register table (CRBInit).
bool is_refused(const Write& write, const Port& port, const cvfuHbaIdentifiers& adapter, const char* caller);

}  // namespace flash
