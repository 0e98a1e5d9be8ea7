// -fec, -bbcr and -pc: features of a port or an adapter that its flash switches on.
#include "cli/commands.h"
#include "core/runtime/prefs.h"
#include "flash/regions/switches/credit_status.h"
#include "flash/regions/switches/fec.h"
#include "flash/regions/switches/personality.h"

namespace {

bool asks(const char* option) { return is_switch(word(3), option); }

// The handlers take these values behind the port.
template <typename... Values>
Parsed for_physical_ports(int (*one)(const SDMDevice&, Values...), int (*all)(Values...), Values... values) {
    return choose({.port = [=](SDMDevice& port) { return one(port, values...); },
                   .all = [=] { return all(values...); },
                   .refuses = kVirtualPorts,
                   .takes_model = asks("--info")});
}

Parsed parse_fec() {
    if (word_count() % 3 != 0) return refuse_missing_input();
    if (auto bad = ParseHBAId(word(2))) return *bad;
    if (asks("--info"))
        return for_physical_ports(DisplayAdapterHostFECSupportInfo, DisplayAllAdaptersHostFECSupportInfo,
                                  typed.all_ports);
    if (!asks("--enable") && !asks("--disable")) return refuse(kOptionValueUnrecognized, kUnrecognized);
    return for_physical_ports(ConfigureAdapterHostFECSupport, ConfigureAllAdaptersHostFECSupport,
                              asks("--enable"), typed.all_ports);
}

std::optional<u8> CheckBBCRCmdInputs(const std::string& value, u64 lowest) {
    constexpr u64 kHighest = 15;
    const auto count = base::parse_number(value);
    return count && *count >= lowest && *count <= kHighest ? std::optional(static_cast<u8>(*count))
                                                           : std::nullopt;
}

Parsed parse_credit_recovery() {
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = ParseHBAId(word(2))) return *bad;
    if (asks("--info") && word_count() == 3)
        return for_physical_ports(DisplayAdapterBBCreditsInfo, DisplayAllAdaptersBBCreditsInfo,
                                  typed.all_ports,
                                  VTCXPreferenceGetKeyValue("node.hba.utility.bbcredit.enable") != 0);
    if (asks("--stats"))
        return inspect(
            {.port = DisplayAdapterBBCreditsStats, .all = report_disabled, .refuses = kVirtualPorts});
    const bool known = asks("--enable") || asks("--disable");
    const auto count = CheckBBCRCmdInputs(word(4), asks("--enable") ? 1 : 0);
    if (word_count() != 4 || !known || !count) return refuse(kOptionValueUnrecognized, kUnrecognized);
    return for_physical_ports(ConfigureAdapterBBCRSCN, ConfigureAllAdaptersBBCRSCN, asks("--enable"), *count,
                              typed.all_ports);
}

Parsed parse_personality() {
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = ParseHBAId(word(2))) return *bad;
    if (asks("--info") && word_count() == 3)
        return inspect(
            {.port = DisplayAdapterActiveFeatureConfig, .all = DisplayAllAdapterActiveFeatureConfig});
    const bool converged = is_one_of(word(4), {"cna", "1"});
    if (!asks("--type") || word_count() != 4 || !(converged || is_one_of(word(4), {"fc", "fco", "0"})))
        return refuse_word(kOptionUnrecognized, word(3));
    const u8 request = converged ? kCnaPersonality : kFcPersonality;
    return choose({.port = [=](SDMDevice& port) { return ChangeAdapterActiveFeatureConfig(port, request); },
                   .all = [=] { return ChangeAllAdaptersActiveFeatureConfig(request); }});
}

void DisplayAdapterHostFECSupportsUsage() {
    print_page(R"(FEC Configuration
USAGE:
      tsxadm -fec <hba instance>|<hba wwpn>|<all> <options> [<port_option>]

      Options:      --info     Displays whether forward error correction is on.
                    --enable   Switches it on, from the next reboot.
                    --disable  Switches it off, from the next reboot.
      Port option:  --ports    For all ports of the adapter.
)");
}

void DisplayAdapterBBCreditsUsage() {
    print_page(R"(FC bb credits query and configure
USAGE:
      tsxadm -bbcr <hba instance>|<hba wwpn>|<all> <option>
             [<bbcr_val>] [<port_option>]

      Options:      --info     Displays whether credit recovery is on.
                    --enable   Switches it on, from the next reboot.
                    --disable  Switches it off, from the next reboot.
                    --stats    Displays the credits that one port has lost.
      bbcr_val:     1 to 15 credits. --enable needs it; --disable needs a value
                    too, and there 0 will do.
      Port option:  --ports    For all ports of the adapter.
)");
}

void DisplayPersonalityChangeUsage() {
    print_page(R"(Adapter Personality Change Options
USAGE:
      tsxadm -pc <hba instance>|<hba wwpn>|<all> --info
      tsxadm -pc <hba instance>|<hba wwpn>|<all> --type <mode>

      Modes:  fc  or 0  Fibre Channel HBA
              cna or 1  converged network adapter
      After the reboot the adapter needs an SFP module that fits its new
      personality.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-fec"}, .parse = parse_fec, .page = {Topic::Fec, DisplayAdapterHostFECSupportsUsage}},
    {.words = {"-bbcr"},
     .parse = parse_credit_recovery,
     .page = {Topic::CreditRecovery, DisplayAdapterBBCreditsUsage}},
    {.words = {"-pc"},
     .parse = parse_personality,
     .page = {Topic::Personality, DisplayPersonalityChangeUsage}},
};

}  // namespace

const Subject kRegionSwitchCommands = {.commands = kCommands};
