// The operating system, as far as devices, programs, system files, time and the host's identity are
// concerned. Nothing else in the libraries asks for them, so a simulated machine can answer instead.
#pragma once
#include <sys/utsname.h>

#include <chrono>
#include <condition_variable>
#include <ctime>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "base/types.h"

namespace base::host {

// Where a fixed system path (/etc, /proc, /sys, /var, /dev, /lib/modules ...) really lies. Names that a user
// gave never go through this.
std::string path(std::string_view fixed_path);

// Device nodes. Results and errno as of the system calls.
int open_node(std::string_view path, int flags);
int control(int descriptor, unsigned long request, void* argument);
int close_node(int descriptor);
int make_node(std::string_view path, u32 mode, u32 major, u32 minor);

// A program with its arguments, run to its end; no shell takes part.
struct RunResult {
    int exit_code = 127;  // 127: could not be started; 126: nobody knows how it has ended
    std::string output;   // standard output
};
enum class Output { Returned, OfTheHost };  // the latter outlives this process
RunResult run(const std::vector<std::string>& arguments, Output output = Output::Returned);
RunResult run_on_system(const std::vector<std::string>& arguments,  // also on a simulated machine
                        Output output = Output::Returned);
// A program that this thread starts may go on when the process is killed. Until its end, the system keeps the
// descriptor open, and so the lock that it holds. -1: none.
void keep_while_programs_run(int descriptor);
bool is_starting_program();  // this thread; a child that is forked now will close all else by itself

struct Identity {
    utsname system{};
    u32 real_uid = 0;
};
Identity identity();

// Clocks and waits. A test's waits take a thousandth of their length.
u64 now_us();              // monotonic
std::time_t wall_clock();  // seconds since 1970
u64 wall_clock_us();
std::string time_text(const char* pattern);  // the local time, as strftime() writes it
void wait(std::chrono::microseconds length);

// For wait_for().
std::chrono::microseconds real_length(std::chrono::microseconds length);
void passed(u64 since_us, std::chrono::microseconds length);

// Waits for a condition, at most the given time; false when the time ran out.
template <typename Lock, typename Condition, typename Ready>
bool wait_for(Condition& condition, Lock& lock, std::chrono::microseconds length, Ready ready) {
    u64 since = now_us();
    if (condition.wait_for(lock, real_length(length), ready)) return true;
    passed(since, length);
    return false;
}

}  // namespace base::host
