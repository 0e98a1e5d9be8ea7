#include "core/runtime/prompt.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <pty.h>
#include <termios.h>
#include <unistd.h>

#include <functional>
#include <thread>

#include "core/runtime/command.h"
#include "core/runtime/per_command.h"
#include "core/runtime/terminal.h"
#include "hbacli/runtime.h"

namespace {
// Standard input of the test: a pipe that ends behind the text, or a terminal at which it is typed.
class Input {
  public:
    explicit Input(std::string_view text) {
        int ends[2];
        EXPECT_EQ(pipe(ends), 0);
        EXPECT_EQ(write(ends[1], text.data(), text.size()), static_cast<ssize_t>(text.size()));
        close(ends[1]);
        take(ends[0]);
    }
    Input() {
        int terminal;
        if (openpty(&keyboard_, &terminal, nullptr, nullptr, nullptr) == 0) take(terminal);
    }
    ~Input() {
        dup2(before_, STDIN_FILENO);
        close(before_);
        if (keyboard_ >= 0) close(keyboard_);
    }

    // Types when the prompt reads single keys: what was typed before is dropped.
    std::thread type(std::string keys) {
        return std::thread([this, keys] {
            while (mode().c_lflag & ICANON) std::this_thread::yield();
            EXPECT_EQ(write(keyboard_, keys.data(), keys.size()), static_cast<ssize_t>(keys.size()));
        });
    }
    void type_ahead(std::string_view lines) {
        EXPECT_EQ(write(keyboard_, lines.data(), lines.size()), static_cast<ssize_t>(lines.size()));
    }
    bool has_keyboard() const { return keyboard_ >= 0; }
    termios mode() const {
        termios now{};
        tcgetattr(keyboard_, &now);
        return now;
    }
    std::string shown() {
        char text[256];
        fcntl(keyboard_, F_SETFL, O_NONBLOCK);
        ssize_t size = read(keyboard_, text, sizeof text);
        return {text, static_cast<std::size_t>(std::max<ssize_t>(size, 0))};
    }

  private:
    void take(int descriptor) {
        command.bMenu = true;  // only the menus read any input
        dup2(descriptor, STDIN_FILENO);
        close(descriptor);
    }
    int before_ = dup(STDIN_FILENO), keyboard_ = -1;
};

struct Answer {
    int result;
    double value;
    bool operator==(const Answer&) const = default;
};
void PrintTo(const Answer& answer, std::ostream* out) { *out << answer.result << " with " << answer.value; }
}  // namespace

TEST(Prompt, RefusesWhatIsNoNumberOrTooLong) {
    std::function<Answer()> menu = [] {
        int value = 99;
        int result = DKMO_GetMenuUserInput(value);
        return Answer{result, double(value)};
    };
    std::function<Answer()> number = [] {
        int value = 99;
        int result = DKMO_GetDefaultMenuUserInput(value, 5, 4);
        return Answer{result, double(value)};
    };
    std::function<Answer()> large = [] {
        int value = 99;
        int result = DKMO_GetDefaultMenuUserInput(value, 5, 20);
        return Answer{result, double(value)};
    };
    std::function<Answer()> hex = [] {
        i64 value = 99;
        int result = DKMO_GetDefaultMenuUserHexInput(value, 0, 9);
        return Answer{result, double(value)};
    };
    std::function<Answer()> decimal = [] {
        float value = 99;
        int result = DKMO_GetDefaultMenuUserInputFloat(value, 1.5f, 8);
        return Answer{result, double(value)};
    };
    struct {
        const std::function<Answer()>& ask;
        std::string typed;
        Answer answer;
    } cases[] = {
        {menu, "12\n", {0, 12}},
        {menu, "1234\n", {-1, -1}},
        {menu, "1a\n", {-1, -1}},
        {menu, "\n", {0, -1}},
        {menu, "", {-1, -1}},
        {menu, "7", {0, 7}},
        {menu, std::string(600, '1') + "\n", {-1, -1}},
        {number, "0007\n", {0, 7}},
        {number, "12345\n", {-1, -1}},
        {number, "\n", {0, 5}},
        {number, "-1\n", {-1, -1}},
        {number, "", {-1, -1}},
        {large, "2147483648\n", {-1, -1}},
        {large, "99999999999999999999\n", {-1, -1}},
        {hex, "1F\n", {0, 31}},
        {hex, "FFFFFFFF\n", {0, 4294967295.0}},
        {hex, "0\n", {-1, -1}},
        {hex, "\n", {0, 0}},
        {hex, "0x1\n", {-1, -1}},
        {decimal, "2.5\n", {0, 2.5}},
        {decimal, "2..5\n", {-1, -1}},
        {decimal, "\n", {-3, 1.5}},
    };
    for (const auto& c : cases) {
        Input input(c.typed);
        EXPECT_EQ(c.ask(), c.answer) << c.typed;
    }
}

TEST(Prompt, KeepsTheOldTextWhenTheNewOneDoesNotFit) {
    std::vector<int> values;
    auto list = [&](const char* typed) {
        Input input(typed);
        return DKMO_GetMultipleMenuUserInput(values, 4);
    };
    EXPECT_EQ(list("1, 3 5\n"), 3);
    EXPECT_EQ(values, (std::vector{1, 3, 5}));
    EXPECT_EQ(list("1 2 3 4 5 6\n"), 4);
    for (const char* refused : {"1,2000\n", "1 -2\n", "\n", ""}) EXPECT_EQ(list(refused), -1) << refused;

    struct {
        const char* typed;
        int result;
        const char* text;
    } cases[] = {
        {"\"my file\".txt\n", 0, "my file.txt"}, {"ab\tc\n", 0, "ab"}, {"\n", -2, "old"},
        {"12345678901234\n", -1, "old"},         {"", -1, "old"},
    };
    for (const auto& c : cases) {
        Input input(c.typed);
        std::string text = "old";
        EXPECT_EQ(DKMO_GetDefaultString(text, 14, ""), c.result) << c.typed;
        EXPECT_EQ(text, c.text);
    }
}

TEST(PromptWithTypingThread, KeysAreMaskedAndTheTerminalIsGivenBack) {
    Input input;
    if (!input.has_keyboard()) GTEST_SKIP() << "this machine has no /dev/pts";
    termios before = input.mode();
    std::thread keys = input.type(
        "a\bb\x01\x7F"
        "cde\n");
    testing::internal::CaptureStdout();
    EXPECT_EQ(getUserName(4), "cde");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "*\b \b*\b \b***\n\n");
    keys.join();

    std::string text = "old";
    keys = input.type("ab\bc\n");
    EXPECT_EQ(DKMO_GetPasswordString(text, 10, ""), 0);
    EXPECT_EQ(text, "ac");
    keys.join();

    keys = input.type("1x011\n");
    testing::internal::CaptureStdout();
    EXPECT_EQ(DKMO_GetBinaryString(text, 64), 0);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "0[x] 1[ ] 2[x] 3[x] \n");
    EXPECT_EQ(text, "00001101");
    keys.join();

    keys = input.type("x\n");
    EXPECT_EQ(DKMO_GetBinaryString(text, 64), -2) << "eight zeros would be saved";
    keys.join();

    EXPECT_EQ(input.shown(), "");
    EXPECT_EQ(input.mode().c_lflag, before.c_lflag);
}

TEST(Terminal, WithoutOneNothingWaitsForEver) {
    Input input("k");
    EXPECT_EQ(get_terminfo(), -1);
    EXPECT_TRUE(kbhit());
    EXPECT_EQ(kb_getc(), 'k');
    EXPECT_FALSE(kbhit());
    EXPECT_EQ(GetPassword(10), std::nullopt);
    EXPECT_TRUE(input_ended());
    reset_command_state();
    EXPECT_FALSE(input_ended()) << "the next command may have another input";
}

TEST(Prompt, ThePauseOfAPageKeepsWhatWasTypedAhead) {
    Input input;
    if (!input.has_keyboard()) GTEST_SKIP() << "this machine has no /dev/pts";
    input.type_ahead("\n7\n\n8\n");
    DKMO_GetEnterKeystroke();
    ASSERT_TRUE(kbhit());
    int choice = 0;
    DKMO_GetMenuUserInput(choice);
    EXPECT_EQ(choice, 7);
    GetEnterKeystroke();
    EXPECT_FALSE(kbhit());
}
