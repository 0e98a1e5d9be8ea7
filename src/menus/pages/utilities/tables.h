// Tables in an adapter's flash that are updated from a text file and saved to one. All have the same two
// pages.
#pragma once
#include <span>

#include "core/board/board.h"
#include "port/templates/data_file.h"
#include "port/walk/told.h"

namespace menus {

struct TableVersions {
    std::string present, coming;
    bool same;
};

struct TablePages {
    const char *update_title, *save_title;
    bool ChipMenus::*offered;
    const char* warning;
    const char *name, *name_when_same;    // behind "Updating"
    std::span<const Message> refusals;    // of check(), beside those that all tables have
    bool version_before_refusal = false;  // the update page shows it of an unsupported adapter, too

    void (*show_version)(const SDMDevice& port);  // reads it, too
    int (*check)(const SDMDevice& port, const DataFile& file);
    TableVersions (*versions)(const SDMDevice& port);  // after both of the above
    int (*update)(const SDMDevice& port, const DataFile& file);
    int (*update_all)(const DataFile& file);
    int (*save)(const SDMDevice& port, const std::string& file);
};
extern const TablePages kPreloadTable, kSerdesTable, kMpiTable;

constexpr Message kWrongSignature = {
    kFileSignatureInvalid,
    "Incorrect file signature detected, please use the file for the specific HBA (Instance %d - %s) !\n"};
constexpr Message kNoMpiFile = {kSubsystemIdMismatch,
                                "Incorrect file detected, please use the correct MPI config file for the "
                                "specific HBA (Instance %d - %s)!\n"};
constexpr char kNoVersion[] = "Unable to read version from file!\n";
constexpr Message kNoMpiVersion = {kMpiFileVersionMissing, kNoVersion};

int update_page(const TablePages& table);
int save_page(const TablePages& table);

// What they do once the adapter is known; null for all. The status, or nothing when it did not come to that.
std::optional<int> update_table(const TablePages& table, const SDMDevice* port);
std::optional<int> save_table(const TablePages& table, const SDMDevice& port);

// The last question before an update. For a file that fails the check there is none: it says why, and waits.
std::optional<std::string> checked_file_question(const TablePages& table, const SDMDevice& port,
                                                 const DataFile& file);

}  // namespace menus
