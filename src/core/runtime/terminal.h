// The controlling terminal: its modes, and single keys.
//
// Start-up keeps the terminal's attributes with get_terminfo(). A monitor that polls the keyboard leaves the
// terminal in cbreak mode, so whoever ran it ends with restore_terminfo().
//
// A command that runs in the background of its terminal has none, nor one that setsid has taken away from its
// shell. From a pipe or a file only an endless run takes keys: what a counted one finds there may be the list
// of a shell's loop.
#pragma once
#include <optional>

// 0, or -1 without a terminal.
int get_terminfo();
int restore_terminfo();
int set_tty_cbreak();
int set_tty_lines();  // whole lines with their echo, for when there are no attributes to restore
int set_tty_echo();

bool kbhit(bool is_endless = false);  // a key is waiting; never at end of input
int kb_getc();                        // the byte read, 0 when there was none

void discard_typed_keys();  // of a terminal; what a pipe or file holds stays

// While one lives, keys come singly, neither shown nor taken as signals. What was typed before is dropped.
class SingleKeys {
  public:
    SingleKeys();
    ~SingleKeys();
    SingleKeys(const SingleKeys&) = delete;
    SingleKeys& operator=(const SingleKeys&) = delete;
    std::optional<char> next();  // nothing without a terminal, and at its end

  private:
    bool active_;
};
int getkey();  // one such key, or -1

// A byte of standard input, read after all that was printed is on the screen; nothing at its end, which
// input_ended() remembers.
std::optional<char> read_character();
bool input_ended();
