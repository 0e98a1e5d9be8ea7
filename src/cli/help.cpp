#include "cli/help.h"

#include <algorithm>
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
   -o <file name>    - Adds the output to the end of a file; -o system adds it
                       to the system log.
   -f <file name>    - Reads the command from a file.
   -x                - Writes the output in XML format 1.
   -x2               - Writes the output in XML format 2.
   -s                - Suppresses the output.

Notes:
   -x, -x2, -s and -o may stand only at the beginning or the end of the command
   line.
   -f cannot be combined with other options. A file holds one command.
   The character "/" may be used in place of "-",
   i.e.  vtcx -g  and vtcx /g are both considered as valid commands.
   Upper and lower case are alike, except in file names, aliases and passwords.
   -x writes the format of previous releases, -x2 the format that matches the
   text output.
   A line that is refused changes nothing and ends with 134.
   -h together with a command displays the help of that command. These commands
   have such a page, but are not listed here:
      Tests and readings:  -fcping  -ctping  -ftraceroute  -tr  -trace  -mbiv
      Port settings:       -fec  -bbcr  -pc  -qos  -ss
      Service:             -sfp  -pcl  -pn  -xmfgoem
)";

constexpr char LegendUsage[] = R"(Legend:
   <hba instance>    - HBA instance number, as displayed by the option -g
   <hba wwpn>        - HBA port name
   <all>             - The word all, for all HBAs
   <target wwnn>     - Target node name
   <target wwpn>     - Target port name
   <target portid>   - Target port ID (xx-xx-xx or xxxxxx)
   <target id>       - Target ID
   <lun id>          - LUN ID
   <vport wwpn>      - Virtual port name
   <param name>      - Name of a parameter
   <param alias>     - Short name of a parameter
   <param value>     - Value of a parameter
   <file name>       - Name of a file
   <address>         - IP address
   { }               - May be repeated
   [ ]               - Optional
   |                 - One or the other
   A node or port name is xx-xx-xx-xx-xx-xx-xx-xx; the dashes may be left out.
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

      The file holds one command, without the name of the program, in up to 4094
      bytes. Blanks and line ends separate its words; there are no quotes and no
      comments.
)");
}

void HelpOpionParser() {
    dkmoPrint(AppUsage);
    dkmoPrint(CmdOptionUsage);
    std::vector<UsageLines> all = {{Listed::GlobalSwitches, MiscCmdUsage},
                                   {Listed::GlobalSwitches, LegendUsage}};
    for (const Subject* subject : subjects())
        all.insert(all.end(), subject->usage.begin(), subject->usage.end());
    std::ranges::stable_sort(all, {}, &UsageLines::place);

    for (const CLParserConfig& gate : std::span(ParserConfig).subspan(1))
        for (const UsageLines& lines : all)
            if (lines.place < Listed::ExitCodes && gate.CL_UserValue == 1 &&
                base::same_word(gate.CL_Name, lines.gate))
                dkmoPrint(lines.text);
    for (const UsageLines& lines : all)
        if (lines.place >= Listed::ExitCodes && (!lines.gate || GetCommandLineOptionStatus(lines.gate) == 1))
            dkmoPrint(lines.text);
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

void ProcessHelpArg(Page of_command) {
    if (command.bSilent && Topic::Silent < of_command.topic) return DisplayQuietModeUsage();
    if (typed.from_file && Topic::CommandFile < of_command.topic) return DisplayCmdFileUsage();
    of_command.show();
}
