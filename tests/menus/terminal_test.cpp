// The menus of the built program on a pseudo-terminal, where nothing can be typed ahead of its prompt.
#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <utmp.h>

#include <filesystem>

#include "tests/support/child.h"
#include "tests/support/machine.h"

namespace {

constexpr char kPrompt[] = "Enter Selection: ";

struct MenusOnATerminal : testing::Test {
    void SetUp() override {
        if (openpty(&keyboard, &terminal, nullptr, nullptr, nullptr) != 0)
            GTEST_SKIP() << "this machine has no /dev/pts";
        machine.only({"card4"});
        const auto path = std::filesystem::read_symlink("/proc/self/exe").replace_filename("tsxadm");
        program.emplace([&](Child&) {
            setenv("CVSIM_DIR", machine.directory.c_str(), 1);
            login_tty(terminal);
            return execl(path.c_str(), "tsxadm", nullptr);
        });
    }

    // Waits until the text stands on the screen; the result is what came before it.
    std::string see(const std::string& text) {
        while (unread.find(text) == std::string::npos) {
            pollfd screen = {keyboard, POLLIN, 0};
            char more[4096];
            const ssize_t size = poll(&screen, 1, 100'000) == 1 ? read(keyboard, more, sizeof more) : 0;
            if (size <= 0) throw std::runtime_error("never shown: " + text + "\nbut: " + unread);
            unread.append(more, static_cast<std::size_t>(size));
        }
        const std::string before = unread.substr(0, unread.find(text));
        unread.erase(0, before.size() + text.size());
        return before;
    }
    void type(const std::string& keys) const { std::ignore = write(keyboard, keys.data(), keys.size()); }
    void choose(std::initializer_list<int> rows) {
        for (const int row : rows) {
            see(kPrompt);
            type(std::to_string(row) + "\n");
        }
    }
    void start_endless_monitor() {
        choose({13, 2, 1, 3, 1, 6, 2, 1});
        see("Trans Word");
    }
    int end_of_program() {  // which may have more to write
        auto drain = std::jthread([this](const std::stop_token& stop) {
            char rest[4096];
            for (pollfd screen = {keyboard, POLLIN, 0}; !stop.stop_requested();)
                if (poll(&screen, 1, 20) == 1) std::ignore = read(keyboard, rest, sizeof rest);
        });
        return program->result();
    }
    bool takes_lines_with_echo() const {
        termios mode{};
        return tcgetattr(terminal, &mode) == 0 && mode.c_lflag & ICANON && mode.c_lflag & ECHO;
    }

    Machine machine;
    int keyboard = -1, terminal = -1;
    std::optional<Child> program;
    std::string unread;
};

TEST_F(MenusOnATerminal, AMonitorThreadEndsOnItsKeyAndExitGivesTheTerminalBack) {
    start_endless_monitor();
    type("\n");
    see("Press <Enter> to continue: ");
    type("\n");
    choose({0, 17});
    EXPECT_EQ(end_of_program(), 0);
    EXPECT_TRUE(takes_lines_with_echo());
}

TEST_F(MenusOnATerminal, ControlCInAMonitorThreadGivesTheTerminalBack) {
    start_endless_monitor();
    type("\x03");
    EXPECT_EQ(end_of_program(), 0);
    EXPECT_TRUE(takes_lines_with_echo());
}

}  // namespace
