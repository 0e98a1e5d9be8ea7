#include "port/regions/load.h"

#include "base/soundness.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/writing.h"
#include "port/regions/layouts.h"
#include "port/regions/replace.h"

namespace {

constexpr char kCorrupted[] = "Selected file (%s) appears to be corrupted!";
constexpr char kInvalidData[] = "Selected file has invalid data (%s)!";
constexpr char kIncorrectInput[] = "Incorrect input data file for HBA instance %u - %s !";

constexpr Message kFileMessages[] = {
    {kFileOpenFailed, "Cannot open default/template file!"},
    {kFileReadFailed, kFileUnreadableText, Message::kFile},
    {kFileForOtherAdapter, "Incorrect data file (HBA Instance %u - %s)!"},
    {kFileSizeIncorrect, "Input file (%s) has incorrect size!", Message::kFile},
    {kHbaNotSupported, "This feature is not supported on this HBA (Instance %u - %s)!"},
    {kSubsystemIdMismatch, "Incorrect file for HBA instance %u - %s (ssvid or ssvid)!"},
    {kChecksumMismatch, kInvalidData, Message::kFile},
    {kFileCorrupted, kCorrupted, Message::kFile},
    {kChecksumIncorrect, "Selected file has incorrect checksum (%s)!", Message::kFile},
    {kFileDataInvalid, kInvalidData, Message::kFile},
    {kFileSignatureInvalid, kIncorrectInput},
    {kTemplateFileMissing, "Unable to find template file for HBA instance %u - %s!"},
    {kPreloadFileMismatch, kIncorrectInput},
    {kAnyOther, kFileUnreadableText, Message::kFile},
};

// By regions.
constexpr Message kDamaged[] = {
    {kRegionPreloadTable,
     "The firmware preload table of HBA instance %1$u is damaged! Please load a saved file with -u %1$u "
     "<file name>."},
    {kRegionSerdesTable,
     "The serdes table of HBA instance %1$u is damaged! Please load a saved file with -sp %1$u <file name>."},
    {kRegionFcBoardConfig,
     "The FC board config of HBA instance %1$u is damaged! Please load a saved file with -sp %1$u <file "
     "name>."},
    {kRegionFeatureConfig,
     "The feature config area of HBA instance %1$u is damaged! Please load a saved file with -xmfgoem -orv "
     "%1$u --rfl 0xA6 <file name>."},
    {kRegionMpiConfig,
     "The MPI config table of HBA instance %1$u is damaged! Please load a saved file with -cna %1$u "
     "--updatecfg <file name>."},
};

Told unreadable(const SDMDevice& port, int status) { return {status, about(port, kRegionUnreadable)}; }

}  // namespace

Told load_region(const RegionLoad& row, const SDMDevice& port, const DataFile& file) {
    const WritingAdapter writing;
    RegionImage image;
    if (auto obstacle = prepare_load(row, port, file, image)) return *obstacle;
    return write_region(row, port, image);
}

int load_and_tell(const RegionLoad& row, const SDMDevice& port, const DataFile& file) {
    const WritingAdapter writing;
    return tell(load_region(row, port, file));
}

Obstacle prepare_load(const RegionLoad& row, const SDMDevice& port, const DataFile& file,
                      RegionImage& image) {
    if (auto obstacle = refuse_port(row, port)) return obstacle;
    if (auto obstacle = refuse_file(file)) return obstacle;
    if (auto obstacle = begin_image(row, port, image)) return obstacle;
    int status = row.build(port, file, image.fresh);
    if (status == kSuccess) status = compare_with_template(port, row.region, file);
    return status == kSuccess ? Obstacle() : told_about_file(status, port, file.path(), row.messages);
}

Obstacle refuse_port(const RegionLoad& row, const SDMDevice& port) {
    if (isVirtualPortHBA(port)) return refused_virtual_port(port);
    if (!row.serves(port)) return Told{passed_over(kHbaFeatureUnsupported), unsupported_feature(port)};
    return row.checks_board_list && !isAdapterSupported(&port) ? refused_board(port) : Obstacle();
}

Obstacle refuse_file(const DataFile& file) {
    const int status = file.status();
    if (status == kFileOpenFailed) return Told{status, "Unable to open file '" + file.path() + "'!"};
    if (status == kFileCorrupted) return Told{status, base::format(kCorrupted, file.path().c_str())};
    return {};
}

Obstacle read_region(const SDMDevice& port, u32 region, u32 least, std::vector<u8>& image) {
    // The library can pass a damaged answer off as a good one, and what is read here is written back. So it
    // is read twice.
    std::vector<u8> first;
    for (std::vector<u8>* read : {&first, &image})
        if (int status = GetOptionROMRegionData(port, *read, region)) return unreadable(port, status);
    const bool holds_enough = !image.empty() && image.size() >= least;
    return holds_enough && image == first ? Obstacle() : unreadable(port, kFlashRegionReadFailed);
}

Obstacle begin_image(const RegionLoad& row, const SDMDevice& port, RegionImage& image) {
    auto& [old, fresh] = image;
    if (auto obstacle = read_region(port, row.region, row.image_size, old)) return obstacle;
    const bool is_lost = row.keeps_damaged ? base::is_erased(old) : !base::is_sound(row.region, old);
    if (row.writes_image_only) old.resize(row.image_size);
    fresh = old;
    if (row.blank || is_lost) std::ranges::fill(fresh, row.blank.value_or(0));
    return {};
}

Told write_region(const RegionLoad& row, const SDMDevice& port, const RegionImage& image) {
    if (row.progress) announce(port, row.progress);
    const u32 status = write_flash_region(port, row.region, image.old, image.fresh, row.no_reset);
    if (status == SDM_OK) return {kSuccess, row.success, true};
    return {Outcome(Outcome::kFailed, row.write_failed ? row.write_failed : static_cast<int>(status)),
            failed_write(port, row.name, status)};
}

Told told_about_file(int status, const SDMDevice& port, const std::string& file,
                     std::span<const Message> own) {
    return told_by(find_message(own, status) ? own : kFileMessages, status, port, file);
}

std::string failed_write(const SDMDevice& port, const char* name, u32 library_status) {
    return base::format("Unable to update %s of HBA %u. Error 0x%x (%s)!", name, port.DeviceNumber,
                        library_status, SDGetErrorString(library_status));
}

Told damaged_region(const SDMDevice& port, u32 region) {
    return {kImageDataInvalid, told_by(kDamaged, static_cast<int>(region), port).text};
}

Told refused_virtual_port(const SDMDevice& port) {
    return {passed_over(kVportUnsupported), refused_as_virtual(port)};
}

Told refused_board(const SDMDevice& port) {
    return {kHbaNotSupported, about(port, "Option is unsupported with selected HBA (Instance %u - %s)!")};
}

FactoryFamily family_of(const SDMDevice& port) { return chip_of(port).nvram.family; }
