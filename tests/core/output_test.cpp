// What the logs and the console print, and where.
#include <gtest/gtest.h>
#include <regex.h>

#include <filesystem>

#include "base/cli_status.h"
#include "base/file.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "hbacli/log.h"
#include "tests/support/child.h"
#include "tests/support/folder.h"
#include "tests/support/full_disk.h"

namespace {
struct Output : testing::Test {
    std::string file(const char* name) const {
        return base::file::read_text(directory + "/" + name).value_or("no file");
    }
    Folder folder;
    const std::string directory = folder.path;
};

bool matches(const std::string& text, const std::string& pattern) {
    regex_t compiled;
    if (regcomp(&compiled, ("^" + pattern + "$").c_str(), REG_EXTENDED | REG_NOSUB) != 0) return false;
    bool found = regexec(&compiled, text.c_str(), 0, nullptr, 0) == 0;
    regfree(&compiled);
    return found;
}
}  // namespace

TEST_F(Output, WhoIsHeardWhere) {
    const std::string stamp = "[A-Z][a-z]{2} [0-9][0-9] [0-9][0-9]:[0-9][0-9]:[0-9][0-9] [AP]M : ";
    struct {
        bool silent, syslog, to_file;
        std::string line, progress;
    } cases[] = {
        {false, false, false, "line\n", "going"},          {true, false, false, "", ""},
        {false, false, true, "line\n", "going\n"},         {true, false, true, "", "going\n"},
        {false, true, false, stamp + "line\n", "going\n"}, {true, true, true, stamp + "line\n", "going\n"},
    };
    for (const auto& c : cases) {
        command.bSilent = c.silent;
        command.bSysLog = c.syslog;
        SetLogFileName(directory + "/out");
        if (c.to_file) VTCXInitializeLogFile("w");
        testing::internal::CaptureStdout();
        dkmoPrint("line");
        dkmoDiagnosticsPrint("going");
        VTCXUnInitializeLogFile();
        std::string console = testing::internal::GetCapturedStdout();
        const std::string& text = c.to_file ? file("out") : console;
        EXPECT_TRUE(matches(text, c.line + c.progress)) << text;
        EXPECT_EQ(console.empty(), c.to_file || text.empty());
    }
    command = {};
    EXPECT_EQ(VTCXInitializeLogFile(nullptr), 1);
    SetLogFileName(directory + "/no/such");
    EXPECT_EQ(VTCXInitializeLogFile("a+"), 1);
}

TEST_F(Output, ReportsOfSeveralCommandsInOneFileStayWhole) {
    SetLogFileName(directory + "/out");
    auto reports = [](const std::string& line) {
        return [line](Child&) {
            for (int report = 0; report < 20; ++report) {
                VTCXInitializeLogFile("a+");
                for (int i = 0; i < 1000; ++i) dkmoPrint(line);
                if (VTCXUnInitializeLogFile() != 0) return 1;
            }
            return 0;
        };
    };
    Child one(reports("one")), other(reports("other"));
    EXPECT_EQ(one.result() + other.result(), 0);
    std::string text = file("out"), report;
    for (const std::string line : {"one\n", "other\n"}) {
        report.clear();
        for (int i = 0; i < 1000; ++i) report += line;
        for (std::size_t at; (at = text.find(report)) != text.npos;) text.erase(at, report.size());
    }
    EXPECT_EQ(text, "");
}

TEST_F(Output, OfAReportThatDoesNotFitOnTheDiskNothingStays) {
    SetLogFileName(directory + "/out");
    ASSERT_TRUE(base::file::replace(directory + "/out", base::bytes_of("before\n")));
    VTCXInitializeLogFile("a+");
    dkmoPrint(std::string(100, 'x'));
    const FullDisk disk(50);
    EXPECT_EQ(VTCXUnInitializeLogFile(), kFileWriteFailed);
    EXPECT_EQ(file("out"), "before\n");
    EXPECT_EQ(VTCXUnInitializeLogFile(), 0);
}

TEST_F(Output, TheCoreLogIsSilencedWhole) {
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    CoreLogMessage(kInfo, "%d%%", 5);
    CoreLogMessage(kError, "e");
    g_bOperateInQuietMode = 1;
    CoreLogMessage(kError, "quiet");
    g_bOperateInQuietMode = 0;
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Info: 5%\n");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Error: e\n");
}

TEST_F(Output, TheApiLogFiltersByItsMask) {
    auto write_all = [] {
        LogInfo("src/a/b.cpp", 7, "%s", "100%s");
        LogWarning("b", 12345, "w");
        LogError("b", 1, "e");
        LogDebug(nullptr, 12, "x");
        VTCXLogMessage(kWarning, "%s", std::string(300, 'v').c_str());
    };
    write_all();  // no log yet
    messagesfile = directory + "/log";
    write_all();
    const std::string time = "[0-9]{2}:[0-9]{2}:[0-9]{2}[.][0-9]{3}:", debug = "Debug: " + time + "x\n";
    EXPECT_TRUE(matches(file("log"), debug)) << file("log");
    std::filesystem::remove(messagesfile);
    gTraceLevel = 3;
    SetCoreEnableDebugMessage(1);
    write_all();
    EXPECT_TRUE(matches(file("log"), "Info: " + time + "b.cpp[(]0007[)]:100%s\nWarning: " + time +
                                         "b[(]12345[)]:w\n" + debug + "Warning: v{255}\n"))
        << file("log");
    SetCoreEnableDebugMessage(0);
    gTraceLevel = 8;
    messagesfile.clear();
}

TEST_F(Output, TheProfilerFindsItsWayBack) {
    messagesfile = directory + "/log";
    ProfilerEnterFunction("A");
    ProfilerEnterFunction("B");
    ProfilerExitFunction2("A", 4);
    ProfilerExitFunction("A");
    EXPECT_TRUE(matches(file("log"),
                        "Profile: PROFILER ENTER FUNCTION A\n"
                        "Profile: PROFILER ENTER FUNCTION B\n"
                        "Profile: PROFILER ERROR - A expected at top of stack, B found instead\n"
                        "Profile: PROFILER EXIT FUNCTION A [0-9]+ ms  status=4\n"
                        "Profile: PROFILER ERROR - A not found in stack\n"))
        << file("log");
    messagesfile.clear();
}

TEST(Time, MillisecondsCarryOver) {
    struct {
        RTime start;
        int add;
        RTime end;
    } cases[] = {
        {{10, 999'000'000}, 2, {11, 1'000'000}},
        {{10, 0}, -1000, {9, 0}},
        {{10, 0}, -1, {9, 999'000'000}},
    };
    for (const auto& c : cases) {
        RTime time = c.start;
        cvIncRTime(&time, c.add);
        EXPECT_EQ(cvCompRTime(&time, &c.end), 0) << c.add;
        EXPECT_EQ(cvMSDiffRTime(&time, &c.start), c.add);
    }
}
