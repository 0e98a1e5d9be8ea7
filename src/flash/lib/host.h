// The host's side of the library: its callbacks, the log, and an adapter's flash as the callbacks show it.
#pragma once
#include <vector>

#include "base/bytes.h"
#include "base/flash_regions.h"
#include "base/guard.h"
#include "flash_update.h"

namespace flash {

// Levels of cvfuLogMessage.
enum : int { kDebug = 0, kInfo = 1, kWarning = 2, kError = 3 };

// The row of a PCI device id; its logger becomes the library's.
const DEVICE_UPDATE_FUNCTIONS* find_host(u32 device);
const DEVICE_UPDATE_FUNCTIONS* host_at(u32 index);

// Adds a host's row, unless its device id has one. Hosts call this before each use of the library.
void register_host(const DEVICE_UPDATE_FUNCTIONS& row);

using FlashRegion = _cvfu_flash_layout_table_region;

// An adapter function, reached through its host.
class Port {
  public:
    Port(void* id, const DEVICE_UPDATE_FUNCTIONS& host) : id_(id), host_(host) {}

    // The regions of the flash, in the order of the host's table. Results here and below are those of the
    // callbacks; a table that is missing (`is_missing`) or too short for its rows is CVFU_FAILED.
    CVFU_STATUS layout(std::vector<FlashRegion>& regions, bool* is_missing = nullptr) const;
    CVFU_STATUS size_of(u32 region, u32& size) const;  // CVFU_NO_REGION: not on this adapter

    CVFU_STATUS read(u32 region, base::MutableBytes content) const;
    CVFU_STATUS write(u32 region, base::MutableBytes content) const;

    // Room for a whole region, and the same with its content. A failure is logged in the caller's name.
    CVFU_STATUS make_room(u32 region, std::vector<u8>& content, const char* caller, const char* name) const;
    CVFU_STATUS read_whole(u32 region, std::vector<u8>& content, const char* caller, const char* name) const;

    // Every flash region of a code, one after the other, into one place; without any, the content stays as it
    // is.
    CVFU_STATUS read_listed(u32 region, base::MutableBytes content) const;

    // Of the running firmware; without an answer of the host, of the firmware in flash.
    struct Version {
        u32 major = 0, minor = 0, sub = 0;
    };
    CVFU_STATUS firmware_version(u16 chip_revision, Version& version) const;

  private:
    void* id_;
    const DEVICE_UPDATE_FUNCTIONS& host_;
};

// Announces the write of an R7V region, in the name of the exported writer that takes it.
void log_option_rom_write(u32 region, u32 size);

// Callers who give no length vouch for the lengths that the data itself names. Nothing is longer than the
// largest flash region for it.
constexpr std::size_t kLargestRegion = 0x100000, kLongestBootCode = 0x40000;
inline base::Bytes vouched_boot_code(const u8* start) { return {start, kLongestBootCode}; }
inline base::MutableBytes vouched_boot_code(u8* start) { return {start, kLongestBootCode}; }
template <typename Record>
Record record_at(const u8* start) {
    return base::load_record<Record>({start, sizeof(Record)});
}
// Bytes with a length that a caller counts in an int.
inline base::Bytes given(const void* start, i64 length) {
    return {static_cast<const u8*>(start), start && length > 0 ? static_cast<std::size_t>(length) : 0};
}

// No exception leaves an exported function: what reaches outside the data gives the function's own answer for
// malformed data.
template <typename Result, typename Work>
Result answer(Result malformed, Work work) {
    return base::guarded<Work, Result>(malformed, work);
}
template <typename Work>
CVFU_STATUS status(CVFU_STATUS malformed, Work work, const char* caller = __builtin_FUNCTION()) {
    return answer(malformed, [&]() -> CVFU_STATUS {
        try {
            return work();
        } catch (const std::bad_alloc&) {
            cvfuLogMessage(kError, "%s: ERROR_MEMORY_ALLOC_FAILURE", caller);
            return CVFU_NO_MEMORY;
        }
    });
}

}  // namespace flash
