#include "core/board/supported_boards.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "base/file.h"
#include "core/runtime/paths.h"
#include "core/runtime/secrets.h"
#include "hbacli/commands.h"
#include "tests/support/folder.h"

TEST(SupportedBoards, AreReadAsTheFormatDefinesThem) {
    const struct {
        std::string line;
        const char *description, *supported;  // null: no board
    } cases[] = {
        {"0x0100,0x1234,KXP,Desc,TRUE\r\n", "Desc", "TRUE"},
        {"0x0100,0x1234,KXP,Desc,FALSE,TRUE", "Desc", "FALSE"},
        {"0x0100,0x1234,KXP,,TRUE,more", "TRUE", "more"},  // an empty field is passed over
        {"0x0100,0x1234,KXP,Desc,", nullptr, nullptr},
        {"0x0100,0x1234,KXP,Desc", nullptr, nullptr},
        {"0x100,0x1234,KXP,Desc,TRUE", nullptr, nullptr},
        {"0x0100,0X1234,KXP,Desc,TRUE", nullptr, nullptr},
    };
    Folder folder;
    const std::string path = folder / "boards";
    for (const auto& c : cases) {
        base::file::replace(path, base::bytes_of("x,y,z\n" + c.line));
        auto boards = BuildSubSystemListFromFile(path);
        ASSERT_TRUE(boards);
        const SupportedBoard* board = FindSubSystemInSubSystemList(*boards, 0x0100, 0x1234);
        ASSERT_EQ(board != nullptr, c.description != nullptr) << c.line;
        if (!board) continue;
        EXPECT_EQ(board->Desc, c.description);
        EXPECT_EQ(board->Supported, c.supported);
    }
    std::filesystem::remove(path);
    EXPECT_FALSE(BuildSubSystemListFromFile(path));
}

// The build writes one list in both forms.
TEST(SupportedBoards, AreTheSameWhenTheFileIsEnciphered) {
    SetAppPath((std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../share").c_str());
    const std::string& share = VTCXGetInstallationDir();
    std::string path = share + "/adapters.properties", key = read_secret("nic.description.key").value();
    auto boards = BuildSubSystemListFromEncryptedFile(path, key);
    ASSERT_TRUE(boards);
    EXPECT_EQ(boards, BuildSubSystemListFromFile(share + "/adapters_cna_provider.properties"));
    for (const char* wrong : {"another key", ""})
        EXPECT_FALSE(BuildSubSystemListFromEncryptedFile(path, wrong)) << wrong;
}
