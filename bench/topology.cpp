// -tp on the simulated machine, whose own time is in it: the work grows with ports times switch ports.
#include <cstdio>
#include <filesystem>
#include <optional>

#include "base/host.h"
#include "bench/quiet.h"
#include "core/model/fabric_scan.h"
#include "fc/fabric/topology/picture.h"
#include "hbacli/commands.h"
#include "tests/support/machine.h"

// Nothing when it fails. In silence (-s) the command would ask the fabric nothing.
static std::optional<double> topology_ms() {
    const Quiet quiet;
    char program[] = "bench", option[] = "-tp";
    char* arguments[] = {program, option, nullptr};
    const u64 start = base::host::now_us();
    if (RunFCCommandLine(2, arguments) != 0) return std::nullopt;
    cleanup();
    return static_cast<double>(base::host::now_us() - start) / 1e3;
}

int main() {
    // The library sets it when it is loaded. This program has only those parts of it that somebody names.
    fabric_scanner = OSSUpdateCoreFabricDevices;
    SetAppPath(
        (std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "share").c_str());
    std::puts("cards  -tp in ms  requests to the fabric  adapters opened  logins");
    std::vector<std::string_view> cards;
    for (const char* card : {"card5", "card8", "card9", "card12", "card13"}) {
        cards.push_back(card);
        Machine machine;
        machine.only(cards);
        const std::optional<double> time = topology_ms();
        if (!time) return 1;
        std::printf("%5zu %10.1f %23zu %16zu %7zu\n", cards.size(), *time,
                    machine.calls("HBA_SendCTPassThruV2").size(), machine.calls("HBA_OpenAdapter").size(),
                    machine.calls("cvsw_IPConnect").size());
    }
}
