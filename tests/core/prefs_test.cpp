#include "core/runtime/prefs.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/resource.h>

#include <cstring>
#include <filesystem>

#include "base/file.h"
#include "base/host.h"
#include "base/preferences.h"
#include "core/runtime/gates.h"
#include "core/runtime/secrets.h"
#include "core/runtime/trace_file.h"
#include "hbacli/commands.h"
#include "hbacli/preferences.h"
#include "hbacli/runtime.h"
#include "tests/support/folder.h"

namespace {
namespace fs = std::filesystem;

struct Preferences : testing::Test {
    std::string write(const char* name, std::string_view text) const {
        std::string path = directory + "/" + name;
        EXPECT_TRUE(base::file::replace(path, base::bytes_of(text)));
        return path;
    }
    Folder folder;
    const std::string directory = folder.path;
};
using Gates = Preferences;
}  // namespace

TEST_F(Preferences, AreReadAsTheFormatDefinesThem) {
    const std::string piece(507, 'x');  // "abc=" and this fill one piece of a line
    struct {
        std::string text;
        const char* key;
        std::optional<std::string> value;
    } cases[] = {
        {"a=b\nb=c\n", "b", "c"},
        {"k=1\nk=2\n", "k", "1"},
        {"k=\nk=2\n", "k", std::nullopt},
        {"k = v\n", "k", std::nullopt},
        {"k = v\n", "k ", " v"},
        {"k=v=w\n", "k", "v"},
        {"==k==v", "k", "v"},
        {"K=v\n", "k", std::nullopt},
        {"abc=" + piece + "def=g\n", "def", "g"},
        {std::string("\0\xff=\0k=junk\nk=v", 15), "k", "v"},
        {"", "", std::nullopt},
    };
    for (const auto& c : cases) {
        std::string path = write("p", c.text);
        EXPECT_EQ(read_preference(path, c.key), c.value) << c.text;
        const base::Preferences preferences(c.text);
        const std::string* value = preferences.find(c.key);
        EXPECT_EQ(value ? std::optional(*value) : std::nullopt, c.value) << c.text;
    }
    EXPECT_EQ(read_preference(directory + "/none", "k"), std::nullopt);
    EXPECT_EQ(read_preference(directory, "k"), std::nullopt);
}

TEST_F(Preferences, ARewriteKeepsEveryOtherLine) {
    struct {
        std::string_view before;
        bool replace;
        std::string_view after;
    } cases[] = {
        {"a=1\nk=old=x\n#z", true, "a=1\nk=new\n#z"},
        {"a=1\nk=old=x\n#z", false, "a=1\nk=old\n#z"},
        {"a=1\nkk=2", true, "a=1\nkk=2\nk=new\n"},
        {"", false, "k=new\n"},
    };
    for (const auto& c : cases) {
        std::string path = write("p", c.before);
        EXPECT_EQ(VTCXPrefSetProperty(path, "k", "new", c.replace), 0);
        EXPECT_EQ(base::file::read_text(path), c.after) << c.before;
        EXPECT_EQ(read_preference(path, "k"),
                  c.replace || c.before.find("k=old") == c.before.npos ? "new" : "old");
    }
    EXPECT_EQ(VTCXPrefSetProperty(directory + "/new", "k", "v"), 0);
    EXPECT_EQ(VTCXPrefSetProperty(directory + "/no/such", "k", "v"), 1);
}

TEST_F(Preferences, AnOpenFileIsChangedInPlace) {
    for (int mode : {1, 5}) {  // the second appends
        std::string path = write("p", "a=1\nk=old\nb=2\n");
        std::FILE* file = VTCXOpenPreferenceFile(path.c_str(), mode);
        EXPECT_EQ(PrefSetProperty(file, "k", "longer than before"), 0);
        EXPECT_EQ(PrefSetProperty(file, "k", "new"), 0);
        EXPECT_STREQ(PrefGetProperty(file, "k"), "new");
        EXPECT_EQ(PrefClosePreferenceFile(file), 0);
        EXPECT_EQ(base::file::read_text(path), "a=1\nk=new\nb=2\n") << mode;
    }
}

TEST_F(Preferences, AFullDiskLeavesTheOldFile) {
    const std::string old = "a=" + std::string(400, '1') + "\n", longer(500, '2');
    std::string path = write("p", old);
    std::FILE* file = VTCXOpenPreferenceFile(path.c_str(), 1);
    signal(SIGXFSZ, SIG_IGN);
    rlimit before{}, full{old.size(), RLIM_INFINITY};
    getrlimit(RLIMIT_FSIZE, &before);
    setrlimit(RLIMIT_FSIZE, &full);
    int result = VTCXPrefSetProperty(path, "a", longer);
    int in_place = PrefSetProperty(file, "a", longer.c_str());
    setrlimit(RLIMIT_FSIZE, &before);
    PrefClosePreferenceFile(file);
    EXPECT_EQ(result, 3);
    EXPECT_EQ(in_place, -1);
    EXPECT_EQ(base::file::read_text(path), old);
    EXPECT_EQ(std::distance(fs::directory_iterator(directory), {}), 1);
}

TEST_F(Preferences, AChangedFileIsReadAgain) {
    write("dravo_cna_provider.properties", "n=7x\nnode.app.diag.ascii.abortkey=\xc3\xa4q\n");
    write("adapters_cna_provider.properties", "");
    SetAppPath(directory.c_str());
    EXPECT_EQ(VTCXPreferenceGetKeyValue("n"), 7);
    EXPECT_EQ(GetAsciiAbortConfigKey(), 'q');
    write("dravo_cna_provider.properties", "n=-8\nnode.app.diag.ascii.abortkey=cr\n");
    EXPECT_EQ(VTCXPreferenceGetKeyValue("n"), -8);
    EXPECT_EQ(GetAsciiAbortConfigKey(), 10);
    EXPECT_EQ(VTCXPreferenceGetKeyValue("none"), 0);
}

TEST_F(Preferences, ATraceFileCarriesItsTime) {
    write("adapters_cna_provider.properties", "");
    SetAppPath(directory.c_str());
    const struct {
        const char *wanted, *before, *behind;
    } cases[] = {{"cli", "cli.", ".log"}, {"a.b.txt", "a.b.", ".txt"}, {".log", ".", ".log"}};
    for (const auto& c : cases) {
        std::string traces = directory + "/traces/";
        fs::create_directory(traces);
        write("dravo_cna_provider.properties", "node.app.messages.trace.file=" + traces + c.wanted + "\n");
        EXPECT_EQ(SetAppTraceFileName(), 0);
        EXPECT_EQ(VTCXInitializeTraceFile("w"), 0);
        VTCXUnInitializeTraceFile();
        std::string name = fs::directory_iterator(traces)->path().filename();
        EXPECT_TRUE(name.starts_with(c.before) && name.ends_with(c.behind)) << name;
        EXPECT_EQ(name.size(), std::strlen(c.before) + 14 + std::strlen(c.behind)) << name;
        fs::remove_all(traces);
    }
    write("dravo_cna_provider.properties", "node.app.messages.trace.file=\n");
    EXPECT_EQ(SetAppTraceFileName(), -1);
}

TEST_F(Preferences, SecretsAreRefusedWhenOthersCanReadThem) {
    write("adapters_cna_provider.properties", "");
    std::string path = write("secrets_cna_provider.properties", "login=pass\nempty=\n");
    SetAppPath(directory.c_str());
    EXPECT_EQ(read_secret("login"), std::nullopt);
    fs::permissions(path, fs::perms::owner_read);
    EXPECT_EQ(read_secret("login"), "pass");
    EXPECT_EQ(read_secret("empty"), std::nullopt);
}

// The installation directory is looked for where anybody may have put its files.
TEST_F(Preferences, OnlyOurOwnFilesMakeAnInstallation) {
    fs::path before = fs::current_path();
    std::string adapters = write("adapters_cna_provider.properties", "");
    fs::current_path(directory);
    write("dravo_cna_provider.properties", "k=1\n");
    fs::permissions(write("menu.properties", "\nA=1\nB=1\n"), fs::perms::all);
    SetAppPath("/nowhere");
    EXPECT_EQ(VTCXGetInstallationDir(), fs::current_path().string());
    EXPECT_EQ(VTCXPreferenceGetKeyValue("k"), 1);
    EXPECT_EQ(GetCommandLineOptionStatus("B"), -1);
    fs::create_directories("nvramdefs/default");
    const std::string definition = write("nvramdefs/default/nvram66.dat", "as shipped");
    EXPECT_EQ(installed_folder("nvramdefs"), fs::current_path() / "nvramdefs");
    fs::permissions(definition, fs::perms::others_write, fs::perm_options::add);
    EXPECT_EQ(installed_folder("nvramdefs"),
              base::host::path("/opt/Corvane_Corporation/TessarocCLI/nvramdefs"));
    fs::permissions(adapters, fs::perms::others_write, fs::perm_options::add);
    SetAppPath("/nowhere");
    EXPECT_NE(VTCXGetInstallationDir(), fs::current_path().string());
    fs::current_path(before);
}

TEST_F(Gates, AreReadAsTheFormatDefinesThem) {
    struct {
        const char* line;
        int value;
    } cases[] = {
        {"ENABLE_X=0", 0},     {"enable_x=1", 1},    {"ENABLE_X\t0", 0},
        {"ENABLE_X=1=0\r", 0}, {"ENABLE_X = 0", -1}, {" ENABLE_X=0", -1},
        {" ; ENABLE_X=0", -1}, {"#ENABLE_X=0", -1},  {"=\n\t=\nENABLE_X=1", 1},
    };
    for (const auto& c : cases) {
        ParserConfig = {};
        BuildAndParseMenuConfigFile(write("menu", std::string("\nFIRST=0\n\n") + c.line));
        EXPECT_EQ(GetCommandLineOptionStatus("ENABLE_X"), c.value) << c.line;
        EXPECT_EQ(GetCommandLineOptionStatus("FIRST"), -1);
    }
}

TEST_F(Gates, LinesBeyondTheTableAreLeftOut) {
    std::string text;
    for (int i = 0; i < 100; i++) text += "GATE" + std::to_string(i) + "=1\n";
    EXPECT_EQ(BuildAndParseMenuConfigFile(write("menu", text)), 61);
    EXPECT_EQ(GetCommandLineOptionStatus("GATE59"), 1);
    EXPECT_EQ(GetCommandLineOptionStatus("GATE60"), -1);
    EXPECT_EQ(BuildAndParseMenuConfigFile(directory + "/none"), -1);
    EXPECT_EQ(GetCommandLineOptionStatus("GATE1"), 1);
}
