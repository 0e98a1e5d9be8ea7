// The built program as a shell runs it: jobs, loops and pipes on a terminal at which the user types ahead.
#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <utmp.h>

#include <filesystem>

#include "base/text.h"
#include "tests/support/child.h"
#include "tests/support/machine.h"

namespace {

struct Shell : testing::Test {
    // All that the script shows, up to its end or for a minute. It may call `tsxadm`.
    std::string run(const std::string& script, const std::string& typed = "") {
        int keyboard = -1, terminal = -1;
        if (openpty(&keyboard, &terminal, nullptr, nullptr, nullptr) != 0) return "";
        const auto programs = std::filesystem::read_symlink("/proc/self/exe").parent_path();
        Child shell([&](Child&) {
            setenv("CVSIM_DIR", machine.directory.c_str(), 1);
            setenv("PATH", (programs.string() + ":" + getenv("PATH")).c_str(), 1);
            close(keyboard);
            login_tty(terminal);
            return execlp("bash", "bash", "-c", script.c_str(), nullptr);
        });
        close(terminal);
        std::ignore = write(keyboard, typed.data(), typed.size());
        std::string screen;
        for (pollfd ready = {keyboard, POLLIN, 0}; poll(&ready, 1, 60'000) == 1;) {
            char more[4096];
            const ssize_t size = read(keyboard, more, sizeof more);
            if (size <= 0) break;
            screen.append(more, static_cast<std::size_t>(size));
        }
        std::erase(screen, '\r');
        close(keyboard);
        return screen;
    }

    void SetUp() override {
        if (run("echo").empty()) GTEST_SKIP() << "this machine has no /dev/pts";
        machine.only({"card4", "card8"});
    }

    Machine machine;
};

// `set -m` gives each job a group of its own, as at a prompt; `timeout` does so for its command anywhere.
TEST_F(Shell, RunsAMonitorInTheBackgroundAndKeepsItsKeysAndModes) {
    const std::string screen =
        run("set -m; tsxadm -gs 0 AP 3 SR 5 >/dev/null & "
            "wait $!; echo status $?; jobs; stty -a | grep -ow -e '-*echo' -e '-*icanon'; read line; echo "
            "got $line",
            "typed ahead\n");
    EXPECT_TRUE(screen.ends_with("status 0\nicanon\necho\ngot typed ahead\n")) << screen;
}

TEST_F(Shell, EndsATestUnderTimeout) {
    EXPECT_EQ(run("timeout 50 tsxadm -kl 4 TC 3 | grep -o 'Finished 3 iterations'; echo status $PIPESTATUS"),
              "Finished 3 iterations\nstatus 0\n");
    EXPECT_EQ(run("timeout 1 tsxadm -kl 4 TC 0 >/dev/null; echo status $?"), "status 124\n");
}

TEST_F(Shell, EndsWhatHasNoReaderAnyMore) {
    for (const char* endless : {"-kl 4 TC 0", "-kr 4 TC 0", "-gs 0 AP 0", "-ls 0 AP 0"})
        EXPECT_EQ(
            run(base::format("timeout 50 tsxadm %s | head -1 >/dev/null; [ $PIPESTATUS = 124 ] || echo ended",
                             endless)),
            "ended\n")
            << endless;
    EXPECT_EQ(run("tsxadm -h | true; echo $PIPESTATUS; tsxadm -nonsense | true; echo $PIPESTATUS"),
              "0\n134\n");
}

TEST_F(Shell, PrintsIntoNoFileThatItHasOpenedWhileStandardOutputIsClosed) {
    for (const char* closed : {">&-", "<&- >&-", "<&- >&- 2>&-"})
        EXPECT_TRUE(run(base::format("tsxadm -i 0 %s; echo status $?", closed)).ends_with("status 72\n"))
            << closed;
}

TEST_F(Shell, LeavesAListToTheLoopThatReadsIt) {
    const std::string screen =
        run("printf '%s\n' 0 1 4 | while read i; do tsxadm -ls $i AP 1; done | grep -c 'HBA Instance'");
    EXPECT_EQ(screen, "3\n");
}

TEST_F(Shell, EndsAnEndlessRunByEnterFromAPipeAndNotByThePipesEnd) {
    for (const char* endless : {"-gs 0 AP 0", "-kl 4 TC 0"})
        EXPECT_EQ(run(base::format("printf 'r\\n' | timeout 50 tsxadm %s >/dev/null; echo $?; "
                                   "printf r | timeout 1 tsxadm %s >/dev/null; echo $?",
                                   endless, endless)),
                  "0\n124\n")
            << endless;
}

TEST_F(Shell, WritesNumbersAlikeInEveryLanguage) {
    const std::string german = "env LC_ALL=de_DE.UTF-8 LOCPATH=" + machine.directory + " ";
    run("localedef --no-archive -c -i de_DE -f UTF-8 " + machine.directory + "/de_DE.UTF-8");
    if (run(german + "printf %.1f 1") != "1,0") GTEST_SKIP() << "this machine has no other language";
    EXPECT_EQ(run(german + "tsxadm -l 4 -x | grep -m1 -o 'Size=.*GB'"), "Size=\"100.00 GB\n");
}

}  // namespace
