// Ports, and an installation with the shipped definition files.
#pragma once
#include <filesystem>

#include "tests/support/ports.h"

class NvramCommands : public WithPorts {
  protected:
    NvramCommands() {
        namespace fs = std::filesystem;
        // The definition files are found relative to the test program itself, so the working
        // directory does not matter. A link suffices because it lies in the test's own
        // installation directory.
        const fs::path shipped = fs::read_symlink("/proc/self/exe").parent_path() / "../share/nvramdefs";
        fs::create_directory_symlink(shipped, installation.directory + "/nvramdefs");
        installation.prefer("node.hba.nvram.setdefault.enable", 1);
        installation.prefer("node.config.oem47.template.enable", 1);
    }

    // Lies in the machine's directory, which the base class has set up by now.
    const std::string file = machine.directory + "/saved.dat";
};
