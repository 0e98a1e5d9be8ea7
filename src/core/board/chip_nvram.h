// What a chip keeps in its NVRAM, and which of it a user may change.
#pragma once
#include <initializer_list>

#include "base/flash_regions.h"
#include "core/board/factory_family.h"

// A set of numbers from 0 to 6, a bit for each.
struct SmallSet {
    u8 bits = 0;
    constexpr SmallSet() = default;
    constexpr SmallSet(std::initializer_list<int> members) {
        for (int member : members) bits |= static_cast<u8>(1 << member);
    }
    constexpr bool has(int number) const { return number >= 0 && number < 8 && (bits >> number & 1); }
    constexpr bool empty() const { return bits == 0; }
};

// The rows of the menu in which a chip's parameters are changed.
enum ParameterMenu : u8 {
    kMenu6310,
    kMenu6410,
    kMenu310,
    kMenu6510,
    kMenu6610,
    kMenu925X,
    kMenuR7V,
    kMenuOrvellFc,
    kMenuOrvellCna,
    kMenuBreska,
    kMenuTamber,
    kParameterMenus
};

struct ChipNvram {
    const char *own_definition = "95fe",
               *default_definition = "95fe";  // NN of nvramNN.dat: in a board's folder, in "default"
    bool link_options = true;                 // has a data rate, an operation mode and an interrupt delay
    bool shows_interrupts = true;             // operation mode and interrupt delay
    bool schema2_interrupts = false;          // likewise in the second XML schema
    bool sets_interrupts = true;
    bool sets_loop_search = true;  // descending loop ids
    bool sets_loop = true;         // hard loop id, full login after a LIP
    bool shows_throttle = true;
    bool sets_throttle = true;
    bool fixed_rate = false;        // a change is not permitted
    bool fixed_connection = false;  // likewise
    bool point_to_point = false;    // whatever the NVRAM says
    bool fabric_assigned = false;   // takes its port name and boot LUN from the fabric, if told so
    bool never_reset = false;       // counts as booting from the SAN: other functions depend on the chip
    bool iscsi_boot = false;
    bool global_nvram = false;
    bool inbox_driver = true;       // VMware's own driver runs it, and that cannot restore the defaults
    bool marks_transceiver = true;  // it is told whether the transceiver is the maker's own
    FlashRegionCode boot_code = kRegionFcBoot;  // holds the default image
    FactoryFamily family = kNoFactoryFamily;
    ParameterMenu menu = kMenuR7V;
    SmallSet data_rates = {};  // of the chip; data_rates() knows those of the board
    SmallSet oem_types = {},
             oem_types_all = {};          // whose templates apply: to one port, in a command for all ports
    bool prefers_point_to_point = false;  // can be told to
    bool restores_in_menu = true;         // its defaults
};
