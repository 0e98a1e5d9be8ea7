// The trace log and its profiler. Nothing is written until the host names a destination, and the arguments of
// a line that is filtered out are not even computed.
#pragma once
#include <cerrno>
#include <cstring>

#include "base/types.h"
#include "nicmgr/conversions.h"

enum class LogLevel : int { Debug, Info, Warning, Error };

bool is_logged(LogLevel level);
void write_log(const char* file, int line, const char* pattern, ...) __attribute__((format(printf, 3, 4)));

#define LOG_AT(level, ...) (is_logged(level) ? write_log(__FILE__, __LINE__, __VA_ARGS__) : void())
#define LOG_ERROR(...) LOG_AT(LogLevel::Error, __VA_ARGS__)
#define LOG_WARNING(...) LOG_AT(LogLevel::Warning, __VA_ARGS__)
#define LOG_INFO(...) LOG_AT(LogLevel::Info, __VA_ARGS__)
#define LOG_DEBUG(...) LOG_AT(LogLevel::Debug, __VA_ARGS__)

// For the "%u:%s" of a line.
#define WITH_ERRNO errno, std::strerror(errno)
#define WITH_TEXT(status) status, cnaGetStatusDescription(status)

// For code that is shared with the engine, with its levels: 1 information, 2 warning, 3 error, 100 debug.
void VTCXLogMessage(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));
void CoreLogMessage(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));

// A line when a scope is entered, and one with its duration when it is left; both pass any filter.
class Profile {
  public:
    explicit Profile(const char* name);
    ~Profile();
    Profile(const Profile&) = delete;
    Profile& operator=(const Profile&) = delete;

    CNA_STATUS leave(CNA_STATUS status);  // the last line tells it

  private:
    const char* name_;  // null: no lines
    u64 since_us_ = 0;
    bool has_status_ = false;
    CNA_STATUS status_ = CNA_STATUS_OK;
};

template <typename Work>
CNA_STATUS profiled(const char* name, Work work) {
    Profile profile(name);
    return profile.leave(work());
}
