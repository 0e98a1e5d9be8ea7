#include "flash/regions/tables/save.h"

#include "base/text.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "flash/regions/tables/layouts.h"
#include "flash/regions/tables/load.h"
#include "flash/regions/tables/versions.h"
#include "port/templates/writer.h"

namespace {

constexpr char kSavingPreload[] = "Saving current fw preload table of HBA instance %d - %s to %s...";

constexpr Message kSerdesMessages[] = {
    {kFileSizeIncorrect, kIncorrectSerdesFile},
    {kTemplateAborted, "HBA ssdid (Instance %d - %s) does not match with the template used!"},
    {kFlashOptionUnsupported, "Flash save option is unsupported with this HBA (Instance %u - %s)!"},
};

// What both saves have words for.
bool is_about_file(int status) {
    constexpr int kStatuses[] = {kFileOpenFailed, kFileReadFailed,  kHbaNotSupported,
                                 kFileCorrupted,  kFileDataInvalid, kTemplateAborted};
    return std::ranges::count(kStatuses, status) != 0;
}

Told with_file(int status, const char* pattern, const SDMDevice& port, const std::string& file) {
    return {status, base::format(pattern, port.DeviceNumber, file.c_str())};
}

// Boards from before the table had its place in the flash layout keep it at a fixed address.
int read_serdes_table(const SDMDevice& port, u32 region, std::vector<u8>& image) {
    if (u32 size = 0; GetOptionROMRegionSize(port, region, size) == kSuccess)
        return read_region(port, region, 0, image) ? kFlashRegionReadFailed : kSuccess;
    const SerdesForm& form = serdes_form(chip_of(port).regions);
    image.resize(form.skipped + form.region_size);
    if (SDGetOptionRomOffset(port.DeviceHandle, 0, image.data(), static_cast<u32>(image.size()),
                             form.address))
        return kFlashRegionReadFailed;
    image.erase(image.begin(), image.begin() + form.skipped);
    return kSuccess;
}

// 0 for a region that is no table of the chip.
u32 dumped_size(const ChipRegions& chip, u32 region) {
    if (region == kRegionPreloadTable) return chip.preload ? chip.preload->region_size : 0;
    const SerdesForm& form = serdes_form(chip);
    return region == form.region ? form.region_size : 0;
}

}  // namespace

int SaveAdapterFirmwareTableToFile(const SDMDevice& port, const std::string& file) {
    if (isVirtualPortHBA(port)) return report(ignored_virtual_port(port));
    const int status = SaveFwAreaDataToFile(port, file);
    if (status == kSuccess)
        return report(kSuccess,
                      base::format("Firmware preload table v%s of HBA instance %u saved successfully.",
                                   version_text(GetFwPreloadVersion()->file).c_str(), port.DeviceNumber));
    if (status == kImageDataInvalid) return report(damaged_region(port, kRegionPreloadTable));
    if (is_about_file(status) || status == kFileSignatureInvalid || status == kTemplateFileMissing)
        return report(told_about_file(status, port, file));
    return report(
        with_file(status, "Unable to save firmware preload settings of HBA instance %u to %s!", port, file));
}

int SaveFwAreaDataToFile(const SDMDevice& port, const std::string& file) {
    if (!isAdapterSupported(&port)) return kHbaNotSupported;
    if (!chip_of(port).regions.reads_tables) return kHbaFeatureUnsupported;
    std::vector<u8> image;
    if (auto obstacle = read_region(port, kRegionPreloadTable, 0, image)) {
        VTCXLogMessage(kDebug, "SaveFwAreaDataToFile: %s", obstacle->text.c_str());
        return obstacle->status();
    }
    if (int status = save_table(port, kRegionPreloadTable, image, 0, kSavingPreload, file)) return status;
    return RetrieveFwPreloadVersion(port, image, Side::File);
}

int SaveAdapterSerdesRegionToFile(const SDMDevice& port, const std::string& file) {
    if (isVirtualPortHBA(port)) return report(ignored_virtual_port(port));
    const u32 region = choose_serdes_region(port);
    const int status = SaveSerdesParametersToDatFile(port, region, file);
    if (status == kImageDataInvalid) return report(damaged_region(port, region));
    if (is_about_file(status) || find_message(kSerdesMessages, status))
        return report(told_about_file(status, port, file, kSerdesMessages));
    return report(with_file(status,
                            status == kSuccess
                                ? "Current serdes settings of HBA instance %u has been saved to file %s."
                                : "Failed to save current firmware serdes table of HBA instance %u to %s!",
                            port, file));
}

int SaveSerdesParametersToDatFile(const SDMDevice& port, u32 region, const std::string& file) {
    const ChipRegions& chip = chip_of(port).regions;
    if (!isAdapterSupported(&port)) return kHbaNotSupported;
    if (!chip.reads_tables) return kFlashOptionUnsupported;
    std::vector<u8> image;
    if (int status = read_serdes_table(port, region, image)) return status;
    // What lies at that address on a chip without the table is no table.
    if (RetrieveSerdesVersion(port, image, Side::Adapter) != kSuccess) return kFileSignatureInvalid;
    const u16 entries = GetSerdesVersion()->entries;
    FreeSerdesVersion();
    return save_table(port, region, image, entries,
                      "Saving current serdes settings of HBA instance %d - %s to %s...", file);
}

int save_dumped_table(const SDMDevice& port, u32 region, const std::string& image_file,
                      const std::string& file) {
    if (!isAdapterSupported(&port)) return kHbaNotSupported;
    const Board board(port);
    const u32 size = dumped_size(board.chip, region);
    if (size == 0) return kOutOfMemory;  // hosts know this answer for a region that has no table
    const DataFile dump(image_file);
    if (dump.status() == kFileOpenFailed) return kFileOpenFailed;
    if (dump.bytes().size() < size) return kFileSizeIncorrect;
    const base::Bytes image = dump.bytes().first(size);
    const char* name = template_name(board, region, base::load_le16(image, serdes_form(board.chip).entries));
    if (!name) return kFileOpenFailed;
    const DataFile* layout = FindFWAreaTemplateDir(board, name);
    if (!layout) return kTemplateFileMissing;
    announce_save(port, kSavingPreload, file);
    return WriteFwAreaBufferToFile(board, image, region, *layout, file);
}
