// What the library knows of each chip family: its flash regions, in the order in which they are written, how
// the components of an image file are checked, made fit for an adapter and written.
#pragma once
#include <span>
#include <vector>

#include "base/bytes.h"
#include "base/converged.h"
#include "base/flash_regions.h"
#include "flash/lib/boot_chips.h"
#include "flash_update.h"

namespace flash {

// A component of an image file, with its entry in the file's layout table.
struct Component {
    ILT_Region_t entry;
    base::Bytes bytes;
    BootRules rules = kLibraryRules;  // of whoever looks at it
};

// Looks into a component and files its version. `subject`: the PCI function that boot code is for, or the
// engine code that RISC firmware must name.
using Check = bool (*)(const Component&, u16 subject, MultibootVersions&);

struct Maker;  // how a component is made fit for an adapter: make.h

enum Writing : u8 {
    kNever = 0,      // never written from a file
    kWritten = 1,    // written
    kTable = 2,      // followed by a copy of the image's layout table
    kSettings = 4,   // keeps the BIOS settings that the adapter has
    kMayFail = 8,    // iSCSI functions do without it
    kNotByAll = 16,  // refused by some firmware of iSCSI functions
    kVpd = 32,       // renewed after all others
};

struct RegionRule {
    FlashRegionCode code;
    u8 stage;            // told to the progress handler
    u8 writing;          // Writing bits
    Check check;         // none: the family's check does not know the region
    const Maker* maker;  // none: images are made without the region
    u16 subject;
    i8 bad;                      // result for a bad component
    u8 not_made;                 // result when it cannot be made fit
    const char* name;            // in the log of checks, where "..." ends only the first line; none: no lines
    const char* made;            // in the log of making
    u16 made_for = 0;            // function that boot code is made for, if another than the subject
    const char* good = nullptr;  // in the last line of a check, if that has a name of its own
};

struct FamilyRules {
    Family family;
    std::span<const RegionRule> regions;
    const char* prefix;  // of the regions' names in the log
    const char* check;   // names of the family's steps there
    const char* combine;
};

const FamilyRules* rules_of(Family family);  // none for an unknown family
inline const FamilyRules* rules_of(u32 device) { return rules_of(converged_function(device).family); }
const RegionRule* find_rule(const FamilyRules& family, u32 code);

// Region codes in the order of writing. 0 stands for the firmware of an R7V chip that has none.
// `components_only` leaves out the VPD (Breska keeps it).
std::vector<u32> update_sequence(const FamilyRules& family, u16 chip_revision, bool components_only);
u32 r7v_firmware_region(u16 chip_revision);

// The family's function for a protocol; 0: none.
u16 function_of(Family family, Protocol protocol);

}  // namespace flash
