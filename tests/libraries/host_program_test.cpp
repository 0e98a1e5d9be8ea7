// A host program that ends and forks while its threads use the libraries. Its exit handlers and its children
// use them, too.
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "hbacli.h"
#include "iscsimgr.h"
#include "nicmgr.h"
#include "tests/support/child.h"
#include "tests/support/command_line.h"
#include "tests/support/machine.h"

namespace {

class HostThreads : public testing::Test {
  protected:
    HostThreads() {
        SetAppPath((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../share").c_str());
    }

    const Machine machine;
};

TEST_F(HostThreads, RunCommandsWhileTheProgramEnds) {
    static std::atomic<int> commands;
    for (const char* line : {"-g", "-i 0 -x", "-n 0", "-g", "-i 0 -x", "-n 0"}) {
        Child host([&](Child&) -> int {
            ::alarm(60);
            std::atexit([] {
                cleanup();
                SDCloseDeviceiSCSI(0);
                cnaRefreshCacheData();
            });
            std::thread([=] {
                for (;; ++commands) run_command_line(line);
            }).detach();
            while (commands == 0) std::this_thread::yield();
            Child::exit(3);
        });
        EXPECT_EQ(host.result(), 3) << line;
    }
}

TEST_F(HostThreads, RunCommandsWhileTheProgramForks) {
    Child host([](Child&) {
        ::alarm(120);
        for (const char* line : {"-g", "-i 0 -x", "-n 0", "-t 0"})
            std::thread([=] {
                for (;;) run_command_line(line);
            }).detach();
        int failed = 0;
        for (int i = 0; i < 30; ++i)
            failed += Child([](Child&) {
                          ::alarm(30);
                          return run_command_line("-i 0");
                      }).result() != 0;
        return failed;
    });
    EXPECT_EQ(host.result(), 0);
}

}  // namespace
