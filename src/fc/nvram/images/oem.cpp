#include "fc/nvram/images/oem.h"

#include <unistd.h>

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "core/runtime/prefs.h"
#include "core/runtime/writing.h"
#include "fc/nvram/images/definition.h"
#include "fc/nvram/told.h"
#include "port/nvram/write.h"

namespace {

constexpr int kOemByPreference = 0;

// What is taken from a template: the field that begins at a byte, or one bit of that byte.
struct Taken {
    const char* name;
    u16 offset;
    std::optional<u8> bit = {};
    SmallSet chips = {};  // their codes; empty: all
};
constexpr Taken kOfSmallImages[] = {
    {"enable hard loop ID", 8, 0},    {"descending loop ID search", 9, 2},
    {"Execution throttle", 14},       {"Retry Count", 16},
    {"Adapter Hard Loop ID", 26},     {"FC tape", 39, 4, {2, 3, 4}},
    {"FC confirm", 39, 5, {2, 3, 4}}, {"50-ohm termination", 43, 6, {4}},
    {"LED mode", 43, 5, {2, 3}},      {"enableTargetResetOffset", 71, {}, {2, 3, 4}},
    {"portDownRetryCountOffset", 82}, {"max LUNs per target", 84},
    {"link down timeout", 111},
};
constexpr Taken kOfLargeImages[] = {
    {"Execution throttle", 14},        {"descending loop ID search", 45, 2}, {"max LUNs per target", 336},
    {"portDownRetryCountOffset", 340}, {"link down timeout", 342},
};

constexpr char kUnsupportedOption[] = "Option is unsupported with selected HBA (Instance %d - %s)!";
constexpr Message kFailures[] = {
    {kFileOpenFailed, "Unable to open NVRAM file (%s)!", Message::kFile},
    {kFileReadFailed, "Unable to open file '%s'!", Message::kFile},
    {kHbaNotSupported, "Unsupported HBA (Instance %u - %s)!"},
    {kFileCorrupted, kCorruptedFile, Message::kFile},
    {kChipNotSupported, kUnsupportedOption},
    {kNvramUpdateFailed, kFailedToUpdate},
    {kNvramPreserveFailed, kFailedToUpdate},
    {kNvramTemplateMissing, "Unable to open NVRAM template file (%s)!", Message::kFile},
    {kOemTypeIncorrect, "Incorrect OEM type. Option is unsupported with this HBA (Instance %u - %s)"},
    {kAnyOther, kFailedToProgram},
};

int take_from_template(const SDMDevice& port, const Template& file, NvramImage& image) {
    NvramImage whole(port);
    if (int status = build_plain_image(file, whole.bytes())) return status;
    for (const Taken& taken : image.is_large() ? std::span<const Taken>(kOfLargeImages) : kOfSmallImages) {
        const bool enabled = taken.chips.empty() || taken.chips.has(chip_of(port).code);
        if (!image.is_large())
            VTCXLogMessage(kDebug, "updateRawNvramTemplateBufferFor2GbHBA: Enabled NVRAM Param=%d\n",
                           enabled);
        if (!enabled) continue;
        auto field = std::ranges::find_if(file.lines(), [&](const TemplateLine& line) {
            return line.kind == TemplateLine::Kind::Number && line.offset == taken.offset &&
                   line.end() > line.offset && line.key != FieldKey::VendorId &&
                   line.key != FieldKey::DeviceId;
        });
        if (field == file.lines().end()) continue;
        const u8 mask = taken.bit ? static_cast<u8>(1 << *taken.bit) : 0xFF;
        for (u64 at = taken.offset; at < (taken.bit ? taken.offset + 1u : field->end()); ++at) {
            image.bytes()[at] = (image.bytes()[at] & ~mask) | (whole.bytes()[at] & mask);
            VTCXLogMessage(kDebug, "updateRawNvramTemplateBufferFor%dGbHBA: Offset=%d Value=0x%02x (%s)",
                           image.is_large() ? 4 : 2, static_cast<int>(at), image.bytes()[at], taken.name);
        }
    }
    return kSuccess;
}

// `path` is the last one that was tried.
bool GetNVRamTemplatesDir(const SDMDevice& port, int oem_type, std::string& path) {
    const u16 device = port.DeviceChipProperty.DeviceID;
    for (const char* extension : {"dat", "DAT"}) {
        path = base::format("%s/templates/KXP%x/%s%x.%s", installed_folder("nvramdefs").c_str(), device,
                            kOemNames[oem_type], device, extension);
        VTCXLogMessage(kDebug, "GetNVRamTemplatesDir: Template file=%s", path.c_str());
        if (access(path.c_str(), R_OK) == 0) return true;
    }
    return false;
}

int UpdateHBAParametersFromTemplateFile(SDMDevice& port, NvramImage& image, int oem_type, std::string& path) {
    if (!GetNVRamTemplatesDir(port, oem_type, path)) {
        VTCXLogMessage(kDebug, "UpdateHBAParametersFromTemplateFile: Template file missing (%s)",
                       path.c_str());
        return kNvramTemplateMissing;
    }
    const NvramFile file(path);
    if (file.status == kFileOpenFailed)
        VTCXLogMessage(kDebug, "UpdateHBAParametersFromTemplateFile: Cannot open template file!");
    else if (file.status)
        VTCXLogMessage(kDebug, "UpdateHBAParametersFromTemplateFile: Template file %s is corrupted!",
                       path.c_str());
    if (file.status) return file.status;

    announce(port, kUpdating);
    if (int status = take_from_template(port, file.lines, image)) return status;
    return updateNVRam(port, image, Preserve::Identity);
}

// XML has never asked for a reboot here.
Told apply(SDMDevice& port, int oem_type, SmallSet accepted) {
    const bool allowed =
        oem_type != kOemByPreference || VTCXPreferenceGetKeyValue("node.config.oem47.template.enable");
    if (accepted.empty() || !accepted.has(oem_type) || !allowed) {
        Told refusal = told_by(kFailures, accepted.empty() ? kChipNotSupported : kOemTypeIncorrect, port);
        refusal.outcome = passed_over(refusal.status());
        return refusal;
    }
    if (!isAdapterSupported(&port)) return told_by(kFailures, kHbaNotSupported, port);
    std::optional<NvramImage> image = read_sound_nvram(port);
    if (!image) return not_to_be_changed(port);
    std::string path;
    const int status = UpdateHBAParametersFromTemplateFile(port, *image, oem_type, path);
    if (status == kSuccess) return {kSuccess, update_complete(port).text};
    return status == kNvramReadFailed ? written_but_not_read(port) : told_by(kFailures, status, port, path);
}

}  // namespace

int FindOEMType(std::string_view name) {
    int type = 0;
    while (type < kUnnamedOem && !base::same_word(name, kOemNames[type])) ++type;
    return type;
}

int LoadHBAParametersFromTemplateFile(SDMDevice& port, int oem_type) {
    if (isVirtualPortHBA(port)) return report(ignored_virtual_port(port));
    const WritingAdapter writing;
    return report(apply(port, oem_type, chip_of(port).nvram.oem_types));
}

int LoadHBAParametersFromTemplateFileAllHBAs(int oem_type) {
    const Tally tally = tell_each_port([&](SDMDevice& port) -> std::optional<Told> {
        if (isVirtualPortHBA(port)) return std::nullopt;
        Told told = apply(port, oem_type, chip_of(port).nvram.oem_types_all);
        VTCXLogMessage(kDebug, "LoadHBAParametersFromTemplateFileAllHBAs: HBA %d %s status=%d",
                       port.DeviceNumber, model_text(port).c_str(), told.status());
        if (told.status() == kHbaNotSupported) told.text = about(port, kUnsupportedOption);
        return told;
    });
    return tally.result();
}
