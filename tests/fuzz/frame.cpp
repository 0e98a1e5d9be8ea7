// What lies between libFuzzer and a target: the first inputs, and counters for code that g++ has compiled.
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

#include "tests/fuzz/fuzz.h"

[[gnu::weak]] std::vector<std::vector<u8>> fuzz_seeds() { return {}; }

void require(bool kept, const char* promise) {
    if (kept) return;
    std::fprintf(stderr, "broken promise: %s\n", promise);
    std::abort();
}

// libFuzzer keeps an input that counts differently here from all before it.
[[gnu::section("__libfuzzer_extra_counters"), gnu::aligned(64)]] static u8 counters[1 << 16];

extern "C" {

int LLVMFuzzerInitialize(int*, char***) {
    const char* folder = std::getenv("FUZZ_SEEDS_TO");
    if (!folder) return 0;
    int number = 0;
    for (const std::vector<u8>& seed : fuzz_seeds())
        std::ofstream(folder + ("/seed" + std::to_string(number++)), std::ios::binary)
            .write(reinterpret_cast<const char*>(seed.data()), static_cast<std::streamsize>(seed.size()));
    unsetenv("FUZZ_SEEDS_TO");  // once is enough, also with -fork
    return 0;
}

// g++ calls this in every block of code; libFuzzer's own function of the name only refuses. A block is known
// by its place in the program, so that runs are alike wherever that is loaded. A call takes five bytes.
extern const char __executable_start[];
void __wrap___sanitizer_cov_trace_pc() {
    auto place =
        static_cast<std::size_t>(static_cast<const char*>(__builtin_return_address(0)) - __executable_start);
    u8& counter = counters[place / 5 % sizeof counters];
    if (counter < 0xFF) ++counter;
}

// Comparisons of fractions, which only g++ reports.
void __sanitizer_cov_trace_cmpf(float, float) {}
void __sanitizer_cov_trace_cmpd(double, double) {}

}  // extern "C"
