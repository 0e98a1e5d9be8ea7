// A user at a terminal, which becomes the standard input and has the test in front, as a shell's command.
#pragma once
#include <pty.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <thread>
#include <tuple>

class Keyboard {
  public:
    Keyboard() {
        if (openpty(&keys_, &terminal_, nullptr, nullptr, nullptr) != 0) return;
        dup2(terminal_, STDIN_FILENO);
        put_in_front();
    }

    // Of its own standard input. A shell's job leads a group, and such a process cannot begin a session.
    static void put_in_front() {
        setpgid(0, getpgid(getppid()));
        setsid();
        ioctl(STDIN_FILENO, TIOCSCTTY, 0);
    }
    explicit operator bool() const { return terminal_ >= 0; }  // false on a machine without /dev/pts

    // As a shell needs it: with whole lines, and with echo.
    bool takes_lines() const {
        termios mode{};
        return tcgetattr(terminal_, &mode) == 0 && (mode.c_lflag & (ICANON | ECHO)) == (ICANON | ECHO);
    }

    // As soon as the program looks for single keys.
    [[nodiscard]] std::jthread press_when_asked(char key) const {
        return std::jthread([this, key] {
            while (takes_lines()) std::this_thread::yield();
            std::ignore = write(keys_, &key, 1);
        });
    }

  private:
    int keys_ = -1, terminal_ = -1;
};
