// A user at a terminal, which becomes the standard input.
#pragma once
#include <pty.h>
#include <termios.h>
#include <unistd.h>

#include <thread>
#include <tuple>

class Keyboard {
  public:
    Keyboard() {
        if (openpty(&keys_, &terminal_, nullptr, nullptr, nullptr) == 0) dup2(terminal_, STDIN_FILENO);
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
