// A second process for a test: a fork that runs a function and ends with its result.
//
//     Child holder([&](Child& self) { lock.take(100); self.ready(); return Child::stay(); });
//     holder.wait_until_ready();
//     holder.kill();
#pragma once
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <functional>
#include <stdexcept>
#include <utility>

class Child {
  public:
    explicit Child(const std::function<int(Child&)>& work) {
        if (::pipe(pipe_) != 0 || (process_ = ::fork()) < 0) throw std::runtime_error("no second process");
        if (process_ == 0) {
            try {
                ::_exit(work(*this));  // no destructors: the test's folders are the parent's
            } catch (...) {
                ::_exit(125);
            }
        }
        ::close(pipe_[1]);
    }
    ~Child() {
        kill();
        ::close(pipe_[0]);
    }
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;

    // In the child.
    void ready() const { std::ignore = ::write(pipe_[1], "", 1); }
    // As a host program ends. Not _exit(), and without a check for leaks: what only the other threads of the
    // parent know would seem lost.
    [[noreturn]] static void exit(int status);
    static int stay() {  // until it is killed
        for (;;) ::pause();
    }

    // In the test.
    bool wait_until_ready() const {  // false when the child has ended instead
        char sign;
        return ::read(pipe_[0], &sign, 1) == 1;
    }
    int result() {  // waits for its end; -1 when a signal ended it
        int status = 0;
        ::waitpid(std::exchange(process_, 0), &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }
    bool is_stopped() const {  // waits for that, or for its end
        int status = 0;
        return ::waitpid(process_, &status, WUNTRACED) == process_ && WIFSTOPPED(status);
    }
    void send(int signal) const { ::kill(process_, signal); }
    void end() const { send(SIGTERM); }  // as a user does it
    void kill() {
        if (process_ > 0 && ::kill(process_, SIGKILL) == 0) result();
    }

  private:
    pid_t process_ = 0;
    int pipe_[2];
};
