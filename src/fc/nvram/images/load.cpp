#include "fc/nvram/images/load.h"

#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "fc/nvram/images/definition.h"
#include "fc/nvram/told.h"
#include "port/nvram/write.h"

namespace {

constexpr Message kRefusals[] = {
    {kFileOpenFailed, "Unable to open NVRAM file (%s)!", Message::kFile},
    {kFileReadFailed, "Unable to read file %s (Read error) !", Message::kFile},
    {kFileForOtherAdapter, kIncorrectFile},
    {kFileSizeIncorrect, kWrongSize},
    {kFileCorrupted, kWrongSize},
    {kAnyOther, kInvalidFile, Message::kFile},
};
constexpr Message kRefusalsAmongAll[] = {
    {kFileForOtherAdapter, kSkippingForeignFile},
    {kFileCorrupted, kCorruptedFile, Message::kFile},
};

// Among other ports with `own_words`, which go before the common refusals.
Told load(SDMDevice& port, const NvramFile& file, bool force, std::span<const Message> own_words = {}) {
    if (force) VTCXLogMessage(kDebug, "UpdateAdapterNVRAMFromFile: Skip checking ssdid and ssvid!");
    if (!force && !isAdapterSupported(&port)) return {kHbaNotSupported, about(port, kUpdateNotSupported)};
    const Told failed{kNvramUpdateFailed, about(port, kFailedToUpdate)};
    if (read_nvram(port, NvramSet::Current) != SDM_OK) return failed;

    NvramImage image(port);
    int status = file.status;
    if (status == kSuccess)
        status = updateNvramBuffer(file.lines, SubsystemIds(port), force ? IdCheck::Skip : IdCheck::Compare,
                                   image);
    if (status != kSuccess) {
        Told refusal =
            told_by(find_message(own_words, status) ? own_words : kRefusals, status, port, file.path);
        if (status == kFileForOtherAdapter) refusal.outcome = for_other_hardware(status);
        return refusal;
    }

    if (!own_words.empty()) forget_names(image, isFCoECNA(port));
    announce(port, kUpdating);
    status = updateNVRam(port, image, Preserve::HostSettings);
    if (status == kSuccess) return {kSuccess, update_complete(port).text, true};
    return status == kNvramReadFailed ? written_but_not_read(port) : failed;
}

}  // namespace

int UpdateAdapterNVRAMFromFile(SDMDevice& port, const std::string& file, bool force) {
    if (isVirtualPortHBA(port)) return report_virtual_port(port);
    const NvramFile content(file);
    const WritingAdapter writing;
    return report(load(port, content, force));
}

int DoRawNVRAMUpdateAll(const std::string& file) {
    return load_into_each(NvramFile(file), [](const SDMDevice&) { return true; }).result();
}

Tally load_into_each(const NvramFile& file, const std::function<bool(const SDMDevice&)>& is_meant) {
    return tell_each_port([&](SDMDevice& port) -> std::optional<Told> {
        if (isVirtualPortHBA(port) || !is_meant(port)) return std::nullopt;
        return load(port, file, false, kRefusalsAmongAll);
    });
}
