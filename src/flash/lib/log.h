// Where this library's lines go while the engine or libnicmgr uses its checks for an update of their own:
// into that caller's logs, not to the logger of a host's row.
#pragma once

namespace flash {

// Levels are those of cvfuLogMessage().
struct Logs {
    void (*trace)(int level, const char* text);  // for developers
    void (*core)(int level, const char* text);   // the core log, which may reach the console
};

// Names the logs of this thread for a scope.
class [[nodiscard]] LogScope {
  public:
    explicit LogScope(const Logs& logs);
    ~LogScope();
    LogScope(const LogScope&) = delete;
    LogScope& operator=(const LogScope&) = delete;

  private:
    const Logs* outer_;
};

// Debug lines. Outside such a scope both go to the host's logger.
void trace(const char* pattern, ...) __attribute__((format(printf, 1, 2)));
void core_log(const char* pattern, ...) __attribute__((format(printf, 1, 2)));

}  // namespace flash
