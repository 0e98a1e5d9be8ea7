// All that a host may do at once, for as long as one likes (docs/testing.md): nobody waits longer than a
// write takes. Whoever does is shown with all stacks.
#include <sys/prctl.h>

#include <array>
#include <atomic>
#include <chrono>
#include <filesystem>
#include <map>
#include <mutex>
#include <thread>

#include "base/file.h"
#include "base/text.h"
#include "hbacli/host.h"
#include "hbacli/ports.h"
#include "nicmgr.h"
#include "tests/iscsimgr/support/multiboot.h"
#include "tests/support/child.h"
#include "tests/support/command_line.h"

namespace {
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto kLongest = 60s;

// What each thread does just now, by a place that it keeps.
struct Work {
    std::atomic<const char*> name = nullptr;
    std::atomic<Clock::duration> since{};
};
std::array<Work, 16> g_works;
std::atomic<int> g_places = 0;
thread_local Work* t_work = nullptr;

struct Count {
    int calls = 0;
    std::chrono::duration<double> longest{};
};
std::mutex g_guard;
bool g_is_child = false;
std::map<std::string, Count> g_counts;

template <typename Call>
auto timed(const char* name, Call call) {
    if (!t_work) t_work = &g_works[static_cast<std::size_t>(g_places++) % g_works.size()];
    const char* const outer = t_work->name;
    const auto outer_since = t_work->since.load();
    t_work->since = Clock::now().time_since_epoch();
    t_work->name = name;
    if (g_is_child) ::alarm(kLongest.count());
    const auto result = call();
    const std::chrono::duration<double> took = Clock::now().time_since_epoch() - t_work->since.load();
    {
        std::scoped_lock lock(g_guard);
        Count& count = g_counts[name];
        ++count.calls;
        count.longest = std::max(count.longest, took);
    }
    t_work->since = outer_since;
    t_work->name = outer;
    return result;
}
#define TIMED(call) timed(#call, [&] { return call; })

[[noreturn]] void give_up(const std::string& why) {
    std::fprintf(stderr, "%s\n", why.c_str());
    for (const Work& work : g_works)
        if (const char* name = work.name)
            std::fprintf(
                stderr, "%8.1f s  %s\n",
                std::chrono::duration<double>(Clock::now().time_since_epoch() - work.since.load()).count(),
                name);
    std::fflush(stderr);
    const std::string show = base::format(
        "exec >&2; cat /proc/locks; for process in %d $(pgrep -P %d); do ps -fp $process; "
        "gdb -p $process -batch -ex 'thread apply all bt 50'; done",
        ::getpid(), ::getpid());
    std::ignore = std::system(show.c_str());
    ::_exit(1);
}

std::atomic<int> g_failures = 0;
void expect(bool good, const char* what, u32 status) {
    if (good) return;
    std::fprintf(stderr, "%d: %s answers %#x\n", ::gettid(), what, status);
    ++g_failures;
}
#define GOOD(call)                                        \
    do {                                                  \
        const u32 status = static_cast<u32>(TIMED(call)); \
        expect(status == 0, #call, status);               \
    } while (false)

CNA_HANDLE g_nic, g_adapter;
u32 g_read, g_updated;
std::string g_image;
std::vector<u8> g_content;

void read_by_nic() {
    CNA_BOOLEAN on;
    CNA_PORT_PROPERTIES port;
    GOOD(cnaGetPXEEnabled(g_nic, &on, true));
    GOOD(cnaGetPortProperties(g_nic, &port));
}
void read_by_iscsi() {
    HbaChipProperty chip;
    InitFwControlBlock settings;
    u32 count;
    GOOD(SDGetHBACount(g_read, &count));
    GOOD(SDGetHbaDeviceChipPropertyiSCSI(g_read, &chip));
    GOOD(SDGetInitFWFlash(g_read, &settings));
}
void read_by_engine() {
    timed("lookup", [] { return FindDeviceInDeviceListByDeviceNumber(0) != nullptr; });
    TIMED(run_command_line("-i 0"));  // a callback may be refused
}
void read_all() {
    read_by_nic();
    read_by_iscsi();
    read_by_engine();
}

void fork_one() {
    Child child([](Child&) {
        for (Work& work : g_works) work.name = nullptr;  // the parent's
        std::signal(SIGALRM, [](int) { give_up("A forked child waits for too long."); });
        g_is_child = true;
        g_failures = 0;
        std::thread([] { read_all(); }).join();
        read_all();
        return g_failures.load();
    });
    const int result = child.result();
    expect(result == 0, "a forked child", static_cast<u32>(result));
}

// tsxadm in a process of its own, again and again.
pid_t repeat(const std::string& line) {
    const pid_t process = ::fork();
    if (process != 0) return process;
    ::prctl(PR_SET_PDEATHSIG, SIGKILL);
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "tsxadm";
    std::vector<std::string> words = base::split(program + " " + line, ' ');
    std::vector<char*> arguments;
    for (std::string& word : words) arguments.push_back(word.data());
    arguments.push_back(nullptr);
    for (;;) {
        const auto begin = Clock::now();
        int status = 0;
        if (const pid_t one = ::fork(); one == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGKILL);
            ::execv(program.c_str(), arguments.data());
            ::_exit(127);
        } else {
            ::waitpid(one, &status, 0);
        }
        if (status != 0 || Clock::now() - begin > kLongest)
            std::fprintf(stderr, "tsxadm %s: %#x after %.1f s\n", line.c_str(), status,
                         std::chrono::duration<double>(Clock::now() - begin).count());
    }
}
}  // namespace

TEST_F(Iscsi, DISABLED_ThreadsAndProcessesSideBySide) {
    const char* seconds = std::getenv("SECONDS_SIDE_BY_SIDE");
    const auto end = Clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 60);
    const Machine machine;  // with the FC cards
    const auto folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    ::setenv("CVSIM_DIR", machine.directory.c_str(), 1);
    ASSERT_TRUE(std::freopen("/dev/null", "w", stdout));
    ASSERT_TRUE(std::freopen("/dev/null", "r", stdin));
    const std::string fc_image = machine.directory + "/fc_image";
    g_content = multiboot_file(Family::Breska);
    g_image = machine.directory + "/multiboot";
    ASSERT_TRUE(base::file::replace(g_image, g_content));
    ASSERT_EQ(std::system((folder / "make_image" += " card1 " + fc_image).c_str()), 0);
    const pid_t others[] = {repeat("-b 0 " + fc_image), repeat("-gs 0 AP 3 SR 5"), repeat("-n 1 LT 60")};

    SetAppPath((folder / "../share").c_str());
    set_features(0, kAllUpdates);
    g_read = open(k9410);
    g_updated = open(k9520);
    cnaSetCacheDataMode(1);
    cnaLoadLibrary();
    cnaRefreshCacheData();
    ASSERT_EQ(cnaOpenPortByIfName("eth8", &g_nic), CNA_STATUS_OK);
    for (u32 index = 0; cnaOpenAdapter(index, &g_adapter) == CNA_STATUS_OK; ++index) {
        CNA_ADAPTER_PROPERTIES properties = {};
        cnaGetAdapterProperties(g_adapter, &properties);
        if (properties.SerialNumber == machine.get("card13", "serial")) break;
    }
    initialize(0, nullptr);
    ASSERT_EQ(SDStartAENPoll(g_read, 100, [](u32, AenQueueEntry*, u32, u32, u32, u32) { read_by_iscsi(); }),
              ISCSI_OK);

    const std::function<void()> works[] = {
        [] {
            GOOD(SDUpdateiSCSIFWv2(g_updated, g_image.c_str(), ISCSI_UPDATE_FIRMWARE,
                                   [](u32) { read_all(); }));
        },
        [] {
            GOOD(cnaLoadFlashImageBufferV3(g_adapter, g_content.data(), static_cast<u32>(g_content.size()), 0,
                                           0, 0, [](int) { read_all(); }));
        },
        [] {
            GOOD(run_command_line("-n 1 LT 60"));
            GOOD(run_command_line("-g"));
            GOOD(run_command_line("-i 0"));
        },
        [] {
            read_all();
            fork_one();
        },
    };
    std::atomic<std::size_t> ended = 0;
    std::vector<std::thread> threads;
    for (const auto& work : works)
        threads.emplace_back([&] {
            while (Clock::now() < end) work();
            ++ended;
        });
    while (ended < threads.size()) {
        std::this_thread::sleep_for(1s);
        for (const Work& work : g_works)
            if (work.name && Clock::now().time_since_epoch() - work.since.load() > kLongest)
                give_up("Somebody waits for too long.");
    }
    for (std::thread& thread : threads) thread.join();
    for (pid_t process : others) ::kill(process, SIGKILL);
    SDStopAENPoll(g_read);
    cleanup();
    EXPECT_EQ(g_failures, 0);
    for (const auto& [name, count] : g_counts)
        std::fprintf(stderr, "%6d times, up to %5.1f s: %.60s\n", count.calls, count.longest.count(),
                     name.c_str());
}
