#include "cli/commands.h"

std::span<const Subject* const> subjects() {
    static constexpr const Subject* kAll[] = {
#define SUBJECT(name) &name,
#include "cli/commands/subjects.inc"
#undef SUBJECT
    };
    return kAll;
}
