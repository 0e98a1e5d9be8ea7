// Tables in an adapter's flash that are updated from a text file and saved to one. All have the same two
// pages.
#pragma once
#include <span>

#include "core/board/chip_menus.h"
#include "port/templates/data_file.h"
#include "port/walk/told.h"

namespace menus {

struct TableVersions {
    std::string present, coming;
    bool same;
};

struct TablePages {
    const char *update_title, *save_title;
    chips::Set chips;
    const char* warning;
    const char *name, *name_when_same;  // behind "Updating"
    std::span<const Message> refusals;  // of check(), beside those that all tables have

    void (*show_version)(const SDMDevice& port);  // reads it, too
    int (*check)(const SDMDevice& port, const DataFile& file);
    TableVersions (*versions)(const SDMDevice& port);  // after both of the above
    int (*update)(const SDMDevice& port, const DataFile& file);
    int (*update_all)(const DataFile& file);
    int (*save)(const SDMDevice& port, const std::string& file);
};
extern const TablePages kPreloadTable, kSerdesTable;

int update_page(const TablePages& table);
int save_page(const TablePages& table);

// What they do once the adapter is known; null for all.
void update_table(const TablePages& table, const SDMDevice* port);
void save_table(const TablePages& table, const SDMDevice& port);

}  // namespace menus
