// What each chip reports about itself and its targets, and how it can be tested: further columns to the rows
// of chip_table.h.
#pragma once
#include "core/board/board.h"

// The link speed towards a single target.
enum class TargetSpeeds : u8 {
    None,
    Read,    // can be asked, but target lists refuse to show it
    Text,    // lists show it as text
    Always,  // and as XML
};

// What its firmware dump is called.
enum class DumpKind : u8 { None, Fc, Mini, MiniForOnePort };

// What the loopback types 1 to 4 need.
enum class LoopbackNeeds : u8 { Nothing, Preferences, PlainPattern };

struct ChipReports {
    u8 code;
    u8 generation;  // as the menus count it: 8 or 16 Gb; 0 for others
    TargetSpeeds target_speeds;
    DumpKind dump;
    bool rate_line;            // a target's text has a line for its speed
    bool temperature_monitor;  // beside the boards of Temperature::SomeBoards
    bool resets_link_counters;
    bool fcoe_counters_by_firmware;  // only later firmware counts FCoE's own link errors
    bool traloq;
    const char* loopback_types;  // a digit for each
    LoopbackNeeds loopback_needs;
    bool echo_when_online;  // a port that is logged in cannot loop back; the switch echoes its frames
    bool fcoe_echo;         // what that test is called
    bool loops_64k;         // the largest loopback has 65536 bytes, not 65535
    bool ioctl_loopback;    // a driver with the ioctl module can test it

    bool internal_loopback() const { return code > 0; }  // the first chip takes the type, but cannot do it
};

// clang-format off
namespace report_columns {
constexpr bool o = false, X = true;
constexpr auto none = TargetSpeeds::None, read = TargetSpeeds::Read, text = TargetSpeeds::Text, both = TargetSpeeds::Always;
constexpr auto no = DumpKind::None, fc = DumpKind::Fc, mini = DumpKind::Mini, port = DumpKind::MiniForOnePort;
constexpr auto any = LoopbackNeeds::Nothing, prefs = LoopbackNeeds::Preferences, plain = LoopbackNeeds::PlainPattern;

constexpr ChipReports kRows[] = {
    //                    rate line
    //                    |  temperature monitor          echo when online
    // code               |  |  resets link counters      |  FCoE echo
    // |  generation      |  |  |  FCoE counters          |  |  64 KiB
    // |   |  speeds      |  |  |  |  Traloq              |  |  |  ioctl driver
    // |   |  |     dump  |  |  |  |  |  loopback needs   |  |  |  |
    {  0,  0, none, no,   o, o, X, o, X, "02",    any,   o, o, o, X},
    {  1,  0, none, no,   o, o, X, o, X, "02",    any,   o, o, o, X},
    {  2,  0, none, no,   o, o, X, o, X, "02",    any,   o, o, o, X},
    {  3,  0, none, no,   o, o, X, o, X, "02",    any,   o, o, o, X},
    {  4,  0, none, no,   o, o, X, o, X, "02",    any,   o, o, o, X},
    {  5,  0, none, no,   o, o, X, o, X, "02",    any,   o, o, o, X},
    {  6,  0, none, no,   o, o, X, o, X, "02",    any,   o, o, o, X},
    {  7,  0, none, no,   o, o, X, o, X, "02",    any,   o, o, o, X},
    {  8,  0, none, no,   o, o, o, o, X, "02",    any,   o, o, o, X},
    {  9,  0, none, no,   o, o, o, o, X, "02",    any,   o, o, o, X},
    { 10,  0, both, no,   o, o, o, o, X, "02",    any,   o, o, o, X},
    { 11,  0, both, no,   X, o, o, o, X, "02",    any,   o, o, o, X},
    { 12,  8, both, no,   X, o, o, o, X, "01245", any,   o, o, o, X},
    { 13,  0, text, no,   X, o, o, X, o, "25",    any,   o, o, o, o},
    { 14,  0, text, no,   X, o, o, o, o, "25",    any,   o, o, o, o},
    { 15,  8, both, no,   X, o, o, X, o, "12345", any,   X, X, o, o},
    { 16,  0, text, fc,   X, o, o, o, o, "25",    any,   o, X, o, o},
    { 17,  8, read, mini, X, o, o, o, o, "12345", prefs, X, X, X, o},
    { 18,  0, text, fc,   X, o, o, o, o, "25",    any,   o, X, o, o},
    { 19,  0, text, fc,   X, o, o, o, o, "25",    any,   o, X, o, o},
    { 20,  0, text, fc,   X, X, o, o, o, "25",    any,   o, X, o, o},
    { 21, 16, text, fc,   X, X, o, o, o, "12345", plain, X, X, o, o},
    { 22,  0, text, fc,   X, X, o, o, o, "25",    any,   o, X, o, o},
    { 23,  0, text, fc,   X, X, o, o, o, "25",    any,   o, X, o, o},
    { 24, 16, text, fc,   X, X, o, o, X, "1245",  plain, o, X, o, o},
    { 25, 16, text, port, X, X, o, o, X, "124",   any,   o, X, o, o},
    { 26, 16, read, mini, X, X, o, o, X, "1234",  any,   X, X, X, o},
    {100,  0, text, port, X, X, o, o, X, "2",     any,   o, X, o, o},
};
}  // namespace report_columns
// clang-format on
static_assert(std::ranges::equal(report_columns::kRows, ChipTable, {}, &ChipReports::code,
                                 &ChipTraits::code));

inline const ChipReports& chip_reports(const SDMDevice& port) {
    return *std::ranges::find(report_columns::kRows, chip_traits(port).code, &ChipReports::code);
}
