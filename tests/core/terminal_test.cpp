// Whose keys a command may take.
#include "core/runtime/terminal.h"

#include <gtest/gtest.h>

#include "tests/support/child.h"
#include "tests/support/keyboard.h"

namespace {

// Of a terminal that has a shell, or of one that has none, as in a rescue system.
TEST(Terminal, KeysAreTakenInFrontOrWhereNoShellWaitsForThem) {
    int keys = -1, terminal = -1;
    if (openpty(&keys, &terminal, nullptr, nullptr, nullptr) != 0) GTEST_SKIP() << "no /dev/pts here";
    ASSERT_EQ(write(keys, "\n", 1), 1);
    auto in_own_session = [&](bool in_front, const std::function<int(Child&)>& work) {
        return [&, in_front, work](Child& self) {
            setsid();
            dup2(terminal, STDIN_FILENO);
            if (in_front) ioctl(STDIN_FILENO, TIOCSCTTY, 0);
            return work(self);
        };
    };
    auto sees_key = [](Child&) { return int{kbhit()}; };
    EXPECT_EQ(Child(in_own_session(true, sees_key)).result(), 1);
    EXPECT_EQ(Child(in_own_session(false, sees_key)).result(), 1);
    const Child shell(in_own_session(true, [](Child& self) {
        self.ready();
        return Child::stay();
    }));
    ASSERT_TRUE(shell.wait_until_ready());
    EXPECT_EQ(Child(in_own_session(false, sees_key)).result(), 0);
}

}  // namespace
