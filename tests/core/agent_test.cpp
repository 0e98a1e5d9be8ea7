// Services for a management agent, as it calls them.
#include <crypt.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "base/file.h"
#include "base/host.h"
#include "core/runtime/secrets.h"
#include "hbacli/agent.h"
#include "hbacli/commands.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

namespace fs = std::filesystem;

void write(const fs::path& file, const std::string& text, u32 mode = 0644) {
    fs::create_directories(file.parent_path());
    ASSERT_TRUE(base::file::replace(file, base::bytes_of(text), mode));
}

struct Agent : testing::Test {
    void keep_secret(const std::string& line) {
        write(installed.directory + "/secrets_cna_provider.properties", line + "\n", 0600);
    }

    // A package of empty files, but for one that tells a version.
    void pack(const std::string& name, const std::string& file) {
        write(driver / "stage" / file, "Installer 1\nFC Driver Version: 8.03.00\n");
        base::host::run_on_system({"tar", "-czf", driver / name, "-C", driver / "stage", "."});
        fs::remove_all(driver / "stage");
    }
    std::string ask(int (*call)(const char*, const char*, char*), const char* package) {
        char out[256] = "unchanged";
        testing::internal::CaptureStdout();
        const int status = call(installed.directory.c_str(), package, out);
        testing::internal::GetCapturedStdout();
        return status == 0 ? out : "failed";
    }

    Machine machine;
    const Installation installed{machine.directory};
    const fs::path driver = installed.directory + "/driver";
};

TEST_F(Agent, EnciphersTextsWithTheInstallationsKey) {
    char hex[64] = {}, plain[32] = {};
    EXPECT_EQ(CoreEncryptHexBuffer(hex, "text"), -1) << "without a key";
    keep_secret("core.hex.cipher.key=abcdefghijklmnopqrstuvwxyz");
    ASSERT_EQ(CoreEncryptHexBuffer(hex, "BLOWFISH"), 0);
    EXPECT_STREQ(hex, "324ED0FEF413A203");  // the cipher's published example
    ASSERT_EQ(CoreEncryptHexBuffer(hex, "abcdefghi"), 0);
    EXPECT_EQ(CoreDecryptHexBuffer(plain, hex, 32), 0);
    EXPECT_STREQ(plain, "abcdefghi");
    EXPECT_EQ(CoreDecryptHexBuffer(plain, "no hex digits at all", 20), -1);
    EXPECT_EQ(CoreEncryptHexBuffer(hex, ""), -1);
}

TEST_F(Agent, KeepsSecretsWithAnyCharacterInThem) {
    SetAppPath(installed.directory.c_str());
    keep_secret("first=1\nswitch.login.password=pa=ss==\nempty=");
    EXPECT_EQ(read_secret("switch.login.password"), "pa=ss==");
    EXPECT_EQ(read_secret("first"), "1");
    for (const char* key : {"empty", "switch", "absent"}) EXPECT_EQ(read_secret(key), std::nullopt);
}

TEST_F(Agent, AdmitsRootAndTheMembersOfTwoGroups) {
    keep_secret("core.crypt.salt=cv");
    std::string shadow = "open::1::::::\nlocked:*:1::::::\n";
    for (const char* user : {"root", "ann", "bob", "eve"})
        shadow += user + (":" + std::string(crypt("right", "$6$salt"))) + ":1::::::\n";
    write(base::host::path("/etc/shadow"), shadow);
    write(base::host::path("/etc/group"), "root:x:0:bob\nadm:x:4:open,locked,ann\n");
    const struct {
        const char *user, *password;
        int result;
    } cases[] = {{"root", "right", 0}, {"ann", "right", 0}, {"bob", "right", 0}, {"eve", "right", -1},
                 {"ann", "wrong", -1}, {"open", "", -1},    {"locked", "*", -1}, {"nobody", "right", -1}};
    for (const auto& c : cases) EXPECT_EQ(OSSValidateSystemUser(c.user, c.password), c.result) << c.user;
}

TEST_F(Agent, ReadsThreeKindsOfDriverPackage) {
    pack("a.tgz", "cvafc-linux-8.02.23-1-install/README");
    EXPECT_EQ(ask(OSSGetDriverVersion, "a.tgz"), "8.02.23-1");
    EXPECT_EQ(ask(OSSGetDriverDirName, "a.tgz"), "cvafc-linux-8.02.23-1-install");
    EXPECT_EQ(ask(OSSGetDriverVersion, "missing.tgz"), "failed") << "not the version of the one before";

    std::ofstream(driver / "a.tgz", std::ios::app)
        << "signature";  // tar complains of it, and unpacks the rest
    EXPECT_EQ(ask(OSSGetDriverVersion, "a.tgz"), "8.02.23-1");

    pack("b.tgz", "Corvane-Inbox-Driver-Installer/driver_version");
    EXPECT_EQ(ask(OSSGetDriverVersion, "b.tgz"), " 8.03.00");
    EXPECT_EQ(ask(OSSGetDriverDirName, "b.tgz"), "Corvane-Inbox-Driver-Installer");
    pack("silent.tgz", "Corvane-Inbox-Driver-Installer/README");
    EXPECT_EQ(ask(OSSGetDriverVersion, "silent.tgz"), "failed");

    pack("c.tar.gz", "c/kesh_cva2x00-8.01.07-3.rhel4.rpm");
    EXPECT_EQ(ask(OSSGetDriverVersion, "c.tar.gz"), "failed");
    EXPECT_EQ(ask(OSSGetDriverVersionKESH, "c.tar.gz"), "8.01.07-3");
    EXPECT_EQ(ask(OSSGetDriverDirName, "c.tar.gz"), "unchanged");

    machine.forget_calls();
    EXPECT_EQ(ask(OSSGetDriverVersion, "../driver/b.tgz"), "failed");
    EXPECT_TRUE(machine.calls("run").empty());
}

}  // namespace
