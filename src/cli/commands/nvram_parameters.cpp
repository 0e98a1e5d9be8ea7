// -c and -n: the HBA parameters of a port; -cna --fcf: its primary FCF VLAN.
#include "cli/commands.h"
#include "core/runtime/log.h"
#include "fc/nvram/images/defaults.h"
#include "fc/nvram/images/oem.h"
#include "fc/nvram/parameters/change.h"
#include "fc/nvram/parameters/display.h"
#include "fc/nvram/parameters/fcf.h"

namespace {

Parsed parse_display() {
    if (word_count() == 1) return inspect({.run = DisplayAllHBAParamsInfo});
    if (ParseHBAId(word(2))) return refuse_word(kOptionUnrecognized, word(2));
    if (word_count() > 2) return refuse(kOptionUnrecognized, kUnrecognized);
    if (typed.all_adapters) return inspect({.run = DisplayAllHBAParamsInfo});
    const bool by_name = std::holds_alternative<base::Wwn>(*typed.port);
    return inspect({.port = by_name ? DisplayHBAParamsInfoByDevWWPN : DisplayHBAParamsInfoByDevNum,
                    .refuses = kVirtualPorts,
                    .only_shows = true});
}

Refusal ParseNVRAMParameter(const std::string& name, std::string value, UserParameters& given) {
    const auto row = find_parameter(given.table(), name);
    VTCXLogMessage(kDebug, "ParseNVRAMParameter: param=%s value=%s paramIndex=%d", name.c_str(),
                   value.c_str(), row ? static_cast<int>(*row) : -1);
    if (row && given.table()[*row].most == 1 && is_one_of(value, {"Enable", "Disable"}))
        value = base::same_word(value, "Enable") ? "1" : "0";
    if (auto bad = read_parameter(name, value, given)) return bad;
    const u32 number = *given[*row];
    AddUserNVRAMConfig(given, name, is_one_of(name, {"EB", "EnableBIOS"}) ? !number : number);
    return {};
}

// "default", or the name of an OEM.
Parsed parse_whole_set() {
    const int oem = FindOEMType(word(3));
    const bool defaults = base::same_word(word(3), "default");
    if (!defaults && oem == kUnnamedOem) return refuse_missing_input();
    if (ParseHBAId(word(2))) return refuse(kHbaNotGiven, kNameOneAdapter);
    if (defaults)
        return choose(
            {.port = RestoreDefaultNVRAM, .all = RestoreNVRAMDefaultAllHBAs, .refuses = kVirtualPorts});
    return choose({.port = [=](SDMDevice& port) { return LoadHBAParametersFromTemplateFile(port, oem); },
                   .all = [=] { return LoadHBAParametersFromTemplateFileAllHBAs(oem); },
                   .refuses = kVirtualPorts});
}

Parsed parse_change() {
    if (word_count() == 3) return parse_whole_set();
    if (word_count() < 3 || word_count() % 2 != 0) return refuse_missing_input();
    if (ParseHBAId(word(2))) return refuse_word(kOptionUnrecognized, word(2));
    UserParameters given(hba_parameters());
    if (auto bad =
            read_pairs(3, [&](auto& name, auto& value) { return ParseNVRAMParameter(name, value, given); }))
        return *bad;
    return choose({.port = [=](SDMDevice& port) { return SetAdapterNVRAM(port, given); },
                   .all = [=] { return SetAllAdapterNVRAM(given); },
                   .refuses = kVirtualPorts});
}

Parsed parse_fcf() {
    if (base::same_word(word(4), "--info") && word_count() == 4)
        return inspect({.port = DisplayFCFPrimaryVLanIdSettings, .only_shows = true});
    if (!base::same_word(word(4), "--set")) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (word_count() % 2 != 0) return refuse_missing_input();
    UserParameters given(UserFCFParamEntry);
    if (auto bad = read_parameters(5, given)) return *bad;
    return choose({.port = [=](SDMDevice& port) { return SetFCFPrimaryVLanIdSettings(port, given); }});
}

constexpr char HBANVRAMInfoUsage[] = R"(   -c  [<all>]       - Displays the parameters of all HBAs.
   -c <hba instance>|<hba wwpn>
                     - Displays the parameters of one HBA.
)";

constexpr char NVRAMConfigUsage[] =
    R"(   -n <hba instance>|<hba wwpn> {<param name>|<param alias> <param value>}
                     - Changes HBA parameters (see Table 1).
   -n <hba instance>|<hba wwpn>|<all> default
                     - Restores the default parameters and clears the boot
                       settings (see -n -h). Not supported on 2Gb HBAs.
   -n <hba instance>|<hba wwpn>|<all> <OEM name>
                     - Applies the parameter template of an OEM.
)";

#define NVRAM_TABLE                                                                \
    "Table 1: HBA Parameters Settings (NVRAM)\n"                                   \
    "   Parameter Name                Alias  Value                        Notes\n" \
    "   ConnectionOption              CO     0-3                          1, 12\n" \
    "   DataRate                      DR     0-6                          2, 12\n" \
    "   FrameSize                     FR     512, 1024, 2048\n"                    \
    "   HardLoopID                    HD     0-125                        5, 6\n"  \
    "   ResetDelay                    RD     0-255\n"                              \
    "   EnableBIOS                    EB     0,1                          4\n"     \
    "   EnableHardLoopID              HL     0,1                          4, 6\n"  \
    "   EnableFCTape                  EF     0,1                          4\n"     \
    "   OperationMode                 OM     0,5,6                        3\n"     \
    "   InterruptDelayTimer           ID     0-255                        7\n"     \
    "   ExecutionThrottle             ET     1-65535                      8\n"     \
    "   EnableExtendedLogging         EL     0,1                          4, 9\n"  \
    "   LoginReTryCount               LR     0-255\n"                              \
    "   EnableLipReset                LP     0,1                          4, 9\n"  \
    "   PortDownRetryCount            PD     0-255\n"                              \
    "   EnableLIPFullLogin            FL     0,1                          4, 6\n"  \
    "   LinkDownTimeOut               LT     0-240\n"                              \
    "   EnableTargetReset             TR     0,1                          4\n"     \
    "   MaximumLUNsPerTarget          ML     0, 8, 16, 32, 64, 128, 256\n"         \
    "   EnableReceiveOutOfOrderFrame  EO     0,1                          4, 10\n" \
    "   EnableLR                      EE     0,1                          4, 11\n"

#define NVRAM_NOTES                                                                      \
    "Notes:\n"                                                                           \
    "    1. 0 - Loop only, 1 - Point-to-point only, 2 - Loop preferred,\n"               \
    "       3 - Point-to-point preferred (VKA63xx only).\n"                              \
    "    2. 0 - 1Gbs, 1 - 2Gbs, 2 - Auto, 3 - 4Gbs, 4 - 8Gbs, 5 - 16Gbs, 6 - 32Gbs.\n"   \
    "    3. 0 - Interrupt for every I/O completion, 5 - when the delay timer expires,\n" \
    "       6 - when the delay timer expires or no I/O is active.\n"                     \
    "    4. 0 - Disable, 1 - Enable. The words are taken, too.\n"                        \
    "    5. Needs EnableHardLoopID 1.\n"                                                 \
    "    6. Not on 92xx, 93xx and 95xx converged adapters.\n"                            \
    "    7. In units of 100 microseconds. Needs OperationMode 5 or 6.\n"                 \
    "    8. Not on 16Gb and 32Gb HBAs, nor on converged adapters from 93xx on.\n"        \
    "    9. 2Gb HBAs only.\n"                                                            \
    "   10. 4Gb HBAs or later.\n"                                                        \
    "   11. 8Gb HBAs or later, 92xx and 94xx converged adapters.\n"                      \
    "   12. Fixed on converged adapters.\n"                                              \
    "   13. The entry-level HBAs VKA310, VKA320, VKE320 and VKE330 keep their link\n"    \
    "       settings.\n"

constexpr char NVRAMTable[] = NVRAM_TABLE NVRAM_NOTES;

constexpr char NVRAMUsage2[] = R"(OEM names:
   ESMO - ESMO Specific Settings.
   KESH - KESH Specific Settings.
   OXA - OXA Specific Settings.
   CRVN - Corvane Specific Settings.
   RAVON - RAVON Specific Settings.
)";

void DisplayHBAParameterSettingsInfoUsage() {
    print_page(R"(HBA Parameters
USAGE:
      tsxadm -c [<all>|<hba instance>|<hba wwpn>]

      Displays the parameters that the NVRAM holds; without an HBA, those of
      all.
)");
}

void DisplaySetHBAParametersUsage() {
    print_page(R"(Configuring the HBA Parameters.
USAGE:
      tsxadm -n <hba instance>|<hba wwpn> {<param name> <param value>}
      tsxadm -n <hba instance>|<hba wwpn> {<param alias> <param value>}
      tsxadm -n <hba instance>|<hba wwpn>|<all> default.

      The HBA is reset, unless the message asks for a reboot, as it does when
      the host boots from the HBA. Values can be given to all HBAs, too. In
      place of default, the name of an OEM applies its template: ESMO, KESH,
      OXA, CRVN, RAVON or KSQ.

      default also clears boot devices, selectable boot and EnableBIOS, and a
      saved file (-r) does not bring them back: a host that boots from the SAN
      no longer starts. Keep what -e <hba instance> view and -c <hba instance>
      display.

)" NVRAM_TABLE "   EnableFabricAssignWWN         FN     0,1                          4, 14\n" NVRAM_NOTES
               "   14. FC 16G/32G adapters only.\n\n"
               "   DescendingLoopIDSearch (DS), EnableSelectableBoot (ES) and\n"
               "   EnableFabricAssignBootLun (FB) take 0 or 1, too.\n");
}

constexpr char kGate[] = "ENABLE_HBA_PARAMETERS";

constexpr Command kCommands[] = {
    {.words = {"-c"},
     .gate = {kGate, kOpen},
     .checked_for_help = true,
     .parse = parse_display,
     .page = {Topic::HbaParameters, DisplayHBAParameterSettingsInfoUsage}},
    {.words = {"-n"},
     .gate = {kGate, kOpen},
     .parse = parse_change,
     .page = {Topic::SetParameters, DisplaySetHBAParametersUsage}},
};
constexpr UsageLines kUsage[] = {
    {Listed::HbaParameters, HBANVRAMInfoUsage, kGate},
    {Listed::SetParameters, NVRAMConfigUsage, kGate},
    {Listed::ParameterTable, NVRAMUsage2, kGate},
    {Listed::ParameterTable, NVRAMTable, kGate},
};
constexpr CnaKeyword kCnaKeywords[] = {{"--fcf", parse_fcf}};

}  // namespace

const Subject kNvramParameterCommands = {kCommands, kUsage, kCnaKeywords};
