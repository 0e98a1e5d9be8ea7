// The trace, for host programs.
#include "iscsimgr/api/frame.h"

using namespace iscsi;

namespace {
constexpr u32 kEnterLevel = 4, kCurrentDevice = ISCSI_INVALID_HANDLE;

int host_line(u32 device, const char* source, int line, u32 level, const char* format, va_list arguments) {
    if (level == kEnterLevel && device != kCurrentDevice) trace::set_device(device);
    if (!format || !trace::wanted(level == kEnterLevel ? kDetails : level)) return 0;
    return trace::vline(source ? source : "", line, format, arguments);
}
}  // namespace

u32 SDEnableDebugTraceiSCSI(const char* fileName, const char* archiveSuffix, i32 maxSize, u32 flags) {
    return trace::enable(fileName, archiveSuffix, maxSize, flags);
}

int SDfprintf(u32 device, const char* sourceFile, int line, u32 level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int written = host_line(device, sourceFile, line, level, format, arguments);
    va_end(arguments);
    return written;
}

int SDfprintfND(const char* sourceFile, int line, u32 level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int written = host_line(kCurrentDevice, sourceFile, line, level, format, arguments);
    va_end(arguments);
    return written;
}

u32 SDUserTrace(u32, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    if (format) trace::vtext(format, arguments);
    va_end(arguments);
    return ISCSI_OK;
}

void SDPrintRawData(u32, u32 level, const void* buffer, i32 length) {
    if (buffer) base::guarded([&] { trace::short_dump(level, static_cast<const u8*>(buffer), length); });
}

void SDPrintRawUnlimited(u32, u32 level, const void* buffer, i32 length) {
    if (!buffer || length < 0) return;
    base::guarded([&] { trace::dump(level, {static_cast<const u8*>(buffer), static_cast<u32>(length)}); });
}

i32 hbaPortToLog(u32, u32 handle) {
    return static_cast<i32>(locked({__func__}, handle, [&] {
        Slot* port = slot_at(handle);
        if (port) log_slot(*port);
        return port ? ISCSI_OK : ISCSI_INVALID_HANDLE;
    }));
}

void SDSetTraceDevice(u32 device) { trace::set_device(device); }
u32 SDGetTraceDevice() { return trace::device(); }
