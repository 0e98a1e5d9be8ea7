/*
 * Fills a folder with three property files, then makes the library use it through two global
 * settings: the application path and quiet mode. Later changes go through write, which replaces a
 * whole file, or prefer, which sets one value in the library's preferences.
 */
#include "tests/support/installation.h"

#include <filesystem>
#include <fstream>

#include "base/text.h"
#include "core/board/board_table.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "hbacli/commands.h"

Installation::Installation(const std::string& parent) : directory(parent + "/installation") {
    std::filesystem::create_directory(directory);
    std::string boards;
    // One line for each id of a range: first 0x10, last 0x14 and step 2 give three lines. A step
    // of 0 would never end.
    for (const Board& board : BoardTable)
        for (u32 id = board.first; id <= board.last; id += board.step)
            boards += base::format("0x%04X,0x%04X,KXP%04X,Corvane %s,TRUE\n", id, board.vendor, board.device,
                                   board.description);
    write("adapters_cna_provider.properties", boards);
    write("dravo_cna_provider.properties", "node.app.core.messages.disable=1\n");
    write("menu.properties", "EMPTY=1\n");
    SetAppPath(directory.c_str());
    g_bOperateInQuietMode = 1;
}

void Installation::write(const std::string& name, const std::string& content) const {
    std::ofstream(directory + "/" + name) << content;
}

void Installation::prefer(const std::string& key, int value) const {
    VTCXPrefSetProperty(VTCXGetConfigFileName(), key, std::to_string(value));
}
