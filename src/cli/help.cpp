#include "cli/help.h"

#include <algorithm>
#include <climits>
#include <vector>

#include "base/text.h"
#include "cli/commands.h"
#include "core/runtime/console.h"
#include "core/runtime/gates.h"
#include "report/version.h"

namespace {

constexpr char AppUsage[] = "Usage: vtcx [options]\n\n";
constexpr char CmdOptionUsage[] = "Options:\n\n   [int]             - Interactive mode (Menu driven).\n";

constexpr char MiscCmdUsage[] = R"(   -v                - Displays the version.
   -h | -?           - Displays all options and their syntax.
   -o <file name>    - Writes the output to a file.
   -f <file name>    - Reads the command from a file.
   -x                - Writes the output in XML format 1.
   -x2               - Writes the output in XML format 2.
   -s                - Suppresses the output.

Notes:
   -x, -x2, -s and -o may stand only at the beginning or the end of the command line.
   -f cannot be combined with other options. A file holds one command.
   The character "/" may be used in place of "-",
   i.e.  vtcx -g  and vtcx /g are both considered as valid commands.
   -h together with a command displays the help of that command.
   -x writes the format of previous releases, -x2 the format that matches the text output.
)";

constexpr char LegendUsage[] = R"(Legend:
   <hba instance>    - HBA instance number, as displayed by the option -g
   <hba wwpn>        - HBA port name (xx-xx-xx-xx-xx-xx-xx-xx or xxxxxxxxxxxxxx)
   <all>             - All HBAs
   <target wwnn>     - Target node name (xx-xx-xx-xx-xx-xx-xx-xx or xxxxxxxxxxxxxx)
   <target wwpn>     - Target port name (xx-xx-xx-xx-xx-xx-xx-xx or xxxxxxxxxxxxxx)
   <target portid>   - Target port ID (xx-xx-xx or xxxxxx)
   <target id>       - Target ID
   <lun id>          - LUN ID
   <vport wwpn>      - Virtual port name (xx-xx-xx-xx-xx-xx-xx-xx or xxxxxxxxxxxxxx)
   <param name>      - Name of a parameter
   <param alias>     - Short name of a parameter
   <param value>     - Value of a parameter
   <file name>       - Name of a file
   <address>         - IP address
   { }               - May be repeated
   [ ]               - Optional
   |                 - One or the other
)";

void DisplayQuietModeUsage() {
    print_page(R"(Silent Mode
USAGE:
      tsxadm <command> -s

      Nothing is displayed. Not available in interactive mode.
)");
}

void DisplayCmdFileUsage() {
    print_page(R"(Command File
USAGE:
      tsxadm -f <cmdfile>

      The file holds one command, without the name of the program.
)");
}

void HelpOpionParser() {
    dkmoPrint(AppUsage);
    dkmoPrint(CmdOptionUsage);
    std::vector<UsageLines> with_gate,
        behind = {{MiscCmdUsage, nullptr, kGlobalSwitches}, {LegendUsage, nullptr, kGlobalSwitches}};
    for (const Command& row : commands())
        for (const UsageLines& lines : row.usage)
            if (!lines.place)
                with_gate.push_back(lines);
            else if (!lines.gate || GetCommandLineOptionStatus(lines.gate) == 1)
                behind.push_back(lines);

    for (std::size_t gate = 1; gate < ParserConfig.size(); gate++)
        for (const UsageLines& lines : with_gate)
            if (ParserConfig[gate].CL_UserValue == 1 &&
                base::same_word(ParserConfig[gate].CL_Name, lines.gate))
                dkmoPrint(lines.text);
    std::ranges::stable_sort(behind, {}, &UsageLines::place);
    for (const UsageLines& lines : behind) dkmoPrint(lines.text);
}

}  // namespace

void print_page(const std::string& text) {
    DisplayVersion();
    dkmoPrint(text);
}

void DisplayUsage() {
    DisplayVersion();
    HelpOpionParser();
}

void ProcessHelpArg() {
    int first = INT_MAX;
    void (*page)() = DisplayUsage;
    auto offer = [&](bool asked, int topic, void (*its_page)()) {
        if (!asked || !its_page || topic >= first) return;
        first = topic;
        page = its_page;
    };
    for (const Command& row : commands()) offer(command.*row.flag, row.topic, row.page);
    offer(command.bSilent, 34, DisplayQuietModeUsage);
    offer(command.bCmdFile, 40, DisplayCmdFileUsage);
    page();
}
