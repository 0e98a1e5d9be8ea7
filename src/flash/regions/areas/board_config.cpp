#include "flash/regions/areas/board_config.h"

#include "base/soundness.h"
#include "base/text.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "flash/regions/tables/layouts.h"
#include "port/nvram/image.h"
#include "port/templates/writer.h"

namespace {

constexpr char kIncorrectBoardFile[] = "Incorrect Board Config file for HBA instance %u - %s!";
constexpr char kNoBoardTemplate[] = "Unable to find Board Config template file for HBA instance %u - %s!";

constexpr u32 kMagic = 0x12345678, kMacEntrySize = 8;
constexpr u32 kR7VIdentity[] = {380, 404, 408, 412, 416, 420, 424, 428};
constexpr u32 kOrvellIdentity[] = {6144, 6148, 6152, 6156, 6160, 6164, 6168, 6172};

// clang-format off
//                                        layout              sum   ids   identity         MACs  memory magic
constexpr BoardConfigForm kR7V        = {kR7VBoardConfig,    4092, 416,  kR7VIdentity,    8,    496};
constexpr BoardConfigForm kR7VFactory = {kR7VBoardConfig,    4092, 416,  {},              8,    496,   296};
constexpr BoardConfigForm kOrvell     = {kOrvellBoardConfig, 28,   6160, kOrvellIdentity, 16};
// clang-format on

base::Bytes own_addresses(const BoardConfigForm& form, base::Bytes image) {
    return image.subspan(form.layout.mac_table, form.own_addresses * kMacEntrySize);
}

// Ids of 0 stand for the board's own. A configuration that was damaged counts as zeros. So it has neither
// addresses nor an identity, like one that came from a template then: the port's ids stand in.
int compare_with_board(const BoardConfigForm& form, base::MutableBytes image, base::Bytes old, BoardIds own) {
    const auto differs = [&](u32 place) {
        return place != form.ids && base::load_le32(image, place) != base::load_le32(old, place);
    };
    if (form.memory_type && !is_blank(own_addresses(form, old)) && differs(form.memory_type)) {
        VTCXLogMessage(kDebug, "[Debug] BrdCfg file for %s adapter.\n",
                       base::load_le32(image, form.memory_type) ? "DDR3 (27x27)" : "DDR2 (31x31)");
        return kFileForOtherAdapter;
    }
    const bool is_known = std::ranges::any_of(
        form.identity, [&](u32 place) { return place != form.ids && base::load_le32(old, place) != 0; });
    if (is_known && std::ranges::any_of(form.identity, differs)) return kFileForOtherAdapter;
    for (const auto& [place, id] : {std::pair(form.ids, own.vendor), std::pair(form.ids + 2, own.device)}) {
        const u16 given = base::load_le16(image, place), stored = is_known ? base::load_le16(old, place) : 0;
        const u16 own_id = stored ? stored : id;
        if (given == 0) base::store_le16(image, place, own_id);
        if (given != 0 && given != own_id && !form.identity.empty()) return kFileForOtherAdapter;
    }
    return form.magic && base::load_le32(image, form.magic) != kMagic ? kFileCorrupted : kSuccess;
}

// Whether the file has the board's own table, of which a cut write has left the start, or in which the damage
// is. The table of another board may make up for damage anywhere, but has no address of this one.
bool restores(const BoardConfigForm& form, base::Bytes image, std::vector<u8> damaged) {
    const base::Bytes table = own_addresses(form, image), left = own_addresses(form, damaged);
    std::size_t kept = left.size();
    while (kept > 0 && is_blank(left.subspan(kept - 1))) --kept;
    const bool was_cut = is_blank(base::Bytes(damaged).subspan(form.layout.mac_table + kept));
    if (was_cut && std::ranges::equal(left.first(kept), table.first(kept))) return true;
    bool has_address = false;
    for (u32 entry = 0; entry < form.own_addresses; ++entry) {
        const base::Mac address = form.layout.address(damaged, entry);
        has_address |= !is_blank(address.bytes) && address == form.layout.address(image, entry);
    }
    base::store_bytes(damaged, form.layout.mac_table, table);
    return has_address && base::is_sound(kRegionBoardConfig, damaged);
}

void PreserveBrdConfigData(const BoardConfigForm& form, base::MutableBytes image, const std::vector<u8>& old,
                           bool is_damaged) {
    const base::Bytes table = own_addresses(form, old);
    if (is_blank(table) || (is_damaged && restores(form, image, old))) return;  // the board has lost its own
    for (u32 entry = 0; entry < form.own_addresses; ++entry)
        VTCXLogMessage(kDebug, "[INFO] MAC-%u : %s\n", entry,
                       base::hex_pairs(form.layout.address(old, entry).bytes, ":").c_str());
    base::store_bytes(image, form.layout.mac_table, table);
}

template <const BoardConfigForm& kForm>
int build_for_port(const SDMDevice& port, const DataFile& file, base::MutableBytes image) {
    const int status = build_board_config(kForm, board_ids(port), file, image);
    if (status == kSuccess && family_of(port) != kFactoryR7V)
        kForm.layout.enode_address(image, port);  // for the log
    return status;
}

// By families.
constexpr Message kDamaged[] = {
    {kFactoryR7V,
     "The board config of HBA instance %1$u is damaged! Please load a saved file with -cna %1$u "
     "--updatebrdcfg <file name>."},
    {kFactoryOrvell,
     "The board config of HBA instance %1$u is damaged! Please load a saved file with -xmfgoem -orv %1$u "
     "--cfl <file name>."},
    {kFactoryBreska,
     "The board config of HBA instance %1$u is damaged! Please load a saved file with -xmfgoem -brk %1$u "
     "--cfl <file name>."},
};

constexpr Message kMessages[] = {
    {kFileForOtherAdapter, kIncorrectBoardFile},
    {kTemplateFileMissing, kNoBoardTemplate},
};

template <const BoardConfigForm& kForm, FactoryFamily kFamily>
constexpr RegionLoad kLoad = {
    .serves = of_family<kFamily>,
    .region = kRegionBoardConfig,
    .image_size = kForm.layout.size,
    .build = build_for_port<kForm>,
    .keeps_damaged = true,
    .messages = kMessages,
    .progress = "Updating Board Config parameters of HBA instance %d - %s...",
    .name = "Board Config Parameters",
    .write_failed = kFamily == kFactoryR7V ? kBoardConfigWriteFailed : kBoardConfigFailed,
    .success = kFamily == kFactoryR7V ? kRebootPlease : "Success",
};

const DataFile& board_template(const char* name) {
    return installed_template(installed_folder("nvramdefs") + "/" + name);
}

}  // namespace

const BoardConfigForm& board_config_form(const SDMDevice& port) {
    return family_of(port) == kFactoryR7V ? kR7V : kOrvell;
}

Told damaged_board_config(const SDMDevice& port) {
    return {kImageDataInvalid, told_by(kDamaged, family_of(port), port).text};
}

int build_board_config(const BoardConfigForm& form, BoardIds own, const DataFile& file,
                       base::MutableBytes image) {
    const std::vector<u8> old(image.begin(), image.end());
    const bool is_damaged = !base::is_sound(kRegionBoardConfig, old);
    if (int status = updateBufferFromHex32File(file, image, is_damaged ? form.layout.size : 0)) return status;
    if (int status = compare_with_board(form, image, is_damaged ? std::vector<u8>(old.size()) : old, own))
        return status;
    PreserveBrdConfigData(form, image, old, is_damaged);
    store_sum32(image, form.checksum, 0, form.layout.size);
    return kSuccess;
}

int UpdateAdapterBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_and_tell(kLoad<kR7V, kFactoryR7V>, port, file);
}
Told UpdateR7VAdapterBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kLoad<kR7VFactory, kFactoryR7V>, port, file);
}
Told UpdateOrvellAdapterBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kLoad<kOrvell, kFactoryOrvell>, port, file);
}
Told UpdateBreskaAdapterBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file) {
    return load_region(kLoad<kOrvell, kFactoryBreska>, port, file);
}

int SaveAdapterBrdCfgToDatFile(const SDMDevice& port, const std::string& file) {
    if (isVirtualPortHBA(port)) return report(ignored_virtual_port(port));
    const int status = SaveBrdCfgDataToFile(port, file);
    if (status == kSuccess) return tell({});
    if (status == kImageDataInvalid) return report(damaged_board_config(port));
    if (status <= kFileDataInvalid || status == kTemplateFileMissing)
        return report(told_about_file(status, port, file, kMessages));
    return report(status, base::format("Unable to save MPI config settings of HBA instance %u to %s!",
                                       port.DeviceNumber, file.c_str()));
}

int SaveBrdCfgDataToFile(const SDMDevice& port, const std::string& file) {
    if (!isAdapterSupported(&port)) return kHbaNotSupported;
    if (family_of(port) != kFactoryR7V) {
        VTCXLogMessage(kDebug, "SaveBrdCfgDataToFile: ERROR_OPTION_UNSUPPORTED_HBA");
        return kHbaFeatureUnsupported;
    }
    std::vector<u8> image;
    if (auto obstacle = read_region(port, kRegionBoardConfig, kR7V.layout.size, image)) {
        VTCXLogMessage(kDebug, "SaveBrdCfgDataToFile: Unable to read the region (%d)", obstacle->status());
        return obstacle->status();
    }
    if (!base::is_sound(kRegionBoardConfig, image)) return kImageDataInvalid;
    const DataFile& layout = board_template("brdcfg.dat");
    if (layout.status() == kFileOpenFailed) {
        VTCXLogMessage(kDebug, "FindBrdCfgTemplateDir: Missing template file (%s)", layout.path().c_str());
        return kTemplateFileMissing;
    }
    announce_save(port, "Saving current MPI config table of HBA instance %d - %s to %s...", file);
    return WriteMpiBufferToFile(image, layout, file);
}

Told SaveOrvellAdapterBrdCfgToDatFile(const SDMDevice& port, const std::string& file, u32 region) {
    if (auto obstacle = refuse_port(kLoad<kOrvell, kFactoryOrvell>, port)) return *obstacle;
    const bool of_fc = region == kRegionFcBoardConfig;
    if (!of_fc && region != kRegionBoardConfig)
        return {kFileSignatureInvalid, about(port, "Incorrect region number for HBA instance %d - %s!")};
    std::vector<u8> image;
    const u32 size = of_fc ? chip_of(port).regions.serdes->end : kOrvell.layout.size;
    if (auto obstacle = read_region(port, region, size, image)) return *obstacle;
    if (!base::is_sound(region, image))
        return of_fc ? damaged_region(port, region) : damaged_board_config(port);

    announce_save(port, "Saving current Board Config parameters of HBA instance %d - %s to %s...", file);
    const int status = WriteMpiBufferToFile(
        image, board_template(of_fc ? "default/serdes_table_orvell.dat" : "default/bcf_cna_orvell.dat"),
        file);
    if (status == kSuccess)
        return {kSuccess,
                base::format("Current board config of HBA instance %d (%s) has been saved as %s!",
                             port.DeviceNumber, model_text(port).c_str(), file.c_str()),
                true};
    return {status,
            about(port,
                  status == kFileOpenFailed
                      ? kNoBoardTemplate
                      : "Unable to save current board config of HBA instance %d (%s) to the specific file!")};
}
