#include "cli/signals.h"

#include <gtest/gtest.h>
#include <pty.h>
#include <termios.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <thread>

#include "base/host.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/terminal.h"
#include "core/runtime/writing.h"
#include "port/worker/worker.h"
#include "tests/support/child.h"
#include "tests/support/keyboard.h"
#include "tests/support/machine.h"

namespace {

// Workers block all signals. One that is sent to the process instead may never be handled under the thread
// sanitizer, which puts it off while the main thread joins.
void raise_in_worker(int signal) {
    sigset_t one;
    sigemptyset(&one);
    sigaddset(&one, signal);
    pthread_sigmask(SIG_UNBLOCK, &one, nullptr);
    std::raise(signal);
}

// The signal comes while a test runs and the terminal gives single keys.
int run_test(bool obeys) {
    pressed_key('q');
    raise_in_worker(SIGINT);
    while (g_DiagState != kTestStopped) std::this_thread::yield();
    if (!obeys) {
        base::host::wait(std::chrono::seconds(2));  // nearer signals may come from one event
        raise_in_worker(SIGTERM);                   // ends the process at once
    }
    while (!obeys) pause();
    return std::fputs("test ended", stderr);
}

void interrupted_command(int terminal, bool test_obeys) {
    dup2(terminal, STDIN_FILENO);
    Keyboard::put_in_front();
    {
        AtWork in_use;
        install_signal_handlers();
        run_worker({"test", true}, [&] { return run_test(test_obeys); });
    }
    std::fputs("back in the host program", stderr);
}

TEST(SignalThread, EndTheTestAndRestoreTheTerminal) {
    Machine machine;  // whose clock the waits follow
    int keyboard, terminal;
    if (openpty(&keyboard, &terminal, nullptr, nullptr, nullptr) != 0)
        GTEST_SKIP() << "this machine has no /dev/pts";
    EXPECT_EXIT(interrupted_command(terminal, true), testing::ExitedWithCode(255), "^test ended$");
    EXPECT_EXIT(interrupted_command(terminal, false), testing::ExitedWithCode(255), "^$");
    termios mode{};
    tcgetattr(terminal, &mode);
    EXPECT_TRUE(mode.c_lflag & ICANON && mode.c_lflag & ECHO);
    close(terminal);
    close(keyboard);
}

void interrupted_writes(std::initializer_list<int> signals) {
    AtWork in_use;
    install_signal_handlers();
    for (const char* adapter : {"first", "second"}) {
        WritingAdapter writing;
        for (int signal : signals) {
            std::raise(signal);
            std::this_thread::sleep_for(
                std::chrono::milliseconds(50));  // ample time for the watcher to end us
        }
        WritingAdapter its_vpd;
        std::fprintf(stderr, "%s written", adapter);
    }
}

TEST(SignalThread, WaitForTheAdapterThatIsBeingWritten) {
    Machine machine;
    for (auto signals : {std::initializer_list<int>{SIGTERM},
                         {SIGQUIT},
                         {SIGHUP, SIGHUP},    // a terminal that is closed, of itself and through its shell
                         {SIGTERM, SIGTERM},  // `timeout`, to the process and its group
                         {SIGTSTP, SIGINT}})  // it was to be stopped, but ends without `fg`
        EXPECT_EXIT(
            interrupted_writes(signals), [](int) { return true; }, "^first written$");
}

// Both signals wait for the end of a library's write, and come together.
TEST(SignalThread, EndWhoWasToBeStoppedAsWell) {
    const Machine machine;
    Child host([](Child&) {
        ::alarm(20);
        ::setpgid(0, 0);  // as a shell's job
        install_signal_handlers();
        {
            const base::AdapterWrite turn;
            std::raise(SIGTSTP);
            std::raise(SIGINT);
        }
        return Child::stay();
    });
    EXPECT_FALSE(host.is_stopped());
}

void interrupted_host(bool in_command) {
    std::atexit([] {
        AtWork as_cleanup_does;
        std::fputs("exit handler", stderr);
    });
    std::optional<AtWork> in_use;
    if (in_command) in_use.emplace();
    install_signal_handlers();
    std::raise(SIGTERM);
    for (;;) pause();
}

TEST(SignalThread, RunTheHostsExitHandlersWhenNoCommandIsAtWork) {
    Machine machine;
    EXPECT_EXIT(
        interrupted_host(false), [](int status) { return WIFEXITED(status); }, "^exit handler");
    EXPECT_EXIT(interrupted_host(true), testing::ExitedWithCode(255), "^$");
}

void host_that_ends_already() {
    ::alarm(30);
    std::atexit([] {
        const AtWork as_cleanup_does;
        std::raise(SIGTERM);
    });
    install_signal_handlers();
    { const WritingAdapter writing; }
    std::exit(3);
}

TEST(SignalThread, EndsAHostThatEndsAlready) {
    const Machine machine;
    EXPECT_EXIT(host_that_ends_already(), testing::ExitedWithCode(255), "");
}

TEST(WritingAdapters, TakeTurnsBetweenProcesses) {
    Machine machine;
    const std::string counter = machine.directory + "/counter";
    auto add_twenty = [&] {
        for (int i = 0; i < 20; i++) {
            WritingAdapter writing;
            const std::string old = base::file::read_text(counter).value_or("");
            base::file::replace(counter, base::bytes_of(old + "x"));
        }
        return 0;
    };
    Child other([&](const Child&) { return add_twenty(); });
    add_twenty();
    EXPECT_EQ(other.result(), 0);
    EXPECT_EQ(base::file::read_text(counter)->size(), 40u);
}

TEST(SignalThread, StayWithAHostProgramThatIgnoresThemOrDumpsItsThreads) {
    const auto dump_threads = [](int) {};
    std::signal(SIGHUP, SIG_IGN);
    std::signal(SIGQUIT, dump_threads);
    install_signal_handlers();
    EXPECT_EQ(std::signal(SIGHUP, SIG_DFL), SIG_IGN);
    EXPECT_EQ(std::signal(SIGQUIT, SIG_DFL), dump_threads);
}

}  // namespace
