#include "base/host.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstring>
#include <thread>
#include <tuple>
#include <utility>

#include "base/outside/simhost.h"
#include "base/thread.h"

extern char** environ;

namespace base::host {

namespace {
const SimHost* machine() {
    static const SimHost* const found = simhost ? simhost() : nullptr;
    return found;
}

u64 clock_us(clockid_t clock) {
    timespec now{};
    clock_gettime(clock, &now);
    return static_cast<u64>(now.tv_sec) * 1'000'000 + static_cast<u64>(now.tv_nsec) / 1000;
}

std::vector<const char*> argument_list(const std::vector<std::string>& arguments) {
    std::vector<const char*> list;
    for (const std::string& argument : arguments) list.push_back(argument.c_str());
    list.push_back(nullptr);
    return list;
}

void append(void* output, const char* text, std::size_t size) {
    static_cast<std::string*>(output)->append(text, size);
}

std::string read_to_end(int descriptor) {
    std::string text;
    std::array<char, 4096> buffer;
    for (;;) {
        ssize_t size = ::read(descriptor, buffer.data(), buffer.size());
        if (size > 0)
            text.append(buffer.data(), static_cast<std::size_t>(size));
        else if (size == 0 || errno != EINTR)
            return text;
    }
}

// Starts a program with nothing to read. It takes all signals, as from a shell: the engine ignores SIGPIPE,
// and its working threads block the others. But a terminal ends or stops all of a job at once, and what is
// started while we hold a lock may be in the midst of a flash: it ignores these signals, for a shell would
// unblock them.
struct Start {
    Start() {
        posix_spawn_file_actions_init(&files);
        posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
        sigset_t none, ignored;
        sigemptyset(&none);
        sigemptyset(&ignored);
        for (int signal : {SIGPIPE, SIGCHLD}) sigaddset(&ignored, signal);
        posix_spawnattr_init(&signals);
        posix_spawnattr_setsigmask(&signals, &none);
        posix_spawnattr_setsigdefault(&signals, &ignored);
        posix_spawnattr_setflags(&signals, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);
    }
    ~Start() {
        posix_spawnattr_destroy(&signals);
        posix_spawn_file_actions_destroy(&files);
    }
    Start(const Start&) = delete;
    Start& operator=(const Start&) = delete;

    posix_spawn_file_actions_t files;
    posix_spawnattr_t signals;
    const bool holds_lock = StopsWait::is_under_way();
};

thread_local int t_kept = -1;
thread_local bool t_starting = false;
struct Starting {
    Starting() { t_starting = true; }
    ~Starting() { t_starting = false; }
};

constexpr int kNotStarted = 127, kStatusUnknown = 126;

int run_and_wait(const Start& start, char* const* argv) {
    pid_t program = 0;
    if (posix_spawnp(&program, argv[0], &start.files, &start.signals, argv, environ) != 0) return kNotStarted;
    int status = 0;
    while (waitpid(program, &status, 0) < 0)
        if (errno != EINTR) return kStatusUnknown;
    return WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
}

void close_all_from(int first) {
    if (::close_range(static_cast<unsigned>(first), ~0u, 0) == 0) return;
    for (long i = sysconf(_SC_OPEN_MAX); i > first; i--) ::close(static_cast<int>(i - 1));
}

// A host program may ignore SIGCHLD, or collect all children itself, and nobody hears the exit status then.
// So a process in between waits for the program and tells it through a pipe. After fork() only system calls
// are allowed, for other threads may have held any lock.
[[noreturn]] void stand_between(const Start& start, char* const* argv, int output, int told, int kept) {
    constexpr int kTold = STDERR_FILENO + 1, kKept = kTold + 1;
    sigset_t all;
    sigfillset(&all);
    sigprocmask(SIG_BLOCK, &all, nullptr);
    std::signal(SIGCHLD, SIG_DFL);
    if (start.holds_lock) {
        for (int signal : kEndingSignals) std::signal(signal, SIG_IGN);
        for (int signal : kStoppingSignals) std::signal(signal, SIG_IGN);
    }
    if (output >= 0) ::dup2(output, STDOUT_FILENO);
    ::fcntl(STDOUT_FILENO, F_SETFD, 0);  // in a daemon without files the pipe itself may have this number
    kept = ::fcntl(kept, F_DUPFD, kKept + 1);
    if (told != kTold) ::dup2(told, kTold);
    ::fcntl(kTold, F_SETFD, FD_CLOEXEC);
    if (kept >= 0) ::dup2(kept, kKept);
    ::fcntl(kKept, F_SETFD, FD_CLOEXEC);
    close_all_from(kept >= 0 ? kKept + 1 : kKept);  // the host's files and connections are its own
    const int exit_code = run_and_wait(start, argv);
    std::ignore = ::write(kTold, &exit_code, sizeof exit_code);
    _exit(0);
}

struct Pipe {
    Pipe() { made = pipe2(ends, O_CLOEXEC) == 0; }
    ~Pipe() {
        close_writer();
        if (made) ::close(ends[0]);
    }
    Pipe(const Pipe&) = delete;
    Pipe& operator=(const Pipe&) = delete;
    void close_writer() {
        if (made && ends[1] >= 0) ::close(std::exchange(ends[1], -1));
    }

    int ends[2];
    bool made;
};

}  // namespace

void keep_while_programs_run(int descriptor) { t_kept = descriptor; }
bool is_starting_program() { return t_starting; }

RunResult run_on_system(const std::vector<std::string>& arguments, Output output) {
    const std::vector<const char*> argv = argument_list(arguments);
    const Start start;
    Pipe text, told;
    RunResult result;
    if (!text.made || !told.made) return result;
    const int kept = t_kept;  // the child lets go of it
    const pid_t between = ::fork();
    if (between < 0) return result;
    if (between == 0)
        stand_between(start, const_cast<char* const*>(argv.data()),
                      output == Output::Returned ? text.ends[1] : -1, told.ends[1], kept);
    text.close_writer();
    told.close_writer();
    result.output = read_to_end(text.ends[0]);
    const std::string status = read_to_end(told.ends[0]);
    result.exit_code = kStatusUnknown;
    if (status.size() == sizeof result.exit_code)
        std::memcpy(&result.exit_code, status.data(), sizeof result.exit_code);
    while (waitpid(between, nullptr, 0) < 0 && errno == EINTR) {
    }
    return result;
}

std::string path(std::string_view fixed_path) {
    std::string wanted(fixed_path);
    if (!machine()) return wanted;
    std::array<char, PATH_MAX> buffer;
    const char* place = machine()->path(wanted.c_str(), buffer.data(), buffer.size());
    return place ? place : wanted;
}

int open_node(std::string_view path, int flags) {
    std::string name(path);
    int descriptor = -1;
    if (machine() && machine()->open(name.c_str(), flags, &descriptor)) return descriptor;
    return ::open(name.c_str(), flags | O_CLOEXEC);
}

int control(int descriptor, unsigned long request, void* argument) {
    int result = -1;
    if (machine() && machine()->ioctl(descriptor, request, argument, &result)) return result;
    return ::ioctl(descriptor, request, argument);
}

int close_node(int descriptor) {
    int result = -1;
    if (machine() && machine()->close(descriptor, &result)) return result;
    return ::close(descriptor);
}

int make_node(std::string_view path, u32 mode, u32 major, u32 minor) {
    std::string name(path);
    int result = -1;
    if (machine() && machine()->make_node(name.c_str(), mode, major, minor, &result)) return result;
    return ::mknod(name.c_str(), mode, makedev(major, minor));
}

RunResult run(const std::vector<std::string>& arguments, Output output) {
    if (arguments.empty()) return {};
    std::vector<const char*> argv = argument_list(arguments);
    RunResult result;
    const Starting starting;
    if (machine() && machine()->run(argv.data(), t_kept, append, &result.output, &result.exit_code))
        return result;
    return run_on_system(arguments, output);
}

Identity identity() {
    Identity host;
    if (machine()) {
        machine()->identity(&host.system, &host.real_uid);
    } else {
        uname(&host.system);
        host.real_uid = getuid();
    }
    return host;
}

u64 now_us() { return machine() ? machine()->now_us(1) : clock_us(CLOCK_MONOTONIC); }
u64 wall_clock_us() { return machine() ? machine()->now_us(0) : clock_us(CLOCK_REALTIME); }
std::time_t wall_clock() { return static_cast<std::time_t>(wall_clock_us() / 1'000'000); }

std::string time_text(const char* pattern) {
    std::time_t now = wall_clock();
    std::tm parts{};
    std::array<char, 256> text;
    return {text.data(), std::strftime(text.data(), text.size(), pattern, localtime_r(&now, &parts))};
}

std::chrono::microseconds real_length(std::chrono::microseconds length) {
    if (!machine() || length.count() <= 0) return length;
    return std::chrono::microseconds(machine()->real_us(static_cast<u64>(length.count())));
}

void passed(u64 since_us, std::chrono::microseconds length) {
    if (machine() && length.count() > 0) machine()->waited(since_us, static_cast<u64>(length.count()));
}

void wait(std::chrono::microseconds length) {
    u64 since = now_us();
    std::this_thread::sleep_for(real_length(length));
    passed(since, length);
}

}  // namespace base::host
