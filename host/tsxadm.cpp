// The host program of the management engine: runs the command that its arguments give.
#include <filesystem>

#include "hbacli/alarms.h"
#include "hbacli/commands.h"

namespace fs = std::filesystem;

int main(int argc, char** argv) {
    std::error_code error;
    // A program of the build folder uses the installation directory that was made beside it.
    fs::path made = fs::read_symlink("/proc/self/exe", error).parent_path().parent_path() / "share";
    if (fs::is_directory(made, error))
        SetAppPath(made.c_str());
    else
        SetVTCXPath();
    int status = RunFCCommandLine(argc, argv);
    cleanup();
    return status;
}
