/*
 * Keeps a table of named gates and their values. BuildAndParseMenuConfigFile() fills it from a
 * file, one row for each line of content, and GetCommandLineOptionStatus() looks a value up by
 * name, so the file has to be read first.
 */
#include "core/runtime/gates.h"

#include <cstdlib>

#include "base/file.h"
#include "base/text.h"
#include "core/runtime/log.h"

std::array<CLParserConfig, 60> ParserConfig;

int GetCommandLineOptionStatus(const char* name) {
    // Row 0, which the file's first line of content fills, takes no part in the search.
    for (std::size_t row = 1; row < ParserConfig.size(); row++)
        if (base::same_word(ParserConfig[row].CL_Name, name)) return ParserConfig[row].CL_UserValue;
    return -1;
}

int BuildAndParseMenuConfigFile(const std::string& path) {
    VTCXLogMessage(kDebug, "BuildAndParseMenuConfigFile: menufile=%s", path.c_str());
    std::optional<std::string> text = base::file::read_text(path);
    if (!text) return -1;
    std::size_t count = 0;
    for (std::string_view line : base::lines(*text, 511)) {
        // One line beyond the table is counted but not stored: a result of 61 means that the file
        // has more than 60 rows can hold.
        if (count > ParserConfig.size()) break;
        line = line.substr(0, line.find('\0'));
        std::string_view content = base::trim(line);
        if (content.empty() || content[0] == ';' || content[0] == '#') continue;
        // Blanks are no separators: "NAME = 0" names a gate that nobody asks for.
        auto parts = base::tokens(line, "=\n\r\t");
        if (count < ParserConfig.size() && !parts.empty()) {
            CLParserConfig& row = ParserConfig[count];
            row.CL_Name = parts[0].substr(0, 255);
            // The last part counts, so "NAME=1=0" gives 0; without a value the row keeps the one
            // it had.
            if (parts.size() > 1) row.CL_UserValue = std::atoi(std::string(parts.back()).c_str());
            VTCXLogMessage(kDebug, "BuildAndParseMenuConfigFile: line=%zu Name=%s value=%d", count,
                           row.CL_Name.c_str(), row.CL_UserValue);
        }
        count++;
    }
    VTCXLogMessage(kDebug, "BuildAndParseMenuConfigFile: return line count=%zu", count);
    return static_cast<int>(count);
}
