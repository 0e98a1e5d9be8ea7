// What differs between the chip families in an update from a multiboot file. All steps are loops over these
// rows.
#pragma once
#include <span>

#include "base/converged.h"
#include "base/flash_regions.h"
#include "flash/lib/make.h"
#include "flash/multiboot/update.h"

namespace flash::multiboot {

// A kind of component in a family's files: how it is examined, and made fit for an adapter. Components
// without a row pass, and are never written.
struct ComponentRule {
    FlashRegionCode code;
    const char* name;  // in the log
    Check check;
    u16 subject;  // of the check and the maker: the PCI function of boot code, the engine of RISC firmware
    const Maker* maker;
};
constexpr u16 kOwnFunction = 0xFFFF;  // a subject: the adapter's PCI device id

enum StepFlags : u8 {
    kPlainCopy = 0,
    kWithTable = 1,      // followed by a copy of the file's layout table
    kKeepsSettings = 2,  // takes over the BIOS settings of the boot code that the adapter has
    kByRevision = 4,     // only what ValidateImageChipRevision() lets pass
    kCutToRegion = 8,    // may be longer than its region
    kPhyBoardsOnly = 16,
};

struct Writer {
    const char* name;  // in the log; null: no line of its own
    RomWriter call;
};

// A region that is written from the file.
struct Step {
    FlashRegionCode code;
    const char* progress;
    u8 flags;  // StepFlags
    const Writer* writer;
    u8 pause;                    // seconds after the attempt
    int failure = 0;             // the status after a failed write; 0: the family counts its regions instead
    const char* held = nullptr;  // with kKeepsSettings: the boot code's name when it cannot be read
};

// Whose components for another chip revision are left alone.
enum class Revisions {
    Ignored,
    Sections,  // those of the NIC processor are not examined; none is written
    Matched,   // none is examined or written
};

// How entries of the card lists name an adapter.
struct CardSearch {
    const char* name;  // in the log
    bool exact;        // no entry stands for several boards
};
// In the first look at every family's files, and all that Kallor has.
constexpr CardSearch kAnyCards = {"ILT_CardTypeList_GetMyCardTypeFromCardList", false};

struct Driver {
    // In the log: the update, and the family's word in the names of the table's and the components' checks.
    const char *name, *table_word = "", *images_word = "";
    std::span<const ComponentRule> components;
    std::span<const Step> steps;  // in the order of writing
    // Regions of which a file that has any component must have one for the adapter's chip revision.
    std::vector<u32> (*revision_bound)(u16 chip_revision) = nullptr;
    Revisions revisions = Revisions::Matched;
    CardSearch cards;
    int regions;  // as messages count them
    u8 pause;     // seconds after the last region
    // A file must bring one component for each region: the sections of such a chip only work together.
    bool needs_all_regions = false;
    // The flash holds two sets of images; such a family also numbers its refusals differently.
    bool two_sets = false;
    const char* broken_table = "Invalid flash image (Wrong flash component)!";  // null: no words of its own
    UpdateResult::Stage boot_code_unread = UpdateResult::Stage::Adapter;        // where that ends an update
};

extern const Driver kKallorDriver, kR7vDriver, kOrvellDriver, kBreskaDriver, kTamberDriver;

// The first R7V chips have a firmware region of their own.
constexpr FlashRegionCode r7v_firmware(u16 chip_revision) {
    return chip_revision == kR7vB0 ? kRegionOldNicFirmware : kRegionNicFirmware;
}

}  // namespace flash::multiboot
