// -tp: the SAN as this host sees it. -sw: one of its switches.
#include "cli/arguments.h"
#include "cli/commands.h"
#include "core/runtime/command.h"
#include "core/runtime/secrets.h"
#include "core/runtime/settings.h"
#include "fc/fabric/switch/commands.h"
#include "fc/fabric/topology/lists.h"
#include "fc/fabric/topology/report.h"

namespace {

constexpr char TopologyUsage[] = R"(   -tp|-topology
                     - Displays the topology of the host.
)";

constexpr char SwitchGetInfoUsage[] = R"(   -sw <address> [-u admin -p <passwd>]
                     - Displays information about a switch.
)";

constexpr char SwitchSetIPUsage[] = R"(   -sw <address> -u admin -p <passwd> -newaddr <address> -netmask
       <address> -gateway <address>
                     - Sets the IP address of a switch.
)";

constexpr char SwitchSetPasswordUsage[] = R"(   -sw <address> -u admin -p <passwd>  -newpasswd <passwd>
                     - Sets the admin password of a switch.
)";

void DisplayTopologyUsage() {
    print_page(R"(Host Topology.
USAGE:
      tsxadm -tp|-topology

      Displays the fabrics of this host with their switches and devices.
)");
}

#define ADDRESS_NOTE                                                               \
    "      A change of address ends with 532 whether it worked or not: read its\n" \
    "      message.\n"
#define PASSWORD_NOTE                                                                   \
    "      A password has up to 20 characters. Other users of the host can see it on\n" \
    "      a command line; in a command file (-f) or in the menus they cannot.\n"

void DisplaySwitchUsage() {
    print_page(R"(Switch Help
USAGE:
      -sw <address> [-u admin -p <passwd>]
      -sw <address> -u admin -p <passwd> -newaddr <address> -netmask
          <address> -gateway <address>
      -sw <address> -u admin -p <passwd>  -newpasswd <passwd>

      Without user and password the default login is used.
)" ADDRESS_NOTE PASSWORD_NOTE);
}

void DisplaySwitchInfoUsage() {
    print_page(R"(Switch Information.
USAGE:
      tsxadm -sw <address> [-u <username> -p <passwd>]

      The user is admin. -sw -h displays the other forms.
)");
}

void DisplaySetSwitchIPUsage() {
    print_page(R"(Switch IP
USAGE:
      tsxadm -sw <address> -u admin -p <passwd> -newaddr <address> -netmask
             <address> -gateway <address>

      All five options are needed.
)" ADDRESS_NOTE);
}

void DisplaySetSwitchAdminPasswdUsage() {
    print_page(R"(Switch Password
USAGE:
      tsxadm -sw <address> -u admin -p <passwd> -newpasswd <passwd>

)" PASSWORD_NOTE);
}

Parsed parse_topology() {
    if (is_one_of(word(1), {"/topology"}))  // the one command word that takes no slash
        return refuse(kOptionValueUnrecognized, kUnrecognized).with_page({});
    if (word_count() > 2) return refuse(kOptionValueUnrecognized, kUnrecognized);
    return inspect({.run = ShowHostTopology, .refuses = kForeignDrivers});
}

struct SwitchCommandInfo {
    enum Form { kInformation, kAddress, kPassword } form = kInformation;
    std::string address, password, new_password;
    std::optional<Ipv4Address> wanted[3];  // by row of kAddressOptions

    Page page() const {
        return {Topic::Switch, form == kAddress    ? DisplaySetSwitchIPUsage
                               : form == kPassword ? DisplaySetSwitchAdminPasswdUsage
                                                   : DisplaySwitchUsage};
    }
};

int run_switch_command(const SwitchCommandInfo& given) {
    const SwitchLoginInfo login = switch_login(given.address, kSwitchAdministrator, given.password);
    if (given.form == given.kPassword) {
        VTCXSetFabricScanningOption(0);
        return SwitchChangeUserPassword(login, given.new_password);
    }
    const SwitchScan scan;
    if (given.form == given.kInformation)
        return command.xml() ? XML_DisplaySwitchInformation(login) : DisplaySwitchInformation(login);
    const auto found = QuerySwitchInfo(login);
    const auto& [address, mask, gateway] = given.wanted;
    return found ? SetSwitchIPAddress(base::Wwn(found->wwn), {*address, *mask, *gateway})
                 : kSwitchQueryFailed;
}

Refusal refuse_address() { return refuse(kIpAddressInvalid, "Invalid IP address!"); }

Refusal read_password(const std::string& text, std::string& password) {
    if (text.empty()) return refuse(kSwitchPasswordMissing, "Error: No password supplied!");
    if (text.size() > kLongestSwitchPassword)
        return refuse(kSwitchPasswordMissing, "Invalid/unsupported value!");
    password = text;
    return {};
}

constexpr struct {
    const char* option;
    CliStatusCode status;
    const char* when_empty;
} kAddressOptions[] = {
    {"-newaddr", kSwitchAddressMissing, "Error: No address supplied!"},
    {"-netmask", kSwitchNetmaskMissing, "Error: No Netmask supplied!"},
    {"-gateway", kSwitchGatewayMissing, "Error: No gateway address supplied!"},
};

// One change a line: of two, the second would have to follow the switch to its new address or login.
Refusal choose_form(SwitchCommandInfo& given, SwitchCommandInfo::Form form) {
    const bool is_mixed = given.form != given.kInformation && given.form != form;
    given.form = form;
    return is_mixed ? refuse(kSwitchOptionUnknown, kUnrecognized) : Refusal();
}

Refusal ParseSwitchCommonInputs(const std::string& option, const std::string& value,
                                SwitchCommandInfo& given) {
    if (is_one_of(option, {"-u"})) {
        if (is_one_of(value, {kSwitchAdministrator})) return {};
        return refuse(kSwitchLoginRefused, value.empty() ? "Error: No login account supplied!"
                                                         : "Error: Login account rejected (Not admin)!");
    }
    if (is_one_of(option, {"-p"})) return read_password(value, given.password);
    if (is_one_of(option, {"-newpasswd"})) {
        if (auto bad = choose_form(given, given.kPassword)) return bad;
        return read_password(value, given.new_password);
    }
    for (std::size_t i = 0; i < std::size(kAddressOptions); ++i) {
        const auto& row = kAddressOptions[i];
        if (!is_one_of(option, {row.option})) continue;
        if (auto bad = choose_form(given, given.kAddress)) return bad;
        if (value.empty()) return refuse(row.status, row.when_empty);
        given.wanted[i] = switch_address(value);
        return given.wanted[i] ? Refusal() : refuse_address();
    }
    return refuse(kSwitchOptionUnknown, kUnrecognized);  // not the word: it may be a misplaced password
}

Refusal read_switch_command(SwitchCommandInfo& given) {
    constexpr std::size_t kWordsOfOnePair = 4, kWordsOfAddressForm = 12;
    given.address = word(2);
    if (!is_switch_address(given.address)) return refuse_address();
    if (word_count() == kWordsOfOnePair) return refuse_missing_input();
    auto read = [&](auto& option, auto& value) { return ParseSwitchCommonInputs(option, value, given); };
    if (auto bad = read_pairs(3, read)) return bad;

    if (given.form == given.kAddress && (word_count() != kWordsOfAddressForm ||
                                         std::ranges::count(given.wanted, std::optional<Ipv4Address>())))
        return refuse_missing_input();
    if (!given.password.empty()) return {};
    return read_password(read_secret(kDefaultSwitchPassword).value_or(""), given.password);
}

Parsed parse_switch() {
    if (word_count() % 2) return refuse_missing_input().with_page({Topic::Switch, DisplaySwitchInfoUsage});
    SwitchCommandInfo given;
    if (auto bad = read_switch_command(given)) return std::move(*bad).with_page(given.page());
    return choose({.run = [given] { return run_switch_command(given); },
                   .refuses = kForeignDrivers,
                   .takes_model = given.form == given.kInformation});
}

constexpr Command kCommands[] = {
    {.words = {"-tp", "-topology"},
     .gate = {"node.agent.fabric.scanning.enable", kPreference, "Topology support is currently disabled!"},
     .checked_for_help = true,
     .parse = parse_topology,
     .page = {Topic::Topology, DisplayTopologyUsage}},
    {.words = {"-sw"},
     .gate = {"ENABLE_SWITCH", kStrict137},
     .parse = parse_switch,
     .page = {Topic::Switch, DisplaySwitchUsage}},
};

constexpr UsageLines kUsage[] = {
    {Listed::Switch, SwitchGetInfoUsage, "ENABLE_SWITCH"},
    {Listed::Switch, SwitchSetIPUsage, "ENABLE_SWITCH"},
    {Listed::Switch, SwitchSetPasswordUsage, "ENABLE_SWITCH"},
    {Listed::Topology, TopologyUsage},
};

}  // namespace

const Subject kSwitchCommands = {kCommands, kUsage};
