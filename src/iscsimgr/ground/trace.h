// The trace. A line that is not wanted costs one look at the flags: its arguments are not even evaluated.
#pragma once
#include <cstdarg>
#include <mutex>

#include "base/bytes.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/trace.h"

#define TRACE(level, ...)                                                                          \
    do {                                                                                           \
        if (iscsi::trace::wanted(level)) iscsi::trace::line(__FILE_NAME__, __LINE__, __VA_ARGS__); \
    } while (false)

// The first line of a call: its port becomes the trace's device.
#define TRACE_ENTER(device, ...)             \
    do {                                     \
        iscsi::trace::set_device(device);    \
        TRACE(iscsi::kDetails, __VA_ARGS__); \
    } while (false)

namespace iscsi {

constexpr u32 kErrors = ISCSI_TRACE_ERRORS, kWarnings = ISCSI_TRACE_WARNINGS, kChecks = ISCSI_TRACE_CHECKS,
              kDetails = ISCSI_TRACE_DETAILS, kData = ISCSI_TRACE_DATA;

// Says a failure and gives its status: `return FAIL(ISCSI_FAILED, kErrors, "...", ...);`
#define FAIL(status, level, ...)      \
    [&] {                             \
        TRACE(level, __VA_ARGS__);    \
        return iscsi::Status(status); \
    }()

namespace trace {

Status enable(const char* file, const char* archive_suffix, i32 largest, u32 flags);

bool wanted(u32 level);

// With the time and the place in front. The result is the number of bytes written to the file.
int line(const char* source, int number, const char* format, ...) __attribute__((format(printf, 3, 4)));
int vline(const char* source, int number, const char* format, va_list arguments);
void vtext(const char* format, va_list arguments);  // as it is, at any level

// Hexadecimal rows. Never give them anything that may hold a CHAP secret.
void dump(u32 level, base::Bytes data);
void short_dump(u32 level, const u8* data, i32 length);  // the first 768 bytes

void set_device(u32 device);
u32 device();

// "Sat Dec 26 11:35:30 2026"
std::string local_time_text(std::time_t seconds);
std::string getTimePidString();

}  // namespace trace
}  // namespace iscsi
