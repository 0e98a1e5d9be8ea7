// Whole commands without end, and the interrupt that ends them.
#include <gtest/gtest.h>

#include <csignal>
#include <thread>

#include "base/file.h"
#include "base/text.h"
#include "tests/support/command_line.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

struct Case {
    const char *line, *awaited_call;
};

[[noreturn]] void run_until_interrupted(const Machine& machine, const Case& c, const std::string& output) {
    std::thread([&] {
        while (machine.calls(c.awaited_call).size() < 6) std::this_thread::yield();
        kill(getpid(), SIGINT);
    }).detach();
    std::ignore = std::freopen("/dev/null", "r", stdin);
    _exit(run_command_line(base::format("%s -x -o %s", c.line, output.c_str())) != 0);
}

TEST(WorkerThread, EndsItsDocumentAtAnInterrupt) {
    Machine machine;
    machine.only({"card8"});
    machine.set("fc12", "loopback", "errors");  // is interrupted between its attempts
    Installation installation(machine.directory);
    installation.write("menu.properties",
                       "first=1\nENABLE_DIAGNOSTICS=1\nENABLE_STATISTICS=1\nENABLE_BEACON=1\n");
    installation.prefer("node.hba.diagnostics.fcping.enable", 1);
    installation.prefer("node.app.core.messages.disable", 1);
    SetAppPath(installation.directory.c_str());
    const std::string output = machine.directory + "/output";
    for (const Case& c : {Case{"-kl 0 TC 0", "SDRunDiagLoopbackEx"},
                          {"-kl 1 TC 0", "SDRunDiagLoopbackEx"},
                          {"-kr 0 TC 0", "SDGetPortStatisticsFC"},
                          {"-fcp 0 TC 0", "SDGetPortStatisticsFC"},
                          {"-ftr 0 TC 0", "ct:FA01/0400"},
                          {"-gs 0 AP 0", "SDGetStatistics"},
                          {"-ls 0 AP 0", "SDGetPortStatisticsFC"}}) {
        std::remove(output.c_str());
        machine.forget_calls();
        EXPECT_EXIT(run_until_interrupted(machine, c, output), testing::ExitedWithCode(255), "^$") << c.line;
        const std::string document = base::file::read_text(output).value_or("");
        EXPECT_TRUE(document.starts_with("<?xml") && base::trim(document).ends_with("</Corvane>"))
            << c.line << document;
        EXPECT_EQ(machine.calls("HBA_OpenAdapter").size(), machine.calls("HBA_CloseAdapter").size())
            << c.line;
    }
}

}  // namespace
