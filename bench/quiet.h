// Output of the engine goes nowhere while one of these lives.
#pragma once
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>

class Quiet {
  public:
    Quiet() : console_(dup(STDOUT_FILENO)) {
        std::fflush(stdout);
        int nowhere = open("/dev/null", O_WRONLY);
        dup2(nowhere, STDOUT_FILENO);
        close(nowhere);
    }
    ~Quiet() {
        std::fflush(stdout);
        dup2(console_, STDOUT_FILENO);
        close(console_);
    }

  private:
    int console_;
};
