#include "core/runtime/prompt.h"

#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "base/text.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/secrets.h"
#include "core/runtime/terminal.h"

namespace {
constexpr std::size_t kLongestText = 512;
constexpr char kErase[] = "\b\x7F";  // terminals send either

struct Line {
    std::string text;       // its first characters
    std::size_t typed = 0;  // all of them
};

// Nothing at end of input; a last line may lack its line end.
std::optional<Line> read_line() {
    Line line;
    for (;;) {
        std::optional<char> key = read_character();
        if (!key && line.typed == 0) return std::nullopt;
        if (!key || *key == '\n') return line;
        if (line.typed++ < kLongestText) line.text += *key;
    }
}

bool is_control(char c) { return std::iscntrl(static_cast<unsigned char>(c)) != 0; }

enum class Answer { Taken, Empty, Refused };

// A line of characters that `allowed` admits. Zeros in front count only up to the second.
Answer read_number(std::string& text, std::size_t limit, bool (*allowed)(char)) {
    std::optional<Line> line = read_line();
    if (!line) return Answer::Refused;
    text = line->text;
    if (line->typed == 0) return Answer::Empty;
    std::size_t zeros = std::min(text.find_first_not_of('0'), text.size());
    std::size_t counted = line->typed - (zeros > 2 ? zeros - 2 : 0);
    for (char c : text)
        if (!allowed(c)) {
            VTCXLogMessage(kDebug, "Character %c not a digit.\n", c);
            return Answer::Refused;
        }
    return line->typed > kLongestText || counted >= limit ? Answer::Refused : Answer::Taken;
}

template <typename Number>
int read_whole_number(Number& value, Number unchanged, Number least, std::size_t limit, int radix) {
    std::string text;
    Answer answer = read_number(
        text, limit, radix == 16 ? [](char c) { return base::hex_digit(c) >= 0; } : base::is_digit);
    value = answer == Answer::Empty ? unchanged : -1;
    if (answer == Answer::Empty) return 0;
    std::optional<u64> number = base::parse_number(text, radix);
    if (answer == Answer::Refused || !number || !std::in_range<Number>(*number) ||
        static_cast<Number>(*number) < least)
        return -1;
    value = static_cast<Number>(*number);
    return 0;
}

std::string cleaned(std::string text, bool drop_quotes) {
    if (drop_quotes) std::erase(text, '"');
    text.erase(std::find_if(text.begin(), text.end(), is_control), text.end());
    return text;
}

int nothing_typed(const char* logged) {
    if (logged) VTCXLogMessage(kDebug, "%s", logged);
    return -2;
}
constexpr char kUseDefault[] = "Nothing entered - use default.\n";

int read_text(std::string& text, std::size_t size, bool drop_quotes, const char* when_empty = nullptr) {
    if (size > kLongestText) return -1;
    std::optional<Line> line = read_line();
    if (!line || line->typed >= size) return -1;
    if (line->typed == 0) return nothing_typed(when_empty);
    text = cleaned(line->text, drop_quotes);
    return 0;
}

// A text shown as stars; keys beyond the size are ignored.
std::optional<std::string> read_masked(std::size_t size) {
    std::string text;
    SingleKeys keys;
    for (;;) {
        std::optional<char> key = keys.next();
        if (!key) return std::nullopt;
        if (*key == '\n') return text;
        if (std::string_view(kErase).find(*key) != std::string_view::npos) {
            if (text.empty()) continue;
            text.pop_back();
            dkmoDiagnosticsPrint("\b \b");
        } else if (*key >= ' ' && *key <= '~' && text.size() + 1 < size) {
            text += *key;
            dkmoDiagnosticsPrint("*");
        }
    }
}
}  // namespace

int DKMO_GetMenuUserInput(int& value) { return DKMO_GetLimitedMenuUserInput(value, 4); }

int DKMO_GetLimitedMenuUserInput(int& value, std::size_t limit) {
    value = -1;
    std::optional<Line> line = read_line();
    if (!line) return -1;
    if (line->typed == 0) return 0;
    int errors = 0;
    for (char c : line->text) {
        errors += !base::is_digit(c);
        if (base::is_digit(c))
            VTCXLogMessage(kDebug, "Got character=%c (0x%x)", c, c);
        else
            VTCXLogMessage(kDebug, "Character %c not a digit!", c);
    }
    std::optional<u64> number = base::parse_number(line->text);
    if (line->typed >= limit || !number || *number > INT_MAX) {
        VTCXLogMessage(kDebug, "DKMO_GetLimitedMenuUserInput: i=%zu errorsInString=%d", line->typed, errors);
        return -1;
    }
    value = static_cast<int>(*number);
    VTCXLogMessage(kDebug, "Return InputValue=%d", value);
    return 0;
}

int DKMO_GetDefaultMenuUserInput(int& value, int unchanged, std::size_t limit) {
    return read_whole_number(value, unchanged, 0, limit, 10);
}

int DKMO_GetDefaultMenuUserHexInput(i64& value, i64 unchanged, std::size_t limit) {
    return read_whole_number(value, unchanged, i64{1}, limit, 16);
}

int DKMO_GetDefaultMenuUserInputFloat(float& value, float unchanged, std::size_t limit) {
    std::string text;
    Answer answer = read_number(text, limit, [](char c) { return base::is_digit(c) || c == '.'; });
    value = answer == Answer::Empty ? unchanged : -1.0f;
    if (answer == Answer::Empty) {
        VTCXLogMessage(kDebug, "Use current value %01.02f", value);
        return -3;
    }
    bool has_two_points = std::count(text.begin(), text.end(), '.') > 1;
    if (has_two_points) VTCXLogMessage(kDebug, "Found more than 1 character '%c'.\n", '.');
    if (answer == Answer::Refused || has_two_points) return -1;
    value = 0;  // for a point alone
    std::from_chars(text.data(), text.data() + text.size(), value);
    return 0;
}

int DKMO_GetMultipleMenuUserInput(std::vector<int>& values, std::size_t most) {
    values.clear();
    std::optional<Line> line = read_line();
    if (!line || line->typed == 0) return -1;
    if (line->typed > kLongestText) {
        dkmoPrint("Too many arguments for the number of devices in this system!\n");
        return -1;
    }
    for (std::string_view part : base::tokens(line->text, " ,")) {
        if (values.size() == most) break;
        int number = std::atoi(std::string(part).c_str());
        if (part.size() > 3 || number < 0) {
            VTCXLogMessage(kDebug,
                           part.size() > 3 ? "Bad argument!  Too long!\n" : "Bad argument!  Non numeric!\n");
            return -1;
        }
        VTCXLogMessage(kDebug, "numeric value:  %d\n", number);
        values.push_back(number);
    }
    return static_cast<int>(values.size());
}

int DKMO_GetFilename(std::string& text, std::size_t size) {
    text.clear();
    std::fputs("Enter a file name or Hit <Enter> to abort: ", stdout);
    return read_text(text, size, true, "DKMO_GetFilename: no input.\n\n");
}

int DKMO_GetStandardUserInput(std::string& text, std::size_t size) {
    text.clear();
    return read_text(text, size, false, "DKMO_GetStandardUserInput:  Nothing entered!");
}

int DKMO_GetDefaultString(std::string& text, std::size_t size, const std::string& question) {
    std::fputs(question.c_str(), stdout);
    return read_text(text, size, true);
}

int DKMO_GetPasswordString(std::string& text, std::size_t size, const std::string& question) {
    std::fputs(question.c_str(), stdout);
    std::string typed;
    std::size_t count = 0;
    SingleKeys keys;
    for (;; count++) {
        std::optional<char> key = keys.next();
        if (!key) return -1;
        if (*key == '\n') break;
        if (*key != '\r' && std::string_view(kErase).find(*key) == std::string_view::npos)
            typed += *key;
        else if (!typed.empty())
            typed.pop_back();
    }
    if (count >= std::min(size, kLongestText + 1)) return -1;
    if (count == 0) return nothing_typed(kUseDefault);
    text = cleaned(typed, true);
    return 0;
}

int DKMO_GetBinaryString(std::string& text, std::size_t size) {
    std::string bits(8, '0');
    std::size_t count = 0, bit = 0;
    SingleKeys keys;
    for (;; count++) {
        std::optional<char> key = keys.next();
        if (!key) return -1;
        if (*key == '\n' || bit == bits.size()) break;
        if (*key != '0' && *key != '1') continue;
        dkmoDiagnosticsPrint(base::format(*key == '1' ? "%zu[x] " : "%zu[ ] ", bit));
        bits[bits.size() - 1 - bit++] = *key;
    }
    dkmoPrint("");
    if (count >= size) return -1;
    if (bit == 0) return nothing_typed(kUseDefault);
    text = bits;
    return 0;
}

int DKMO_GetEnterKeystroke() {
    while (read_character().value_or('\n') != '\n') {
    }
    return 0;
}

void press_enter_to_continue() {
    dkmoDiagnosticsPrint("\n\t\tPress <Enter> to continue: ");
    DKMO_GetEnterKeystroke();
}

std::optional<std::string> getUserName(std::size_t size) {
    std::optional<std::string> name = read_masked(size);
    if (!name) return std::nullopt;
    if (name->empty()) name = "admin";
    dkmoPrint("\n");
    VTCXLogMessage(kDebug, "User Name is %s", name->c_str());
    return name;
}

std::optional<std::string> GetPassword(std::size_t size) {
    for (;;) {
        std::optional<std::string> password = read_masked(size);
        if (!password || !password->empty()) return password;
        if ((password = read_secret("switch.login.password"))) return password;
    }
}
