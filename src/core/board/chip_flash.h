// How the flash of a chip is updated.
#pragma once
#include "core/board/factory_family.h"

enum class FlashUpdateMethod : int {
    Regions = 1,
    Bios = 2,
    DaskenBios = 3,
    OldestBios = 4,
    WrongHost = 5,
    UnknownChip = 6,
    Unsupported = 7,
    ExpressRegions = 8,  // 2 Gb PCI Express
    Kallor = 9,
    R7V = 10,
    Orvell = 11,
    Breska = 12,
    Tamber = 13,
    WrongDriver = 120,
};

struct ChipFlash {
    // What VMware's own driver does not let happen.
    enum InBox : u8 { kAllWorks, kNoUpdate, kNoUpdateOrSave };
    // The versions that decide whether the wizard updates an adapter.
    enum Compared : u8 { kBios, kComponents, kComponentsThenImage, kImage };

    FlashUpdateMethod method = FlashUpdateMethod::UnknownChip;
    u8 model_types[2] = {};                    // of the words --65xx to --94xx that select it; 0: none
    FactoryFamily factory = kNoFactoryFamily;  // the switch that selects it for an image file
    bool factory_regions = false;              // and for the binary file of one region
    InBox in_box = kNoUpdate;
    Compared compared = kImage;
    bool version_block = false;  // the firmware region tells the version of the whole image
    bool crbinit = false;        // tells the version of its register table
    bool spares_san = false;     // is not reset while the host boots from it
};
