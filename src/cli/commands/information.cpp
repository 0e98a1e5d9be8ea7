// -g, -i, -ei and -v: the host, general information of adapters, exit codes, the version.
#include <cstdio>

#include "cli/commands.h"
#include "fc/info/general.h"
#include "fc/info/pci_function.h"
#include "fc/info/vpd.h"
#include "report/host.h"
#include "report/version.h"

namespace {

int show_host() {
    ShowHostInfo();
    return DisplayCorvaneDevices();
}

Parsed parse_host() {
    return word_count() > 1 ? refuse(kOptionUnrecognized, kUnrecognized) : inspect({.run = show_host});
}

std::optional<Operation> named_page(const std::string& word) {
    if (is_one_of(word, {"vpd", "--vpd"}))
        return Operation{.port = GetHBAVPDData, .all = GetAllHBAsVPDData, .only_shows = true};
    if (is_one_of(word, {"--pci"}))
        return Operation{.port = DisplayAdapterPCIFunctionNumber,
                         .all = DisplayAllAdaptersPCIFunction,
                         .only_shows = true};
    return std::nullopt;
}

Parsed parse_information() {
    auto page = named_page(word(2));
    typed.all_adapters = word_count() == 1 || page;
    if (!typed.all_adapters) {
        if (ParseHBAId(word(2))) return refuse_word(kOptionUnrecognized, word(2));
        page = named_page(word(3));
        if (word_count() > 2 && !page) return refuse_word(kOptionUnrecognized, word(3));
    }
    if (page) return inspect(*page);
    if (typed.all_adapters) return inspect({.run = DisplayAllHBAGeneralInfo});
    return inspect({.run = [port = *typed.port] { return display_general_info(port); }});
}

Parsed parse_exit_codes() {
    return word_count() > 2 ? refuse(kOptionValueUnrecognized, kUnrecognized)
                            : inspect({.run = DisplayAppExitCodes});
}

// The frame shows it, before any adapter is opened.
Parsed parse_version() {
    typed.version = true;
    return {};
}

constexpr char SysInfoUsage[] = "   -g                - Displays general information about the.local host.\n";

void DisplaySysInfoUsage() {
    print_page(R"(Host Information
USAGE:
      tsxadm -g

      Displays the host, its operating system and the FC/FCoE adapters in it.
)");
}

constexpr char HBAInfoUsage[] = R"(   -i [<all>] [vpd]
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

      Displays general information; with vpd, the vital product data; with
      --pci, the PCI function. Without an HBA, those of all. vfc is not
      available.

)",
               stdout);
}

constexpr char GetExitCodesUsage[] = "   -ei               - Displays the exit codes and their meaning.\n";

void DisplayGetExitCodeUsage() {
    print_page(R"(Display Return Codes
USAGE:
      tsxadm -ei

      Displays the codes that this program returns, with name and description.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-g"},
     .gate = {"ENABLE_GENERAL_INFO", kOpen},
     .checked_for_help = true,
     .parse = parse_host,
     .page = {Topic::SysInfo, DisplaySysInfoUsage}},
    {.words = {"-i"},
     .gate = {"ENABLE_HBA_INFORMATION", kInformationPolicy},
     .parse = parse_information,
     .page = {Topic::HbaInformation, DisplayHBAGeneralInfoUsage}},
    {.words = {"-ei"},
     .checked_for_help = true,
     .parse = parse_exit_codes,
     .page = {Topic::ExitCodes, DisplayGetExitCodeUsage}},
    {.words = {"-v"}, .parse = parse_version},
};
constexpr UsageLines kUsage[] = {
    {Listed::SysInfo, SysInfoUsage, "ENABLE_GENERAL_INFO"},
    {Listed::HbaInformation, HBAInfoUsage, "ENABLE_HBA_INFORMATION"},
    {Listed::ExitCodes, GetExitCodesUsage},
};

}  // namespace

const Subject kInformationCommands = {kCommands, kUsage};
