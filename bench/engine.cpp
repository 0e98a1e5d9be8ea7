// How long the engine itself takes for a command, and how that grows with the host.
//
// The commands print into /dev/null; their time is the processor time of this process, the best of several
// runs. Users pay more: their process is fresh, and so is each page that it touches.
#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <functional>

#include "base/host.h"
#include "base/text.h"
#include "bench/fc_library.h"
#include "bench/quiet.h"
#include "hbacli/commands.h"

namespace {

// Counts user and system time of all threads in the process, so waiting for input or for a child
// costs nothing here.
double processor_ms() {
    timespec now{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

double heap_kib = 0;  // what the last command held when it ended

// Splits the line at its blanks, puts "bench" in front as the program's name and runs the command
// inside this process. A status other than 0 is reported on stderr, which Quiet leaves alone, and
// the round still counts.
double best_ms(const std::string& line, int rounds = 7) {
    Quiet quiet;
    std::vector<std::string> words = base::split("bench " + line, ' ');
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    double best = 1e9;
    for (int round = 0; round < rounds; ++round) {
        double start = processor_ms();
        // Set back for each round, so that afterwards the counter holds the calls of one run and
        // not their sum.
        library_calls = 0;
        int status = RunFCCommandLine(static_cast<int>(arguments.size()), arguments.data());
        double running = processor_ms() - start;
        // Heap blocks in use plus those mapped on their own. They are read before cleanup gives
        // memory back, and between the two timed spans, so that the reading does not count as the
        // engine's time.
        heap_kib = static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd) / 1024;
        start = processor_ms();
        cleanup();
        best = std::min(best, running + processor_ms() - start);
        if (status != 0) std::fprintf(stderr, "%s ended with %d\n", line.c_str(), status);
    }
    return best;
}

// Both commands read the whole host; -l shows one port of it.
void measure_lists(Host size) {
    host = size;
    // The declarators run from left to right, so heap_kib below belongs to the -x2 run.
    double t = best_ms("-t"), l = best_ms("-l 0"), xml = best_ms("-l 0 -x2");
    // A record is a port, a target or a LUN: 16 ports with 4 targets of 4 LUNs make 16 * (1 + 4 *
    // 5) = 336. Where cost grows linearly, the figures for a record stay level from row to row.
    u32 records = size.ports * (1 + size.targets * (1 + size.luns));
    std::printf("%6u %8u %6u %9.2f %9.2f %9.2f %13.2f %18.0f\n", size.ports, size.targets, size.luns, t, l,
                xml, xml * 1e3 / records, heap_kib * 1024 / records);
}

void measure_full_report(Host size) {
    host = size;
    double text = best_ms("-z", 3), xml = best_ms("-z -x2", 3);
    u32 records = size.ports * (1 + size.targets * (1 + size.luns));
    std::printf("%6u %8u %6u %9.2f %9.2f %17.2f %18.0f\n", size.ports, size.targets, size.luns, text, xml,
                xml * 1e3 / records, heap_kib * 1024 / records);
}

// A monitor or test without end gets a key for each round, so that it does not wait, and at last the abort
// key.
long peak_kib_after(const char* line, std::size_t rounds) {
    std::FILE* keys = std::tmpfile();
    for (std::size_t i = 1; i <= rounds; ++i) std::fputc(i < rounds ? 'c' : '\n', keys);
    // Writes out the buffered keys and returns to the start. The descriptor duplicated next shares
    // this position, so without the step the command would start reading at the end of the file.
    std::rewind(keys);
    dup2(fileno(keys), STDIN_FILENO);
    std::fclose(keys);
    best_ms(line, 1);
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    // On Linux this is in KiB and is the highest value since the process began; it cannot fall
    // again.
    return used.ru_maxrss;
}

void measure_endless_runs() {
    host = {2, 4, 1};
    for (const char* line : {"-ls 0 AP 0", "-tm AP 0", "-fcping 0 TC 0"}) {
        // The short run has to come first, because the long one may raise the peak for good.
        long short_run = peak_kib_after(line, 200), long_run = peak_kib_after(line, 20'000);
        std::printf("%-15s peak memory after 200 rounds %ld KiB, after 20000 %ld KiB\n", line, short_run,
                    long_run);
    }
}

void measure(Host size) {
    host = size;
    double g = best_ms("-g"), i = best_ms("-i all");
    u32 records = size.ports * (1 + size.targets * (1 + size.luns));
    // The calls are those of the last -i all round, while the time for a record comes from -g.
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
    // Of 15 sorted times this takes index 7, with seven on either side, so a few disturbed runs do
    // not move it.
    return times[times.size() / 2];
}

// Covers children that have ended and been waited for. The difference across one run is therefore
// that child's time.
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
    // A program at /a/bin/engine gets /a/share.
    SetAppPath((self.parent_path().parent_path() / "share").c_str());
    if (argc == 2 && std::string_view(argv[1]) == kOnce) {
        host = kDefaultHost;
        // best_ms returns before printf writes, and its Quiet has restored standard output by
        // then, so the number reaches the parent that parses it.
        std::printf("%f\n", best_ms("-g", 1));
        return 0;
    }
    measure_fresh_processes(self);
    measure_endless_runs();  // before larger hosts raise the peak
    std::puts(" ports  targets   LUNs  -g in ms  -i in ms  us for a record   calls");
    // After the default host, one number changes at a time from 8 ports, 4 targets and 4 LUNs:
    // ports up to 512, then targets and LUNs up to 256.
    for (Host size : {kDefaultHost, Host{8, 4, 4}, Host{64, 4, 4}, Host{512, 4, 4}, Host{8, 32, 4},
                      Host{8, 256, 4}, Host{8, 4, 32}, Host{8, 4, 256}})
        measure(size);
    std::puts(" ports  targets   LUNs  -t in ms  -l in ms   -l -x2   us for a record   bytes for a record");
    for (Host size : {Host{16, 4, 4}, Host{128, 4, 4}, Host{1024, 4, 4}, Host{1, 32, 4}, Host{1, 256, 4},
                      Host{1, 2048, 4}, Host{1, 16, 16}, Host{1, 16, 64}, Host{1, 16, 256}})
        measure_lists(size);
    std::puts(" ports  targets   LUNs  -z in ms    -z -x2   us for a record   bytes for a record");
    for (Host size : {Host{4, 4, 4}, Host{32, 4, 4}, Host{256, 4, 4}, Host{2, 32, 4}, Host{2, 256, 4},
                      Host{2, 16, 32}, Host{2, 16, 256}})
        measure_full_report(size);
}
