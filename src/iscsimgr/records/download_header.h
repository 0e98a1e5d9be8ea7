// The header of a first-generation firmware file; a boot ROM file has it 16 bytes in.
#pragma once
#include "base/bytes.h"

namespace iscsi {

struct DownloadHeader {
    u32 model;  // as a model code; 0 when it names none of the first generation
    std::string version;
};
std::optional<DownloadHeader> read_download_header(base::Bytes file);

// Whether the file is one for this model. Converged adapters' firmware has no such header.
bool is_firmware_for(u32 model, base::Bytes file);
bool is_boot_rom_for(u32 model, base::Bytes file);

// What a listing of the images in flash shows: the version with the character before it.
std::string shown_firmware_version(u32 model, base::Bytes head);

// The eleven characters of a release's version. Releases for the 7630 name that model or the 7620.
std::optional<base::Bytes> release_version(u32 model, base::Bytes file);

}  // namespace iscsi
