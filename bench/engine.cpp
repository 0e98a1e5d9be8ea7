// How long the engine itself takes for a command, and how that grows with the host.
//
// The commands print into /dev/null; their time is the processor time of this process, the best of several
// runs.
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>

#include "bench/fc_library.h"
#include "hbacli/commands.h"

namespace {

double processor_ms() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

// Output of the engine goes nowhere while one of these lives.
class Quiet {
  public:
    Quiet() : console_(dup(STDOUT_FILENO)) {
        std::fflush(stdout);
        int nowhere = open("/dev/null", O_WRONLY);
        dup2(nowhere, STDOUT_FILENO);
        close(nowhere);
    }
    ~Quiet() {
        std::fflush(stdout);
        dup2(console_, STDOUT_FILENO);
        close(console_);
    }

  private:
    int console_;
};

double best_ms(const char* option) {
    Quiet quiet;
    double best = 1e9;
    for (int round = 0; round < 7; ++round) {
        char program[] = "bench", word[8], all[] = "all";
        std::snprintf(word, sizeof word, "%s", option);
        char* arguments[] = {program, word, all, nullptr};
        int count = option[1] == 'i' ? 3 : 2;
        double start = processor_ms();
        library_calls = 0;
        int status = RunFCCommandLine(count, arguments);
        cleanup();
        best = std::min(best, processor_ms() - start);
        if (status != 0) std::fprintf(stderr, "%s ended with %d\n", option, status);
    }
    return best;
}

void measure(Host size) {
    host = size;
    double g = best_ms("-g"), i = best_ms("-i");
    u32 records = size.ports * (1 + size.targets * (1 + size.luns));
    std::printf("%6u %8u %6u %9.2f %9.2f %13.2f %9llu\n", size.ports, size.targets, size.luns, g, i,
                g * 1e3 / records, static_cast<unsigned long long>(library_calls));
}

}  // namespace

int main() {
    auto share = std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "share";
    SetAppPath(share.c_str());
    std::puts(" ports  targets   LUNs  -g in ms  -i in ms  us for a record   calls");
    for (Host size : {Host{27, 2, 4}, Host{8, 4, 4}, Host{64, 4, 4}, Host{512, 4, 4}, Host{8, 32, 4},
                      Host{8, 256, 4}, Host{8, 4, 32}, Host{8, 4, 256}})
        measure(size);
}
