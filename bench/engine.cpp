// How long the engine itself takes for a command, and how that grows with the host.
//
// The commands print into /dev/null; their time is the processor time of this process, the best of several
// runs. Users pay more: their process is fresh, and so is each page that it touches.
#include <fcntl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <functional>

#include "base/host.h"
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

double best_ms(const char* option, int rounds = 7) {
    Quiet quiet;
    double best = 1e9;
    for (int round = 0; round < rounds; ++round) {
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

constexpr Host kDefaultHost = {27, 2, 4};
constexpr char kOnce[] = "--once";  // this program, for one command

// The middle one of several measurements.
double median(const std::function<double()>& measure) {
    std::array<double, 15> times;
    std::ranges::generate(times, measure);
    std::ranges::sort(times);
    return times[times.size() / 2];
}

double children_ms() {
    rusage used{};
    getrusage(RUSAGE_CHILDREN, &used);
    return static_cast<double>(used.ru_utime.tv_sec + used.ru_stime.tv_sec) * 1e3 +
           static_cast<double>(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e3;
}

void measure_fresh_processes(const std::filesystem::path& self) {
    double own = median([&] { return std::stod(base::host::run_on_system({self, kOnce}).output); });
    std::printf("-g in a fresh process, the engine's own work: %.2f ms (at most 5)\n", own);
    auto whole = [&](const char* option) {
        return median([&] {
            double before = children_ms();
            if (base::host::run_on_system({self.parent_path() / "tsxadm", option}).exit_code != 0)
                std::abort();
            return children_ms() - before;
        });
    };
    double g = whole("-g"), v = whole("-v");
    std::printf("tsxadm -g on the simulated machine: %.2f ms, %.1f times -v (at most 3)\n\n", g, g / v);
}

}  // namespace

int main(int argc, char** argv) {
    const auto self = std::filesystem::read_symlink("/proc/self/exe");
    SetAppPath((self.parent_path().parent_path() / "share").c_str());
    if (argc == 2 && std::string_view(argv[1]) == kOnce) {
        host = kDefaultHost;
        std::printf("%f\n", best_ms("-g", 1));
        return 0;
    }
    measure_fresh_processes(self);
    std::puts(" ports  targets   LUNs  -g in ms  -i in ms  us for a record   calls");
    for (Host size : {kDefaultHost, Host{8, 4, 4}, Host{64, 4, 4}, Host{512, 4, 4}, Host{8, 32, 4},
                      Host{8, 256, 4}, Host{8, 4, 32}, Host{8, 4, 256}})
        measure(size);
}
