// The pending request of a flash command: which region, from which file. A parser or a menu page records it,
// the update reads it. Each command begins without one.
#pragma once
#include <optional>
#include <string>

#include "base/flash_regions.h"

struct OptionROMUserRequest {
    u32 Region = kRegionNone;
    std::string optROMFile;
    u32 iFileSize = 0;
    bool activate = false;  // the adapter is reset even while the host boots from it
};

// Records or amends it. Keywords with a file as value: "all", "boot", "fw", "fw6800", "fw9400fc",
// "fw9400fcoe"; without a value: "sp", "edc"; "act" with "0" or "1"; "region" with a number, hexadecimal when
// it holds an "x". 0; as measure_file(); kFirmwareFileRefused or kBootFileRefused for a file that is too
// large.
int addUserOptionROMRequest(const std::string& keyword, const std::optional<std::string>& value = {});
OptionROMUserRequest* getUserOptionROMReq();  // null when there is none
void freeUserOptionROMReq();

// 0, kFileOpenFailed, or kFileCorrupted for a file that has no size.
int measure_file(const std::string& path, u32& size);
