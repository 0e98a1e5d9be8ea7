// What pages ask between two menus. All of these throw EndOfInput where the user can no longer answer.
#pragma once
#include <optional>
#include <string>

#include "base/types.h"
#include "menus/frame/menu.h"

namespace menus {

void wait_for_enter();  // "Press <Enter> to continue"
// The handler of a row that shows something and then waits so.
std::function<int()> shows(std::function<void()> display);

// The question as it stands, then one number. Nothing when the line was none.
std::optional<int> ask_once(const std::string& question);
// The question, "1: Yes", "2: No"; any other answer is No.
bool ask_yes(const std::string& question);
// Whether to read the host anew, and that. No port of before may be used afterwards. True when it was done.
bool offer_refresh();

// A number, asked for until it is good.
struct NumberPrompt {
    std::string question;
    i64 unchanged;      // what Enter alone chooses
    std::size_t limit;  // fewer digits than this
    // What to say of a value that is not taken, as it stands; -1 is the value of a line that is no number.
    std::function<std::optional<std::string>(i64 value)> refusal;
    bool hexadecimal = false;
};
i64 ask_number(const NumberPrompt& prompt);
// The usual one: "question [current]: ", and one refusal for all that is not in the range.
i64 ask_in_range(const std::string& question, i64 current, i64 least, i64 most, const std::string& refusal);

// Texts, asked for again while they are too long. Nothing for Enter alone.
std::optional<std::string> ask_text(const std::string& question, std::size_t size = 256);
std::optional<std::string> ask_file_name(std::size_t size = 256);
// Asked once: nothing when it was too long.
std::optional<std::string> ask_text_once(const std::string& question, std::size_t size,
                                         const std::string& unchanged);
std::optional<std::string> ask_flags();  // eight keys 0 and 1; the text has the last one first

// A page of values of which one is in force.
struct Choice {
    std::string label;
    int value;
};
struct Chosen {
    int code;  // 0 when a value was chosen; else kToMainMenu or kToPreviousMenu
    int value = 0;
};
Chosen choose_value(const std::string& title, const std::vector<Choice>& choices, int current,
                    const std::function<std::string()>& header = {},
                    Complaint complaint = Complaint::kWithoutLineEnd,
                    const char* last_row = "Return to Previous Menu");

enum Confirmation { kNotAnswered = 0, kYes = 1, kNo = 2 };
Confirmation GetConfirmation(const std::string& title);
int PromptXMLFormatType(const std::string& title);  // 1, 2, or the way back

}  // namespace menus
