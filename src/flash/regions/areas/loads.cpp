#include "flash/regions/areas/loads.h"

#include "base/text.h"
#include "core/runtime/console.h"
#include "flash/regions/areas/builders.h"
#include "flash/regions/tables/builders.h"
#include "port/regions/replace.h"

namespace {

bool has_jump_table(const SDMDevice& port) { return chip_of(port).regions.jump_table != kRegionNone; }

constexpr RegionLoad kFcBoardConfig = {
    .serves = has_jump_table,
    .region = kRegionFcBoardConfig,
    .build = for_port<updateOrvellFCBoardCfgBuffer>,
    .no_reset = true,
};

constexpr RegionLoad jump_table(u32 region) {
    return {.serves = has_jump_table,
            .checks_board_list = false,
            .region = region,
            .image_size = kJumpTableSize,
            .build = for_port<updateFlashJumpTableBuffer>,
            .progress = "Updating FC Preload Table Jump Area of HBA instance %d - %s...",
            .name = "FC Preload table jump area",
            .write_failed = kJumpAreaFailed};
}

template <FactoryFamily kFamily>
constexpr RegionLoad kLayoutTable = {
    .serves = of_family<kFamily>,
    .region = kRegionLayoutTable,
    .build = for_port<updateFlashLayoutTableBuffer>,
    .progress = "Updating flash layout table of HBA instance %d (%s)...",
    .name = "Flash Layout Table",
    .write_failed = kLayoutTableFailed,
};

template <FactoryFamily kFamily>
constexpr RegionLoad kFeatureConfig = {
    .serves = of_family<kFamily>,
    .checks_board_list = false,
    .region = kRegionFeatureConfig,
    .image_size = 0x10000,
    .build = for_port<updateFeatureCfgBuffer>,
    .progress = "Updating feature config area of HBA instance %d - %s...",
    .writes_image_only = true,
    .name = "Feature Config area",
    .write_failed = kFeatureConfigFailed,
};

template <auto kBuilder, FactoryFamily... kFamilies>
constexpr RegionLoad kUserInfo = {
    .serves = of_family<kFamilies...>,
    .checks_board_list = false,
    .region = kRegionUserInfo,
    .image_size = kUserInfoSize,
    .build = for_port<kBuilder>,
    .keeps_damaged = true,
    .progress = "Updating User Info region of HBA instance %d - %s...",
    .writes_image_only = true,
    .name = "User Info region",
    .write_failed = kUserInfoWriteFailed,
};

constexpr RegionLoad partitions(u32 region) {
    const bool active = region == kRegionActivePartitions;
    return {.serves = of_family<kFactoryR7V, kFactoryOrvell, kFactoryBreska>,
            .checks_board_list = false,
            .region = region,
            .build = for_port<updateActiveCfgBuffer>,
            .keeps_damaged = true,
            .progress = active ? "Updating active config of HBA instance %d - %s..."
                               : "Updating default config of HBA instance %d - %s...",
            .name = active ? "Active Config region" : "Default Config region",
            .write_failed = active ? kActiveConfigFailed : kDefaultConfigFailed};
}

struct BinaryRegion {
    u32 region;
    std::string name;
    int write_failed;
};

BinaryRegion binary_region(u32 region) {
    const BinaryRegion kKnown[] = {
        {kRegionResetSequence, "reset sequence", kResetSequenceFailed},
        {kRegionMinidumpTemplate, "mini-dump templates", kMiniDumpTemplateFailed},
        {kRegionXtbSoftRom, "XTB Soft ROM", kXtbSoftRomFailed},
    };
    const auto found = std::ranges::find(kKnown, region, &BinaryRegion::region);
    if (found != std::end(kKnown)) return *found;
    return {region, base::format("flash region 0x%x", region), kRegionWriteFailed};
}

}  // namespace

Told UpdateFCBoardCfgFromDatFile(const SDMDevice& port, const DataFile& file) {
    RegionImage image;
    if (auto obstacle = prepare_load(kFcBoardConfig, port, file, image)) return {obstacle->outcome};
    dkmoPrint(about(port, "Updating FC board config of HBA instance %d (%s)..."));  // under -x as well
    const Told written = write_region(kFcBoardConfig, port, image);
    return {written.outcome, written.status() == kSuccess ? "Success" : "Failed"};
}

Told UpdateAdapterFlashJumpTableFromFile(const SDMDevice& port, const DataFile& file) {
    return load_region(jump_table(chip_of(port).regions.jump_table), port, file);
}

Told UpdateR7VFlashLayoutTableFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kLayoutTable<kFactoryR7V>, port, file);
}
Told UpdateOrvellFlashLayoutTableFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kLayoutTable<kFactoryOrvell>, port, file);
}

Told UpdateOrvellAdapterFeatureConfigAreaFromFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kFeatureConfig<kFactoryOrvell>, port, file);
}
Told UpdateBreskaAdapterFeatureConfigAreaFromFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kFeatureConfig<kFactoryBreska>, port, file);
}

Told UpdateAdapterUserInfoAreaFromFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kUserInfo<updateUserInfoBuffer, kFactoryOrvell, kFactoryBreska>, port, file);
}
Told UpdateAdapterUserInfoAreaFromFileForR7V(const SDMDevice& port, const DataFile& file) {
    return load_region(kUserInfo<updateUserInfoBufferForR7V, kFactoryR7V>, port, file);
}

Told UpdateAdapterActiveConfigAreaFromFile(const SDMDevice& port, const DataFile& file, u32 region) {
    return load_region(partitions(region), port, file);
}

Told load_binary_file(const SDMDevice& port, const DataFile& file, u32 region) {
    const char* path = file.path().c_str();
    if (file.status() == kFileReadFailed)
        return {kFileSizeIncorrect, base::format("Selected file (%s) appears to be corrupted!", path)};
    FlashLayout layout;
    if (read_flash_layout(port, layout) != SDM_OK)
        return {kFlashRegionReadFailed,
                about(port, "Unable to get option rom flash layout of HBA instance %d!")};
    const std::optional<u32> size = layout.size_of(region);
    if (!size) return {kFlashRegionReadFailed, about(port, kRegionUnreadable)};
    std::vector<u8> image;
    if (const u32 status = read_flash_region_to_change(port, region, *size, image))
        return {kRegionWriteFailed,
                about(port, "Unable to retrieve current flash region of HBA instance %d (%s).") +
                    base::format(" Error = 0x%x (%s)", status, SDGetErrorString(status))};
    if (file.bytes().empty())
        return {kValueNegative, base::format("Invalid buffer read from file %s!", path)};
    if (file.bytes().size() > image.size()) return told_about_file(kFileSizeIncorrect, port, file.path());
    const std::vector<u8> before = image;
    base::store_bytes(image, 0, file.bytes());

    const BinaryRegion row = binary_region(region);
    announce(port, ("Updating " + row.name + " of HBA instance %d (%s)...").c_str());
    if (replace_flash_region(port, region, before, image) == SDM_OK) return {kSuccess, "Success"};
    return {row.write_failed, "Unable to update " + row.name + about(port, " of HBA instance %d (%s)")};
}
