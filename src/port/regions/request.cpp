#include "port/regions/request.h"

#include <fcntl.h>
#include <unistd.h>

#include "base/cli_status.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"

namespace {

PerCommand<std::optional<OptionROMUserRequest>> g_ptrOptionROMRequest;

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

int add_file(OptionROMUserRequest& request, const FileKeyword& keyword,
             const std::optional<std::string>& file) {
    u32 size = 0;
    if (file) {
        if (int status = measure_file(*file, size)) return status;
        request.iFileSize = size;
        request.optROMFile = *file;
    }
    if (size > keyword.largest) return keyword.too_large;
    const bool is_single_image = keyword.region == kRegionWholeFlash && (size == 0x10000 || size == 0x20000);
    request.Region = is_single_image ? kRegionNone : keyword.region;
    return kSuccess;
}

u32 region_number(std::string text) {
    const bool is_hexadecimal = std::erase(text, 'x') > 0;
    return static_cast<u32>(
        std::min<long>(std::strtol(text.c_str(), nullptr, is_hexadecimal ? 16 : 10), UINT32_MAX));
}

}  // namespace

int measure_file(const std::string& path, u32& size) {
    const int file = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) return kFileOpenFailed;
    const off_t end = lseek(file, 0, SEEK_END);
    close(file);
    if (end < 0) return kFileCorrupted;
    size = static_cast<u32>(std::min<off_t>(end, UINT32_MAX));
    return kSuccess;
}

int addUserOptionROMRequest(const std::string& keyword, const std::optional<std::string>& value) {
    constexpr u32 kEdcRequest = 0xFE;  // no region of any adapter
    if (!*g_ptrOptionROMRequest) g_ptrOptionROMRequest->emplace();
    OptionROMUserRequest& request = **g_ptrOptionROMRequest;
    for (const FileKeyword& row : kFileKeywords)
        if (base::same_word(keyword, row.word))
            if (int status = add_file(request, row, value)) return status;
    if (base::same_word(keyword, "sp")) request.Region = kRegionSerdesTable;
    if (base::same_word(keyword, "edc")) request.Region = kEdcRequest;
    if (base::same_word(keyword, "act") && value) request.activate = *value != "0";
    if (base::same_word(keyword, "region")) request.Region = region_number(value.value_or("-1"));
    VTCXLogMessage(kDebug, "addUserOptionROMRequest: OptionROM request file=%s region=0x%x fsize=%u.",
                   request.optROMFile.c_str(), request.Region, request.iFileSize);
    return kSuccess;
}

OptionROMUserRequest* getUserOptionROMReq() {
    return *g_ptrOptionROMRequest ? &**g_ptrOptionROMRequest : nullptr;
}

void freeUserOptionROMReq() {
    if (*g_ptrOptionROMRequest) VTCXLogMessage(kDebug, "freeUserOptionROMReq: Freeing allocated memory...");
    g_ptrOptionROMRequest->reset();
}
