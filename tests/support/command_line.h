// A command of the engine, in the test's own process.
#pragma once
#include <string>
#include <vector>

#include "base/text.h"
#include "hbacli/commands.h"

// Its status. Words are separated by single blanks.
inline int run_command_line(const std::string& line) {
    std::vector<std::string> words = base::split("tsxadm " + line, ' ');
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    return RunFCCommandLine(static_cast<int>(arguments.size()), arguments.data());
}
