// What each chip keeps in its NVRAM, and which of it a user may change: further columns of chip_table.h.
#pragma once
#include "base/flash_regions.h"
#include "core/board/board.h"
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

struct NvramTraits {
    u8 code;
    const char *own_definition, *default_definition;  // NN of nvramNN.dat: in a board's folder, in "default"
    bool link_options;      // has a data rate, an operation mode and an interrupt delay
    bool shows_interrupts;  // operation mode and interrupt delay
    bool sets_interrupts;
    bool sets_loop_search;  // descending loop ids
    bool sets_loop;         // hard loop id, full login after a LIP
    bool shows_throttle;
    bool sets_throttle;
    bool fixed_rate;        // a change is not permitted
    bool fixed_connection;  // likewise
    bool point_to_point;    // whatever the NVRAM says
    bool fabric_assigned;   // takes its port name and boot LUN from the fabric, if told so
    bool never_reset;       // counts as booting from the SAN: other functions depend on the chip
    bool iscsi_boot;
    bool global_nvram;
    bool inbox_driver;          // VMware's own driver runs it, and that cannot restore the defaults
    bool marks_transceiver;     // it is told whether the transceiver is the maker's own
    FlashRegionCode boot_code;  // holds the default image
    FactoryFamily family;
    ParameterMenu menu;
    SmallSet data_rates;                // of the chip; data_rates() knows those of the board
    SmallSet oem_types, oem_types_all;  // whose templates apply: to one port, in a command for all ports

    bool prefers_point_to_point() const { return code == 1; }  // can be told to
    bool restores_in_menu() const { return code >= 10; }       // its defaults
};

// clang-format off
namespace nvram_columns {
constexpr bool o = false, X = true;
constexpr auto whole = kRegionWholeFlash, fc = kRegionFcBoot, fcoe = kRegionFcoeBoot;
constexpr auto None = kNoFactoryFamily, R7V = kFactoryR7V, Orvell = kFactoryOrvell, J9 = kFactoryJ9,
               Breska = kFactoryBreska, Tamber = kFactoryTamber;

constexpr NvramTraits NvramTable[] = {
    //                    link options
    //                    |  interrupts: shown, set
    //                    |  |     loop: search, id and login
    //                    |  |     |     throttle: shown, set
    //                    |  |     |     |     fixed: rate, connection, point to point
    //                    |  |     |     |     |        fabric assigned
    //                    |  |     |     |     |        |  never reset
    //                    |  |     |     |     |        |  |  iSCSI boot
    //                    |  |     |     |     |        |  |  |  global NVRAM
    //                    |  |     |     |     |        |  |  |  |  inbox driver
    //                    |  |     |     |     |        |  |  |  |  |  marks the transceiver
    // code  definitions  |  |     |     |     |        |  |  |  |  |  |  boot   family  menu            data rates    OEM types: one port, all
    {  0, "62",   "62",   o, o, o, o, X, X, X, o, o, o, o, o, o, o, o, o, whole, None,   kMenu6310,      {},           {},              {}},
    {  1, "63",   "63",   o, o, o, o, X, X, X, o, o, o, o, o, o, o, o, o, whole, None,   kMenu6310,      {},           {},              {}},
    {  2, "64",   "64",   X, X, o, o, X, X, X, o, o, o, o, o, o, o, o, o, whole, None,   kMenu6410,      {0, 1, 2},    {0, 2, 3, 4},    {0, 2, 3, 4}},
    {  3, "64",   "64",   X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, whole, None,   kMenu6410,      {0, 1, 2},    {0, 2, 3, 4},    {0, 2, 3, 4}},
    {  4, "64",   "64",   X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, whole, None,   kMenu6410,      {0, 1, 2},    {0, 1, 2, 3, 4, 5}, {0, 1, 2, 3, 4, 5}},
    {  5, "64",   "64",   X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, whole, None,   kMenu6410,      {0, 1, 2},    {0, 3},          {0, 3}},
    {  6, "64",   "64",   X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, whole, None,   kMenu310,       {0, 1, 2},    {},              {}},
    {  7, "64",   "64",   X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, whole, None,   kMenu310,       {0, 1, 2},    {},              {}},
    {  8, "65",   "65a",  X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, fc,    None,   kMenu310,       {},           {},              {}},
    {  9, "65",   "65b",  X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, fc,    None,   kMenu310,       {},           {},              {}},
    { 10, "65",   "65a",  X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, fc,    None,   kMenu6510,      {0, 1, 2, 3}, {0, 1, 2, 3, 4}, {0, 1, 2, 3, 4}},
    { 11, "65",   "65b",  X, X, X, X, X, X, X, o, o, o, o, o, o, o, o, o, fc,    None,   kMenu6510,      {0, 1, 2, 3}, {0, 1, 2, 3, 4}, {0, 1, 2, 3, 4}},
    { 12, "66",   "66",   X, X, X, X, X, X, X, o, o, o, o, o, o, X, X, X, fc,    J9,     kMenu6610,      {1, 2, 3, 4}, {0, 1, 2, 3, 4}, {0, 1, 2, 3, 4, 6}},
    { 13, "65",   "95",   X, X, X, X, X, X, X, X, X, o, o, o, o, o, X, o, fc,    None,   kMenu6510,      {},           {},              {}},
    { 14, "95fe", "95fe", X, X, X, X, X, X, X, o, o, o, o, o, o, o, X, X, fc,    None,   kMenuR7V,       {},           {},              {}},
    { 15, "66",   "91",   X, X, o, X, o, X, X, X, X, X, o, X, o, o, X, X, fc,    None,   kMenu925X,      {},           {0, 1, 2, 3, 4}, {}},
    { 16, "95fe", "95fe", X, X, X, X, X, X, X, o, o, o, o, o, o, o, X, X, fc,    R7V,    kMenuR7V,       {},           {},              {}},
    { 17, "66",   "93",   X, o, o, X, o, X, o, o, X, o, o, o, X, o, X, X, fc,    R7V,    kMenuR7V,       {},           {},              {}},
    { 18, "95fe", "95fe", X, X, X, X, X, X, X, o, o, o, o, o, o, o, X, X, fc,    R7V,    kMenuR7V,       {},           {},              {}},
    { 21, "94fe", "94fe", X, X, X, X, X, o, o, X, X, o, o, X, X, o, X, X, fcoe,  Orvell, kMenuOrvellCna, {},           {},              {}},
    { 24, "94fc", "94fc", X, X, X, X, X, X, o, o, o, o, X, o, o, o, X, X, fc,    Orvell, kMenuOrvellFc,  {2, 3, 4, 5}, {},              {}},
    { 25, "61fc", "61fc", X, X, X, X, X, X, o, o, o, o, X, o, o, o, X, X, fc,    Tamber, kMenuTamber,    {2, 3, 4, 5, 6}, {},           {}},
    { 26, "95fe", "95fe", X, o, X, X, o, X, o, o, X, o, o, X, X, o, X, X, fcoe,  Breska, kMenuBreska,    {},           {},              {}},
    {100, "95fe", "95fe", X, X, X, X, X, X, X, o, o, o, o, o, o, o, X, X, fc,    None,   kMenuR7V,       {},           {},              {}},  // any other
};
}  // namespace nvram_columns
// clang-format on

inline const NvramTraits& nvram_traits(const SDMDevice& port) {
    const auto& table = nvram_columns::NvramTable;
    return *std::ranges::find(std::begin(table), std::end(table) - 1, chip_traits(port).code,
                              &NvramTraits::code);
}

// The values of the data rate that a port can be set to; none where it cannot be changed.
SmallSet data_rates(const SDMDevice& port);
