// Chips by their type code, and the PCI device ids that have each code. What depends on the chip is a column
// here; a new command adds the columns that it asks about.
#pragma once
#include "base/types.h"

// The line that tells an adapter's temperature.
enum class Temperature : u8 {
    None,        // no such line
    Unknown,     // "N/A"
    SomeBoards,  // read on isOstrikHBA() boards, else "N/A"
    Read,
};

// Boot code versions in flash, beside the one that runs.
enum class FlashVersions : u8 { None, XmlOnly, Told };

struct ChipTraits {
    u8 code;
    u8 update_class;  // Get4GbAnd8GbKXPType()
    u16 nvram_size;   // bytes of an NVRAM image
    u16 vpd_size;     // bytes of the VPD, which holds the serial number; 0: no VPD
    bool loop_era;    // early chips, whose links are loops: "Loop Down" and no word on the transceiver
    bool virtual_ports;
    bool virtual_port_qos;
    bool extended_credits;  // the buffer-to-buffer credit option for long distances
    bool beacon;
    bool fec;            // forward error correction is told with the port's state
    bool enode_mac;      // has a MAC address of its own on the converged network
    bool login_areas;    // the fabric gives each of its logins an area of its own
    bool can_hide;       // left out of the port list when the preferences say so
    bool bios_defaults;  // a new boot code takes over the BIOS settings that the old one holds
    bool image_version;  // the VPD tells one version of the whole flash image, not one of each part
    FlashVersions flash_versions;
    Temperature temperature;
    const char* revisions[2];  // names of chip revisions 1 and 2, "" for none; null: the revision is not told
};

// clang-format off
namespace chip_columns {
constexpr bool o = false, X = true;
constexpr auto No = FlashVersions::None, Xml = FlashVersions::XmlOnly, Yes = FlashVersions::Told;
constexpr auto none = Temperature::None, n_a = Temperature::Unknown, some = Temperature::SomeBoards,
               read = Temperature::Read;

constexpr ChipTraits ChipTable[] = {
    //                   loop era
    //                   |  virtual ports
    //                   |  |  their QoS
    //                   |  |  |  extended credits
    //                   |  |  |  |  beacon
    //                   |  |  |  |  |  FEC
    //                   |  |  |  |  |  |  ENode MAC
    //                   |  |  |  |  |  |  |  login areas
    //                   |  |  |  |  |  |  |  |  can be hidden
    //                   |  |  |  |  |  |  |  |  |  BIOS defaults
    //                   |  |  |  |  |  |  |  |  |  |  version of the flash image
    // code              |  |  |  |  |  |  |  |  |  |  |  versions in flash
    // |   class         |  |  |  |  |  |  |  |  |  |  |  |    temperature
    // |   |  NVRAM  VPD |  |  |  |  |  |  |  |  |  |  |  |    |     chip revisions 1 and 2
    {  0,  0, 256,    0, X, o, o, o, o, o, o, o, X, o, o, No,  none, {}},            // 2 Gb
    {  1,  0, 256,    0, X, o, o, o, o, o, o, o, X, o, o, No,  none, {}},
    {  2,  0, 256,    0, X, o, o, o, X, o, o, o, o, o, o, No,  none, {}},
    {  3,  0, 256,    0, X, o, o, o, X, o, o, o, o, o, o, No,  none, {}},
    {  4,  0, 256,    0, X, o, o, o, X, o, o, o, o, o, o, No,  none, {}},
    {  5,  0, 256,    0, X, o, o, o, X, o, o, o, o, o, o, Yes, none, {}},            // 2 Gb, PCI Express
    {  6,  0, 256,    0, X, o, o, o, X, o, o, o, o, o, o, No,  none, {}},            // Dasken 1
    {  7,  0, 256,    0, X, o, o, o, X, o, o, o, o, o, o, Yes, none, {}},
    {  8,  2, 512,  512, o, o, o, o, X, o, o, o, o, o, o, Yes, none, {}},            // Dasken 2
    {  9,  2, 512,  512, o, X, o, o, X, o, o, o, o, o, o, Yes, none, {}},
    { 10,  1, 512,  512, o, X, o, o, X, o, o, o, o, o, o, Yes, none, {}},            // 4 Gb
    { 11,  1, 512,  512, o, X, o, o, X, o, o, o, o, o, o, Yes, none, {}},
    { 12,  4, 512,  512, o, X, X, X, X, o, o, o, o, X, o, Yes, some, {}},            // 8 Gb
    { 13,  3, 512,  512, o, X, o, o, o, o, o, o, o, X, X, Yes, n_a,  {}},            // Jesmont, with the bridge engine
    { 14,  0, 512,  512, o, X, X, o, o, o, o, o, o, X, X, Xml, n_a,  {}},            // Kallor
    { 15,  5, 512,  512, o, X, X, X, o, o, X, X, o, X, X, Yes, n_a,  {"A0", "A1"}},  // Kallor FCoE
    { 16,  0, 512, 1024, o, X, X, o, o, o, o, o, o, X, X, Xml, n_a,  {"", ""}},      // R7V
    { 17,  6, 512, 1024, o, X, X, o, o, o, X, X, o, X, X, Yes, n_a,  {"", ""}},      // R7V FCoE
    { 18,  0, 512, 1024, o, X, X, o, o, o, o, o, o, X, X, Xml, n_a,  {"", ""}},
    { 19,  0, 512, 1024, o, X, X, o, o, o, o, o, o, X, X, Xml, n_a,  {"", ""}},
    { 20,  0, 512, 1024, o, X, X, o, X, o, o, o, o, X, X, Xml, n_a,  {"", ""}},      // Orvell
    { 21,  7, 512, 1024, o, X, X, X, X, o, o, X, o, X, X, Yes, read, {"A0", "B0"}},  // Orvell FCoE
    { 22,  0, 512, 1024, o, X, X, o, X, o, o, o, o, X, X, Xml, n_a,  {"", ""}},
    { 23,  0, 512, 1024, o, X, X, o, X, o, o, o, o, X, X, Xml, n_a,  {"", ""}},
    { 24,  8, 512, 1024, o, X, X, X, X, X, o, o, o, X, X, Yes, read, {"A0", "B0"}},  // Orvell FC, 16 Gb
    { 25,  9, 512, 1024, o, X, X, X, X, X, o, o, o, X, X, Yes, read, {"A0", "B0"}},  // Tamber, 16 and 32 Gb
    { 26, 10, 512, 1024, o, X, X, o, X, X, X, X, o, X, X, Yes, n_a,  {"A0", "B0"}},  // Breska FCoE
    {100,  0, 512, 1024, o, X, X, o, X, X, o, o, o, X, X, Xml, n_a,  {"", ""}},      // any other chip
};
}  // namespace chip_columns
using chip_columns::ChipTable;
// clang-format on

struct ChipCode {
    u16 device;
    u8 code;
};
constexpr ChipCode ChipCodes[] = {
    {0x6200, 0},  {0x6310, 1},  {0x6410, 2},  {0x6420, 3},  {0x6430, 4},  {0x6440, 5},  {0x7810, 6},
    {0x7820, 7},  {0x7710, 8},  {0x7720, 9},  {0x6520, 10}, {0x6540, 11}, {0x6620, 12}, {0x6625, 12},
    {0x9510, 13}, {0x9105, 14}, {0x9110, 15}, {0x9115, 16}, {0x9120, 17}, {0x9125, 18}, {0x9127, 19},
    {0x9130, 20}, {0x9135, 21}, {0x9835, 21}, {0x9140, 22}, {0x9142, 23}, {0x6110, 24}, {0x6935, 24},
    {0x6120, 25}, {0x6210, 25}, {0x6320, 25}, {0x6330, 25}, {0x6450, 25}, {0x9150, 26}, {0x9160, 26},
};
