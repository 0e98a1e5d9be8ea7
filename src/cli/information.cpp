#include "cli/information.h"

#include <cstdio>

#include "base/text.h"
#include "cli/help.h"
#include "core/runtime/command.h"
#include "fc/info/general.h"
#include "report/host.h"
#include "report/version.h"

const char SysInfoUsage[] = "   -g                - Displays general information about the.local host.\n";

void DisplaySysInfoUsage() {
    print_page(R"(Host Information
USAGE:
      tsxadm -g

      Displays the host, its operating system and the FC/FCoE adapters in it.
)");
}

Parsed parse_host() { return command.argumentList.size() > 1 ? refuse(135, kUnrecognized) : Parsed{}; }

int show_host() {
    ShowHostInfo();
    return DisplayCorvaneDevices();
}

const char HBAInfoUsage[] = R"(   -i [<all>] [vpd]
                     - Displays general information or the VPD of all HBAs.
   -i <hba instance>|<hba wwpn> [vpd]
                     - Displays general information or the VPD of one HBA.
)";

// This page always goes to the screen, whatever the command line says.
void DisplayHBAGeneralInfoUsage() {
    DisplayVersion();
    std::fputs(R"(HBA Information.
USAGE:
      tsxadm -i [<all>|<hba instance>|<hba wwpn>]
      tsxadm -i [<all>|<hba instance>|<hba wwpn>] vpd 
      tsxadm -i [<all>|<hba instance>|<hba wwpn>] vfc 

)",
               stdout);
}

namespace {
std::optional<InformationKind> named_kind(const std::string& word) {
    if (base::same_word(word, "vpd") || base::same_word(word, "--vpd")) return kVpd;
    if (base::same_word(word, "--pci")) return kPciFunction;
    return std::nullopt;
}
}  // namespace

Parsed parse_information() {
    const std::size_t count = command.argumentList.size();
    auto kind = named_kind(command.word(2));
    command.bAllHBA = count == 1 || kind;
    if (!command.bAllHBA) {
        if (ParseHBAId(command.word(2)).refusal) return refuse_word(135, command.word(2));
        kind = named_kind(command.word(3));
        if (count > 2 && !kind) return refuse_word(135, command.word(3));
    }
    command.g_CmdOperation = kind.value_or(kGeneralInformation);
    return {};
}

int show_general_information() {
    if (command.bAllHBA) return DisplayAllHBAGeneralInfo();
    if (command.bSearchByDevWWPN) return DisplayHBAGeneralInfoByDevWWPN(command.deviceWWPortName);
    return DisplayHBAGeneralInfoByDevNum(command.deviceNumber);
}

const char GetExitCodesUsage[] = "   -ei               - Displays the exit codes and their meaning.\n";

void DisplayGetExitCodeUsage() {
    print_page(R"(Display Return Codes
USAGE:
      tsxadm -ei

      Displays the codes that this program returns, with name and description.
)");
}

Parsed parse_exit_codes() { return command.argumentList.size() > 2 ? refuse(137, kUnrecognized) : Parsed{}; }
