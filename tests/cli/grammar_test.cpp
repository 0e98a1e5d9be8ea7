// Every command, gate and parameter of the command line, each as a row of a table.
#include <gtest/gtest.h>

#include <filesystem>
#include <map>
#include <regex>
#include <set>

#include "base/file.h"
#include "base/text.h"
#include "cli/commands.h"
#include "cli/parse.h"
#include "core/runtime/gates.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"
#include "core/runtime/prefs.h"
#include "hbacli/commands.h"
#include "tests/support/command_line.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

const std::string kName = "21-00-B4-C0-4A-04-00-00";
constexpr char kListing[] = "Usage: vtcx [options]", kDisabled[] = "Option is currently disabled!\n";
constexpr char kNoNumber[] = "Invalid HBA number!";

std::string naming(const std::string& word) { return "Unrecognized command line option '" + word + "'!"; }

std::string in_capitals(std::string text) {
    for (char& c : text) c = static_cast<char>(std::toupper(c));
    return text;
}

bool has_line(const std::string& text, const std::string& line) {
    return ("\n" + text).find("\n" + line + "\n") != std::string::npos;
}

// An installation that allows everything.
struct Grammar : testing::Test {
    Grammar() {
        for (const char* key : {"hba.diagnostics.extended", "hba.utility.edc", "vestra.params.retrycount",
                                "vestra.params.timeout", "vestra.params.updatefwtimeout"})
            installation.prefer(base::format("node.%s.enable", key), 1);
        std::size_t row = 1;
        ParserConfig[row] = {"ENABLE_UTILITIES", 1};  // of one form of -b
        for (const Subject* subject : subjects())
            for (const Command& one : subject->commands) {
                if (!one.gate.name) continue;
                ParserConfig.at(++row) = {one.gate.name, 1};
                installation.prefer(one.gate.name, 1);  // some are keys of the preference file
            }
    }

    // Whether the line would run. Nothing does.
    bool takes(const std::string& line) {
        reset_command_state();
        testing::internal::CaptureStdout();
        const bool runs = ParseArg(base::split(line, ' ')).operation.has_value();
        message = testing::internal::GetCapturedStdout();
        return runs;
    }

    std::string run(const std::string& line) {
        testing::internal::CaptureStdout();
        status = run_command_line(line);
        return testing::internal::GetCapturedStdout();
    }

    bool has_asked_an_adapter() const { return machine.calls().size() > machine.calls("path").size(); }

    Machine machine;
    Installation installation{machine.directory};
    std::string message;
    int status = 0;
};

// clang-format off
const struct {
    std::string words, good, bad, refusal, title;
} kCommands[] = {
    {"-g",                "",               " 0",             kUnrecognized,    "Host Information"},
    {"-c",                " 0",             " 0 1",           kUnrecognized,    "HBA Parameters"},
    {"-i",                " 0 vpd",         " x",             naming("x"),      "HBA Information."},
    {"-t",                " 0 0A0B0C",      " all 0A0B0C",    naming("all"),    "Device List."},
    {"-l",                " 0 0A0B0C 1",    " all",           kNameOneAdapter,  "LUN list."},
    {"-n",                " all ksq",       " x default",     kNameOneAdapter,  "Configuring the HBA Parameters."},
    {"-b",                " 0 save f",      " 0 -op 3",       naming("3"),      "Flash Update/Save"},
    {"-r",                " all f",         " 0",             kMissingInput,    "HBA Parameters Update/Save"},
    {"-gnvl",             " all f",         " x f",           kNameOneAdapter,  kListing},
    {"-z",                "",               " x",             kNoNumber,        "Generate Report"},
    {"-pn",               " 0 mp 1",        " 0 mp",          kMissingInput,    "Program HBA Paramters (NVRAM)."},
    {"-dm",               " all det",       " 0 x",           naming("x"),      "Tranceiver Diagnostics (SFF/SFP DMI)"},
    {"-ha",               " 0 delete",      " 0",             kUnrecognized,    "Viewing/Setting HBA Alias"},
    {"-pa",               " 0 view",        " all x",         kNameOneAdapter,  "Port Alias"},
    {"-ei",               "",               " a b",           kUnrecognized,    "Display Return Codes"},
    {"-p",                " all bind all",  " 0 bind x",      naming("x"),      "Target Persistent Binding"},
    {"-m",                " 0 select all",  " 0 x",           kMissingInput,    "Selective LUNs"},
    {"-e",                " 0 disable fb",  " all enable",    naming("enable"), "Boot Device Selection"},
    {"-fg",               " 0 info",        " 0 x",           naming("x"),      "Driver Settings."},
    {"-fs",               " 0 po enable",   " 0 po",          kMissingInput,    "Driver Settings."},
    {"-a",                " 0",             " 0 on",          naming("on"),     "HBA Beacon"},
    {"-kl",               " 0 dp crpat",    " 0 tc",          kMissingInput,    "Dianostics"},
    {"-kr",               " 0 -ex " + kName, " x",            kNoNumber,        "Dianostics"},
    {"-gs",               " 0 lf f",        "",               kUnrecognized,    "HBA Statistics"},
    {"-ls",               " 0",             " 0 ap",          kMissingInput,    "Link Status"},
    {"-tr",               " 0 /info",       " 0 x",           naming("x"),      "HBA Temperature Status"},
    {"-tm",               "",               " 0",             kMissingInput,    "Monitor Temperature"},
    {"-tb",               " 0 " + kName + " on", " 0 2",      kUnrecognized,    "Target Beacon"},
    {"-tp -topology",     "",               " a b",           kUnrecognized,    "Host Topology."},
    {"-sw",               " 192.0.2.1 -u admin -p x", " 192.0.2.256", "Invalid IP address!", "Switch Help"},
    {"-q",                " all -t 8",      " 0 -t 5",        naming("5"),
     "adDMA (Adaptive Data Delivery Factor) Settings"},
    {"-vp",               " 0 create auto", " all list all",  kUnrecognized,    "Virtual Port"},
    {"-qos",              " 0 info --vp all", " 0 x",         naming("x"),      "Virtual Port Quality of Service (QoS)"},
    {"-pl",               " 0 --info 1 2",  " 0 --info 1",    kUnrecognized,
     "Provides persistent device names for storage devices"},
    {"-fwdump",           " 0 f /type txt", " 0 f --type bin", naming("f"),     "Adapter Retrieve Firmware Dump Option"},
    {"-trace -fcetrace",  " 0 f",           " all f",         naming("f"),      "Retrieve FCE Trace Option"},
    {"-fcp -fcping",      " 0",             " all",           kNameOneAdapter,  "FC Ping"},
    {"-ctp -ctping",      " 0 oe 1",        " 0 oe",          kMissingInput,    "CT Ping"},
    {"-ftr -ftraceroute", " 0",             " 0 ds 8", "Invalid diagnostics option (flag)!", "FC Ping"},
    {"-u",                " 0 /version",    " all save f",    kNameOneAdapter,  "Firmware Preload Table Update/Save"},
    {"-sp",               " 0 save f",      " 0 x f",         kUnrecognized,    "Firmware Serdes Table Options"},
    {"-sfp",              " 0 --info config", " 0 --devaddr A1", "Device Address must be 0xA0 or 0xA2!",
     "EDC Firmware Options"},
    {"-pcl",              " all f",         " 0",             kMissingInput,    "XTB board config usage"},
    {"-fcoe",             " 0 --log --list", " 0 --log --id x", "Invalid log id (x)!", "FCoE Engine Commands (VKE9052):"},
    {"-cna",              " 0 /tlv --raw",  " 0 --tlv x",     naming("x"),      "CNA Supported Commands:"},
    {"-sd",               " 0",             " x",             naming("x"),      kListing},
    {"-pc",               " 0 /type fco",   " 0 --type x",    naming("--type"), "Adapter Personality Change Options"},
    {"-mbiv",             " 0 /crbinit",    "",               kUnrecognized,    "Display Adapter Flash Region Version Option"},
    {"-fec",              " all /enable",   " 0 --info x",    kMissingInput,    "FEC Configuration"},
    {"-bbcr",             " 0 --stats",     " 0 --enable",    kUnrecognized,    "FC bb credits query and configure"},
    {"-ss",               " all --info",    " 0 --enable x",  kUnrecognized,    "Configure Traloq option"},
    {"-xmfgoem",          " 0 /rfd 0xba f", " 0 --rfl 2B f",  naming("2B"),     "XMFG command line option"},
};
// clang-format on

TEST_F(Grammar, TakesEachCommandInEverySpelling) {
    std::size_t known = 0;
    for (const Subject* subject : subjects()) known += subject->commands.size();
    EXPECT_EQ(known, std::size(kCommands) + 1) << "all but -v have a row here";

    for (const auto& row : kCommands)
        for (const std::string& word : base::split(row.words, ' ')) {
            const std::string line = word + row.good;
            EXPECT_TRUE(takes(line) && takes(in_capitals(line))) << line << ": " << message;
            EXPECT_EQ(takes("/" + line.substr(1)), word != "-topology") << line;
            EXPECT_FALSE(takes("-" + line) || takes(line.substr(1))) << line;
        }
}

TEST_F(Grammar, ExplainsEachCommandWithoutAskingAnAdapter) {
    for (const auto& row : kCommands) {
        const std::string word = base::split(row.words, ' ').back(), page = run(word + " -h");
        EXPECT_TRUE(has_line(page, row.title)) << word << ": " << page;
        EXPECT_EQ(status, 0) << word;

        EXPECT_EQ(run(word + row.bad), row.refusal + "\n" + page) << word;
        EXPECT_EQ(status, 134) << word;

        const std::string document = run(word + row.bad + " -x");
        EXPECT_TRUE(document.rfind("<?xml") == 0 && document.ends_with("</Corvane>\n")) << document;
        EXPECT_TRUE(has_line(document, "    <ErrorMsg> " + row.refusal + " </ErrorMsg>")) << document;
        EXPECT_EQ(status, 134) << word;
    }
    EXPECT_FALSE(has_asked_an_adapter());
}

// Who names more than a command reads means something else than it would change.
TEST_F(Grammar, RefusesAChangeThatWouldReachMoreThanWasNamed) {
    installation.write("image", "x");
    const std::string image = installation.directory + "/image", log = installation.directory + "/log";
    const struct {
        std::string line;
        std::set<std::string> passes_over = {};
    } changes[] = {
        {"-p all unbind all"},
        {"-p 0 unbind " + kName, {"--66xx"}},
        {"-p all bind all"},
        {"-n all default"},
        {"-n 0 DataRate 4", {"--66xx"}},
        {"-r all f"},
        {"-gnvl all f"},
        {"-fs 0 pn 1", {"--66xx"}},
        {"-vp 0 delete all", {"--66xx"}},
        {"-fcoe 0 --loadfw " + image, {"--66xx"}},
        {"-fcoe 0 --setparam --port0 cs 1", {"--66xx"}},
        {"-xmfgoem all --nvl f"},
        {"-pc all --type fc"},
        {"-sfp all --load " + image, {"x"}},
        {"-fec all --enable", {"x y z"}},
        {"-bbcr all --enable 8"},
        {"-b all " + image, {"--66xx"}},
        {"-b 0 -op 0", {"--66xx"}},
    };
    for (const auto& [line, passes_over] : changes) {
        const std::size_t last = line.rfind(' ');
        installation.write("file", line);
        for (const std::string& sound :
             {line, "-s " + line, line + " -s -x", "-s -o " + log + " " + line, line + " -s -o " + log,
              "-brk -fc --force --prim -oxa -pr fc " + line, line + " --ports",
              line.substr(0, last) + " -s" + line.substr(last), "-f " + installation.directory + "/file 0"})
            EXPECT_TRUE(takes(sound)) << sound << ": " << message;
        for (const std::string word : {"x", "x y", "x y z", "--66xx"})
            EXPECT_EQ(takes(line + " " + word), passes_over.contains(word)) << line << " " << word;
    }
    for (const char* line :
         {"-p 0 view x", "-i all --66xx", "-fec 0 --info x y z", "-xmfgoem all --nvs f --66xx", "-e 0 view "})
        EXPECT_TRUE(takes(line)) << line << ": " << message;
    const std::string both_files = "-b all " + image + " -gnvl " + image;
    EXPECT_TRUE(takes(both_files + " --66xx")) << message;
    for (const std::string& line :
         std::initializer_list<std::string>{"-e 0 disable ", "-e 0  enable", "-fcoe 0 --setparam port0 cs 1",
                                            both_files + " --68xx", "-sfp 0 --load " + image + " --info"})
        EXPECT_FALSE(takes(line)) << line;
}

// Scripts know these statuses.
TEST_F(Grammar, ObeysTheRowsOfTheGatesFile) {
    constexpr int kMayRun = -1;
    installation.write("image", "x");
    const struct {
        std::string line, gate;
        int closed, absent;
    } cases[] = {
        {"-g", "GENERAL_INFO", 0, kMayRun},
        {"-i", "HBA_INFORMATION", 0, kMayRun},
        {"-c", "HBA_PARAMETERS", 0, kMayRun},
        {"-n 0 default", "HBA_PARAMETERS", 0, kMayRun},
        {"-t", "TARGET_LIST", 0, kMayRun},
        {"-l 0", "TARGET_LIST", 0, kMayRun},
        {"-q 0", "TARGET_LINK_SPEED", 0, 137},
        {"-p 0 view", "TARGET_PERSISTENT_BINDING", 0, 136},
        {"-m 0 view", "SELECTIVE_LUNS", 0, 136},
        {"-e 0 view", "BOOT_DEVICE_SELECTION", 136, kMayRun},
        {"-fs 0 po 1", "DRIVER_SETTINGS", kMayRun, kMayRun},
        {"-b 0 " + installation.directory + "/image", "UTILITIES", 0, 136},
        {"-b 0 save f", "UTILITIES", kMayRun, kMayRun},
        {"-a 0", "BEACON", 0, 136},
        {"-tb 0 on", "BEACON", 0, 136},
        {"-kl 0", "DIAGNOSTICS", 0, 136},
        {"-kr 0", "DIAGNOSTICS", 0, 136},
        {"-gs 0", "STATISTICS", 0, 136},
        {"-ls 0", "STATISTICS", 0, 137},
        {"-sw 192.0.2.1 -u admin -p x", "SWITCH", 0, 137},
        {"-vp 0 list all", "VIRTUAL", 136, kMayRun},
    };
    for (const auto& c : cases) {
        auto with = [&](const std::string& row) {
            ParserConfig = {};
            installation.write("menu.properties", "EMPTY=1\n" + row);
            SetAppPath(installation.directory.c_str());
            if (takes(c.line)) return kMayRun;
            EXPECT_EQ(run("-fc " + c.line), kDisabled) << c.line;
            return status;
        };
        EXPECT_EQ(with("ENABLE_" + c.gate + "=1\n"), kMayRun) << c.line;
        EXPECT_EQ(with("ENABLE_" + c.gate + "=0\n"), c.closed) << c.line;
        EXPECT_EQ(with(""), c.absent) << c.line;
    }
    EXPECT_FALSE(has_asked_an_adapter());
}

// A line for each command; "-b FILE" is the form of -b that has a gate.
std::map<std::string, std::string> line_of_each_command() {
    std::map<std::string, std::string> lines = {{"-b FILE", "-b 0 --activate 1 f"}};
    for (const auto& row : kCommands) {
        const std::string word = base::split(row.words, ' ').front();
        lines[word] = word + row.good;
    }
    return lines;
}

// An administrator reads there what a closed gate leaves open.
TEST_F(Grammar, ClosesWhatTheShippedGatesFileSays) {
    const auto share = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../share";
    const std::string shipped = base::file::read_text(share / "menu.properties").value();
    const auto lines = line_of_each_command();
    const auto columns = std::regex(R"(# (ENABLE_\w+) +(\S+( \S+)*)  +(.*))");
    const auto items = [](const std::string& text) {
        std::set<std::string> found;
        for (const std::string& item : base::split(text, ','))
            if (std::string word(base::trim(item)); word != "none") found.insert(word);
        return found;
    };
    std::size_t explained = 0, gates = 0;
    for (const std::string& text : base::split(shipped, '\n')) {
        gates += text.starts_with("ENABLE_");
        std::smatch row;
        if (!std::regex_match(text, row, columns)) continue;
        ++explained;
        const std::string key = row[1];
        EXPECT_NE(shipped.find("\n" + key + "=1\n"), std::string::npos) << key;
        for (CLParserConfig& gate : ParserConfig) gate.CL_UserValue = gate.CL_Name != key;
        std::set<std::string> closed;
        for (const auto& [name, line] : lines)
            if (!takes(line)) closed.insert(name);
        EXPECT_EQ(closed, items(row[2])) << key;
        for (const std::string& open : items(row[4]))
            EXPECT_TRUE(open == "-h" || lines.contains(open.substr(0, open.find(' '))))
                << key << ": " << open;
    }
    EXPECT_EQ(explained, gates);
}

TEST_F(Grammar, ObeysThePreferences) {
    auto setting = [](const std::string& pair) { return "Invalid FCoE parameter setting (" + pair + ")!\n"; };
    installation.write("image", "x");
    const std::string image = " " + installation.directory + "/image";
    const struct {
        std::string line, key, answer;
        int status;
    } cases[] = {
        {"-fcp 0", "hba.diagnostics.fcping", kDisabled, 136},
        {"-ctp 0", "hba.diagnostics.fcping", kDisabled, 136},
        {"-ftr 0", "hba.diagnostics.fcping", kDisabled, 136},
        {"-qos 0 info --vp all", "hba.virtual.qos", kDisabled, 136},
        {"-u 0 /version", "hba.utility.fwtable", kDisabled, 136},
        {"-sfp 0 --save f", "hba.utility.edc", kDisabled, 0},
        {"-tp", "agent.fabric.scanning", "Topology support is currently disabled!\n", 134},
        {"-tm", "host.monitor.temperature", "\n", 134},
        {"-pn 0 MP 1", "hba.nvram.program", std::string(kUnrecognized) + "\n", 134},
        {"-b 0 -rg boot" + image, "hba.utility.bootupdate", naming("boot") + "\n", 134},
        {"-b 0 -rg fw" + image, "hba.utility.fwupdate", naming("fw") + "\n", 134},
        {"-fcoe 0 --setparam --port0 RC 1", "vestra.params.retrycount", setting("RC=1"), 134},
        {"-fcoe 0 --setparam --port0 UT 1", "vestra.params.updatefwtimeout", setting("UT=1"), 134},
        {"-fcoe 0 --setparam --port0 MT 1", "vestra.params.timeout", setting("MT=1"), 134},
        {"-fcoe 0 --setparam --port0 FC 1", "vestra.params.timeout", setting("FC=1"), 134},
    };
    for (const auto& c : cases) {
        const std::string key = "node." + c.key + ".enable";
        for (const std::string& closed : {key + "=0\n", std::string()}) {
            installation.write("dravo_cna_provider.properties",
                               "node.app.core.messages.disable=1\n" + closed);
            EXPECT_TRUE(run(c.line).starts_with(c.answer)) << c.line;
            EXPECT_EQ(status, c.status) << c.line;
        }
        installation.prefer(key, 1);
        forget_preferences();
        EXPECT_TRUE(takes(c.line)) << c.line << ": " << message;
    }
    EXPECT_FALSE(has_asked_an_adapter());
}

struct Range {
    std::string names;  // name and aliases
    int least, most;
    std::string refusal = "";  // where it is not that of the whole command
};

// In the refusal "%s=%d" stands for the pair.
struct Family {
    std::string before, refusal;
    std::vector<Range> ranges;
};

// clang-format off
const Family kFamilies[] = {
    {"-n 0", "", {
        {"DataRate DR", 0, 6, "Data Rate value must be from 0-5!"},
        {"ConnectionOption CO", 0, 3, "Connection option value must be 0-3 for 1Gb HBA or 0-2 for other HBAs!"},
        {"EnableFCTape EF", 0, 1, "Enable FC Tape Support value must be 0 or 1!"},
        {"MaximumLunsPerTarget ML", 0, 256, "Maximum LUNs Per Target value must be 0,8,16,32,64,128 or 256!"},
        {"EnableHardLoopID HL", 0, 1, "Enable HardLoop ID value must be 0 or 1!"},
        {"HardLoopID HD", 0, 125, "HardLoop ID value must be 0-125!"},
        {"FrameSize FR", 512, 2048, "Frame Size value must be 512, 1024 or 2048!"},
        {"EnableLipFullLogin FL", 0, 1, "Enable Lip Full Login value must be 0 or 1!"},
        {"EnableLipReset LP", 0, 1, "Enable Lip Reset value must be 0 or 1!"},
        {"EnableTargetReset TR", 0, 1, "Enable Target Reset value must be 0 or 1!"},
        {"EnableExtendedLogging EL", 0, 1, "Enable Extended Error Logging value must be 0 or 1!"},
        {"ResetDelay RD", 0, 255, "Loop Reset Delay value must be 0-255!"},
        {"LoginRetryCount LR", 0, 255, "Login Retry Count value must be 0-255!"},
        {"LinkDownTimeout LT", 0, 240, "Link Down Time Out value must be 0-240!"},
        {"PortDownRetryCount PD", 0, 255, "Port Down Retry value must be 0-255!"},
        {"ExecutionThrottle ET", 0, 65535, "Execution Throttle value must be 1-65535!"},
        {"OperationMode OM", 0, 6, "Operation Mode value must be 0,5 or 6!"},
        {"InterruptDelayTimer ID", 0, 255, "Interrupt Delay Timer value must be 0-255!"},
        {"EnableBIOS EB", 0, 1, "Enable BIOS value must be 0 or 1!"},
        {"EnableReceiveOutOfOrderFrame EO", 0, 1, "Enable Receive Out Of Order Frame value must be 0 or 1!"},
        {"DescendingLoopIDSearch DS", 0, 1, "Descending LoopID Search value must be 0 or 1!"},
        {"EnableLR EE", 0, 1, "Enable LR value must be 0 or 1!"},
        {"EnableSelectableBoot ES", 0, 1, "EnableSelectableBoot value must be 0 or 1!"},
        {"EnableFabricAssignWWN FN", 0, 1, "EnableFabricAssignWWN value must be 0 or 1!"},
        {"EnableFabricAssignBootLun FB", 0, 1, "EnableFabricAssignBootLun value must be 0 or 1!"}}},
    {"-fcoe 0 --setparam --port1", "Invalid FCoE parameter setting (%s=%d)!", {
        {"PortSelection PS", 0, 1}, {"PortType AT", 0, 1}, {"PauseType PT", 1, 2}, {"COS CS", 0, 7},
        {"RetryCount RC", 0, 255}, {"FwUpdateTimeOut UT", 0, 65535}, {"VestraTimeOut MT", 0, 65535},
        {"PriorityPauseMask PM", 0, 7}, {"FCoEConfig FC", 0, 1}, {"FCoEConfigMin FI FN", 0, 1},
        {"FCoEConfigMax FA FX", 0, 1}, {"FCoEConfigEnable FE", 0, 1}}},
    {"-cna 0 --dcb --set", "Invalid FCoE parameter setting (%s=%d)!", {
        {"PortAccessNo PN", 0, 1}, {"DCBXEnable DE", 0, 1}, {"SANPriorityCoS SC", 0, 7}, {"FCPriorityCoS FC", 0, 7},
        {"PortPauseType PT", 0, 2}, {"PriorityTxtMode PM", 0, 1}, {"SANBandwidthPerc SP", 0, 100},
        {"SANUnusedBwToLAN SU", 0, 1}, {"LANUnusedBwToSAN LU", 0, 1}}},
    {"-cna 0 --fcf --set", "", {
        {"SelectionEnable SE", 0, 1, "Discovery enable value must be 0-1!"},
        {"VlanId VI", 0, 4095, "Invalid VLAN id value!"}}},
    {"-fs 0", "Invalid driver parameter settings!", {
        {"PersistentOnly PO", 0, 1}, {"PersistentPlusNew PN", 0, 1}, {"BindWWPN BW", 0, 1}, {"BindPortID BP", 0, 1},
        {"NewOnly NO", 0, 2}}},
    {"-kl 0 TC 0", "Invalid diagnostics option (value)!", {
        {"DataSize DS", 8, 2097152}, {"TestCount TC", 0, 65535}, {"TestIncrement TI", 0, 65535}, {"OnError OE", 0, 2},
        {"LoopbackType LT", 0, 5}}},
    {"-kr 0 TC 0", "Invalid diagnostics option (value)!", {
        {"DataSize DS", 8, 128}, {"TestCount TC", 0, 10000}, {"TestIncrement TI", 0, 10000}}},
    {"-fcp 0 TC 0", "Invalid diagnostics option (value)!", {
        {"TestCount TC", 0, 10000}, {"TestIncrement TI", 0, 10000}, {"OnError OE", 0, 2}}},
    {"-gs 0", "Invalid/unsupported value!", {{"AutoPoll AP", 0, 256}, {"SetRate SR", 5, 30}}},
    {"-ls 0", "Invalid/unsupported value!", {{"AutoPoll AP", 0, 256}, {"SetRate SR", 5, 30}}},
    {"-tm", "Invalid/unsupported value!", {
        {"AutoPoll AP", 0, 256}, {"SetRate SR", 5, 300}, {"LowAlarm LO", 0, 5}, {"HiAlarm HI", 1, 100}}},
    {"-cna 0 --mon --dce", "Invalid/unsupported value!", {
        {"AutoPoll AP", 0, 256}, {"SetRate SR", 5, 30}, {"Details DT", 0, 2}}},
    {"-pn 0", "Invalid command option (%s=%d)!", {{"MultiPort MP", 0, 1}}},
    {"-bbcr 0", kUnrecognized, {{"--enable /enable", 1, 15}}},
    {"-qos 0 --vf 1", "Invalid QoS priority value!", {{"--pri", 0, 7}}},
    {"-qos 0 info", "Invalid Virtual Fabric number!", {{"--vf", 0, 127}}},
    {"-l 0", "Invalid LUN ID!", {{"0A-0B-0C", 0, 65534}}},
};
// clang-format on

TEST_F(Grammar, TakesEachParameterUpToBothEdgesOfItsRange) {
    for (const Family& family : kFamilies)
        for (const Range& range : family.ranges)
            for (const std::string& name : base::split(range.names, ' ')) {
                auto line = [&](int value) {
                    return family.before + " " + name + " " + std::to_string(value);
                };
                EXPECT_TRUE(takes(line(range.least)) && takes(base::lower(line(range.most))))
                    << line(range.most) << ": " << message;
                const std::string& refusal = range.refusal.empty() ? family.refusal : range.refusal;
                for (int beyond : {range.least - 1, range.most + 1}) {
                    EXPECT_FALSE(takes(line(beyond))) << line(beyond);
                    EXPECT_EQ(message, base::format(refusal.c_str(), name.c_str(), beyond) + "\n")
                        << line(beyond);
                }
            }
}

TEST_F(Grammar, NeverTellsAPassword) {
    machine.only({"card5"});
    installation.prefer("node.app.core.messages.disable", 0);
    installation.prefer("node.app.messages.trace.enable", 1);
    const std::string log = machine.directory + "/debug.log", file = installation.directory + "/line";
    messagesfile = log;
    std::string told;
    testing::internal::CaptureStderr();
    for (const std::string line : {
             "-sw 192.0.2.10 -u admin -p hush",
             "-sw 192.0.2.10 -u admin -p hush -newpasswd hush2",
             "-sw 192.0.2.10 -u admin -p hush -newaddr 192.0.2.9 -netmask 255.0.0.0 -gateway 192.0.2.1",
             "-sw 192.0.2.10 -u admin -p hush-and-far-too-long-for-it",
             "-sw 192.0.2.10 -u admin hush -p",
             "-sw 192.0.2.10 -u hush -p admin",
             "-sw 192.0.2.10 -u admin -p hush -newaddr hush2",
             "-sw 192.0.2.10 -p hush",
             "-sw hush -u admin",
             "-ws 192.0.2.10 -u admin -p hush",
         }) {
        installation.write("line", line);
        told += run(line) + run(line + " -x") + run("-f " + file);
    }
    told += testing::internal::GetCapturedStderr() + base::file::read_text(log).value();
    EXPECT_NE(told.find("SecondPassParseArg"), std::string::npos) << "the log is on";
    EXPECT_EQ(told.find("hush"), std::string::npos) << told;
    cleanup();
}

}  // namespace
