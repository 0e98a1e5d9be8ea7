#include "cli/alias.h"

#include "base/text.h"
#include "cli/help.h"
#include "core/runtime/command.h"

namespace {

constexpr std::size_t kLongestAlias = 100;

Parsed parse_alias(bool& view) {
    if (command.argumentList.size() != 3) return refuse(137, kUnrecognized);
    if (Parsed adapter = parse_one_hba(command.word(2)); adapter.refusal) return adapter;
    const std::string& word = command.word(3);
    view = base::same_word(word, "info") || base::same_word(word, "view");
    if (word.size() > kLongestAlias)
        return refuse(
            135, base::format("HBA/Port alias name exceeds max length (%zu characters)!", kLongestAlias));
    command.FileName = base::same_word(word, "delete") ? " " : word;  // a blank takes the alias away
    return {};
}

}  // namespace

const char SetHBAAliasUsage[] = R"(   -ha <hba instance>|<hba wwpn> <alias>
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

Parsed parse_adapter_alias() { return parse_alias(command.bGetHBAAlias); }

const char SetHBAPortAliasUsage[] = R"(   -pa <hba instance>|<hba wwpn> <alias>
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

Parsed parse_port_alias() { return parse_alias(command.bGetHBAPortAlias); }
