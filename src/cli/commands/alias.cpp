// -ha and -pa: the names that an administrator gives to adapters and ports.
#include "fc/info/alias.h"

#include "base/text.h"
#include "cli/commands.h"

namespace {

constexpr std::size_t kLongestAlias = 100;

Parsed parse_alias(Alias kind) {
    if (word_count() != 3) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (auto bad = parse_one_hba(word(2))) return *bad;
    if (is_one_of(word(3), {"info", "view"}))
        return inspect(
            {.port = [=](SDMDevice& port) { return DisplayAdapterAlias(port, kind); }, .only_shows = true});
    if (word(3).size() > kLongestAlias)
        return refuse(
            kOptionUnrecognized,
            base::format("HBA/Port alias name exceeds max length (%zu characters)!", kLongestAlias));
    const std::string alias = base::same_word(word(3), "delete") ? " " : word(3);  // a blank takes it away
    return choose({.port = [=](SDMDevice& port) { return UpdateAdapterAlias(port, alias, kind); }});
}

constexpr char SetHBAAliasUsage[] = R"(   -ha <hba instance>|<hba wwpn> <alias>
                     - Sets the alias of an HBA.
   -ha <hba instance>|<hba wwpn> delete
                     - Deletes the alias of an HBA.
   -ha <hba instance>|<hba wwpn> view|info
                     - Displays the alias of an HBA.
)";

void DisplaySetHBAAliasUsage() {
    print_page(R"(Viewing/Setting HBA Alias
USAGE:
      tsxadm -ha <hba instance>|<hba wwpn> view|info
      tsxadm -ha <hba instance>|<hba wwpn> <alias name>
      tsxadm -ha <hba instance>|<hba wwpn> delete

      All ports of an HBA share its alias, which has up to 100 characters.
)");
}

constexpr char SetHBAPortAliasUsage[] = R"(   -pa <hba instance>|<hba wwpn> <alias>
                     - Sets the alias of a port.
   -pa <hba instance>|<hba wwpn> delete
                     - Deletes the alias of a port.
   -pa <hba instance>|<hba wwpn> view|info
                     - Displays the alias of a port.
)";

void DisplaySetHBAPortAliasUsage() {
    print_page(R"(Port Alias
USAGE:
      tsxadm -pa <hba instance>|<hba wwpn> view|info
      tsxadm -pa <hba instance>|<hba wwpn> <alias name>
      tsxadm -pa <hba instance>|<hba wwpn> delete

      An alias has up to 100 characters.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-ha"},
     .parse = [] { return parse_alias(Alias::Adapter); },
     .page = {Topic::HbaAlias, DisplaySetHBAAliasUsage}},
    {.words = {"-pa"},
     .parse = [] { return parse_alias(Alias::Port); },
     .page = {Topic::PortAlias, DisplaySetHBAPortAliasUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::HbaAlias, SetHBAAliasUsage},
                                 {Listed::PortAlias, SetHBAPortAliasUsage}};

}  // namespace

const Subject kAliasCommands = {kCommands, kUsage};
