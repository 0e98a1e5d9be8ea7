#include "cli/gates.h"

#include <string_view>

#include "core/runtime/gates.h"
#include "core/runtime/prefs.h"

Verdict ask_gate(const Gate& gate) {
    if (!gate.name) return kRuns;
    int value = std::string_view(gate.name).starts_with("node.") ? VTCXPreferenceGetKeyValue(gate.name) != 0
                                                                 : GetCommandLineOptionStatus(gate.name);
    return value == 1 ? kRuns : value == 0 ? gate.policy.closed : gate.policy.absent;
}
