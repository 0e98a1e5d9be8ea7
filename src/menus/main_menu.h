// The interactive mode: the main menu until its row "Exit", or the end of the input.
#pragma once

namespace menus {

// The usage listing belongs to the command line, which stands above the menus and hands it down.
void run_menus(void (*show_usage)());
int MAIN_MENU_Display(void (*show_usage)());  // once, with the rows that are enabled now

}  // namespace menus
