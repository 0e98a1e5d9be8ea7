#include "core/runtime/terminal.h"

#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>

#include "base/file.h"
#include "base/host.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/per_command.h"
#include "hbacli/runtime.h"

namespace {
enum TtyState { kCooked, kRaw, kCbreak } ttystate = kCooked;
std::optional<termios> save_termattr;
PerCommand<bool> ended;
PerCommand<std::optional<bool>> is_shells;

// The device number of a process's own terminal, as it stands in /proc; 0 without one.
int terminal_of(const std::filesystem::path& process) {
    const std::string facts = base::file::read_text(process / "stat").value_or("");
    int terminal = 0;  // behind the program's name, which may hold anything
    std::sscanf(facts.c_str() + std::min(facts.rfind(')'), facts.size()), ") %*c %*d %*d %*d %d", &terminal);
    return terminal;
}

// Standard input is the own terminal of a shell or another process, or no terminal at all.
bool is_somebodys() {
    int terminal = 0;
    std::error_code failed;
    const std::filesystem::directory_iterator processes("/proc", failed);
    return failed || ioctl(STDIN_FILENO, TIOCGDEV, &terminal) != 0 ||
           std::any_of(begin(processes), end(processes),
                       [&](const auto& process) { return terminal_of(process.path()) == terminal; });
}

// A job in the background would take what the user types at his shell's prompt, change the prompt's modes,
// and be stopped for it; one in a session of its own would do the same unstopped. So a command looks for keys
// only at a terminal that it has in front, or that no process has: a rescue shell's. The menus read their
// input from wherever it comes.
bool has_keyboard() {
    const pid_t in_front = tcgetpgrp(STDIN_FILENO);
    if (in_front >= 0 || command.bMenu) return in_front < 0 || in_front == getpgrp();
    if (!*is_shells) *is_shells = is_somebodys();
    return !**is_shells;
}

std::optional<termios> attributes() {
    termios found{};
    return has_keyboard() && tcgetattr(STDIN_FILENO, &found) == 0 ? std::optional(found) : std::nullopt;
}

// Waits for single bytes instead of lines.
int apply_key_mode(termios mode, int when) {
    mode.c_cc[VMIN] = 1;
    mode.c_cc[VTIME] = 0;
    return tcsetattr(STDIN_FILENO, when, &mode);
}

int restore(int when) {
    return save_termattr && has_keyboard() ? tcsetattr(STDIN_FILENO, when, &*save_termattr) : -1;
}
}  // namespace

int get_terminfo() {
    auto found = attributes();
    if (!found) return -1;
    save_termattr = found;
    return 0;
}

int restore_terminfo() { return restore(TCSANOW); }

int set_tty_raw() {
    if (get_terminfo() != 0) return -1;
    termios mode = *save_termattr;
    mode.c_lflag &= ~static_cast<tcflag_t>(ECHO | ICANON | IEXTEN | ISIG);
    mode.c_iflag &= ~static_cast<tcflag_t>(BRKINT | ICRNL | INPCK | ISTRIP | IXON);
    mode.c_cflag &= ~static_cast<tcflag_t>(CSIZE | PARENB);
    mode.c_cflag |= CS8;
    mode.c_oflag &= ~static_cast<tcflag_t>(OPOST);
    if (apply_key_mode(mode, TCSANOW) != 0) return -1;
    ttystate = kRaw;
    return 0;
}

int set_tty_cbreak() {
    auto mode = attributes();
    if (!mode) return -1;
    if (!save_termattr) save_termattr = mode;  // a job that began in the background
    mode->c_lflag &= ~static_cast<tcflag_t>(ECHO | ICANON);
    if (apply_key_mode(*mode, TCSANOW) != 0) return -1;
    ttystate = kCbreak;
    return 0;
}

int set_tty_cooked() {
    if (ttystate == kCooked) return 0;
    if (restore(TCSAFLUSH) != 0) return -1;
    ttystate = kCooked;
    return 0;
}

static int switch_on(tcflag_t modes) {
    auto found = attributes();
    if (!found) return -1;
    found->c_lflag |= modes;
    return tcsetattr(STDIN_FILENO, TCSANOW, &*found);
}
int set_tty_lines() { return switch_on(ECHO | ICANON); }
int set_tty_echo() { return switch_on(ECHO); }

void discard_typed_keys() {
    if (has_keyboard()) tcflush(STDIN_FILENO, TCIFLUSH);
}

bool kbhit(bool is_endless) {
    if (!has_keyboard() && !(is_endless && !isatty(STDIN_FILENO))) return false;
    set_tty_cbreak();
    int waiting = 0;  // at end of input a file or pipe is readable, too, but holds nothing
    return ioctl(STDIN_FILENO, FIONREAD, &waiting) == 0 && waiting > 0;
}

std::optional<char> read_character() {
    std::fflush(stdout);
    char key;
    ssize_t size;
    {
        const TurnForOthers meanwhile;
        while ((size = ::read(STDIN_FILENO, &key, 1)) < 0 && errno == EINTR) {
        }
    }
    if (size == 1) return key;
    *ended = true;
    return std::nullopt;
}

bool input_ended() { return *ended; }

int kb_getc() { return static_cast<unsigned char>(read_character().value_or('\0')); }

SingleKeys::SingleKeys() : active_(get_terminfo() == 0) {
    if (!active_) return;
    termios mode = *save_termattr;
    mode.c_lflag &= ~static_cast<tcflag_t>(ECHO | ICANON | ISIG);
    active_ = apply_key_mode(mode, TCSAFLUSH) == 0;
    if (!active_) std::perror("getkey: can't change original settings");
}

SingleKeys::~SingleKeys() {
    if (active_ && restore(TCSAFLUSH) != 0) std::perror("getkey: can't reset original settings");
}

std::optional<char> SingleKeys::next() {
    if (active_) return read_character();
    *ended = true;
    return std::nullopt;
}

int getkey() {
    std::optional<char> key = SingleKeys().next();
    return key ? static_cast<unsigned char>(*key) : -1;
}
