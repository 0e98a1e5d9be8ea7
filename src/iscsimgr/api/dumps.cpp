// Dumps and logs.
#include "iscsimgr/dumps.h"

#include "iscsimgr/api/frame.h"
#include "iscsimgr/boot.h"
#include "iscsimgr/dumps/firmware_dump.h"
#include "iscsimgr/dumps/flash_dump.h"
#include "iscsimgr/dumps/logs.h"

using namespace iscsi;

namespace {
// What is read from the adapter is written when others can have it again: nobody there waits for the file, or
// for the reader of a pipe, and a reading that begins anew leaves nothing behind.
template <typename Read>
Status save_dump(const Frame& frame, u32 handle, const char* path, Read read) {
    return unlocked([&]() -> Status {
        DumpFile file(path && open_slot(handle) ? path : "");  // a refusal waits for no reader either
        std::vector<u8> dump;
        const Status status = call(frame, handle, [&](Slot& port) { return read(port, file, dump); });
        if (dump.empty()) return status;
        if (Status unwritten = file.write(dump)) return unwritten;
        return status ? file.break_off(status) : file.close();
    });
}
}  // namespace

u32 SDGetCoreDump(u32 handle, u32 notBeforeLow, u32 notBeforeHigh, const char* path) {
    return call({__func__, kExit, {path}}, handle, [&](Slot& port) {
        return get_newest_dump(port, u64{notBeforeHigh} << 32 | notBeforeLow, path);
    });
}

u32 LocalGetCoreDump(u32 handle, u32 notBeforeLow, u32 notBeforeHigh, const char* path) {
    return call({__func__, kExit, {path}}, handle, [&](Slot& port) {
        return read_dump_from_firmware(port, u64{notBeforeHigh} << 32 | notBeforeLow, path);
    });
}

u32 SDIGetMiniDumpConfig(u32 handle, MiniDumpConfig* config) {
    return call({__func__, kExitRetText, {config}, {is_converged}}, handle,
                [&](Slot& port) { return get_dump_configuration(port, *config); });
}

u32 SDISetMiniDumpConfig(u32 handle, const MiniDumpConfig* config) {
    return act(
        {__func__, kExitRetText, {config}, {is_converged}}, handle,
        [&](Slot& port) { return set_dump_configuration(port, *config); }, Silent::Refused);
}

u32 SDInternalCmdHbaMiniDump(u32 handle) {
    return act({__func__, kExitRetText, {}, {is_converged}}, handle, trigger_dump);
}

u32 SDGetCrashRecord(u32 handle, const char* path) {
    return save_dump({__func__, kExitRc, {path}}, handle, path, read_crash_record);
}

u32 SDDumpNVRAMFlash(u32 handle, const char* path) {
    return save_dump({__func__, kExitRc, {path}}, handle, path, cvutil_DumpNVRAMFlashDetail);
}

u32 SDdumpBootcode(u32 handle) {
    // A relative path here, but the one that support's scripts know.
    return save_dump({__func__}, handle, "c:/temp/bootcode.dl0.dl", read_boot_code);
}

u32 SDGetLogs(u32 handle, u16 logType, u32* count, void* buffer) {
    return call({__func__, kExitCommaRet}, handle, [&](Slot& port) {
        if (!count || !buffer) return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDGetLogs: Null Parameter\n");
        return get_log(port, logType, *count, buffer);
    });
}

u32 SDGetFWBootTime(u32 handle, FwBootTime* time) {
    return call({__func__, kExit, {time}}, handle,
                [&](Slot& port) { return get_firmware_boot_time(port, *time); });
}
