#include "flash/update/request.h"

#include <fcntl.h>
#include <unistd.h>

#include <filesystem>

#include "base/cli_status.h"
#include "base/text.h"
#include "core/runtime/log.h"

namespace {

struct FileKeyword {
    const char* word;
    FlashRegionCode region;
    u32 largest;
    int too_large;
};
constexpr FileKeyword kFileKeywords[] = {
    {"all", kRegionWholeFlash, UINT32_MAX, kSuccess},
    {"fw", kRegionFcFirmware, 0x40000, kFirmwareFileRefused},
    {"fw6800", kRegionFcFirmware, 0x80000, kFirmwareFileRefused},
    {"fw9400fc", kRegionFcFirmware, 0x80000, kFirmwareFileRefused},
    {"fw9400fcoe", kRegionFcoeFirmware, 0x80000, kFirmwareFileRefused},
    {"boot", kRegionFcBoot, 0x40000, kBootFileRefused},
};

}  // namespace

int measure_file(const std::string& path, u32& size) {
    std::error_code error;
    if (std::filesystem::is_fifo(path, error)) return kFileCorrupted;  // an open would end its writer
    const int file = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) return kFileOpenFailed;
    const off_t end = lseek(file, 0, SEEK_END);
    close(file);
    if (end < 0) return kFileCorrupted;
    size = static_cast<u32>(std::min<off_t>(end, UINT32_MAX));
    return kSuccess;
}

int addUserOptionROMRequest(UpdateOptions& request, const std::string& keyword, const std::string& file) {
    request.region = kRegionNone;
    u32 size = 0;
    if (int status = measure_file(file, size)) return status;
    const bool is_single_image = size == 0x10000 || size == 0x20000;
    for (const FileKeyword& row : kFileKeywords) {
        if (!base::same_word(keyword, row.word)) continue;
        if (size > row.largest) return row.too_large;
        if (row.region != kRegionWholeFlash || !is_single_image) request.region = row.region;
    }
    VTCXLogMessage(kDebug, "addUserOptionROMRequest: OptionROM request file=%s region=0x%x fsize=%u.",
                   file.c_str(), request.region, size);
    return kSuccess;
}
