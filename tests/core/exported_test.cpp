// The small services for host programs, where a wrong line would show.
#include "base/host.h"
#include "base/types.h"
#include "hbacli/files.h"
#include "hbacli/numbers.h"
#include "hbacli/text.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <csignal>
#include <cstring>
#include <string>

#include "hbacli/log.h"
#include "hbacli/preferences.h"
#include "tests/support/machine.h"

TEST(Exported, TextsAreCleaned) {
    struct {
        int (*clean)(const char*, char*);
        const char *text, *result;
    } cases[] = {
        {CleanStr,
         " \tA\x01"
         "B\xE9",
         "\tAB"},
        {CleanStr3, "v5.01.03-d", "5.01.03"},
        {CleanDeviceStr, " /dev/sda (1)_", "/dev/sda(1)"},
        {StripEndWhiteSpace, " ABC 12", "ABC12"},
        {StripEndWhiteSpace, "OXA KV40 ", "OXAKV40-6430"},
        {StripEndWhiteSpace, "OXA-6430", "OXA-6430"},
    };
    for (const auto& c : cases) {
        char out[32];
        EXPECT_EQ(c.clean(c.text, out), 0);
        EXPECT_STREQ(out, c.result);
    }
    EXPECT_EQ(striscmp("", ""), -2);
    EXPECT_EQ(striscmp("abc", "ABC"), 0);
    EXPECT_EQ(striscmp("ab", "abc"), -4);
}

TEST(Exported, AFileWithoutANameIsNotWritten) {
    EXPECT_EQ(saveBufferToFile("text", 4, ""), 1);
    EXPECT_EQ(CoreCopyFile("/etc/passwd", ""), -1);
}

TEST(Exported, TextsAreCutInPlace) {
    char text[32];
    auto trimmed = [&](const char* from, auto trim) {
        return trim(std::strcpy(text, from)), std::string(text);
    };
    EXPECT_EQ(trimmed("  a b \t", Trim), "a b");
    EXPECT_EQ(trimmed(" \t ", Trim), "");
    EXPECT_EQ(trimmed(",a,b,", [](char* t) { TrimBuf(t, ','); }), "ab");
    EXPECT_EQ(trimmed(",,,", [](char* t) { RTrimBuf(t, ','); }), ",");

    EXPECT_STREQ(right("abc", 2), "bc");
    EXPECT_STREQ(right("abc", 5), "bc");  // as the previous call left it
    EXPECT_STREQ(mid("abc", 1, 1), "b");
    std::string longest(1024, 'x');
    EXPECT_STREQ(left(longest.c_str(), 1024), longest.c_str());
    EXPECT_EQ(left(longest.c_str(), 1025), nullptr);
    EXPECT_EQ(substring("abc", 2, 0x7FFFFFFF), nullptr);

    char small[4] = "ab";
    EXPECT_EQ(StrSafeCat(small, sizeof small, "cde"), 0);
    EXPECT_STREQ(small, "abc");
    char out[512];
    EXPECT_EQ(CoreReplaceString("xay", "a", "bb", out), 0);
    EXPECT_STREQ(out, "xbby");
    EXPECT_EQ(CoreReplaceString(std::string(300, 'a').c_str(), "a", "bb", out), -1);
    EXPECT_EQ(CoreReplaceString("abc", "", "b", out), -1);
}

TEST(Exported, NamesAndPatternsAreTakenWholeOrRefused) {
    u8 name[8], dashed[8];
    EXPECT_EQ(WWNatoi("20-00-00-AA-bb-CC-DD-EE", dashed), 0);
    EXPECT_EQ(WWNatoi("200000AABBCCDDEE", name), 0);
    EXPECT_EQ(std::memcmp(name, dashed, 8), 0);
    for (const char* wrong : {"20:00:00:AA:BB:CC:DD:EE", "200000AABBCCDDE", "200000AABBCCDDEG", ""})
        EXPECT_EQ(WWNatoi(wrong, name), 130) << wrong;
    EXPECT_EQ(PortIDatoi("0A0B0", name), 131);

    u8 pattern[9] = {0, 0, 0, 0, 0, 0, 0, 0, 0x55};
    EXPECT_EQ(FillDataPattern("01-23-45-67-89-AB-CD-EF", pattern), 0);
    EXPECT_EQ(pattern[7], 0xEF);
    for (const char* wrong : {"0123456789ABCDEF01", "012", "0G"})
        EXPECT_EQ(FillDataPattern(wrong, pattern), -1) << wrong;
    EXPECT_EQ(pattern[8], 0x55);
}

TEST(Exported, NumbersAreReadAsHostsExpect) {
    EXPECT_EQ(CheckNumber(""), 0);
    EXPECT_EQ(CheckNumber("-5"), -1);
    EXPECT_EQ(CheckNumber("4294967297"), -1);
    EXPECT_EQ(CheckLunID("65535"), -1);
    EXPECT_EQ(CheckLunID("32768"), -32768);
    EXPECT_EQ(hexToDec(" 1 f"), 31u);
    EXPECT_EQ(hexToDec("1g"), 0u);
    EXPECT_EQ(HexToLong(" -1f"), -31);
    EXPECT_EQ(HexToULong("1fz"), 31u);
    EXPECT_EQ(TrimHexString("0x1F"), 31);
    EXPECT_EQ(TrimHexString("12"), 12);

    char digits[5] = "....";
    EXPECT_EQ(ValidateHexInput("0x1F", digits, 4), 0);
    EXPECT_STREQ(digits, "1F");
    EXPECT_EQ(ValidateHexInput("1x", digits, 4), 135);
    char out[36];
    EXPECT_STREQ(DecToHex(0x1AB, out), "AB");
    EXPECT_STREQ(itoa(0x1a1, out, 16), "1a1");
    EXPECT_STREQ(itoa(0, out, 10), "0");
    EXPECT_EQ(intBitsToFloat(0xBF800000), -1.0f);
    EXPECT_EQ(intBitsToFloat(0xFF800001), -FLT_MAX);
    char version[] = "0.0";
    EXPECT_EQ(getVersion(version), 0);
    EXPECT_STREQ(version, "N/A");

    EXPECT_EQ(CoreCalcLunSize((u64{1} << 21) - 1, 512), 1023u);
    EXPECT_EQ(CoreCalcLunSize(u64{1} << 40, 0), 0u);
    EXPECT_EQ(swapshort(0x1280), static_cast<i16>(0x8012));
    EXPECT_EQ(ReverseBits(0b1010, 1), 0b1001u);
}

TEST(Exported, AChecksumMakesTheSumZero) {
    u8 data[8] = {1};
    EXPECT_EQ(ComputeChecksum32(data, 8, 4, 1), 0xFFFFFFFFu);
    EXPECT_EQ(ComputeChecksum32(data, 8, 4, 0), 0xFFFFFFFFu);  // the old checksum does not count
    EXPECT_EQ(ComputeChecksum16(data, 8, 2, 1), 0xFFFFu);
    EXPECT_EQ(data[3], 0xFF);
    EXPECT_EQ(ComputeChecksum32(data, 8, 6, 1), 0u);  // has no room there
}

TEST(Exported, LineEndsAreConvertedBothWays) {
    auto converted = [](int (*convert)(std::FILE*, std::FILE*, int), std::string text, int option) {
        char out[32] = {};
        std::FILE *from = fmemopen(text.data(), text.size(), "r"), *to = fmemopen(out, sizeof out, "w");
        EXPECT_EQ(convert(from, to, option), 0);
        std::fclose(from);
        std::fclose(to);
        return std::string(out);
    };
    EXPECT_EQ(converted(ConvertDosFileToUnixFile, "a\r\nb\rc\r", 0), "a\nb\rc");
    EXPECT_EQ(converted(ConvertDosFileToUnixFile, "a\r\nb\rc", 1), "a\nbc");
    EXPECT_EQ(converted(ConvertUnixFileToDosFile, "a\r\nb\n", 0), "a\r\nb\r\n");
    EXPECT_EQ(converted(ConvertUnixFileToDosFile, "a\r\nb\n", 1), "a\r\r\nb\r\n");
}

TEST(Exported, AKeyWithoutAValueIsFound) {
    std::FILE* file = std::tmpfile();
    std::fputs("full=1\nempty=\n", file);
    char value[512] = "";
    EXPECT_EQ(VTCXPrefGetProperty(file, "empty", value), 0);
    EXPECT_STREQ(value, "");
    EXPECT_EQ(VTCXPrefGetProperty(file, "missing", value), -1);
    EXPECT_STREQ(PrefGetProperty(file, "full"), "1");
    EXPECT_EQ(PrefGetProperty(file, "empty"), nullptr);
    std::fclose(file);
}

TEST(Exported, ASignalCutsOneKindOfSleepShort) {
    Machine machine;
    EXPECT_EQ(cvmsleep(1), 0);
    std::signal(SIGALRM, [](int) {});
    ::ualarm(10'000, 10'000);
    EXPECT_EQ(cvmsleep(10'000'000), -1);
    const u64 before = base::host::now_us();
    EXPECT_EQ(msleep(100'000), 1);
    EXPECT_GE(base::host::now_us() - before, 100'000'000u);
    ::ualarm(0, 0);
}
