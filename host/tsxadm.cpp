// The host program of the management engine: runs the command that its arguments give, or the menus.
#include <strings.h>

#include <filesystem>

#include "hbacli/commands.h"
#include "hbacli/menus.h"

namespace fs = std::filesystem;

// A program of the build folder has its installation directory beside `bin`; an installed one lies inside it.
static void name_installation() {
    std::error_code error;
    const fs::path top = fs::read_symlink("/proc/self/exe", error).parent_path().parent_path();
    for (const fs::path& directory : {top / "share", top}) {
        if (top.empty() || !fs::exists(directory / "adapters_cna_provider.properties", error)) continue;
        SetAppPath(directory.c_str());
        return;
    }
    SetVTCXPath();
}

int main(int argc, char** argv) {
    name_installation();
    const bool menus = argc < 2 || strcasecmp(argv[1], "int") == 0;
    if (menus) initialize(argc, argv);
    int status = menus ? DKMO_Interactive() : RunFCCommandLine(argc, argv);
    cleanup();
    return status;
}
