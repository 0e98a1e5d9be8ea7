// A host program that ends and forks while its threads use the libraries. Its exit handlers and its children
// use them, too.
#include <gtest/gtest.h>
#include <sys/ioctl.h>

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

    void use_libraries_at_exit() const {
        std::atexit([] {
            cleanup();
            SDCloseDeviceiSCSI(0);
            cnaRefreshCacheData();
        });
    }

    // Returns when a user has seen the menu and thinks about his answer.
    static void open_menus() {
        int keys[2];
        std::ignore = ::pipe(keys);
        ::dup2(keys[0], STDIN_FILENO);
        initialize(0, nullptr);
        std::thread(DKMO_Interactive).detach();
        std::ignore = ::write(keys[1], "?\n", 2);
        for (int unread = 1; unread > 0; std::this_thread::yield()) ::ioctl(keys[0], FIONREAD, &unread);
    }

    void repeat(const char* line) const {
        std::thread([=] {
            for (;;) run_command_line(line);
        }).detach();
        while (machine.calls().size() < kCallsOfACommand * 5 / 4) std::this_thread::yield();
    }

    static constexpr std::size_t kCallsOfACommand = 1500;  // most of them for the device model
    const Machine machine;
};

TEST_F(HostThreads, AreAtWorkWhileTheProgramEnds) {
    const struct {
        const char* line;
        bool handler_comes_first;
    } cases[] = {{"-g", true},          {"-n 0 FrameSize 1024", false},
                 {"-gs 0 AP 0", false}, {"-kl 0 TC 0", true},
                 {"menus", false},      {"menus", true}};
    for (const auto& c : cases) {
        machine.forget_calls();
        Child host([&](Child&) -> int {
            ::alarm(60);
            if (c.handler_comes_first) use_libraries_at_exit();
            cnaSetCacheDataMode(1);
            cnaLoadLibrary();
            cnaRefreshCacheData();
            c.line == std::string("menus") ? open_menus() : repeat(c.line);
            if (!c.handler_comes_first) use_libraries_at_exit();
            Child::exit(3);
        });
        EXPECT_EQ(host.result(), 3) << c.line << c.handler_comes_first;
    }
}

TEST_F(HostThreads, AreAtWorkWhileTheProgramForks) {
    Child host([&](Child&) {
        ::alarm(120);
        for (const char* line : {"-g", "-i 0 -x", "-n 0 FrameSize 1024", "-kl 0 TC 1"}) repeat(line);
        int failed = 0;
        for (int i = 0; i < 10; ++i)
            failed += Child([](Child&) {
                          ::alarm(30);
                          return run_command_line("-i 0");
                      }).result() != 0;
        return failed;
    });
    EXPECT_EQ(host.result(), 0);
}

// exit() destroys what belongs to the thread that calls it, and then runs the handlers on it.
TEST_F(HostThreads, RunCommandsInTheProgramsExitHandlersAsWell) {
    Child host([](Child&) -> int {
        ::alarm(60);
        std::atexit([] { ::_exit(run_command_line("-i 0")); });
        run_command_line("-i 0");
        Child::exit(3);
    });
    EXPECT_EQ(host.result(), 0);
}

}  // namespace
