#include "base/host.h"

#include <gtest/gtest.h>

#include <csignal>

// Threads that work on adapters block signals, and the engine ignores SIGPIPE.
TEST(Programs, TakeSignalsWhateverTheirCallerDoesAboutThem) {
    sigset_t all, before;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    std::signal(SIGPIPE, SIG_IGN);
    std::string blocked = base::host::run({"grep", "SigBlk", "/proc/self/status"}).output;
    std::string ignored = base::host::run({"grep", "SigIgn", "/proc/self/status"}).output;
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    EXPECT_EQ(blocked, "SigBlk:\t0000000000000000\n");
    ASSERT_EQ(ignored.size(), blocked.size());
    EXPECT_EQ(std::stoull(ignored.substr(8), nullptr, 16) >> (SIGPIPE - 1) & 1, 0u) << ignored;
}

TEST(Programs, ThatCannotBeStartedGive127) {
    EXPECT_EQ(base::host::run({"/no/such/program"}).exit_code, 127);
}
