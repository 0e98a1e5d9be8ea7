// Components of an image file as one adapter gets them: boot code is rewritten for it, all else copied.
#pragma once
#include <functional>

#include "flash/lib/boot_images.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/regions.h"

namespace flash {

struct Maker {
    const char* name;  // in the log
    enum { Copies, PatchesBoot, PatchesIscsiBoot } work;
    bool has_locator;
};
// clang-format off
inline constexpr Maker
    kAnyData       = {"UpdateR7VFirmware",          Maker::Copies,           false},
    kCrbInit       = {"UpdateR7VCRBInitRegion",     Maker::Copies,           false},
    kPegTune       = {"UpdateR7VPegTuneRegion",     Maker::Copies,           false},
    kBoardConfig   = {"UpdateR7VBoardConfigRegion", Maker::Copies,           false},
    kBootLoader    = {"UpdateR7VBootLoaderRegion",  Maker::Copies,           false},
    kNicPartition  = {"UpdateR7VNICPartition",      Maker::Copies,           false},
    kNicBoot       = {"UpdateR7VNICBootCode",       Maker::Copies,           false},
    kNicBootR7v    = {"UpdateR7VNICBootCode",       Maker::Copies,           true},
    kFcoeBoot      = {"UpdateR7VFCoEBootCode",      Maker::PatchesBoot,      false},
    kFcoeBootR7v   = {"UpdateR7VFCoEBootCode",      Maker::PatchesBoot,      true},
    kIscsiBoot     = {"UpdateR7ViSCSIBootCode",     Maker::PatchesIscsiBoot, false},
    kIscsiBootR7v  = {"UpdateR7ViSCSIBootCode",     Maker::PatchesIscsiBoot, true};
// clang-format on

// Works on a copy of the component's bytes; false for boot code that cannot be made fit.
bool make(const Maker& maker, base::MutableBytes copy, u16 function, const cvfuHbaIdentifiers& adapter,
          BootRules rules = kLibraryRules);

// The same by the family's rules: 0, or the failure value of the region. `copy` has the component's size.
u8 make_component(const FamilyRules& family, const ILT_Region_t& entry, base::Bytes file,
                  const cvfuHbaIdentifiers& adapter, base::MutableBytes copy);

// The failure value of a component that leads outside its bytes.
constexpr u8 kNotMade = 241;

// All components that are meant for the adapter, until one fails. `room_for` gives the copy of a component,
// by its index in the table.
struct Made {
    i16 count = 0;
    u8 failed = 0;
};
Made make_all(const FamilyRules& family, const LayoutTable& table, i16 card_type,
              const cvfuHbaIdentifiers& adapter,
              const std::function<base::MutableBytes(std::size_t)>& room_for);

}  // namespace flash
