// The lines that a step of the flash-update library logs for its caller.
#pragma once
#include <string>

#include "flash/lib/log.h"

template <typename Step>
std::string logged(Step step) {
    static std::string lines;
    constexpr auto keep = [](int, const char* text) { lines.append(text) += '\n'; };
    const flash::Logs logs = {keep, keep};
    flash::LogScope scope(logs);
    lines.clear();
    step();
    return lines;
}
