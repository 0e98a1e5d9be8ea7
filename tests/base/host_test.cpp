#include "base/host.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>

#include "base/file.h"
#include "tests/support/child.h"
#include "tests/support/folder.h"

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

// A terminal sends these to all of a job at once, and shells unblock them.
TEST(Programs, FinishWhatTheyWereStartedForUnderALock) {
    ::alarm(20);
    const Folder folder;
    const base::file::Lock lock(folder.path + "/file");
    EXPECT_EQ(base::host::run({"sh", "-c", "kill -INT $$; kill -TSTP $$; echo finished"}).output,
              "finished\n");
    ::alarm(0);
}

// Daemons do either, and then nobody else hears how a child has ended.
TEST(Programs, TellTheirStatusWhoeverCollectsTheChildrenOfTheHost) {
    for (auto collect : {SIG_IGN, +[](int) {
                             while (waitpid(-1, nullptr, WNOHANG) > 0) {
                             }
                         }}) {
        std::signal(SIGCHLD, collect);
        for (int i = 0; i < 20; i++) {
            const base::host::RunResult failed = base::host::run({"sh", "-c", "echo said; exit 3"});
            EXPECT_EQ(failed.exit_code, 3);
            EXPECT_EQ(failed.output, "said\n");
        }
        EXPECT_EQ(base::host::run({"sh", "-c", "kill -9 $$"}).exit_code, 128 + SIGKILL);
        EXPECT_EQ(base::host::run({"true"}).exit_code, 0);
    }
    std::signal(SIGCHLD, SIG_DFL);
}

TEST(Programs, WriteWhereTheHostWritesWhenTheyOutliveIt) {
    testing::internal::CaptureStdout();
    const auto result = base::host::run({"echo", "said"}, base::host::Output::OfTheHost);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "said\n");
    EXPECT_EQ(result.output, "");
}

TEST(Programs, WriteToADaemonThatHasNoFilesOpen) {
    Child daemon([](Child&) {
        for (int file : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) close(file);
        const base::host::RunResult result = base::host::run({"echo", "said"});
        return result.exit_code == 0 && result.output == "said\n" ? 0 : 1;
    });
    EXPECT_EQ(daemon.result(), 0);
}

TEST(Programs, ThatCannotBeStartedGive127) {
    EXPECT_EQ(base::host::run({"/no/such/program"}).exit_code, 127);
}
