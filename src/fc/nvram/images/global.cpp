#include "fc/nvram/images/global.h"

#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "fc/nvram/images/definition.h"
#include "fc/nvram/told.h"
#include "port/nvram/write.h"
#include "port/regions/access.h"
#include "port/regions/replace.h"
#include "report/xml.h"

namespace {

using GlobalImage = std::array<u8, kLargeNvram>;

constexpr char kGlobalFailed[] = "Failed to update Global Nvram of selected HBA (Instance %u)!";
constexpr char kGlobalSize[] = "Global NVRAM file must be 512 bytes!";
constexpr char kReadError[] = "Unable to read file %s (Read error) !";

constexpr Message kRefusals[] = {
    {kHbaNotSupported, kUpdateNotSupported},
    {kNvramUpdateFailed, kGlobalFailed},
    {kFileOpenFailed, "Unable to open NVRAM file (%s)!", Message::kFile},
    {kFileReadFailed, kReadError, Message::kFile},
    {kFileForOtherAdapter, kIncorrectFile},
    {kFileSizeIncorrect, kGlobalSize},
    {kFileCorrupted, kGlobalSize},
    {kAnyOther, kInvalidFile, Message::kFile},
};
constexpr Message kRefusalsAmongAll[] = {
    {kFileOpenFailed, "Unable to open Global NVRAM file (%s)!", Message::kFile},
    {kFileForOtherAdapter,
     "Skipping Global NVRAM Update on HBA instance %u - %s.\nIncorrect Global NVRAM file for this HBA (WWPN "
     "%s)!"},
    {kFileCorrupted, kCorruptedFile, Message::kFile},
};

int build(SDMDevice& port, const NvramFile& file, GlobalImage& image) {
    if (!isAdapterSupported(&port)) return kHbaNotSupported;
    if (!chip_of(port).nvram.global_nvram) return kFileForOtherAdapter;
    if (file.status) return file.status;
    if (read_nvram(port, NvramSet::Current) != SDM_OK) return kNvramUpdateFailed;
    return updateGlobalNvramBuffer(file.lines, SubsystemIds(port), image);
}

// The rest of the region is written back as it was read.
int write_region(const SDMDevice& port, const GlobalImage& image) {
    FlashLayout layout;
    if (u32 status = read_flash_layout(port, layout))
        VTCXLogMessage(kDebug, "UpdateAdapterGlobalNVRAMFromFile: SDGetOptionRomLayout returned %d", status);
    const u32 size = layout.size_of(kRegionGlobalNvram).value_or(0);
    if (size < image.size()) return kFlashRegionReadFailed;
    std::vector<u8> region;
    if (u32 status = read_flash_region_to_change(port, kRegionGlobalNvram, size, region))
        return static_cast<int>(status);

    const std::vector<u8> before = region;
    base::store_bytes(region, 0, image);
    VTCXLogMessage(kDebug, "UpdateAdapterGlobalNVRAMFromFile: Updating Global Nvram [%c%c%c%c.....]",
                   image[0], image[1], image[2], image[3]);
    const u32 status = replace_flash_region(port, kRegionGlobalNvram, before, region);
    if (status == SDM_INVALID_REQUEST)
        VTCXLogMessage(kDebug, "UpdateAdapterGlobalNVRAMFromFile: Invalid request!");
    return static_cast<int>(status);
}

Told write(const SDMDevice& port, const GlobalImage& image) {
    announce(port, "Updating Global Nvram on HBA instance %d - %8s. Please wait...");
    if (int status = write_region(port, image)) return {status, about(port, kGlobalFailed)};
    set_reboot_required(true);
    return {kSuccess,
            about(port,
                  "Global NVRAM update complete. Changes have been saved to HBA instance %u and a reboot is "
                  "required."),
            true};
}

Told update_among_all(SDMDevice& port, const NvramFile& file) {
    const UpdatePort role = CheckAdapterFlashUpdateStatus(&port, true);
    if (role != UpdatePort::Yes && role != UpdatePort::SecondPair)
        return {kFlashOptionUnsupported,
                about(port, "Flash update/save option is unsupported with this HBA (Instance %u - %s)!")};

    GlobalImage image{};
    const int status = build(port, file, image);
    if (status == kSuccess) return write(port, image);
    const std::span<const Message> own_words = kRefusalsAmongAll;
    Told refusal = told_by(find_message(own_words, status) ? own_words : kRefusals, status, port, file.path);
    if (status == kFileForOtherAdapter) refusal.outcome = for_other_hardware(status);
    return refusal;
}

}  // namespace

int UpdateAdapterGlobalNVRAMFromFile(SDMDevice& port, const std::string& file) {
    if (isVirtualPortHBA(port)) return report_virtual_port(port);
    GlobalImage image{};
    if (int status = build(port, NvramFile(file), image))
        return report(told_by(kRefusals, status, port, file));
    const WritingAdapter writing;
    const XmlDocument document;
    const XmlPort element(&port);
    return report(write(port, image));
}

int DoGlobalNVRAMUpdateAll(const std::string& file) {
    const NvramFile content(file);
    bool ended = false;  // by a host or a flash that is not as it should be
    const Tally tally = tell_each_port([&](SDMDevice& port) -> std::optional<Told> {
        if (ended || isVirtualPortHBA(port) || !chip_of(port).nvram.global_nvram) return std::nullopt;
        Told told = update_among_all(port, content);
        ended = told.status() == kFlashOptionUnsupported || told.status() == kFlashRegionReadFailed;
        return told;
    });
    return tally.has_failed() ? tally.result() : kSuccess;
}
