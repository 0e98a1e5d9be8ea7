// The machine and the installation directory of one transcript, and the directives that change them.
#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "tests/support/machine.h"

using Words = std::vector<std::string>;

// Separated by blanks; 'one word' may hold some.
Words words_of(const std::string& line);

class Host {
  public:
    explicit Host(const std::filesystem::path& shipped);

    // Runs commands in one new process; the output of each is followed by its status.
    std::string run(const std::vector<std::string>& commands, const std::string& input);

    // Carries out a directive; what it has to show is returned.
    std::string change(const Words& words);

    bool looks_for_leaks = true;  // a third of the time of a short process
    Machine machine;
    const std::filesystem::path folder = std::filesystem::path(machine.directory) / "transcript";
    const std::filesystem::path dir = folder / "dir";      // the user's files
    const std::filesystem::path share = folder / "share";  // the installation
};

// A subject with directives of its own defines them in a file beside directives.cpp. The words are those
// behind the directive's name; the result is shown in the transcript.
struct Directive {
    Directive(const char* name, std::string (*carry_out)(Host& host, const Words& words));
};
