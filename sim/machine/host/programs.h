// The outside programs that the system runs, as the machine answers them.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace sim {

struct ProgramResult {
    int exit_code = 0;
    std::string output = "";
};
ProgramResult run_program(const std::vector<std::string>& arguments);

// Where libsimhost.so lies: the default machine is there, and the programs of its build are beside it.
std::string library_folder();

}  // namespace sim
