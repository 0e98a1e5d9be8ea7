// The installation's switches for whole command families (menu.properties).
#pragma once
#include <array>
#include <string>

// 1 open, 0 closed, -1 no such gate; any other value stands for -1.
int GetCommandLineOptionStatus(const char* name);

// The gates in the file's order. Row 0 never counts: existing files begin with a line that is no gate.
struct CLParserConfig {
    std::string CL_Name;
    int CL_UserValue = 0;
};
extern std::array<CLParserConfig, 60> ParserConfig;

// Reads the file over what an earlier reading left. The number of gate lines, or -1 when it cannot be opened.
int BuildAndParseMenuConfigFile(const std::string& path);
