#include "flash/lib/boot_chips.h"

#include <algorithm>

#include "base/text.h"

namespace flash {

namespace {

// clang-format off
constexpr u8 o = 0, L = kLibraryRules, E = kEngineRules, LE = L | E, LEN = LE | kNicRules;

constexpr BootChip kChips[] = {
    //        type codes      made by                common      other   engine checks
    //        FC  iSCSI kept  BIOS iSCSI EFI  FCode  EFI  FCode  FCode   firmware
    {"6410",  21, 0,  false,  LEN, o,    o,   o,     o,   o},
    {"6430",  26, 0,  false,  LEN, o,    o,   o,     o,   o},
    {"6440",  29, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN},
    {"6440S", 33, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN},
    {"6520",  34, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN,   0,      true},
    {"6540",  37, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN,   0,      true},
    {"7810",  31, 0,  false,  LEN, o,    o,   o,     o,   o},
    {"7820",  32, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN},
    {"7710",  41, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN},
    {"7720",  40, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN},
    {"6620",  47, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN,   0,      true},
    {"9510",  49, 0,  false,  LEN, o,    LEN, LEN,   LEN, LEN},
    {"9110",  50, 0,  false,  LEN, LE,   LEN, LEN,   LEN, LEN,   0,      true},      // Kallor FCoE
    {"9115",  0,  0,  false,  o,   o,    E,   o,     o,   o},                        // R7V NIC
    {"9120",  51, 51, false,  LEN, LE,   LE,  LE,    E,   E},                        // R7V FCoE
    {"9125",  0,  53, false,  o,   LE,   LE,  LE,    o,   o},                        // R7V iSCSI
    {"9130",  0,  0,  false,  o,   o,    E,   o,     o,   o},                        // Orvell NIC
    {"9135",  64, 0,  true,   LE,  o,    LE,  LE,    E,   E},                        // Orvell FCoE
    {"9835",  64, 0,  true,   LE,  o,    LE,  LE,    E,   E},
    {"9140",  64, 64, true,   L,   LE,   LE,  LE,    o,   o},                        // Orvell iSCSI
    {"6110",  64, 0,  true,   LE,  o,    LE,  LE,    o,   o,     0x6530},            // Orvell Fibre Channel
    {"6935",  64, 0,  true,   LE,  o,    LE,  LE,    o,   o,     0x6530},
    {"9145",  0,  0,  false,  o,   o,    E,   o,     o,   o},                        // Breska NIC
    {"9150",  65, 0,  false,  LE,  o,    LE,  LE,    o,   E},                        // Breska FCoE
    {"9155",  66, 66, false,  L,   LE,   LE,  LE,    o,   o},                        // Breska iSCSI
    {"9160",  68, 0,  false,  LE,  o,    LE,  LE,    o,   E},
    {"6120",  64, 0,  false,  E,   o,    E,   E,     E,   E,     0x6550},            // Tamber
    {"6210",  64, 0,  false,  E,   o,    E,   E,     E,   E},
    {"6330",  64, 0,  false,  E,   o,    E,   E,     E,   E},
    {"6450",  64, 0,  false,  E,   o,    E,   E,     E,   E},
    {"6320",  64, 0,  false,  E,   o,    E,   E,     E,   E,     0x6705},
    // take no common images
    {"6310",  0,  0,  false,  o,   o,    o,   o,     o,   o},
    {"6420",  0,  0,  false,  o,   o,    o,   o,     o,   o},
    {"6625",  0,  0,  false,  o,   o,    o,   o,     o,   o},
};

// For any text that names a chip. The first row that fits wins.
using enum BiosRule::Named;
using enum BiosRule::Codes;
using enum BiosRule::Says;
constexpr BiosRule kBiosRules[] = {
    {LEN, kIs,  {"6440S", "6440s"},                       kOneOf,  {33}},
    {LEN, kIs,  {"6440"},                                 kOneOf,  {31, 29}},
    {LEN, kHas, {"64"},                                   kNoneOf, {31, 32}},
    {LEN, kHas, {"65", "77"},                             kNoneOf, {31, 32, 29, 33, 49}},
    {LEN, kHas, {"78"},                                   kOneOf,  {31, 32}},
    {LEN, kHas, {"66"},                                   kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41, 49}},
    {LEN, kHas, {"95"},                                   kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41}, kItsType},
    {LEN, kHas, {"9110"},                                 kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41, 49, 47}},
    {LE,  kHas, {"9120", "9125"},                         kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41, 49, 47, 50}, kRefusal},
    {LE,  kHas, {"6110", "6935", "9135", "9835", "9140"}, kNoneOf, {}},
    {L,   kHas, {"9150", "9155", "9160"},                 kNoneOf, {}},
    {E,   kHas, {"9150", "9155", "9160"},                 kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41, 49, 47, 50, 51, 64}, kRefusal},
    {E,   kHas, {"6120", "6210", "6330", "6450", "6320"}, kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41, 49, 47, 50, 51}, kRefusal},
};
// clang-format on

}  // namespace

bool needs_own_fcode(std::string_view chip) {
    return chip.starts_with("63") || chip == "6410" || chip == "6420" || chip == "6430";
}

u16 BootChip::device() const {
    return static_cast<u16>(*base::parse_number(std::string_view(name).substr(0, 4), 16));
}

const BootChip* find_boot_chip(std::string_view name) {
    for (const BootChip& chip : kChips)
        if (name == chip.name) return &chip;
    return nullptr;
}

bool BiosRule::accepts(u8 type) const {
    const bool listed = type && std::ranges::find(types, type) != std::end(types);
    return listed == (codes == kOneOf);
}

const BiosRule* find_bios_rule(BootRules rules, std::string_view chip) {
    for (const BiosRule& rule : kBiosRules)
        for (const char* text : rule.chips)
            if (rule.rules & rules && text &&
                (rule.named == kIs ? chip == text : chip.find(text) != chip.npos))
                return &rule;
    return nullptr;
}

}  // namespace flash
