// A menu: a title and numbered rows, shown until the user types one of the numbers.
//
// Menus talk to the terminal itself: neither an output file nor the silent switch applies to them.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "base/borrowed.h"

namespace menus {

// What a page answers when it is left. Pages pass further numbers between themselves.
enum MenuNavigationCode : int {
    kNotAvailable = -2,
    kToMainMenu = -3,
    kQuit = -4,
    kToPreviousMenu = -5,
    kStay = -8,  // show the same menu again
    kToSecondLevel = -10,
    kAllChosen = -13,  // "All HBAs", "All Target(s)"
};
inline bool is_way_back(int code) { return code == kToMainMenu || code == kToPreviousMenu; }
// What a row answers when its page is left with this code: every other way back ends at the row's menu.
inline int main_menu_or_stay(int code) { return code == kToMainMenu ? kToMainMenu : kStay; }

// Thrown by whatever asks, when the input has ended. Pages let it pass, so their pending edits must be
// objects that go with them.
struct EndOfInput {};

// What follows a wrong selection. Scripts that drive the menus know each page's own.
enum class Complaint { kWithoutLineEnd, kWithLineEnd, kNone };

struct MenuItem {
    std::string label;
    std::function<int()> handler = {};  // without one the row's number is the result
};
inline std::function<int()> gives(int code) {
    return [code] { return code; };
}
inline MenuItem return_row(int code = kToPreviousMenu) { return {"Return to Previous Menu", gives(code)}; }

struct Menu {
    std::string title;
    std::vector<MenuItem> items;  // from 1; typing 0 answers kToMainMenu
    Complaint complaint = Complaint::kWithoutLineEnd;
};

// Shows the menu once and runs the row that is chosen. The header stands between title and rows, and is asked
// for anew each time that the screen is drawn (headers.h has those of ports, targets and LUNs).
int MENU_Display(const Menu& menu, const std::function<std::string()>& header = {});
int MENU_StandardDisplay(const Menu& menu);  // 0 is taken, but the screen does not say so
int MENU_TopLevelDisplay(const Menu& menu);  // 0 is not taken

// For pages with their own idea of a wrong answer: the number typed, which need be no row's; -1 for Enter
// alone. The first answers that also for what is no number; the second asks again, and takes two digits.
int read_row(const Menu& menu, const std::function<std::string()>& header = {});
int any_number_for(const Menu& menu, const std::function<std::string()>& header = {});

// A page: the step again and again, until it answers kToMainMenu or kToPreviousMenu.
int until_way_back(const std::function<int()>& step);
// The same for a page below another menu, which is to show itself again: kToSecondLevel for kToPreviousMenu.
int as_subpage(const std::function<int()>& step);

// The menu of something that was picked, again and again until it answers kToMainMenu or kToSecondLevel.
int until_second_level(const std::function<int()>& step);

// For screens of another layout: banner and title, the body, the prompt. The number typed, 0 to `last`.
int select(const std::string& title, const std::function<std::string()>& body, int last, Complaint complaint);
void show_screen(const std::string& title, const std::string& body);  // the same without reading
void complain(Complaint complaint);

void say(const std::string& text);  // as it stands

// The body of an exported page: the end of the input answers kQuit, and no exception leaves.
int exported_page(const base::Borrowed<int()>& page);

}  // namespace menus
