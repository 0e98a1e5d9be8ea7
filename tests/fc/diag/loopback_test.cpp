/*
 * Checks the loopback test from its data up to its user settings. The first test builds the data
 * for a request and looks at its length and both ends. The others run against simulated ports:
 * settings go into a shared user table, the test is run from it, and the status, the elapsed time
 * or the printed text is judged. The last one passes single settings through the name check and
 * then the value check.
 */
#include "fc/diag/loopback.h"

#include "base/host.h"
#include "base/text.h"
#include "fc/diag/loopback_iteration.h"
#include "tests/support/host_with_ports.h"

namespace {

TEST(LoopbackData, HaveTheirPatternsLengthAndEnds) {
    // The size of 8 does not shorten the named patterns, which keep their 192, 232 or 2048 bytes,
    // and a maximum transfer of 131072 is capped at 65536. With 65535 custom bytes the last repeat
    // stops after seven, so the final eight read 08 01 to 07. Echo data starts with the four bytes
    // 10 00 00 00, and the 248 after them hold 31 whole repeats of an eight-byte pattern.
    const struct {
        DiagPatternType pattern;
        LoopbackType type;
        i32 size;
        std::size_t length;
        const char *first, *last;
    } kCases[] = {
        {kCrpat, kExternal, 8, 192, "BED723476B8FB314", "6B8FB3145EFB3559"},
        {kCjtpat, kExternal, 8, 232, "7E7E7E7E7E7E7E7E", "7E7E7EFE00000000"},
        {kCspat, kInternal, 8, 2048, "7F7F7F7F7F7F7F7F", "7F7F7F7F7F7F7F7F"},
        {kCustomPattern, kExternal, 65535, 65535, "0102030405060708", "0801020304050607"},
        {kCustomPattern, kMaxIo, 131072, 65536, "0102030405060708", "0102030405060708"},
        {kRandomPattern, kExternalEcho, 8, 252, "1000000001020304", "0102030405060708"},
        {kCrpat, kExternalEcho, 8, 252, "10000000BED72347", "BED723476B8FB314"},
        {kCjtpat, kExternalEcho, 8, 252, "100000007E7E7E7E", "B55E4A7E7E7E7EFE"},
    };
    for (const auto& c : kCases) {
        DiagTestRequest request{};
        request.pattern_type = c.pattern;
        request.loopback_type = c.type;
        request.data_size = c.size;
        request.pattern = {1, 2, 3, 4, 5, 6, 7, 8};
        const std::vector<u8> data = loopback_data(request);
        ASSERT_EQ(data.size(), c.length);
        EXPECT_EQ(base::hex_pairs(base::Bytes(data).first(8), ""), c.first);
        EXPECT_EQ(base::hex_pairs(base::Bytes(data).last(8), ""), c.last);
    }
}

class LoopbackThread : public HostWithPorts {
  protected:
    // A read from standard input now meets end of file at once instead of waiting for a key.
    LoopbackThread() { std::ignore = std::freopen("/dev/null", "r", stdin); }

    // The types that pass with this pattern; every other one must be refused.
    static std::string passing_types(SDMDevice& port, const char* pattern) {
        // One digit is kept for each type that passes, in ascending order, so "1245" means that
        // types 0 and 3 were refused.
        std::string types;
        for (char type = '0'; type <= '5'; ++type) {
            InitializeUserDiagnosticsTable(type - '0');
            AddUserDiagnosticsData("DP", pattern);
            AddUserDiagnosticsData("TC", "1");
            const int status = DiagnosticsLoopbackTest(port);
            // Only 48 counts as a refusal; another status would be a failed run that must not pass
            // for one.
            EXPECT_TRUE(status == 0 || status == 48) << status;
            if (status == 0) types += type;
        }
        return types;
    }
};

TEST_F(LoopbackThread, RunsWithEveryTypeAndPatternThatTheChipAllows) {
    installation.prefer("node.fcoe.r7v.loopback.enable", 1);
    port();
    command.bSilent = true;
    // The two columns differ only for instances 11 and 20, where the named patterns run with type
    // 5 alone.
    const struct {
        u32 instance;
        const char *plain, *named;
    } kChips[] = {{0, "02", "02"},       {4, "01245", "01245"}, {7, "25", "25"},
                  {9, "12345", "12345"}, {11, "1245", "5"},     {13, "124", "124"},
                  {18, "235", "235"},    {20, "12345", "5"},    {22, "1234", "1234"}};
    for (const auto& chip : kChips) {
        SDMDevice& listed = *FindDeviceInDeviceListByDeviceNumber(chip.instance);
        for (const char* pattern : {"Random", "5A"})
            EXPECT_EQ(passing_types(listed, pattern), chip.plain) << chip.instance;
        for (const char* pattern : {"CRPAT", "CJTPAT", "CSPAT"})
            EXPECT_EQ(passing_types(listed, pattern), chip.named) << chip.instance;
    }
}

TEST_F(LoopbackThread, TriesThirtyTimesWithNineteenPauses) {
    machine.only({"card4"});
    machine.set("fc4", "loopback", "errors");
    SDMDevice& listed = port();
    DiagTestRequest request = CopyUserDiagnosticsDataToDiagTable(listed, DiagTestMode::Loopback);
    LoopbackTestResult result{};
    const u64 start = base::host::now_us();
    DiagnosticsLoopBackTest(listed, request, result);
    // The time must lie between 19 and 27 seconds: no less than the nineteen pauses, with eight
    // seconds to spare for the work itself.
    EXPECT_NEAR((base::host::now_us() - start) / 1e6, 19 + 4, 4);
    // The counts are 30, 60 and 90, thus one, two and three errors for each of the thirty tries; a
    // lost or extra try would change them.
    EXPECT_STREQ(result.message, "CRCError=0x001e DisparityError==0x003c FrameLengthError=0x005a\n");
}

TEST_F(LoopbackThread, RepeatsTheRandomPatternOfAnErrorOnlyWhenItIsToLoop) {
    machine.only({"card4"});
    machine.set("fc4", "loopback", "corrupt");  // the pauses of an iteration let the clock draw anew
    for (const char* policy : {"0", "2"}) {
        SDMDevice& listed = port();
        AddUserDiagnosticsData("TC", "2");
        AddUserDiagnosticsData("OE", policy);
        const std::string shown = printed_by([&] { EXPECT_EQ(DiagnosticsLoopbackTest(listed), 42); });
        // The first and the last row for offset 0 stand for the two failed passes. If there is no
        // such row, substr throws and the test fails, rather than comparing two empty strings.
        const std::string first = shown.substr(shown.find("\n 0  "), 28),
                          second = shown.substr(shown.rfind("\n 0  "), 28);
        EXPECT_EQ(first == second, *policy == '2') << shown;
    }
}

TEST_F(LoopbackThread, TakesTheSettingsThatItsModeHas) {
    using enum DiagTestMode;
    // The last two columns tell whether a value is accepted without and with the extended option.
    // Size alone does not decide: 2097152 passes with the option, while the smaller 524287 is
    // refused either way.
    const struct {
        DiagTestMode mode;
        const char* name;
        int value;
        bool plain, extended;
    } kCases[] = {
        {Loopback, "DS", 65535, true, true},
        {Loopback, "DS", 2097152, false, true},
        {Loopback, "DS", 524287, false, false},
        {ReadWriteBuffer, "DataSize", 256, false, false},
        {Loopback, "lt", 5, false, true},
        {Loopback, "TC", 65535, true, true},
        {ReadWriteBuffer, "TC", 10001, false, false},
        {CtPing, "TestIncrement", 10000, true, true},
        {FcPing, "OE", 3, false, false},
        {FcPing, "DS", 8, false, false},
    };
    for (int extended : {0, 1}) {
        installation.prefer("node.hba.diagnostics.extended.enable", extended);
        for (const auto& c : kCases) {
            std::string message;
            const int status = ValidateDiagnosticsParamValue(ValidateDiagnosticsParamName(c.name, c.mode),
                                                             c.value, message, c.mode);
            EXPECT_EQ(status == 0, extended ? c.extended : c.plain) << c.name << " " << c.value;
        }
    }
}

}  // namespace
