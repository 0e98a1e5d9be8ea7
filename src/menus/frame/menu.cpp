#include "menus/frame/menu.h"

#include <cstdio>

#include "base/maker.h"
#include "base/text.h"
#include "core/runtime/at_work.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"
#include "core/runtime/writing.h"
#include "report/version.h"

namespace menus {
namespace {

constexpr char kPrompt[] = "Enter Selection: ";

void draw(const std::string& title, const std::string& body, bool with_note) {
    say("\n\t" APP_NAME "\n\n\t" + version_text() + "\n\n    " + title + "\n\n" + body + "\n\n\t");
    say(with_note ? std::string("Note: 0 to return to Main Menu\n\t") + kPrompt : kPrompt);
}

int read_selection(const std::string& title, const std::function<std::string()>& body, int first, int last,
                   Complaint complaint, bool with_note) {
    for (;;) {
        draw(title, body(), with_note);
        int selection = -1;
        const int status = DKMO_GetMenuUserInput(selection);
        if (status != 0 && input_ended()) throw EndOfInput{};
        if (first == 0)
            VTCXLogMessage(kDebug, "MENU_Display: selection=%d arraySize=%d\n", selection, last + 1);
        else
            VTCXLogMessage(kDebug, "MENU_TopLevelDisplay: status=%d selection=%d", status, selection);
        if (selection >= first && selection <= last) return selection;
        complain(complaint);
    }
}

std::string rows_of(const Menu& menu) {
    std::string rows;
    int number = 0;
    for (const MenuItem& item : menu.items) rows += base::format("%5d:\t%s\n", ++number, item.label.c_str());
    return rows;
}

// A change that is refused ends its page, not the menus.
int run(const MenuItem& item) {
    try {
        return item.handler();
    } catch (const CannotHoldOthersOff& refusal) {
        dkmoPrint(refusal.what());
        press_enter_to_continue();
        return kToMainMenu;
    }
}

int MENU_HandleSelection(const Menu& menu, int selection) {
    VTCXLogMessage(kDebug, "MENU_HandleSelection: Selection=%d\n", selection);
    int result = kToMainMenu;
    if (selection > 0) {
        const MenuItem& item = menu.items[static_cast<std::size_t>(selection - 1)];
        result = item.handler ? run(item) : selection;
    }
    VTCXLogMessage(kDebug, "MENU_HandleSelection: result=%d\n", result);
    return result;
}

// Nothing when the line is no number of fewer digits than the limit.
std::optional<int> read_once(const Menu& menu, const std::function<std::string()>& header,
                             std::size_t limit) {
    draw(menu.title, (header ? header() : "") + rows_of(menu), true);
    int number = -1;
    if (DKMO_GetLimitedMenuUserInput(number, limit) == 0) return number;
    if (input_ended()) throw EndOfInput{};
    return std::nullopt;
}

int last_row(const Menu& menu) { return static_cast<int>(menu.items.size()); }

}  // namespace

int MENU_Display(const Menu& menu, const std::function<std::string()>& header) {
    auto body = [&] { return (header ? header() : "") + rows_of(menu); };
    return MENU_HandleSelection(menu, select(menu.title, body, last_row(menu), menu.complaint));
}

int MENU_StandardDisplay(const Menu& menu) {
    auto body = [&] { return rows_of(menu); };
    return MENU_HandleSelection(menu,
                                read_selection(menu.title, body, 0, last_row(menu), menu.complaint, false));
}

int MENU_TopLevelDisplay(const Menu& menu) {
    const int selection = read_selection(
        menu.title, [&] { return rows_of(menu); }, 1, last_row(menu), menu.complaint, false);
    VTCXLogMessage(kDebug, "MENU_TopLevelDisplay: selection=%d", selection);
    return MENU_HandleSelection(menu, selection);
}

int read_row(const Menu& menu, const std::function<std::string()>& header) {
    return read_once(menu, header, 4).value_or(-1);
}

int any_number_for(const Menu& menu, const std::function<std::string()>& header) {
    for (;;)
        if (const auto number = read_once(menu, header, 3)) return *number;
}

int until_way_back(const std::function<int()>& step) {
    for (;;)
        if (const int code = step(); is_way_back(code) || code == kQuit) return code;
}

int as_subpage(const std::function<int()>& step) {
    const int code = until_way_back(step);
    return code == kToPreviousMenu ? kToSecondLevel : code;
}

int until_second_level(const std::function<int()>& step) {
    for (;;)
        if (const int code = step(); code == kToMainMenu || code == kToSecondLevel) return code;
}

int select(const std::string& title, const std::function<std::string()>& body, int last,
           Complaint complaint) {
    return read_selection(title, body, 0, last, complaint, true);
}

void show_screen(const std::string& title, const std::string& body) { draw(title, body, true); }

void complain(Complaint complaint) {
    if (complaint != Complaint::kNone) say("Error: Invalid selection!");
    if (complaint == Complaint::kWithLineEnd) say("\n");
}

void say(const std::string& text) { std::fputs(text.c_str(), stdout); }

int exported_page(const base::Borrowed<int()>& page) {
    return at_work([&]() -> int {
        try {
            return page();
        } catch (const EndOfInput&) {
            return kQuit;
        }
    });
}

}  // namespace menus
