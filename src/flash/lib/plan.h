// All that an update writes from an image file to one adapter. It is made before the first write, so that a
// file that cannot be written whole leaves the flash as it is; the read-back compares the flash with it.
#pragma once
#include "flash/lib/host.h"
#include "flash/lib/regions.h"

namespace flash {

struct Write {
    const RegionRule* rule;
    std::size_t component;  // its index in the plan
    u32 size;               // of the flash region
};

struct Plan {
    std::vector<std::vector<u8>> components;  // as the adapter gets them; empty: meant for others
    std::vector<Write> writes;                // in their order
    std::vector<u8> table;  // the file's layout table with a new time stamp, for behind boot code
    MultibootVersions versions;
};

// `caller` names the step in the log.
CVFU_STATUS make_plan(const FamilyRules& family, const cvfuHbaIdentifiers& adapter, base::Bytes file,
                      const std::vector<FlashRegion>& flash, const char* caller, Plan& plan);

// Some firmware of iSCSI functions does not take the register table (CRBInit).
bool is_refused(const Write& write, const Port& port, const cvfuHbaIdentifiers& adapter, const char* caller);

}  // namespace flash
