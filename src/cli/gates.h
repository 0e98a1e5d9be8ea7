// The installation's switches for single commands, and what a closed or missing switch means for each.
#pragma once
#include "base/cli_status.h"

// How the parse goes on behind a gate.
struct Verdict {
    bool runs;      // the command may run
    bool has_page;  // help and refusals show its page, not the listing
    bool stops;     // the rest of the line is not checked
    int status;     // of a command that does not run
};

constexpr Verdict kRuns = {true, true, false, 0};
constexpr Verdict kOff = {false, false, false, 0};
constexpr Verdict kOffWithPage = {false, true, false, 0};
constexpr Verdict kRefused = {false, false, true, kOptionDisabled};
constexpr Verdict kRefusedWithPage = {false, true, true, kOptionDisabled};

// Scripts know the statuses, which is why commands differ.
struct Policy {
    Verdict closed, absent;
};
constexpr Policy kOpen = {kOff, kRuns};
constexpr Policy kStrict = {kOff, kRefused};
constexpr Policy kStrict137 = {kOff, {false, false, true, kOptionValueUnrecognized}};
constexpr Policy kLinkSpeedPolicy = {kOff, {false, true, true, kOptionValueUnrecognized}};
constexpr Policy kInformationPolicy = {kOffWithPage, kRuns};
constexpr Policy kBootDevicePolicy = {kRefused, kRuns};
constexpr Policy kVirtualPortPolicy = {{false, true, false, kOptionDisabled}, kRuns};

// Gates that are keys of the preference file; a missing key is closed.
constexpr Policy kPreference = {kRefused, kRefused};
constexpr Policy kPreferenceWithPage = {kRefusedWithPage, kRefusedWithPage};

struct Gate {
    const char* name = nullptr;  // a row of menu.properties, or a preference "node. ..."; null: always open
    Policy policy = {};
    const char* refusal = nullptr;  // a closed gate counts as a mistake of the user, with this message
};

Verdict ask_gate(const Gate& gate);
