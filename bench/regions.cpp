// How long the largest template takes: the FC board configuration of a Tamber port, 15,000 lines. The times
// are those of the clock, the best of several runs, with the template, the file and the simulated flash read
// anew.
#include <chrono>
#include <cstdio>
#include <filesystem>

#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/per_command.h"
#include "flash/regions/switches/fec.h"
#include "flash/regions/tables/load.h"
#include "flash/regions/tables/save.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

void measure(const char* what, const std::function<int()>& operation) {
    using Clock = std::chrono::steady_clock;
    std::chrono::duration<double, std::milli> best = std::chrono::hours(1);
    for (int round = 0; round < 15; ++round) {
        reset_command_state();
        command.bSilent = true;
        const Clock::time_point start = Clock::now();
        if (const int status = operation()) std::fprintf(stderr, "%s ended with %d\n", what, status);
        best = std::min<decltype(best)>(best, Clock::now() - start);
    }
    std::printf("%-28s %6.1f ms\n", what, best.count());
}

}  // namespace

int main() {
    namespace fs = std::filesystem;
    Machine machine;
    machine.only({"card9"});
    const Installation installation(machine.directory);
    fs::create_directory_symlink(fs::read_symlink("/proc/self/exe").parent_path() / "../share/nvramdefs",
                                 installation.directory + "/nvramdefs");
    command.bSilent = true;
    build_device_model();
    const SDMDevice& port = *GetMyDeviceList().front();
    const std::string file = machine.directory + "/serdes.dat";

    measure("save", [&] { return SaveAdapterSerdesRegionToFile(port, file); });
    measure("load", [&] { return UpdateAdapterSerdesRegionFromFile(port, file); });
    measure("FEC of four ports, shown", [] { return DisplayAllAdaptersHostFECSupportInfo(false); });
    release_device_model();
}
