// -tp on the simulated machine, whose own time is in it: the work grows with ports times switch ports.
#include <cstdio>
#include <filesystem>

#include "base/host.h"
#include "hbacli/commands.h"
#include "tests/support/machine.h"

int main() {
    SetAppPath(
        (std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "share").c_str());
    std::puts("cards  -tp in ms  requests to the fabric  adapters opened  logins");
    std::vector<std::string_view> cards;
    for (const char* card : {"card5", "card8", "card9", "card12", "card13"}) {
        cards.push_back(card);
        Machine machine;
        machine.only(cards);
        char program[] = "bench", option[] = "-tp", silent[] = "-s";
        char* arguments[] = {program, option, silent, nullptr};
        const u64 start = base::host::now_us();
        if (RunFCCommandLine(3, arguments) != 0) return 1;
        cleanup();
        const double time = static_cast<double>(base::host::now_us() - start) / 1e3;
        std::printf("%5zu %10.1f %23zu %16zu %7zu\n", cards.size(), time,
                    machine.calls("HBA_SendCTPassThruV2").size(), machine.calls("HBA_OpenAdapter").size(),
                    machine.calls("cvsw_IPConnect").size());
    }
}
