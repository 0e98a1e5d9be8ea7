// -z: all about one port, or about the host.
#include "survey/survey.h"

#include "cli/commands.h"

namespace {

Parsed parse_full_report() {
    if (word_count() == 1) typed.all_adapters = true;
    if (auto bad = word_count() > 1 ? ParseHBAId(word(2)) : Refusal()) return *bad;
    if (typed.all_adapters) return inspect({.run = DisplayAllInformation});
    return inspect({.run = [port = *typed.port] { return display_all_information(port); }});
}

constexpr char AllInfoUsage[] = R"(   -z <hba instance>|<hba wwpn>|<all>
                     - Displays all information about one HBA or about all.
)";

void DisplayAllInformationUsage() {
    print_page(R"(Generate Report
USAGE:
      tsxadm -z [<hba instance>|<hba wwpn>|<all>]

      Displays the host and, for each port, its information, settings, targets,
      LUNs and transceiver.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-z"}, .parse = parse_full_report, .page = {Topic::FullReport, DisplayAllInformationUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::FullReport, AllInfoUsage}};

}  // namespace

const Subject kSurveyCommands = {kCommands, kUsage};
