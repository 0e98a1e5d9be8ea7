#include "menus/pages/utilities/tables.h"

#include "cna/mpi_table.h"
#include "core/model/ports.h"
#include "core/runtime/text.h"
#include "flash/regions/tables/load.h"
#include "flash/regions/tables/save.h"
#include "flash/regions/tables/versions.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/utilities/utilities.h"

namespace menus {
namespace {

constexpr Message kAnyTable[] = {
    {kFileOpenFailed, "Cannot open file %s!\n", Message::kFile},
    {kDriverUnsupported, "Unsupported driver!\n"},
    {kHbaFeatureUnsupported, "Unsupported HBA (Instance %d - %s)!\n"},
};

constexpr char
    kChecksum[] = "Selected file has incorrect checksum (%s)!\n",
    kNoPreloadFile[] =
        "Incorrect file detected, please use the correct fw preload file for the specific HBA (Instance %d - "
        "%s)!\n",
    kNoSerdesFile[] =
        "Incorrect file detected. please use the correct serdes table file for the specific HBA (Instance %d "
        "- %s)!\n";
constexpr Message kPreloadRefusals[] = {
    {kSubsystemIdMismatch, kNoPreloadFile},          {kPreloadFileMismatch, kNoPreloadFile},
    {kChecksumIncorrect, kChecksum, Message::kFile}, kWrongSignature,
    {kPreloadFileVersionMissing, kNoVersion},
};
constexpr Message kSerdesRefusals[] = {
    {kSubsystemIdMismatch, kNoSerdesFile},           {kPreloadFileMismatch, kNoSerdesFile},
    {kChecksumIncorrect, kChecksum, Message::kFile}, kWrongSignature,
    {kSerdesFileVersionMissing, kNoVersion},
};
constexpr Message kMpiRefusals[] = {kNoMpiFile, kNoMpiVersion};

std::string refusal(const TablePages& table, int status, const SDMDevice& port, const std::string& file) {
    for (const std::span<const Message> messages : {table.refusals, std::span<const Message>(kAnyTable)})
        if (find_message(messages, status)) return told_by(messages, status, port, file).text;
    return base::format("Error encountered during file validation (error=%d)!\n", status);
}

int table_page(const TablePages& table, const char* title, bool with_all,
               const std::function<void(SDMDevice* port)>& serve) {
    return for_each_adapter(
        title, [&](const SDMDevice& port) { return chip_of(port).menus.*table.offered; }, with_all,
        [&](SDMDevice* port) {
            if (!port || isAdapterSupported(port)) {
                serve(port);
            } else {
                if (with_all && table.version_before_refusal) table.show_version(*port);
                say_not_supported(*port);
            }
            return kStay;
        });
}

}  // namespace

// Each forgets what was read before, lest another adapter's version be shown for one that cannot be read.
const TablePages kPreloadTable = {
    .update_title = "Firmware Preload Table Update Menu",
    .save_title = "Firmware Preload Table Save Menu",
    .offered = &ChipMenus::preload_and_serdes,
    .warning =
        "Warning:\n\n\tPlease update the HBA FW Table with extreme care.\n"
        "\tIncorrectly updating the HBA FW Table may render the HBA inoperable.\n\n\tDo you want to proceed "
        "with the operation?",
    .name = "the firmware preload table",
    .name_when_same = "the firmware preload table",
    .refusals = kPreloadRefusals,
    .show_version =
        [](const SDMDevice& port) {
            FreeFwPreloadVersion();
            GetFwPreloadVersionFromAdapter(port);
            PrintFwPreloadVersionFromAdapter(port);
        },
    .check = GetFwPreloadVersionFromFile,
    .versions =
        [](const SDMDevice&) {
            const FwPreloadVersionRecord& record = *GetFwPreloadVersion();
            return TableVersions{version_text(record.adapter), version_text(record.file),
                                 CompareFwPreloadVersion() == 0};
        },
    .update = UpdateAdapterFirmwareTableFromFile,
    .update_all =
        [](const DataFile& file) {
            return UpdateAllHBAsWithSpecificFlashRegionFromFile(kRegionPreloadTable, file);
        },
    .save = SaveAdapterFirmwareTableToFile,
};

const TablePages kSerdesTable = {
    .update_title = "Firmware Serdes Table Update Menu",
    .save_title = "Firmware Serdes Table Save Menu",
    .offered = &ChipMenus::preload_and_serdes,
    .warning =
        "Warning:\n\n\tPlease update the HBA Serdes Table with extreme care.\n"
        "\tIncorrectly updating the HBA Serdes Table may render the HBA inoperable.\n\n\tDo you want to "
        "proceed with the operation?",
    .name = "the serdes table",
    .name_when_same = "the serdes table",
    .refusals = kSerdesRefusals,
    .version_before_refusal = true,
    .show_version =
        [](const SDMDevice& port) {
            FreeSerdesVersion();
            GetSerdesVersionFromAdapter(port);
            PrintSerdesPreloadVersionFromAdapter(port);
        },
    .check = GetSerdesVersionFromFile,
    .versions =
        [](const SDMDevice& port) {
            const SerdesVersionRecord& record = *GetSerdesVersion();
            return TableVersions{serdes_version_text(port, record.adapter),
                                 serdes_version_text(port, record.file), CompareSerdesTableVersion() == 0};
        },
    .update = UpdateAdapterSerdesRegionFromFile,
    .update_all = UpdateSerdesTableToAllHBAsFromFile,
    .save = SaveAdapterSerdesRegionToFile,
};

const TablePages kMpiTable = {
    .update_title = "MPI Config Table Update Menu",
    .save_title = "MPI Config Table Save Menu",
    .offered = &ChipMenus::mpi_table,
    .warning =
        "Warning:\n\n\tPlease update the MPI Config Table with extreme care.\n"
        "\tIncorrectly updating the HBA FW Table may render the HBA inoperable.\n\n\tDo you want to proceed "
        "with the operation?",
    .name = "the mpi config table",
    .name_when_same = "mpi config table",
    .refusals = kMpiRefusals,
    .show_version =
        [](const SDMDevice& port) {
            FreeMpiCfgVersion();
            GetMpiCfgVersionFromAdapter(port);
            PrintMpiCfgVersionFromAdapter(port);
        },
    .check = GetMpiCfgVersionFromFile,
    .versions =
        [](const SDMDevice&) {
            const MpiCfgVersion& record = *GetMpiCfgVersion();
            return TableVersions{version_text(record.adapter), version_text(record.file),
                                 CompareMpiCfgVersion() == 0};
        },
    .update = UpdateAdapterMpiCfgFromDatFile,
    .update_all = UpdateAllAdaptersWithMpiCfgFile,
    .save = SaveAdapterMpiCfgToDatFile,
};

std::optional<std::string> checked_file_question(const TablePages& table, const SDMDevice& port,
                                                 const DataFile& file) {
    if (const int status = table.check(port, file)) {
        say_and_wait(refusal(table, status, port, file.path()));
        return std::nullopt;
    }
    const auto [present, coming, same] = table.versions(port);
    return versions_question(same ? table.name_when_same : table.name, present, coming, same);
}

std::optional<int> update_table(const TablePages& table, const SDMDevice* port) {
    if (port) table.show_version(*port);
    const auto name = confirmed(table.warning) ? ask_file_name(kLongestFileName) : std::nullopt;
    if (!name) return std::nullopt;
    const DataFile file(*name);  // what is written is what was checked
    if (port) {
        const auto question = checked_file_question(table, *port, file);
        if (!question || !confirmed(*question)) return std::nullopt;
    }
    const int status = port ? table.update(*port, file) : table.update_all(file);
    wait_for_enter();
    return status;
}

std::optional<int> save_table(const TablePages& table, const SDMDevice& port) {
    table.show_version(port);
    const auto name = ask_file_name(kLongestFileName);
    if (!name) return std::nullopt;
    const int status = table.save(port, with_extension(*name, "dat"));
    wait_for_enter();
    return status;
}

int update_page(const TablePages& table) {
    return table_page(table, table.update_title, true, [&](SDMDevice* port) { update_table(table, port); });
}

int save_page(const TablePages& table) {
    return table_page(table, table.save_title, false, [&](SDMDevice* port) { save_table(table, *port); });
}

}  // namespace menus
