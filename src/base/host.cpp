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
#include <thread>

#include "base/outside/simhost.h"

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
// and its working threads block the others.
int start(const std::vector<const char*>& argv, int output, pid_t& child) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addopen(&files, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);

    sigset_t none, ignored;
    sigemptyset(&none);
    sigemptyset(&ignored);
    sigaddset(&ignored, SIGPIPE);
    posix_spawnattr_t signals;
    posix_spawnattr_init(&signals);
    posix_spawnattr_setsigmask(&signals, &none);
    posix_spawnattr_setsigdefault(&signals, &ignored);
    posix_spawnattr_setflags(&signals, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF);

    int failed =
        posix_spawnp(&child, argv[0], &files, &signals, const_cast<char* const*>(argv.data()), environ);
    posix_spawnattr_destroy(&signals);
    posix_spawn_file_actions_destroy(&files);
    return failed;
}

}  // namespace

RunResult run_on_system(const std::vector<std::string>& arguments) {
    const std::vector<const char*> argv = argument_list(arguments);
    RunResult result;
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return result;
    pid_t child = 0;
    int failed = start(argv, ends[1], child);
    ::close(ends[1]);
    if (failed == 0) {
        result.output = read_to_end(ends[0]);
        int status = 0;
        while (waitpid(child, &status, 0) < 0 && errno == EINTR) {
        }
        result.exit_code = WIFEXITED(status) ? WEXITSTATUS(status) : 128 + WTERMSIG(status);
    }
    ::close(ends[0]);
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

RunResult run(const std::vector<std::string>& arguments) {
    if (arguments.empty()) return {};
    std::vector<const char*> argv = argument_list(arguments);
    RunResult result;
    if (machine() && machine()->run(argv.data(), append, &result.output, &result.exit_code)) return result;
    return run_on_system(arguments);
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
