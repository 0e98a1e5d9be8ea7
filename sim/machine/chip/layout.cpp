// Where the regions of each chip family lie.
#include <algorithm>
#include <iterator>

#include "base/converged.h"
#include "base/flash_regions.h"
#include "base/maker.h"
#include "sim/machine/chip/chip.h"
#include "sim/machine/chip/nvram.h"

namespace sim {
namespace {

enum class Only : u8 { Always, EdcBoard, SoftRomBoard, OldFirmwareRow, NewFirmwareRow };

struct Row {
    u8 code;
    u32 offset, size;
    Only only = Only::Always;
};

constexpr Row kFc[] = {
    {kRegionFcBoot, 0x0, 0x40000},
    {kRegionFcFirmware, 0x80000, 0x40000},
};

constexpr Row kFc8[] = {
    {kRegionFcBoot, 0x0, 0x40000},
    {kRegionFcFirmware, 0x80000, 0x40000},
    {kRegionFirmwareExpansion, 0xC0000, 0x40000, Only::EdcBoard},
    {kRegionGlobalNvram, 0x110000, 0x1000},
    {kRegionPreloadTable, 0x120000, 0x10000},
    {kRegionSerdesTable, 0x148000, 0x8000},
};

constexpr Row kKallor[] = {
    {kRegionFcBoot, 0x0, 0x40000},           {kRegionFcFirmware, 0x80000, 0x40000},
    {kRegionPreloadTable, 0xC0000, 0x40000}, {kRegionMpiFirmware, 0x100000, 0x40000},
    {kRegionEdcFirmware, 0x140000, 0x40000}, {kRegionMpiConfig, 0x180000, 0x10000},
    {kRegionNvram0, 0x190000, 0x200},        {kRegionNvram1, 0x190200, 0x200},
    {kRegionVpd0, 0x191000, 0x400},          {kRegionVpd1, 0x191400, 0x400},
    {kRegionNicVpd0, 0x191800, 0x400},       {kRegionNicVpd1, 0x191C00, 0x400},
    {kRegionMac0, 0x192000, 0x100},          {kRegionMac1, 0x192100, 0x100},
    {kRegionNicBoot, 0x200000, 0x80000},     {kRegionSerdesTable, 0x368000, 0x8000},
};

// The later converged chips have these and some of their own.
constexpr Row kCommon[] = {
    {kRegionCrbInit, 0xC000, 0x4000},
    {kRegionBootLoader, 0x10000, 0x20000},
    {kRegionPegTune, 0x30000, 0x20000},
    {kRegionNicBoot, 0x140000, 0x40000},
    {kRegionIscsiBoot, 0x180000, 0x40000},
    {kRegionScratch, 0x3C0000, 0x10000},
    {kRegionActivePartitions, 0x3D0000, 0x10000},
    {kRegionDefaultPartitions, 0x3E0000, 0x1000},
    {kRegionUserInfo, 0x3E8000, 0xC00},
    {kRegionAdapterVpd, 0x3E8C00, 0x400},
    {kRegionFeatureMask, 0x3EA000, 0x1000},
    {kRegionDcbx0, 0x3EB000, 0x1000},
    {kRegionDcbx1, 0x3EC000, 0x1000},
    {kRegionDcbx2, 0x3ED000, 0x1000},
    {kRegionDcbx3, 0x3EE000, 0x1000},
    {kRegionLayoutTable, 0x3F1000, 0x1000},
    {kRegionIscsiParameters, 0x3F4000, 0x1000},
    {kRegionIscsiFactoryDefaults, 0x3F6000, 0x2000},
    {kRegionIscsiDriverUse, 0x3F8000, 0x8000},
    {kRegionIscsiInitBlock, 0x400000, 0x10000},
    {kRegionIscsiChap, 0x410000, 0x60000},
    {kRegionIscsiTargets, 0x480000, 0x80000},
};

constexpr Row kR7v[] = {
    {kRegionBoardConfig, 0x4000, 0x1000},
    {kRegionFunction0Boot, 0x80000, 0x10000},
    {kRegionFunction1Boot, 0x90000, 0x10000},
    {kRegionFunction2Boot, 0xA0000, 0x10000},
    {kRegionFunction3Boot, 0xB0000, 0x10000},
    {kRegionFunction4Boot, 0xC0000, 0x10000},
    {kRegionFunction5Boot, 0xD0000, 0x10000},
    {kRegionFunction6Boot, 0xE0000, 0x10000},
    {kRegionFunction7Boot, 0xF0000, 0x10000},
    {kRegionFcBoot, 0x100000, 0x40000},
    {kRegionNvram0, 0x3F2000, 0x200},
    {kRegionNvram1, 0x3F2200, 0x200},
    {kRegionOldNicFirmware, 0x200000, 0x100000, Only::OldFirmwareRow},
    {kRegionNicFirmware, 0x200000, 0x100000, Only::NewFirmwareRow},
};

constexpr Row kOrvell[] = {
    {kRegionBoardConfig, 0x4000, 0x5000},
    {kRegionFcBoot, 0x100000, 0x40000},
    {kRegionFcoeBoot, 0x1C0000, 0x40000},
    {kRegionNicFirmware, 0x200000, 0x100000},
    {kRegionFcFirmware, 0x300000, 0x80000},
    {kRegionNvram0, 0x3F2000, 0x200},
    {kRegionNvram1, 0x3F2200, 0x200},
    {kRegionFcoeNvram0, 0x3F2400, 0x200},
    {kRegionFcoeNvram1, 0x3F2600, 0x200},
    {kRegionVpd0, 0x3F3000, 0x400},
    {kRegionVpd1, 0x3F3400, 0x400},
    {kRegionFcoeFirmware, 0x500000, 0x80000},
    {kRegionPreloadTable, 0x580000, 0x40000},
    {kRegionPreloadJumpTable, 0x5C0000, 0x10000},
    {kRegionFeatureConfig, 0x5D0000, 0x10000},
    {kRegionSoftRom, 0x5E0000, 0x40000, Only::SoftRomBoard},
    {kRegionMinidumpTemplate, 0x620000, 0x20000},
    {kRegionResetSequence, 0x640000, 0x10000},
    {kRegionFcBoardConfig, 0x9E0000, 0x3000},
};

constexpr Row kBreska[] = {
    {kRegionBoardConfig, 0x4000, 0x5000},      {kRegionFcoeBoot, 0x1C0000, 0x40000},
    {kRegionNicFirmware, 0x200000, 0x100000},  {kRegionFcoeNvram0, 0x3F2400, 0x200},
    {kRegionFcoeNvram1, 0x3F2600, 0x200},      {kRegionFcoeFirmware, 0x500000, 0x80000},
    {kRegionFeatureConfig, 0x5D0000, 0x10000}, {kRegionMinidumpTemplate, 0x5E0000, 0x20000},
    {kRegionResetSequence, 0x600000, 0x10000},
};

constexpr Row kTamber[] = {
    {kRegionFcBoot, 0x0, 0x40000},
    {kRegionSecondaryFcBoot, 0x40000, 0x40000},
    {kRegionFcFirmware, 0x80000, 0x80000},
    {kRegionSecondaryFcFirmware, 0x100000, 0x80000},
    {kRegionSignature, 0x180000, 0x1000},
    {kRegionSecondarySignature, 0x181000, 0x1000},
    {kRegionPrimaryImageStatus, 0x182000, 0x1000},
    {kRegionSecondaryImageStatus, 0x183000, 0x1000},
    {kRegionVpd0, 0x184000, 0x400},
    {kRegionVpd1, 0x184400, 0x400},
    {kRegionVpd2, 0x184800, 0x400},
    {kRegionVpd3, 0x184C00, 0x400},
    {kRegionSecondaryVpd0, 0x185000, 0x400},
    {kRegionSecondaryVpd1, 0x185400, 0x400},
    {kRegionSecondaryVpd2, 0x185800, 0x400},
    {kRegionSecondaryVpd3, 0x185C00, 0x400},
    {kRegionCrbInit, 0x188000, 0x4000},
    {kRegionTamberMpiFirmware, 0x190000, 0x20000},
    {kRegionXtbFirmware, 0x1B0000, 0x40000},
    {kRegionTrunkingFirmware, 0x1F0000, 0x40000},
    {kRegionPrimaryTrunking, 0x230000, 0x40000},
    {kRegionSecondaryTrunking, 0x270000, 0x40000},
    {kRegionPreloadTable, 0x2B0000, 0x40000},
    {kRegionTamberJumpTable, 0x2F0000, 0x10000},
    {kRegionXtbSoftRom, 0x300000, 0x10000},
    {kRegionXtbBoardConfig, 0x310000, 0x20000},
    {kRegionFcBoardConfig, 0x9D0000, 0x20000},
};

constexpr Row kR7[] = {
    {kRegionBoardConfig, 0x4000, 0x2000},
    {kRegionUserInfo, 0x3E8000, 0xC00},
    {kRegionAdapterVpd, 0x3E8C00, 0x400},
};

// First-generation iSCSI chips have no region codes: these are the numbers of the driver's flash items. Where
// an item stands twice, the second is the second port's.
constexpr Row kI7610[] = {
    {kIscsiRegionBootCode, 0x0, 0x20000},
    {kIscsiRegionBootRom, 0x20000, 0x20000},
    {kIscsiRegionInitBlock, 0x40000, 0x8000},
    {kIscsiRegionTargets, 0x50000, 0x8000},
    {kIscsiRegionChap, 0x60000, 0x10000},
    {kIscsiRegionFirmware, 0x80000, 0xC0000},
    {kIscsiRegionSecondFirmware, 0x140000, 0xC0000},
};
constexpr Row kI7620[] = {
    {kIscsiRegionBootCode, 0x0, 0x20000},     {kIscsiRegionChap, 0x20000, 0x10000},
    {kIscsiRegionChap, 0x30000, 0x10000},     {kIscsiRegionBootRom, 0x80000, 0x20000},
    {kIscsiRegionInitBlock, 0xA0000, 0x8000}, {kIscsiRegionInitBlock, 0xA8000, 0x8000},
    {kIscsiRegionTargets, 0xB0000, 0x8000},   {kIscsiRegionTargets, 0xB8000, 0x8000},
    {kIscsiRegionFirmware, 0xC0000, 0x80000}, {kIscsiRegionSecondFirmware, 0x140000, 0x80000},
};

using Rows = std::span<const Row>;
constexpr struct {
    std::string_view family;
    u32 flash;
    Rows shared, own;
} kFamilies[] = {
    {"old", 0x40000, {}, {}},
    {"fc2", 0x100000, {}, kFc},
    {"fc4", 0x100000, {}, kFc},
    {"fc8", 0x200000, {}, kFc8},
    {"kallor", 0x400000, {}, kKallor},
    {"r7v", 0x1000000, kCommon, kR7v},
    {"orvell", 0x1000000, kCommon, kOrvell},
    {"breska", 0x1000000, kCommon, kBreska},
    {"tamber", 0x1000000, {}, kTamber},
    {"r7", 0x400000, {}, kR7},
    {"i7610", 0x200000, {}, kI7610},
    {"i7620", 0x200000, {}, kI7620},
};

bool has_row(const ChipFacts& chip, Only only) {
    const bool old_r7v = chip.revision >= 0x54 && chip.revision <= 0x57;
    switch (only) {
        case Only::Always:
            return true;
        case Only::EdcBoard:
            return chip.subvendor == MakerPciVendorId && chip.subdevice == 0x010F;
        case Only::SoftRomBoard:
            return chip.subvendor == KeshVendorId && chip.subdevice == 0x0B2A;
        case Only::OldFirmwareRow:
            return old_r7v;
        case Only::NewFirmwareRow:
            return !old_r7v;
    }
    return false;
}

constexpr u32 kPortBlock = 4096;

u64 flash_size(const ChipFacts& chip) { return regions_of(chip).back().size; }

}  // namespace

std::vector<Region> regions_of(const ChipFacts& chip) {
    auto family = std::find_if(std::begin(kFamilies), std::end(kFamilies),
                               [&](const auto& row) { return row.family == chip.family; });
    if (family == std::end(kFamilies)) throw std::invalid_argument("no chip family " + chip.family);
    std::vector<Region> regions;
    for (Rows rows : {family->shared, family->own})
        for (const Row& row : rows)
            if (has_row(chip, row.only)) regions.push_back({{row.offset, row.size}, row.code});
    regions.push_back({{0, family->flash}, kRegionWholeFlash});
    return regions;
}

std::optional<Place> region_of(const ChipFacts& chip, u32 code, u8 port) {
    std::optional<Place> found;
    for (const Region& region : regions_of(chip)) {
        if (region.code != code) continue;
        found = region;
        if (port-- == 0) break;
    }
    return found;
}

u64 file_size(const ChipFacts& chip) {
    u8 ports = 1;
    auto count = [&](const auto& functions) {
        for (const ChipFunction& function : functions) ports = std::max<u8>(ports, function.port + 1);
    };
    count(chip.fc);
    count(chip.nic);
    count(chip.iscsi);
    return flash_size(chip) + u64{ports} * kPortBlock;
}

PortPlaces places_of(const ChipFacts& chip, u8 port) {
    const u64 block = flash_size(chip) + u64{port} * kPortBlock;
    const u32 nvram_size = chip.family == "old" || chip.family == "fc2" ? kSmallNvram : kLargeNvram;
    PortPlaces places = {
        {block, nvram_size}, {block + 0x200, nvram_size}, {block + 0x400, 0x400}, {block + 0x800, 0x200}};

    // Regions that hold the settings and the product data of the ports, where a family has them.
    struct {
        std::string_view family;
        u8 nvram[2], vpd[4];
    } static constexpr kInFlash[] = {
        {"kallor", {kRegionNvram0, kRegionNvram1}, {kRegionVpd0, kRegionVpd1}},
        {"r7v", {kRegionNvram0, kRegionNvram1}, {kRegionAdapterVpd, kRegionAdapterVpd}},
        {"orvell", {kRegionFcoeNvram0, kRegionFcoeNvram1}, {kRegionAdapterVpd, kRegionAdapterVpd}},
        {"breska", {kRegionFcoeNvram0, kRegionFcoeNvram1}, {kRegionAdapterVpd, kRegionAdapterVpd}},
        {"tamber", {}, {kRegionVpd0, kRegionVpd1, kRegionVpd2, kRegionVpd3}},
        {"r7", {}, {kRegionAdapterVpd, kRegionAdapterVpd}},
    };
    for (auto row : kInFlash) {
        if (row.family != chip.family) continue;
        if (chip.family == "orvell" && is_fibre_channel(chip))
            row = {"", {kRegionNvram0, kRegionNvram1}, {kRegionVpd0, kRegionVpd1}};
        if (u8 code = port < 2 ? row.nvram[port] : 0) places.nvram = *region_of(chip, code);
        if (u8 code = port < 4 ? row.vpd[port] : 0) places.vpd = *region_of(chip, code);
    }
    return places;
}

bool is_fibre_channel(const ChipFacts& chip) {
    return !chip.fc.empty() && converged_function(chip.fc.front().device).protocol == Protocol::Fc;
}

}  // namespace sim
