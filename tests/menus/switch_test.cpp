// The switch pages, whose passwords need a terminal.
#include <poll.h>
#include <pty.h>
#include <unistd.h>

#include <filesystem>

#include "base/outside/cvsw.h"
#include "hbacli/fabric_menus.h"
#include "menus/frame/menu.h"
#include "menus/pages/fabric/pages.h"
#include "tests/support/host_with_ports.h"

namespace {

struct Answer {
    std::string_view question, typed;
};

// Runs a page on a terminal, typing each answer when its question stands there. What the screen showed.
std::string converse(int (*page)(), const std::vector<Answer>& answers) {
    int user = -1, terminal = -1;
    EXPECT_EQ(openpty(&user, &terminal, nullptr, nullptr, nullptr), 0);
    command.bMenu = true;
    std::fflush(stdout);
    const int console = dup(STDOUT_FILENO);
    dup2(terminal, STDIN_FILENO);
    dup2(terminal, STDOUT_FILENO);
    std::string screen;
    std::thread typist([&] {
        for (const auto& [question, typed] : answers) {
            for (const std::size_t seen = screen.size(); screen.find(question, seen) == screen.npos;) {
                char more[4096];
                pollfd ready = {user, POLLIN, 0};
                const ssize_t count = poll(&ready, 1, 60'000) == 1 ? read(user, more, sizeof more) : 0;
                if (count <= 0) return static_cast<void>(close(user));  // the page finds its input ended
                screen.append(more, static_cast<std::size_t>(count));
            }
            const std::string line = std::string(typed) + "\n";
            EXPECT_GT(write(user, line.data(), line.size()), 0);
        }
    });
    const int code = menus::exported_page(page);
    typist.join();
    std::fflush(stdout);
    dup2(console, STDOUT_FILENO);
    EXPECT_EQ(code, menus::kToMainMenu) << screen;
    return screen;
}

struct SwitchPagesWithTypingThread : HostWithPorts {
    SwitchPagesWithTypingThread() {
        constexpr char kSecrets[] = "secrets_cna_provider.properties";
        installation.write(kSecrets, "switch.login.password=zivuduva\n");
        std::filesystem::permissions(installation.directory + "/" + kSecrets,
                                     std::filesystem::perms::owner_read);
        machine.only({"card5"});
        port();
    }
    static Answer row(std::string_view number) { return {"Enter Selection: ", number}; }

    const Answer enter = {"to continue: ", ""}, account = {"Account Login [admin]: ", ""},
                 stored = {"Password [********]: ", ""};
};

TEST_F(SwitchPagesWithTypingThread, KeepNoAddressThatTheSwitchHasNotTold) {
    machine.fault("cvsw_swNetworkGetSettings", "", CVSW_FAILED, 1, 2);
    // clang-format off
    converse(menus::SWITCH_MENU_Display, {
        row("1"),
        row("2"), account, stored, {"Address []: ", ""}, {"Mask []: ", ""}, {"Gateway []: ", ""}, enter,
        row("2"), account, stored, {"Address []: ", ""}, {"Mask []: ", "255.255.0.0"}, {"Gateway []: ", "192.0.2.1"},
        {"Address []: ", "192.0.2.10"}, row("1"), enter, row("0")});
    // clang-format on
    EXPECT_EQ(machine.get("switch1", "address"), "192.0.2.10");
}

TEST_F(SwitchPagesWithTypingThread, AskForAnAddressOnBehalfOfAHostProgram) {
    const std::string screen = converse(
        [] { return MenuDisplaySwitchInformation() == 0 ? int{menus::kToMainMenu} : 0; },
        {{"Address: ", ""}, {"Address: ", "192.0.2.10"}, {"(admin): ", ""}, {"(********): ", ""}, enter});
    EXPECT_NE(screen.find("Operational State        : Online"), screen.npos) << screen;
}

TEST_F(SwitchPagesWithTypingThread, ChangeAddressAndPasswordAndNeverShowOne) {
    const std::string_view longest = "twenty-characters-20";
    // clang-format off
    const std::string screen = converse(menus::SWITCH_MENU_Display, {
        row("1"),
        row("2"), account, stored, {"Address [192.0.2.10]: ", ""}, {"Mask [255.255.255.0]: ", ""}, {"Gateway [192.0.2.1]: ", ""}, enter,
        row("2"), account, stored, {"Address [192.0.2.10]: ", "192.0.2.10"}, {"Mask [", ""}, {"Gateway [", ""}, {"apply the changes?", "2"},
        row("2"), account, stored, {"Address [192.0.2.10]: ", "192.0.2.300"}, {"Address [192.0.2.10]: ", "192.0.2.20"},
                  {"Mask [", ""}, {"Gateway [", ""}, row("1"), enter,
        row("3"), {"Old Password   : ", ""}, {"New Password   : ", ""}, {"New Password   : ", "one-try"}, {"Verify Password: ", "other-try"},
                  {"New Password   : ", longest}, {"Verify Password: ", longest}, row("1"), enter,
        row("1"), account, stored, enter,
        row("1"), account, {stored.question, longest}, enter,
        row("0")});
    // clang-format on

    std::size_t at = 0;
    for (const char* said :
         {"No change in IP Configuration.", "Switch IP address update complete.",
          "Current IP Address: 192.0.2.20", "must be different", "do not match", "changed successfully",
          "Login values rejected", "IP Address               : 192.0.2.20"})
        ASSERT_NE(at = screen.find(said, at), screen.npos) << said << screen;
    for (const char* password : {"zivuduva", "-try", "twenty"})
        EXPECT_EQ(screen.find(password), screen.npos) << password;
}

}  // namespace
