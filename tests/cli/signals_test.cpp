#include "cli/signals.h"

#include <gtest/gtest.h>
#include <pty.h>
#include <termios.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <thread>

#include "core/runtime/command.h"
#include "core/runtime/terminal.h"
#include "tests/support/machine.h"

namespace {

void run_test(bool obeys) {
    while (g_DiagState != kTestStopped || !obeys) std::this_thread::yield();
    std::fputs("test ended", stderr);
    g_DiagState = kTestFinished;
}

// The signal comes while a test runs and the terminal gives single keys.
void interrupted_command(int terminal, bool test_obeys) {
    dup2(terminal, STDIN_FILENO);
    command.bLoopBackTest = true;
    g_DiagState = kTestRunning;
    std::thread(run_test, test_obeys).detach();
    {
        AtWork in_use;
        get_terminfo();
        install_signal_handlers();
        set_tty_cbreak();
        std::raise(SIGINT);
        if (!test_obeys) std::raise(SIGTERM);  // ends the process at once
    }
    std::fputs("back in the host program", stderr);
}

TEST(Signals, EndTheTestAndRestoreTheTerminal) {
    Machine machine;  // whose clock the waits follow
    int keyboard, terminal;
    if (openpty(&keyboard, &terminal, nullptr, nullptr, nullptr) != 0)
        GTEST_SKIP() << "this machine has no /dev/pts";
    EXPECT_EXIT(interrupted_command(terminal, true), testing::ExitedWithCode(0), "^test ended$");
    EXPECT_EXIT(interrupted_command(terminal, false), testing::ExitedWithCode(0), "^$");
    termios mode{};
    tcgetattr(terminal, &mode);
    EXPECT_TRUE(mode.c_lflag & ICANON && mode.c_lflag & ECHO);
    close(terminal);
    close(keyboard);
}

TEST(Signals, StayIgnoredWhereTheHostProgramIgnoresThem) {
    std::signal(SIGHUP, SIG_IGN);
    install_signal_handlers();
    EXPECT_EQ(std::signal(SIGHUP, SIG_DFL), SIG_IGN);
}

}  // namespace
