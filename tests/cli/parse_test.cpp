// What the parser makes of command lines.
#include "cli/parse.h"

#include <gtest/gtest.h>

#include "base/file.h"
#include "base/text.h"
#include "cli/arguments.h"
#include "core/runtime/command.h"
#include "core/runtime/gates.h"
#include "tests/support/folder.h"

namespace {

// All gates open, or those of the test.
struct CommandLine : testing::Test {
    CommandLine() { gates({"ENABLE_GENERAL_INFO=1", "ENABLE_HBA_INFORMATION=1", "ENABLE_BEACON=1"}); }
    ~CommandLine() {
        ParserConfig = {};
        command = {};
    }

    static void gates(const std::vector<std::string>& lines) {
        ParserConfig = {};
        for (std::size_t i = 0; i < lines.size(); i++) {
            auto parts = base::split(lines[i], '=');
            ParserConfig[i + 1] = {parts[0], std::stoi(parts[1])};
        }
    }

    // Reads a line; the result is what was shown.
    std::string parse(const std::string& line) {
        std::vector<std::string> words;
        for (std::string_view word : base::tokens(line, " ")) words.emplace_back(word);
        command = {};
        testing::internal::CaptureStdout();
        const Parsed parsed = ParseArg(words);
        status = parsed.status;
        runs = parsed.operation.has_value();
        refused = parsed.refusal.has_value();
        port = runs ? parsed.operation->named : std::nullopt;
        return testing::internal::GetCapturedStdout();
    }

    int status = 0;
    bool runs = false, refused = false;
    std::optional<PortKey> port;
    Folder folder;
    const std::string file = folder / "arguments";
};

TEST_F(CommandLine, RefusalsShowOneMessage) {
    const struct {
        const char* line;
        int status;
        std::string message;
    } cases[] = {
        {"-nothing", 137, "Unrecognized command line option!"},
        {"g", 137, "Unrecognized command line option!"},
        {"--g", 137, "Unrecognized command line option!"},
        {"-g 1", 135, "Unrecognized command line option!"},
        {"-i 129", 135, "Unrecognized command line option '129'!"},
        {"-i 1 vfc", 135, "Unrecognized command line option 'vfc'!"},
        {"-ei 1 2", 137, "Unrecognized command line option!"},
        {"-a", 135, "Unrecognized command line option!"},
        {"-a all", 130, "Please specify the HBA instance or WWPN number!"},
        {"-a 1 on", 135, "Unrecognized command line option 'on'!"},
        {"-a 1 view it", 135, "Unrecognized command line option!"},
        {"-ha 1", 137, "Unrecognized command line option!"},
        {"-ha 129 x", 111, "HBA instance number must be from 0 to 128!"},
        {"-pa 1a x", 111, "Invalid HBA number!"},
        {"-pa 2100B4C04A0100zz x", 130, "Unable to find the specified HBA (WWPN 21-00-B4-C0-4A-01-00-00)!"},
        {"-pa 21:00:B4:C0:4A:01:00:00 x", 130,
         "Unable to find the specified HBA (WWPN 21-00-00-00-00-00-00-00)!"},
        {"-o", 134, "Option requires additional input(s)!"},
        {"-o -h -g", 136, "Error: This option must be combined with other command!"},
        {"-o /nowhere/file -g", 1, "Unable to open file '/nowhere/file' for writing!"},
        {"-f", 134, "Option requires additional input(s)!"},
        {"-f /nowhere/file", 1, "Unable to open file '/nowhere/file'!"},
        {"-h -x", 136, "Online help is not available with XML output!"},
        {"-x -h", 136, "Online help is not available with XML output!"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(parse(c.line), c.message + "\n") << c.line;
        EXPECT_EQ(status, c.status) << c.line;
        EXPECT_TRUE(refused && !runs) << c.line;
    }
    const std::string alias(100, 'a');
    EXPECT_EQ(parse("-ha 1 " + alias), "");
    EXPECT_EQ(parse("-ha 1 " + alias + "a"), "HBA/Port alias name exceeds max length (100 characters)!\n");
}

TEST_F(CommandLine, SelectsAdapters) {
    const base::Wwn name = base::parse_name<base::Wwn>("2100B4C04A010000").value();
    EXPECT_EQ(parse("/I"), "");
    EXPECT_TRUE(runs && typed.all_adapters);
    EXPECT_EQ(parse("-i --PCI 3"), "");
    EXPECT_TRUE(runs && typed.all_adapters);
    EXPECT_EQ(parse("-i 21-00-b4-c0-4a-01-00-00 vpd"), "");
    EXPECT_TRUE(port == PortKey(name));
    EXPECT_EQ(parse("-a 128 View"), "");
    EXPECT_TRUE(port == PortKey(128u));
}

TEST_F(CommandLine, SwitchesMayStandAnywhere) {
    EXPECT_EQ(parse("-pr fc --ports /x2 -i --94xx 4 -S"), "");
    EXPECT_TRUE(command.bXmlOutPut && command.bXmlOutPut2 && command.bSilent && typed.all_ports);
    EXPECT_EQ(typed.model, k94xx);
    EXPECT_TRUE(port == PortKey(4u));
    EXPECT_EQ(parse("-pr -g"), "");
    EXPECT_TRUE(runs);
}

// A closed gate ends the command, a missing one only where that was always so.
TEST_F(CommandLine, GatesOpenAndCloseCommands) {
    const struct {
        const char* line;
        const char* gate;
        int closed, absent;  // statuses; -1: the command may run
    } cases[] = {
        {"-fc -g", "ENABLE_GENERAL_INFO", 0, -1},
        {"-fc -i", "ENABLE_HBA_INFORMATION", 0, -1},
        {"-fc -a 1", "ENABLE_BEACON", 0, 136},
    };
    for (const auto& c : cases) {
        auto result = [&](const std::vector<std::string>& lines) {
            gates(lines);
            EXPECT_EQ(parse(c.line), "");
            return runs ? -1 : status;
        };
        EXPECT_EQ(result({c.gate + std::string("=1")}), -1) << c.line;
        EXPECT_EQ(result({c.gate + std::string("=0")}), c.closed) << c.line;
        EXPECT_EQ(result({c.gate + std::string("=2")}), c.absent) << c.line;
        EXPECT_EQ(result({}), c.absent) << c.line;
    }
}

TEST_F(CommandLine, MistakesCountBehindAClosedGate) {
    gates({"ENABLE_BEACON=0"});
    EXPECT_EQ(parse("-a all"), "Please specify the HBA instance or WWPN number!\n");
    gates({});
    EXPECT_EQ(parse("-a all"), "");
}

TEST_F(CommandLine, ReadsTargetsLunsAndFiles) {
    TargetChoice by_name, by_id, neither;
    EXPECT_FALSE(ParseTargetId("21-00-b4-c0-4a-01-00-00", by_name) || ParseTargetId("0A0b0c", by_id));
    EXPECT_TRUE(by_name.port_name && !by_name.port_id);
    EXPECT_EQ(base::to_text(by_id.port_id.value()), "0A-0B-0C");
    EXPECT_EQ(ParseTargetId("0A0B0C0", neither)->refusal, "Invalid Port ID!");
    u16 lun = 0;
    EXPECT_TRUE(ParseLunId("65535", lun) && ParseLunId("65836", lun) && ParseLunId("-1", lun));
    EXPECT_TRUE(!ParseLunId("65534", lun) && lun == 65534);
    for (auto [given, name] : {std::pair{"a.bin", "a.dat"}, {"./a", "./a.dat"}, {"b.1/a.b.c", "b.1/a.b.dat"}})
        EXPECT_EQ(dat_file_name(given), name);
}

TEST_F(CommandLine, ReadsPairsOverATable) {
    static const Parameter kTable[] = {{"FrameSize", "FR", 512, 2048, "no frame", {512, 2048}},
                                       {"Delay", "DE", 0, 255, "no delay"},
                                       {"Secret", "SE", 0, 1, "", {}, "node.no.such.key"}};
    UserParameters given(kTable);
    auto refusal = [&](const std::string& line) {
        typed.words = base::split(line, ' ');
        const Refusal bad = read_parameters(2, given);
        return bad ? *bad->refusal : "";
    };
    EXPECT_EQ(refusal("-n fr 512 FRAMESIZE 2048 odd"), "");
    EXPECT_TRUE(given[0] == 2048u && !given[1]);
    EXPECT_EQ(refusal("-n FR 1024"), "no frame");
    EXPECT_EQ(refusal("-n DE 4294967297"), "no delay");
    EXPECT_EQ(refusal("-n DE x"), "no delay");
    EXPECT_EQ(refusal("-n SE 1"), "Invalid option 'SE'!");
}

std::string words(int count) {
    std::string text = "-g";
    while (--count > 0) text += " 1";
    return text;
}

TEST_F(CommandLine, TakesUpTo255Words) {
    EXPECT_EQ(parse(words(255)), "Unrecognized command line option!\n");
    EXPECT_EQ(parse(words(256)), "Maximum number of command line options exceeded!\n");
}

TEST_F(CommandLine, ArgumentFileHasLimits) {
    auto from_file = [&](const std::string& text) {
        base::file::replace(file, base::bytes_of(text));
        return parse("-f " + file);
    };
    const std::string unknown = "Unrecognized command line option!\n";

    EXPECT_EQ(from_file("\r\n  -i\n4"), "");
    EXPECT_TRUE(port == PortKey(4u));
    EXPECT_EQ(from_file("-i\t4"), unknown);
    EXPECT_EQ(from_file("-g -f x"), unknown);
    EXPECT_EQ(from_file("-g" + std::string(4092, ' ')), "");
    EXPECT_EQ(from_file("-g" + std::string(4093, ' ')), "Maximum file size exceeded!\n");
    EXPECT_EQ(from_file(std::string(255, 'x')), unknown);
    EXPECT_EQ(from_file(std::string(256, 'x')), "Command line options exceeded maximum length limit!\n");
    EXPECT_EQ(from_file(words(254)), unknown);
    EXPECT_EQ(from_file(words(255)), "Maximum number of command line options exceeded!\n");
}

}  // namespace
