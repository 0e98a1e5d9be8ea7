#include "flash/regions/tables/load.h"

#include "base/text.h"
#include "core/model/board_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/writing.h"
#include "flash/regions/tables/builders.h"
#include "flash/regions/tables/versions.h"
#include "port/regions/factory_forms.h"

namespace {

constexpr char kPreloadTable[] = "Firmware Preload Table", kSerdesTable[] = "Serdes Table";
constexpr char kUpdatingSerdes[] = "Updating serdes settings of HBA instance %d - %s...";

bool has_tables(const SDMDevice& port) { return chip_of(port).regions.preload; }
bool takes_serdes(const SDMDevice& port) { return chip_of(port).regions.takes_serdes; }

template <u32 kRegion>
int build_table(const Board& board, const DataFile& file, base::MutableBytes image) {
    return updateFwAreaBuffer(board, file, image, kRegion);
}

int build_preload_table(const Board& board, const DataFile& file, base::MutableBytes image) {
    std::vector<u8> scratch(image.size());
    if (int status = ValidateFirmwareDataFile(board, kRegionPreloadTable, file, scratch)) return status;
    return updateFwAreaBuffer(board, file, image, kRegionPreloadTable);
}

// The version record learns both sides.
template <int (*kBuilder)(const Board&, const DataFile&, base::MutableBytes)>
int build_serdes(const SDMDevice& port, const DataFile& file, base::MutableBytes image) {
    RetrieveSerdesVersion(port, image, Side::Adapter);
    if (int status = kBuilder(port, file, image)) return status;
    return RetrieveSerdesVersion(port, image, Side::File);
}

constexpr Message kSerdesMessages[] = {
    {kFileSignatureInvalid, kIncorrectSerdesFile},
    {kPreloadFileMismatch, kFileUnreadableText, Message::kFile},
};

// The row for a table in any region, as 8 Gb and Kallor chips have them.
RegionLoad table_load(u32 region) {
    if (region == kRegionPreloadTable) return kPreloadTableLoad;
    return {.serves = has_tables,
            .region = region,
            .build = region == kRegionSerdesTable ? build_serdes<build_table<kRegionSerdesTable>>
                                                  : for_port<build_table<kRegionNone>>,
            .messages = kSerdesMessages,
            .progress = kUpdatingSerdes,
            .name = kSerdesTable,
            .write_failed = kRegionUpdateFailed,
            .success = kRebootPlease};
}

// The tables that a host program may load by the code of their region.
constexpr RegionLoad by_code(u32 region, bool (*serves)(const SDMDevice&), decltype(RegionLoad::build) build,
                             const char* name, std::span<const Message> messages) {
    return {.serves = serves,
            .region = region,
            .build = build,
            .messages = messages,
            .progress = "Updating selected flash sector of HBA instance %d - %s...",
            .name = name,
            .write_failed = kFlashUpdateFailed,
            .success = kRebootPlease};
}
constexpr auto J9 = kFactoryJ9, Orvell = kFactoryOrvell, Tamber = kFactoryTamber;
constexpr RegionLoad kLoadsByCode[] = {
    by_code(kRegionPreloadTable, of_family<J9, Orvell, Tamber>, for_port<build_table<kRegionPreloadTable>>,
            kPreloadTable, {}),
    by_code(kRegionSerdesTable, of_family<J9>, build_serdes<build_table<kRegionSerdesTable>>, kSerdesTable,
            kSerdesMessages),
    by_code(kRegionFcBoardConfig, of_family<Orvell, Tamber>, build_serdes<updateOrvellSerdesTableBuffer>,
            kSerdesTable, kSerdesMessages),
};

// Null for a status that the serdes commands have no words of their own for.
std::optional<Told> serdes_result(int status, const SDMDevice& port, const DataFile& file) {
    if (status == kSuccess)
        return Told{kSuccess, about(port,
                                    "New serdes settings has been saved to HBA instance %d - %s.  Please "
                                    "reboot the system.")};
    if (status == kHbaNotSupported) return refused_board(port);
    if (status > kFileDataInvalid && status != kFileSignatureInvalid) return std::nullopt;
    return told_about_file(status, port, file.path(), kSerdesMessages);
}

// Why a preload file is not for this port, before its flash is read.
Obstacle refuse_preload_file(const SDMDevice& port, const DataFile& file) {
    int status = GetFwPreloadVersionFromFile(port, file);
    if (status == kSuccess && GetFwPreloadSignatureFromFile() != chip_of(port).regions.preload->signature)
        status = kFileSignatureInvalid;
    if (status == kSuccess) return {};
    if (status == kFileReadFailed || status == kFileSizeIncorrect)
        return Told{status, base::format("File validation return with error %d!", status)};
    return told_about_file(status, port, file.path());
}

Outcome weighed(int status) { return is_misfit(status) ? for_other_hardware(status) : status; }

// `load` is called once for each adapter that `serves` accepts; the others are told.
int load_all_adapters(const DataFile& file, bool (*serves)(const SDMDevice&),
                      const std::function<Outcome(const SDMDevice&, const PortBlocks&)>& load) {
    if (GetMyDeviceList().empty()) return report_no_adapters();
    const PortBlocks document;
    if (auto obstacle = refuse_file(file))
        return document.add(GetMyDeviceList().front().get(), *obstacle).status;
    const Tally tally = change_all_flash([&](const SDMDevice& port) {
        if (isFCOeHBA(port)) return passed_over();
        if (!serves(port)) document.add(&port, {kHbaFeatureUnsupported, unsupported_feature(port)});
        if (isVirtualPortHBA(port)) document.add(nullptr, refused_virtual_port(port));
        return serves(port) && holds_board_flash(port) ? load(port, document) : passed_over();
    });
    FreeSerdesVersion();
    return tally.result();
}

}  // namespace

constexpr RegionLoad kPreloadTableLoad = {
    .serves = has_tables,
    .region = kRegionPreloadTable,
    .build = for_port<build_preload_table>,
    .progress = "Updating firmware preload table of HBA instance %d - %s...",
    .name = kPreloadTable,
    .write_failed = kPreloadTableFailed,
    .success = kRebootPlease,
};

int UpdateAdapterFirmwareTableFromFile(const SDMDevice& port, const DataFile& file) {
    return load_and_tell(kPreloadTableLoad, port, file);
}

int UpdateFirmwareTableFromFileToAllAdapters(u32 region, const DataFile& file) {
    const bool known =
        region == kRegionPreloadTable || region == kRegionSerdesTable || region == kRegionMpiConfig;
    return load_all_adapters(file, has_tables, [&](const SDMDevice& port, const PortBlocks& document) {
        if (!known) return passed_over();
        if (auto obstacle = region == kRegionPreloadTable ? refuse_preload_file(port, file) : Obstacle())
            return weighed(document.add(nullptr, *obstacle).status);
        return weighed(document.add(&port, load_region(table_load(region), port, file)).status);
    });
}

int UpdateSerdesTableFromDatFile(const SDMDevice& port, u32 region, const DataFile& file) {
    const RegionLoad row = {
        .serves = takes_serdes,
        .region = region,
        .build = region == kRegionFcBoardConfig ? build_serdes<updateOrvellSerdesTableBuffer>
                                                : table_load(region).build,
        .no_reset = true,
    };
    return load_region(row, port, file).status();
}

Told load_serdes_table(const SDMDevice& port, const DataFile& file) {
    if (!has_tables(port)) return {kHbaFeatureUnsupported, unsupported_feature(port)};
    if (isVirtualPortHBA(port)) return ignored_virtual_port(port);
    announce(port, kUpdatingSerdes);
    const int status = UpdateSerdesTableFromDatFile(port, choose_serdes_region(port), file);
    FreeSerdesVersion();
    return serdes_result(status, port, file)
        .value_or(Told{kRegionUpdateFailed,
                       about(port, "Failed to update new firmware serdes table to HBA instance %u - %s!")});
}

int UpdateAdapterSerdesRegionFromFile(const SDMDevice& port, const DataFile& file) {
    const WritingAdapter writing;
    return report(load_serdes_table(port, file));
}

int UpdateSerdesTableToAllHBAsFromFile(const DataFile& file) {
    return load_all_adapters(file, takes_serdes, [&](const SDMDevice& port, const PortBlocks& document) {
        announce(port, kUpdatingSerdes);
        const int status = UpdateSerdesTableFromDatFile(port, choose_serdes_region(port), file);
        const Told told = serdes_result(status, port, file)
                              .value_or(Told{kFlashUpdateFailed,
                                             failed_write(port, kSerdesTable, static_cast<u32>(status))});
        if (status != kSuccess || !command.xml()) document.add(&port, told);
        // A chip without the table is tried as well, but no file is for it.
        const bool misfit = is_misfit(status) || (status != kSuccess && !has_tables(port));
        return misfit ? for_other_hardware(told.status()) : told.outcome;
    });
}

Told load_specific_region(const SDMDevice& port, u32 region, const DataFile& file) {
    const auto row = std::ranges::find(kLoadsByCode, region, &RegionLoad::region);
    if (row == std::end(kLoadsByCode))
        return has_tables(port) ? told_about_file(kFileSignatureInvalid, port, file.path(), kSerdesMessages)
                                : Told{kHbaFeatureUnsupported, unsupported_feature(port)};
    const Told told = load_region(*row, port, file);
    FreeSerdesVersion();
    return told;
}

u32 choose_serdes_region(const SDMDevice& port) { return serdes_form(chip_of(port).regions).region; }
