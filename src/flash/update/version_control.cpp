#include "flash/update/version_control.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"
#include "flash/update/versions.h"
#include "port/templates/builders.h"

namespace {

ImageVersion FillVersion(std::string_view text, std::size_t parts) {
    const std::vector<std::string_view> numbers = base::tokens(text, ".");
    ImageVersion version = {};
    for (std::size_t i = 0; i < std::min(parts, numbers.size()); ++i)
        version[i] = static_cast<u8>(std::strtoul(std::string(numbers[i]).c_str(), nullptr, 10));
    return version;
}

// A run of separators counts as one; blanks belong to the fields.
VersionCtrEntry entry_of(std::string_view line) {
    std::vector<std::string_view> fields = base::tokens(line, ",\t\n");
    fields.resize(9);
    return {.ssdid = std::string(fields[0].substr(0, 9)),
            .ssvid = std::string(fields[1].substr(0, 21)),
            .model = std::string(fields[2].substr(0, 31)),
            .biosVersion = FillVersion(fields[3], 2),
            .efiVersion = FillVersion(fields[4], 2),
            .fcodeVersion = FillVersion(fields[5], 2),
            .fwVersion = FillVersion(fields[6], 3),
            .imageFile = std::string(base::trim(fields[7])),
            .mbiVersion = FillVersion(fields[8], 3)};
}

void PrintFlashCtrVersionList(const std::vector<VersionCtrEntry>& list) {
    int number = 0;
    for (const auto& [ssdid, ssvid, model, bios, efi, fcode, firmware, file, image] : list)
        VTCXLogMessage(kDebug, "%2d: %s %s %s %d.%02d %d.%02d %d.%02d %d.%02d.%02d %s %02d.%02d.%02d ",
                       ++number, ssdid.c_str(), ssvid.c_str(), model.c_str(), bios[0], bios[1], efi[0],
                       efi[1], fcode[0], fcode[1], firmware[0], firmware[1], firmware[2], file.c_str(),
                       image[0], image[1], image[2]);
}

std::string id_text(u16 id) { return base::format("0x%04x", id); }

struct Component {
    const char* name;
    ImageVersion VersionCtrEntry::*version;
};
constexpr Component kComponents[] = {{"BIOS", &VersionCtrEntry::biosVersion},
                                     {"EFI", &VersionCtrEntry::efiVersion},
                                     {"FCode", &VersionCtrEntry::fcodeVersion},
                                     {"Firmware", &VersionCtrEntry::fwVersion},
                                     {"MBI", &VersionCtrEntry::mbiVersion}};

std::span<const Component> compared_on(const SDMDevice& port, FlashMode mode) {
    const std::span all(kComponents);
    const ChipFlash::Compared compared = chip_of(port).flash.compared;
    if (compared == ChipFlash::kBios) return all.first(1);
    if (compared == ChipFlash::kImage) return all.last(1);
    return compared == ChipFlash::kComponentsThenImage && mode == FlashMode::Standard
               ? all
               : all.first(all.size() - 1);
}

bool asks_for_update(FlashMode mode, const ImageVersion& has, const ImageVersion& wanted) {
    if (mode == FlashMode::Standard) return has < wanted;
    if (mode == FlashMode::ForceRewrite) return has <= wanted;
    return mode == FlashMode::ForceWrite || has != wanted;
}

}  // namespace

std::vector<VersionCtrEntry> BuildFlashCtrListFromFile(std::string_view text) {
    std::vector<VersionCtrEntry> list;
    for (std::string_view line : base::lines(text)) {
        const std::string_view content = base::trim(line);
        if (content.find_first_not_of(",\t") != content.npos && content[0] != ';' && content[0] != '#')
            list.push_back(entry_of(line));
    }
    PrintFlashCtrVersionList(list);
    return list;
}

const VersionCtrEntry* GetVersionFromFlashCtrFile(const std::vector<VersionCtrEntry>& list,
                                                  const SDMDevice& port) {
    const SubsystemIds ids(port);
    for (const VersionCtrEntry& entry : list)
        if (base::same_word(entry.ssdid, id_text(ids.device)) &&
            base::same_word(entry.ssvid, id_text(ids.vendor)))
            return &entry;
    return nullptr;
}

VersionCtrEntry BuildFlashCtrListFromHBA(const SDMDevice& port) {
    constexpr u32 kFirmwareKnown = 1, kEfiKnown = 2;
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    const SubsystemIds ids(port);
    VersionCtrEntry entry;
    entry.ssdid = id_text(ids.device);
    entry.ssvid = id_text(ids.vendor);
    entry.model = base::field_text(node.Model);
    entry.biosVersion = FillVersion(CleanStr(base::field_text(node.OptionRomVersion)), 2);
    if (chip_of(port).loop_era) {
        entry.fwVersion = FillVersion(CleanStr(base::field_text(node.FirmwareVersion)), 3);
        return entry;
    }
    if (node.BIValid & kEfiKnown) entry.efiVersion = {node.BIEfiVersion[0], node.BIEfiVersion[1], 0};
    entry.fcodeVersion = {node.BIFCodeVersion[0], node.BIFCodeVersion[1], 0};
    if (node.BIValid & kFirmwareKnown) entry.fwVersion = base::load_record<ImageVersion>(node.BIFwVersion);

    MultibootVersions found = {};
    if (chip_of(port).flash.compared == ChipFlash::kComponents ||
        GetExistingCNAFlashImageVersions(port, found) != 0)
        return entry;
    entry.mbiVersion = {found.ExistingMultibootVersionMajor, found.ExistingMultibootVersionMinor,
                        found.ExistingMultibootVersionSubMinor};
    VTCXLogMessage(kInfo, "BuildFlashCtrListFromHBA: MultibootVersion=%d.%02d.%02d", entry.mbiVersion[0],
                   entry.mbiVersion[1], entry.mbiVersion[2]);
    return entry;
}

bool GetFlashUpdatePolicy(const SDMDevice& port, FlashMode mode, const VersionCtrEntry& has,
                          const VersionCtrEntry& wanted) {
    constexpr const char* kModes[] = {"Standard mode.", "Force Write mode.", "Force ReWrite mode.",
                                      "Force Downgrade mode."};
    VTCXLogMessage(kDebug, "GetFlashUpdatePolicy: HBA %u (%s), chip type %d: %s", port.DeviceNumber,
                   has.model.c_str(), CoreGetKXPType(port), kModes[static_cast<int>(mode)]);
    const bool update = std::ranges::any_of(compared_on(port, mode), [&](const Component& component) {
        const bool asks = asks_for_update(mode, has.*component.version, wanted.*component.version);
        VTCXLogMessage(kDebug, "GetFlashUpdatePolicy: iUpdateStatus (%s)=%d", component.name, asks);
        return asks;
    });
    VTCXLogMessage(kDebug, "GetFlashUpdatePolicy: return iUpdateStatus=%d", update);
    return update;
}
