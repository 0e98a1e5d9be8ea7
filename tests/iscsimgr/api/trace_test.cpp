// The trace, and the texts of statuses.
#include <regex>

#include "tests/iscsimgr/support/host.h"

TEST_F(Iscsi, StatusesHaveTexts) {
    EXPECT_STREQ(SDGetErrorStringiSCSI(ISCSI_OK), "None");
    EXPECT_STREQ(SDGetErrorStringiSCSI(0x20000FFF), "...Unknown 0x20000fff...");
    EXPECT_STREQ(SDGetErrorStringiSCSI(13), " System Error! Error Code: d");
    for (u32 status :
         {ISCSI_INVALID_PARAMETER, ISCSI_WRONG_MODEL, ISCSI_FLASH_UPDATE_FAILED, ISCSI_FLASH_DIFFERS})
        EXPECT_EQ(std::strstr(SDGetErrorStringiSCSI(status), "...Unknown"), nullptr) << status;
}

TEST_F(Iscsi, TheTraceTakesLinesUpToItsLevel) {
    const auto lines_at = [&](u32 flags) {
        write("trace", {});
        trace_to_file(flags);
        for (u32 level : {ISCSI_TRACE_ERRORS, ISCSI_TRACE_CHECKS, ISCSI_TRACE_DATA})
            SDfprintfND("dir\\a.c", 7, level, "%u;", level);
        return std::regex_replace(trace(), std::regex(R"(\[.{24}:\d{5}\] a\.c\(0007\): )"), "");
    };
    EXPECT_EQ(lines_at(ISCSI_TRACE_DATA), "80;512;4096;");
    EXPECT_EQ(lines_at(ISCSI_TRACE_DETAILS), "80;512;");
    EXPECT_EQ(lines_at(ISCSI_TRACE_CHECKS | ISCSI_TRACE_EXACT_LEVEL), "512;");
    EXPECT_EQ(lines_at(0), "");
    EXPECT_EQ(SDEnableDebugTraceiSCSI(file("no/folder").c_str(), nullptr, 0, 80), ENOENT);
}

TEST_F(Iscsi, ASkippedLineIsNotFormatted) {
    trace_to_file(ISCSI_TRACE_ERRORS);
    const char* volatile unreadable = reinterpret_cast<const char*>(8);
    EXPECT_EQ(SDfprintf(3, "a.c", 1, ISCSI_TRACE_DETAILS, "%s", unreadable), 0);
}

TEST_F(Iscsi, MisuseOfMemoryShowsInTheTrace) {
    trace_to_file(ISCSI_TRACE_WARNINGS);
    void* block = icvutil_ZMalloc(8);
    EXPECT_EQ(*static_cast<u64*>(block), 0);
    icvutil_PtrFree(&block);
    EXPECT_EQ(trace(), "");
    icvutil_PtrFree(&block);
    EXPECT_NE(trace().find("Attempted to free NULL pointer"), std::string::npos);
}

TEST_F(Iscsi, TheTraceRollsOver) {
    ASSERT_EQ(SDEnableDebugTraceiSCSI(file("trace").c_str(), ".old", 10, ISCSI_TRACE_ERRORS), ISCSI_OK);
    for (int line = 1; line <= 5; ++line) SDUserTrace(0, "line %d\n", line);
    EXPECT_EQ(trace(), "line 5\n");
    const std::vector<u8> old = content_of(file("trace.old"));
    EXPECT_EQ(std::string(old.begin(), old.end()), "line 3\nline 4\n");
}

TEST_F(Iscsi, WithoutAnArchiveTheTraceDoesNotRollOver) {
    for (const char* suffix : {"", "/no/folder"}) {
        SCOPED_TRACE(suffix);
        write("trace", {});
        ASSERT_EQ(SDEnableDebugTraceiSCSI(file("trace").c_str(), suffix, 10, ISCSI_TRACE_ERRORS), ISCSI_OK);
        for (int line = 1; line <= 3; ++line) SDUserTrace(0, "line %d\n", line);
        EXPECT_EQ(trace(), "line 1\nline 2\nline 3\n");
    }
}

TEST_F(Iscsi, ALineThatIsTooLongStillEnds) {
    trace_to_file(ISCSI_TRACE_ERRORS);
    const std::string text(600, 'x');
    SDUserTrace(0, "%s\n", text.c_str());
    SDfprintfND("a.c", 1, ISCSI_TRACE_ERRORS, "%s\n", text.c_str());
    SDfprintfND(text.c_str(), 1, ISCSI_TRACE_ERRORS, "more\n");
    const std::string lines = trace();
    EXPECT_EQ(lines.size(), 3 * 511);
    for (std::size_t end : {511, 1022, 1533}) EXPECT_EQ(lines[end - 1], '\n');
}

TEST_F(Iscsi, TheTraceShowsDataAndCalls) {
    trace_to_file();
    SDPrintRawData(0, ISCSI_TRACE_DATA, "Hi\n", 3);
    EXPECT_EQ(trace(), "Length Showing = 3\n  0000 :  48 69 0a" + std::string(39, ' ') + "  :  Hi." +
                           std::string(13, ' ') + "\n");

    InitFwControlBlock block;
    ASSERT_EQ(SDGetInitFW(open(k9410), &block), ISCSI_OK);
    EXPECT_EQ(SDGetTraceDevice(), k9410.instance);
    for (const char* line : {"): Enter: SDGetInitFW", "): Exit: SDGetInitFW\n"})
        EXPECT_NE(trace().find(line), std::string::npos) << line;
}
