// What a chip reports about itself and its targets, and how it can be tested.
#pragma once
#include "base/types.h"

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
    u8 generation = 0;  // as the menus count it: 8 or 16 Gb; 0 for others
    TargetSpeeds target_speeds = TargetSpeeds::Text;
    DumpKind dump = DumpKind::None;
    bool rate_line = true;             // a target's text has a line for its speed
    bool temperature_monitor = false;  // beside the boards of Temperature::SomeBoards
    bool resets_link_counters = false;
    bool fcoe_counters_by_firmware = false;  // only later firmware counts FCoE's own link errors
    bool traloq = true;
    const char* loopback_types = "02";  // a digit for each
    LoopbackNeeds loopback_needs = LoopbackNeeds::Nothing;
    bool echo_when_online = false;  // a port that is logged in cannot loop back; the switch echoes its frames
    bool fcoe_echo = false;         // what that test is called
    bool loops_64k = false;         // the largest loopback has 65536 bytes, not 65535
    bool ioctl_loopback = false;    // a driver with the ioctl module can test it
    bool internal_loopback = true;  // the first chip takes the type, but cannot do it
};
