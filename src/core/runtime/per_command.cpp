#include "core/runtime/per_command.h"

#include <vector>

#include "core/runtime/command.h"

namespace {
std::vector<std::function<void()>>& resets() {
    static std::vector<std::function<void()>> all;
    return all;
}
std::vector<std::function<void()>>& renewals() {
    static std::vector<std::function<void()>> all;
    return all;
}
}  // namespace

void at_each_command(std::function<void()> reset) { resets().push_back(std::move(reset)); }

void reset_command_state() {
    command = {};
    for (const auto& reset : resets()) reset();
}

void AnewInChildren::add(std::function<void()> renew) { renewals().push_back(std::move(renew)); }

void begin_anew_in_child() {
    for (const auto& renew : renewals()) renew();
    reset_command_state();
}
