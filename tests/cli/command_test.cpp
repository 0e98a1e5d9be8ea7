// Whole commands in one process, on a simulated machine.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstring>

#include "base/text.h"
#include "cli/dispatch.h"
#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/gates.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"
#include "core/runtime/settings.h"
#include "fc/fabric/virtual/marks.h"
#include "hbacli/commands.h"
#include "hbacli/log.h"
#include "hbacli/runtime.h"
#include "tests/support/command_line.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

struct Commands : testing::Test {
    Commands() {
        machine.only({"card4"});  // ports 0 and 1, on port 0 the virtual ports 2 and 3
        ParserConfig[1] = {"ENABLE_GENERAL_INFO", 1};
        ParserConfig[2] = {"ENABLE_BEACON", 1};
    }

    std::string run(const std::string& line) {
        testing::internal::CaptureStdout();
        status = run_command_line(line);
        return testing::internal::GetCapturedStdout();
    }
    bool shows(const std::string& line, const std::string& text) {
        return run(line).find(text) != std::string::npos;
    }

    Machine machine;
    int status = 0;
};

TEST_F(Commands, SeeTheHostAsItIs) {
    EXPECT_TRUE(shows("-g", "(HBA instance  1) Online"));
    machine.set("fc5", "state", "2");
    EXPECT_TRUE(shows("-g", "(HBA instance  1) Link Down"));
    cleanup();
    cleanup();
    machine.set("fc5", "state", "1");
    EXPECT_TRUE(shows("-g", "(HBA instance  1) Online"));
    machine.remove("card4");
    EXPECT_EQ(run("-g -x").find("<NumOfHBA>0") == std::string::npos, false);
    EXPECT_TRUE(shows("-g", "No compatible HBA(s) found in current system !"));
    EXPECT_EQ(status, 8);
    cleanup();
}

TEST_F(Commands, RefuseWhatTheyCannotServe) {
    EXPECT_EQ(run("-a 9"), "Unable to locate the specified HBA!\n");
    EXPECT_EQ(status, 8);
    EXPECT_EQ(run("-a 2"), "Option is not available with virtual port HBA (21-A1-B4-C0-4A-04-00-00)!\n");
    EXPECT_EQ(status, 286);

    // The driver of any port counts, also for a command on all adapters.
    const Operation row = {.run = [] { return 0; }, .refuses = kForeignDrivers};
    EXPECT_EQ(ProcessArg(row), 0);
    machine.set("fc5", "driver", "8.07.16-vmw");
    run("-g");
    EXPECT_EQ(ProcessArg(row), 120);
    cleanup();
}

TEST_F(Commands, ReadThePreferencesAnew) {
    const Installation installed(machine.directory);
    const std::string name = "dravo_cna_provider.properties", file = installed.directory + "/" + name;
    std::string text =
        "node.app.core.messages.disable=1\nnode.app.messages.trace.enable=0\n"
        "node.hba.subsystem.display.enable=0\nnode.app.messages.trace.file=" +
        machine.directory + "/trace.log\n";
    installed.write(name, text);
    // The second write through a mapping leaves the file's time stamps as they are.
    int descriptor = ::open(file.c_str(), O_RDWR);
    void* place = ::mmap(nullptr, text.size(), PROT_READ | PROT_WRITE, MAP_SHARED, descriptor, 0);
    ::close(descriptor);
    ASSERT_NE(place, MAP_FAILED);
    auto set_all = [&](char value) {
        for (const char* key : {"trace.enable=", "display.enable="})
            static_cast<char*>(place)[text.find(key) + std::strlen(key)] = value;
    };

    set_all('0');
    EXPECT_FALSE(shows("-i 0", "KXP Chip Revision"));
    EXPECT_EQ(VTCXInitializeTraceFile("w"), 1) << "no trace is wanted";
    set_all('1');
    EXPECT_TRUE(shows("-i 0", "KXP Chip Revision              : 0x2\n"));
    EXPECT_EQ(VTCXInitializeTraceFile("w"), 0);
    VTCXUnInitializeTraceFile();
    ::munmap(place, text.size());
}

TEST_F(Commands, LeaveOnTheDebugLogThatTheHostHasSwitchedOn) {
    const Installation installed(machine.directory);
    for (int preferred : {1, 0}) {
        installed.prefer("node.app.messages.trace.enable", preferred);
        run("-g");
        EXPECT_EQ(GetCoreEnableDebugMessage(), preferred);
    }
    SetCoreEnableDebugMessage(1);
    run("-g");
    EXPECT_EQ(GetCoreEnableDebugMessage(), 1);
}

TEST_F(Commands, EndWithAStatusThatStaysAFailure) {
    for (auto [status, exit] :
         {std::pair{0, 0}, {8, 8}, {286, 286}, {201, 201}, {256, 1}, {457, 1}, {512, 1}, {0x200000C9, 1}})
        EXPECT_EQ(exit_status(status), exit) << status;
}

TEST_F(Commands, LeaveTheModelToTheHostProgram) {
    run("-g");
    testing::internal::CaptureStdout();
    EXPECT_EQ(DisplayHBAGeneralInformation(1), 0);
    EXPECT_EQ(DisplayHBAGeneralInformation(4), 8);
    std::string shown = testing::internal::GetCapturedStdout();
    EXPECT_NE(shown.find("Device KXP ID                  : KXP6620\nHBA Description"), std::string::npos);
    EXPECT_TRUE(shown.ends_with("Unable to locate the specified HBA (Instance 4)!\n")) << shown;
    cleanup();
}

TEST_F(Commands, AreListedWhereTheirGateStands) {
    auto listed = [&] {
        std::string shown = run("-h"), found;
        for (const std::string& line : base::split(shown, '\n'))
            for (const char* word : {"g", "i", "a", "ei", "ha"})
                if (line.starts_with(base::format("   -%s ", word))) found += word + std::string(" ");
        return found;
    };
    EXPECT_EQ(listed(), "g a a ei ha ha ha ");
    std::swap(ParserConfig[1], ParserConfig[2]);
    ParserConfig[3] = {"ENABLE_HBA_INFORMATION", 2};
    EXPECT_EQ(listed(), "a a g ei ha ha ha ");
}

TEST_F(Commands, FindNothingOfTheOneBefore) {
    static PerCommand<std::vector<int>> collected({7});
    for (const char* line : {"-g", "-a all"}) {
        collected->push_back(1);
        run(line);
        EXPECT_EQ(*collected, std::vector{7});
    }
}

TEST_F(Commands, FailWhenTheirOutputIsLostButNotWhenItsReaderHasGone) {
    auto into = [](int descriptor) {
        ::dup2(descriptor, STDOUT_FILENO);
        char program[] = "tsxadm", word[] = "-g";
        char* arguments[] = {program, word};
        std::_Exit(RunFCCommandLine(2, arguments));
    };
    std::fflush(stdout);
    EXPECT_EXIT(into(::open("/dev/full", O_WRONLY)), testing::ExitedWithCode(72), "Unable to write");
    int ends[2];
    ASSERT_EQ(::pipe(ends), 0);
    ::close(ends[0]);
    EXPECT_EXIT(into(ends[1]), testing::ExitedWithCode(0), "^$");
}

TEST_F(Commands, KeepTheCoreLogOutOfTheirDocuments) {
    const Installation installed(machine.directory);
    installed.write("dravo_cna_provider.properties", "node.app.core.messages.disable=0\n");
    ParserConfig[1] = {"ENABLE_HBA_INFORMATION", 1};
    machine.fault("SDGetHbaDeviceChipProperty", "fc4", 0x2000006F, 2, 0);  // once the model stands
    testing::internal::CaptureStderr();
    const std::string document = run("-i --pci -x");
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Debug: XML_EmitHbaPCIFunction"),
              std::string::npos);
    EXPECT_TRUE(document.starts_with("<?xml") && document.find("Debug:") == std::string::npos) << document;
    EXPECT_NE(document.find("<Status> 1 </Status>"), std::string::npos);
    EXPECT_EQ(status, 0x2000006F) << "the port's failure is the command's";
    cleanup();
}

TEST_F(Commands, ReadNoMoreOfAFileThanMayBeThere) {
    const std::string endless = machine.directory + "/endless";
    ASSERT_EQ(::mkfifo(endless.c_str(), 0600), 0);
    int writer = ::open(endless.c_str(), O_RDWR);
    const std::string blanks(8192, ' ');
    ASSERT_EQ(::write(writer, blanks.data(), blanks.size()), 8192);
    EXPECT_TRUE(run("-f " + endless).starts_with("Maximum file size exceeded!"));
    ::close(writer);
}

TEST_F(Commands, AndMenusBeginWithoutAForcedRefresh) {
    CoreForceSingleRefresh();
    run("-g");
    EXPECT_EQ(g_ForceSingleRefresh, 0);

    SetDisplayMode(1);
    initialize(0, nullptr);
    EXPECT_EQ(GetDisplayMode(), 1) << "the host's choice";
    EXPECT_EQ(g_Initialized, 1);
    CoreForceSingleRefresh();
    VTCXReinitializeDevices();
    EXPECT_EQ(g_ForceSingleRefresh, 0);
    cleanup();
}

TEST_F(Commands, AskNoAdapterWithoutNeed) {
    for (const char* line : {"-v", "-h", "-a all", "int"}) run(line);
    EXPECT_TRUE(machine.calls().empty());
}

}  // namespace
