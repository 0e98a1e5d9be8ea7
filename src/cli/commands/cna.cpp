// -cna: the settings of converged adapters. This is what all its forms share; the subjects add their
// keywords.
#include "cli/commands/cna.h"

#include "cli/commands.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"

namespace {

constexpr int kConfigurationPorts = 4;

// Old scripts give one of --port0 to --port3. It chooses nothing, since the instance names the port.
bool has_mistyped_port() {
    bool mistyped = false;
    for (const std::string& given : typed.words) {
        if (given.find("--port") == given.npos) continue;
        for (int port = 0; port < kConfigurationPorts; port++)
            if (base::same_word(given, "--port" + std::to_string(port))) return false;
        mistyped = true;
    }
    return mistyped;
}

const CnaKeyword* find_keyword(const std::string& given) {
    const std::string name = base::same_word(given, "/tlv") ? "--tlv" : given;  // no other takes a slash
    for (const Subject* subject : subjects())
        for (const CnaKeyword& row : subject->cna)
            if (base::same_word(name, row.word)) return &row;
    return nullptr;
}

Parsed parse_cna() {
    VTCXLogMessage(kDebug, "Number of argument = %d index=%d \n", static_cast<int>(word_count()), 1);
    if (has_mistyped_port()) return refuse(kInputMissing, "Specified MPI config port number is invalid!");
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = ParseHBAId(word(2))) return *bad;
    const CnaKeyword* keyword = find_keyword(word(3));
    if (!keyword) return refuse_word(kOptionValueUnrecognized, word(3));

    Parsed parsed = keyword->parse();
    if (parsed.operation)
        parsed.operation->without_port = [] { return report(kHbaNotGiven, kNameOneAdapter); };
    return parsed;
}

// No adapter can compare its iSCSI regions with a file.
Parsed parse_verify() {
    std::string file;
    if (auto bad = cna_file(file)) return *bad;
    return inspect({.port = [](SDMDevice& port) { return report_unsupported_option(port); }});
}

constexpr char CNAUsage[] = R"(CNA Supported Commands:
   tsxadm -cna <hba instance>|<hba wwpn> --geninfo
                     - Displays general information of a converged adapter.
   tsxadm -cna <hba instance>|<hba wwpn> --dcb --info
                     - Displays the data center bridging settings of the port.
   tsxadm -cna <hba instance>|<hba wwpn> | <all> --updatecfg <mpi file>
                     - Loads the MPI configuration from a file.
   tsxadm -cna <hba instance>|<hba wwpn> --savecfg <mpi file>
                     - Saves the MPI configuration to a file.
   tsxadm -cna <hba instance>|<hba wwpn> --tlv --detail | --raw
                     - Displays the DCBX TLVs of the port, decoded or as bytes.
   tsxadm -cna <hba instance>|<hba wwpn> --mon --dce [ { <param name> |
          <param alias> <param value> } ]
                     - Monitors the Ethernet counters of the port. <Enter> ends
                       the monitor.
                       AutoPoll   AP  0 (until <Enter>) or 1-256 samples
                       SetRate    SR  5-30 (seconds between samples)
                       Details    DT  0 absolute, 1 rate per second, 2 baseline
                       LogToFile  LF  Name of a log file (CSV)
   tsxadm -cna <hba instance>|<hba wwpn> --fcf --info
                     - Displays the primary FCF VLAN settings of the port.
   tsxadm -cna <hba instance>|<hba wwpn> --fcf --set [ { <param name> |
          <param alias> <param value> } ]
                     - Changes these settings.
                       SelectionEnable  SE  0-1
                       VLANId           VI  0-4095
)";

// On the page alone.
constexpr char kServiceNotes[] =
    R"(   On 92xx adapters --dcb --set changes the bridging settings, from the next
   reboot. Pairs of a name and a value follow it:
      DCBXEnable        DE  0,1
      PortPauseType     PT  0 none, 1 standard, 2 per priority
      SANPriorityCoS    SC  0-7, the class of FCoE
      PriorityTxtMode   PM  1 for strict priority
      FCPriorityCoS     FC  0-7, the class that has it
      SANBandwidthPerc  SP  0-100
      SANUnusedBwToLAN  SU  0,1
      LANUnusedBwToSAN  LU  0,1
      PortAccessNo      PN  0,1: this port of the board, not the one named
   On 93xx adapters --savebrdcfg <file name> saves the board configuration.
   --updatebrdcfg, --updateiscsipara and --updateiscsifd load it, the iSCSI
   parameters and the iSCSI factory defaults from a file.
)";

void DisplayCNAUsage() { dkmoPrint(std::string(CNAUsage) + "\n" + kServiceNotes); }

constexpr Command kCommands[] = {
    {.words = {"-cna"}, .parse = parse_cna, .page = {Topic::Converged, DisplayCNAUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::Converged, CNAUsage}};
constexpr CnaKeyword kKeywords[] = {{"--verifyiscsipara", parse_verify}, {"--verifyiscsifd", parse_verify}};

}  // namespace

const Subject kCnaCommand = {kCommands, kUsage, kKeywords};

Refusal cna_file(std::string& file) {
    if (word_count() > 4) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (word_count() < 4) return refuse_missing_input();
    file = file_name(word(4));
    return {};
}

Refusal cna_existing_file(std::string& file) {
    if (auto bad = cna_file(file)) return bad;
    return check_image_file(word(4));
}

bool is_supported(const SDMDevice& port) { return isAdapterSupported(&port); }
bool is_supported_kallor(const SDMDevice& port) { return is_supported(port) && isKallorHBA(port); }
bool is_supported_r7v(const SDMDevice& port) { return is_supported(port) && isR7VHBA(port); }
