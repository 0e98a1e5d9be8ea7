#include "iscsimgr/records/download_header.h"

#include "iscsimgr/ground/models.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
constexpr u32 kCookie = 16, kModel = 20, kFiller = 22, kVersionArea = 96, kVersion = 97, kHeaderSize = 128;
constexpr u32 kInBootRom = 16;

// The file has the number in decimal.
u32 model_named(base::Bytes file) {
    constexpr std::pair<u16, u32> kNumbers[] = {
        {7610, ISCSI_MODEL_7610}, {7620, ISCSI_MODEL_7620}, {7630, ISCSI_MODEL_7630}};
    for (auto [number, model] : kNumbers)
        if (base::load_le16(file, kModel) == number) return model;
    return 0;
}

bool has_cookie(base::Bytes file) { return base::text_at(file, kCookie, 4) == "CRVN"; }

bool cvutil_ValidateDownloadHeader(u32 model, base::Bytes file, bool is_boot_rom) {
    constexpr int kFirstMajorFor7630 = 3;
    const auto header = read_download_header(file);
    if (!header) return false;
    if (header->model == model) return true;
    if (model == ISCSI_MODEL_7630 && header->model == ISCSI_MODEL_7620 &&
        (is_boot_rom || std::atoi(header->version.substr(0, 2).c_str()) >= kFirstMajorFor7630))
        return true;
    TRACE(kChecks, "cvutil_ValidateDownloadHeader: not %x image\n", model);
    return false;
}
}  // namespace

std::optional<DownloadHeader> read_download_header(base::Bytes file) {
    const auto area = base::part(file, kVersionArea, kHeaderSize - kVersionArea);
    if (!area || std::ranges::all_of(*area, [](u8 byte) { return byte == 0xFF; })) {
        TRACE(kChecks, "cvutil_ValidateDownloadHeader: invalid version\n");
        return std::nullopt;
    }
    if (!has_cookie(file)) {
        TRACE(kChecks, "cvutil_ValidateDownloadHeader: bad cookie\n");
        return std::nullopt;
    }
    const DownloadHeader header = {model_named(file), base::text_at(file, kVersion, kHeaderSize - kVersion)};
    if (header.model == 0) TRACE(kChecks, "cvutil_ValidateDownloadHeader: unknown model\n");
    return header;
}

bool is_firmware_for(u32 model, base::Bytes file) {
    return is_converged(model) || cvutil_ValidateDownloadHeader(model, file, false);
}

bool is_boot_rom_for(u32 model, base::Bytes file) {
    constexpr u32 kForAnyAdapter = 0x00020010;  // as its first word
    if (base::holds(file, 0, 4) && base::load_le32(file, 0) == kForAnyAdapter) return true;
    const base::Bytes header = file.subspan(std::min<std::size_t>(kInBootRom, file.size()));
    return cvutil_ValidateDownloadHeader(model, header, true);
}

std::string shown_firmware_version(u32 model, base::Bytes head) {
    return is_firmware_for(model, head) ? base::text_at(head, kVersionArea, 127) : "Unknown";
}

std::optional<base::Bytes> release_version(u32 model, base::Bytes file) {
    const auto version = base::part(file, kVersion, 11);
    if (!version || !has_cookie(file) || base::text_at(file, kFiller, 10) != "0000000000")
        return std::nullopt;
    const u32 named = model_named(file);
    const bool fits = named == model || (model == ISCSI_MODEL_7630 && named == ISCSI_MODEL_7620);
    return fits ? version : std::nullopt;
}

}  // namespace iscsi
