/*
 * Asks the user for single values between menus: numbers, texts, file names, a Yes or No, or one
 * of a list of values. The readers of the runtime answer a status, and answered() turns a refusal
 * into EndOfInput once the input has ended; the loops that ask again depend on that to stop.
 * Questions with rows go through the menu functions instead, and their row numbers are turned into
 * values here.
 */
#include "menus/frame/prompts.h"

#include "core/model/model.h"
#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"

namespace menus {
namespace {

constexpr int kRefused = -1, kNothingTyped = -2;  // of the readers

// A refusal while the input is still open is handed back, so that the caller can ask again or give
// up.
int answered(int status) {
    if (status == kRefused && input_ended()) throw EndOfInput{};
    return status;
}

std::optional<std::string> ask_until_it_fits(const std::function<int(std::string&)>& read) {
    for (;;) {
        std::string text;
        const int status = answered(read(text));
        if (status == kNothingTyped) return std::nullopt;
        if (status != kRefused) return text;
    }
}

}  // namespace

void wait_for_enter() {
    say("\n\tPress <Enter> to continue: ");
    DKMO_GetEnterKeystroke();
    if (input_ended()) throw EndOfInput{};
}

std::function<int()> shows(std::function<void()> display) {
    return [display = std::move(display)] {
        display();
        wait_for_enter();
        // Lets the page that owns the row draw its menu again.
        return kStay;
    };
}

std::optional<int> ask_once(const std::string& question) {
    say(question);
    int number = -1;
    answered(DKMO_GetMenuUserInput(number));
    return number < 0 ? std::nullopt : std::optional(number);
}

bool ask_yes(const std::string& question) {
    // An empty answer compares unequal to 1, so a line that is no number counts as No.
    return ask_once(question + "\n\n\t1: Yes\n\t2: No\n\n\t\tEnter Selection: ") == 1;
}

bool offer_refresh() {
    if (!ask_yes("\n\tWould you like to refresh the configuration\n\tfor current host?")) return false;
    VTCXReinitializeDevices();
    return true;
}

i64 ask_number(const NumberPrompt& prompt) {
    for (;;) {
        say(prompt.question);
        i64 value = -1;
        if (prompt.hexadecimal) {
            answered(DKMO_GetDefaultMenuUserHexInput(value, prompt.unchanged, prompt.limit));
        } else {
            // This reader fills an int, so the value for Enter is narrowed on the way in and the
            // result widened afterwards.
            int decimal = -1;
            answered(DKMO_GetDefaultMenuUserInput(decimal, static_cast<int>(prompt.unchanged), prompt.limit));
            value = decimal;
        }
        const auto refusal = prompt.refusal(value);
        if (!refusal) return value;
        say(*refusal);
    }
}

i64 ask_in_range(const std::string& question, i64 current, i64 least, i64 most, const std::string& refusal) {
    // The limit is one above the digits of the largest value: 65535 has five, so the limit is 6. A
    // line that is no number arrives as -1 and is refused whenever least is 0 or more.
    return ask_number(
        {question + " [" + std::to_string(current) + "]: ", current, std::to_string(most).size() + 1,
         [&](i64 value) { return value < least || value > most ? std::optional(refusal) : std::nullopt; }});
}

std::optional<std::string> ask_text(const std::string& question, std::size_t size) {
    return ask_until_it_fits([&](std::string& text) { return DKMO_GetDefaultString(text, size, question); });
}

std::optional<std::string> ask_file_name(std::size_t size) {
    return ask_until_it_fits([&](std::string& text) { return DKMO_GetFilename(text, size); });
}

std::optional<std::string> ask_text_once(const std::string& question, std::size_t size,
                                         const std::string& unchanged) {
    std::string text;
    const int status = answered(DKMO_GetDefaultString(text, size, question));
    if (status == kRefused) return std::nullopt;
    return status == kNothingTyped ? unchanged : text;
}

std::optional<std::string> ask_flags() {
    return ask_until_it_fits([](std::string& text) { return DKMO_GetBinaryString(text, 64); });
}

Chosen choose_value(const std::string& title, const std::vector<Choice>& choices, int current,
                    const std::function<std::string()>& header, Complaint complaint, const char* last_row) {
    Menu menu{title, {}, complaint};
    for (const Choice& choice : choices)
        menu.items.push_back({choice.label + (choice.value == current ? " (Current)" : "")});
    menu.items.push_back({last_row, gives(kToPreviousMenu)});
    const int row = MENU_Display(menu, header);
    // Rows count from 1 and choices from 0, so row 3 is choices[2]. Ways back are negative and
    // must be caught before the index is formed.
    return row < 0 ? Chosen{row} : Chosen{0, choices[static_cast<std::size_t>(row - 1)].value};
}

Confirmation GetConfirmation(const std::string& title) {
    const int row = MENU_StandardDisplay({title, {{"Yes"}, {"No"}}, Complaint::kNone});
    // The rows stand in the order of kYes = 1 and kNo = 2, so the row number is the answer; a
    // typed 0 comes as kToMainMenu.
    return row == kToMainMenu ? kNotAnswered : static_cast<Confirmation>(row);
}

int PromptXMLFormatType(const std::string& title) {
    return MENU_StandardDisplay({title,
                                 {{"Save As XML Format 1 (Legacy)"}, {"Save As XML Format 2"}, return_row()},
                                 Complaint::kNone});
}

}  // namespace menus
