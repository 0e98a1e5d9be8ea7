#include "port/regions/layouts.h"

#include "base/flash_regions.h"
#include "base/maker.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"

namespace {

constexpr KeyWords kFlashAreaKeys[] = {
    {"checksum", FieldKey::Checksum},
    {"serial number", FieldKey::Other},
    {"length (dwords)", FieldKey::Other},
    {"subsystem vendor id", FieldKey::VendorId},
    {"subsystem device id", FieldKey::DeviceId},
    {"signature", FieldKey::Signature},
    {"file version minor", FieldKey::MinorVersion},
    {"file version major", FieldKey::MajorVersion},
    {"file version subminor", FieldKey::MinorVersion},
    {"No of Serdes Entries", FieldKey::Count},
    {"Training Optical Local FEC Enable", FieldKey::ErrorCorrection},
    {"HostFECsupport", FieldKey::ErrorCorrection},
    {"BB_SC_N enable", FieldKey::CreditRecovery},
};

constexpr FieldKey kWithPlace[] = {FieldKey::Checksum,  FieldKey::VendorId,     FieldKey::DeviceId,
                                   FieldKey::Signature, FieldKey::MajorVersion, FieldKey::MinorVersion,
                                   FieldKey::Count};
constexpr u16 kFewSerdesEntries = 16, kMostSerdesEntries = 32;

// A key may also be a word of another field, which then has another width.
bool is_moved(const TemplateLine& line, const Template& other) {
    if (line.kind != TemplateLine::Kind::Number || !std::ranges::count(kWithPlace, line.key)) return false;
    bool has_place = false;
    for (const TemplateLine& place : other.lines()) {
        if (place.key != line.key || place.width != line.width) continue;
        if (place.offset == line.offset && place.bit == line.bit) return false;
        has_place = true;
    }
    return has_place;
}

// A file may describe the first fields alone. But one that has lost lines is short, too: a preload table by a
// few, the board configuration of R7V boards by any, and then its last one, the checksum, stands too early.
// Nothing shows a lost line in the other regions.
bool may_end_early(const Board& board, u32 region, const Template& file, const Template& layout) {
    constexpr u64 kLostLines = 64;  // bytes
    const bool ends_whole = file.ends_whole();
    if (region == kRegionPreloadTable)  // whose sum shows a cut value
        return (ends_whole || file.lines().back().value) &&
               file.image_size() + kLostLines < layout.image_size();
    const auto ends_with = [&](const TemplateLine& line) {
        return line.key == FieldKey::Checksum && line.end() == file.image_size();
    };
    return region == kRegionBoardConfig && board.family == kFactoryR7V && ends_whole &&
           std::ranges::none_of(file.lines(), ends_with);
}

// Some files of an FC board configuration go on to a second serdes part.
bool has_second_part(const Board& board, u32 region, const Template& file) {
    const u32 start = region == kRegionFcBoardConfig ? serdes_form(board.chip).other_start : 0;
    return start && std::ranges::any_of(file.lines(), [&](const TemplateLine& line) {
               return line.key == FieldKey::Signature && line.offset == start;
           });
}

}  // namespace

constexpr Dialect kFlashAreaDialect{Dialect::Radix::Hexadecimal, kFlashAreaKeys};

const DataFile* FindFWAreaTemplateDir(const Board& board, const char* name) {
    const std::string own = board.ids.vendor == MakerPciVendorId
                                ? base::format("x%04x/", board.ids.device)
                                : base::format("x%04x/x%04x/", board.ids.vendor, board.ids.device);
    std::string path;
    for (const std::string& folder : {own, std::string()}) {
        path = installed_folder("nvramdefs") + "/" + folder + name;
        VTCXLogMessage(kDebug, "FindFWAreaTemplateDir: template file=%s", path.c_str());
        if (const DataFile& layout = installed_template(path); layout.status() != kFileOpenFailed)
            return &layout;
    }
    VTCXLogMessage(kDebug, "FindFWAreaTemplateDir: Missing template file (%s)", path.c_str());
    return nullptr;
}

const char* template_name(const Board& board, u32 region, u16 serdes_entries) {
    const PreloadForm* preload = board.chip.preload;
    switch (region) {
        case kRegionPreloadTable:
            if (!preload) return nullptr;
            return board.revision == 1 && preload->first_revision_layout ? preload->first_revision_layout
                                                                         : preload->layout;
        case kRegionSerdesTable:
            if (serdes_entries > kMostSerdesEntries) return nullptr;  // a file would lack the others
            return serdes_entries <= kFewSerdesEntries ? "serdes_table.dat" : "serdes_table_32.dat";
        case kRegionFcBoardConfig:
            return serdes_form(board.chip).layout;
        case kRegionBoardConfig:
            return board.family == kFactoryR7V ? "brdcfg.dat" : "default/bcf_cna_orvell.dat";
        case kRegionMpiConfig:
            return "mpicfg91.dat";
        default:
            return nullptr;
    }
}

const Template* region_layout(const Board& board, u32 region, u16 serdes_entries) {
    const char* name = template_name(board, region, serdes_entries);
    const DataFile* layout = name ? FindFWAreaTemplateDir(board, name) : nullptr;
    return layout && layout->status() == kSuccess ? &layout->lines(kFlashAreaDialect) : nullptr;
}

int compare_with_template(const Board& board, u32 region, const DataFile& file) {
    const Template* layout = region_layout(board, region);
    if (!layout) return kSuccess;
    const Template& fields = file.lines(kFlashAreaDialect);
    const u64 size = fields.image_size();
    if (region == kRegionSerdesTable && size > layout->image_size())
        layout = region_layout(board, region, kMostSerdesEntries);
    if (!layout) return kSuccess;
    const u64 end = layout->image_size();
    const bool grows = region == kRegionPreloadTable;
    if ((size < end && !may_end_early(board, region, fields, *layout)) ||
        (size > end && !grows && !has_second_part(board, region, fields)) ||
        fields.open_bits() != layout->open_bits())
        return kFileSizeIncorrect;
    // Nobody looks for the words of a board configuration by their labels. So other lines may have them, too.
    const bool is_by_place = region == kRegionBoardConfig;
    const Template &judged = is_by_place ? *layout : fields, &other = is_by_place ? fields : *layout;
    const bool shifted = std::ranges::any_of(judged.lines(), [&](const TemplateLine& line) {
        // What lies behind the layout is free, unless it has slid there.
        const bool is_judged = line.offset < std::min(size, end) || (grows && fields.find(line.key) == &line);
        return is_judged && is_moved(line, other);
    });
    return shifted ? kFileDataInvalid : kSuccess;
}
