// -p: the ids under which the driver presents targets; -m: which of their LUNs it lets a port use.
#include "cli/commands.h"
#include "core/driver/binding.h"
#include "core/runtime/log.h"
#include "fc/persist/binding/change.h"
#include "fc/persist/binding/display.h"
#include "fc/persist/luns/change.h"
#include "fc/persist/luns/display.h"
#include "fc/persist/refusals.h"

namespace {

using Handler = std::function<int(SDMDevice& port)>;

constexpr std::size_t kFirstGroup = 3, kGroup = 4;  // words

bool is_view(const std::string& word) { return is_one_of(word, {"info", "view"}); }
bool has_whole_groups() { return word_count() % kGroup == kFirstGroup - 1 && word_count() > kFirstGroup; }

Refusal read_groups(const std::function<Refusal(std::size_t first)>& read) {
    for (std::size_t first = kFirstGroup; first + kGroup - 1 <= word_count(); first += kGroup)
        if (auto bad = read(first)) return bad;
    return {};
}

constexpr unsigned kRefusesChanges = kForeignDrivers | kFailoverDriver;

Refusal ParsePBParameters(std::size_t first, TargetItems& requests) {
    for (std::size_t at = first; at < first + kGroup; ++at)
        if (word(at).empty()) return refuse(kHbaNotGiven, "Invalid World Wide Port Name!");
    TargetItem item;
    if (auto bad = ParseTargetWWN(word(first), word(first + 1), item.node, item.port)) return bad;
    if (auto bad = RetrieveTargetPortId(word(first + 2), item.port_id)) return bad;
    if (auto bad = parse_target_number(word(first + 3), item.id)) return bad;
    VTCXLogMessage(kDebug,
                   "ParsePBParameters:: AddTargetItemToList (NodeName: %s) (PortName:%s) ID: %d - Type: %d",
                   base::to_text(item.node).c_str(), base::to_text(item.port).c_str(), item.id, 0);
    if (const int status = AddTargetItemToList(requests, item))
        return refuse(status, "Error: Dupplicate target ID!");
    return {};
}

Parsed parse_named_bindings() {
    if (typed.all_adapters) return refuse(kHbaNotGiven, kNameOneAdapter);
    TargetItems requests;
    if (auto bad = read_groups([&](std::size_t first) { return ParsePBParameters(first, requests); }))
        return *bad;
    if (!has_whole_groups()) return refuse_missing_input();
    return choose(
        {.port = [=](SDMDevice& port) { return bind_targets(port, requests); }, .refuses = kRefusesChanges});
}

Parsed parse_unbind() {
    if (base::same_word(word(4), "all"))
        return choose({.port = UnbindAllTargetsSpecificHBA,
                       .all = UnbindAllTargetsAllHBAs,
                       .absent = UnbindAllTargetsAbsentHBA,
                       .refuses = kRefusesChanges});
    base::Wwn node;
    if (auto bad = RetrieveTargetWWNN(word(4), node)) return *bad;
    return choose({.port = [=](SDMDevice& port) { return UnbindSingleTarget(port, node); },
                   .refuses = kRefusesChanges});
}

Parsed parse_bindings() {
    if (word_count() < 3) return refuse_missing_input();
    if (ParseHBAId(word(2))) return refuse(kHbaNotGiven, kNameOneAdapter);
    if (is_view(word(3)))
        return inspect({.port = DisplayTargetPersistBinding,
                        .all = DisplayAllTargetPersistBindings,
                        .refuses = kForeignDrivers,
                        .only_shows = true});
    if (!is_one_of(word(3), {"remove", "unbind", "bind"})) return parse_named_bindings();
    if (word_count() < 4) return refuse_missing_input();
    if (word_count() > 4) return refuse_word(kOptionUnrecognized, word(5));
    if (!base::same_word(word(3), "bind")) return parse_unbind();
    if (!base::same_word(word(4), "all")) return refuse_word(kOptionUnrecognized, word(4));
    return choose({.port = AutoConfigureTargetPersistentBinding,
                   .all = AutoConfigureTargetPersistentBindingAllHBAs,
                   .refuses = kRefusesChanges});
}

Parsed choose_luns(Handler handler, bool only_shows) {
    auto by_port_name = [handler = std::move(handler), only_shows](SDMDevice& port) {
        if (!binds_by_port_name(port))
            return report(
                kBindByPortId,
                "\nCurrent driver settings (bind by port ID) does not support selective\nLUN feature.");
        const int refused = only_shows ? kSuccess : refuse_failover_driver();
        return refused ? refused : handler(port);
    };
    return choose({.port = std::move(by_port_name),
                   .refuses = kForeignDrivers,
                   .only_shows = only_shows,
                   .takes_model = only_shows});
}
Parsed choose_lun_view(Handler show) { return choose_luns(std::move(show), true); }
Parsed choose_lun_change(Handler change) { return choose_luns(std::move(change), false); }

Refusal ParseTargetWWNAndLunId(std::size_t first, LunItem& item) {
    if (auto bad = ParseTargetWWN(word(first), word(first + 1), item.node, item.port)) return bad;
    return ParseLunId(word(first + 2), item.lun);
}

Refusal ParseSelectiveLUNParameters(std::size_t first, LunItems& requests) {
    LunItem item{};
    if (auto bad = ParseTargetWWNAndLunId(first, item)) return bad;
    item.selected = is_one_of(word(first + 3), {"1", "select", "enable"});
    if (!item.selected && !is_one_of(word(first + 3), {"0", "unselect", "disable"}))
        return refuse(kOptionUnrecognized, "Invalid option - 0 for disable, 1 for enable!");
    AddLunItemToList(requests, item);
    return {};
}

// "select" or "unselect", then "all" or the names of a target.
Parsed parse_whole_targets() {
    if (!is_one_of(word(3), {"select", "unselect"})) return refuse_missing_input();
    const bool selected = base::same_word(word(3), "select");
    if (word_count() == 4) {
        if (!base::same_word(word(4), "all")) return refuse_missing_input();
        return choose_lun_change([=](SDMDevice& port) { return saveLunDataAll(port, selected); });
    }
    base::Wwn node, name;
    if (auto bad = ParseTargetWWN(word(4), word(5), node, name)) return *bad;
    return choose_lun_change(
        [=](SDMDevice& port) { return saveLunDataSpecificTarget(port, node, name, selected); });
}

Parsed parse_luns() {
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = parse_one_hba(word(2))) return *bad;
    if (is_view(word(3))) return choose_lun_view(retrieveLunDataAll);
    if (word_count() == 4 || word_count() == 5) return parse_whole_targets();
    if (is_view(word(6))) {
        LunItem item{};
        if (auto bad = ParseTargetWWNAndLunId(kFirstGroup, item)) return *bad;
        return choose_lun_view([=](SDMDevice& port) {
            return retrieveLunDataSpecificTargetSpecificLun(port, item.node, item.port, item.lun);
        });
    }
    if (!has_whole_groups()) return refuse_missing_input();
    LunItems requests;
    if (auto bad =
            read_groups([&](std::size_t first) { return ParseSelectiveLUNParameters(first, requests); }))
        return *bad;
    return choose_lun_change(
        [=](SDMDevice& port) { return saveLunDataSpecificTargetSpecificLun(port, requests); });
}

constexpr char PersistentBindingUsage[] = R"(   -p <hba instance>|<hba wwpn>|<all> view|info
                     - Displays the persistent bindings of targets.
   -p <hba instance>|<hba wwpn> {<target wwnn> <target wwpn> <target portid>
      <target id> }
                     - Binds targets to target IDs.
   -p <hba instance>|<hba wwpn>|<all> bind all
                     - Binds all targets to free target IDs.
   -p <hba instance>|<hba wwpn>|<all> remove all|unbind all
                     - Removes all persistent bindings; by its WWPN also those
                       of an HBA that was taken out of this host.
   -p <hba instance>|<hba wwpn> remove|unbind <target wwnn>
                     - Removes the persistent binding of one target.
)";

constexpr char SelLunUsage[] = R"(   -m <hba instance>|<hba wwpn> view|info
                     - Displays which LUNs are selected.
   -m <hba instance>|<hba wwpn> <target wwnn> <target wwpn> <lun id>
      view|info
                     - Displays whether one LUN is selected.
   -m <hba instance>|<hba wwpn> {<target wwnn> <target wwpn> <lun id>
      0|1|enable|disable|select|unselect}
                     - Selects or unselects single LUNs.
   -m <hba instance>|<hba wwpn> select|enable <target wwnn> <target wwpn>
                     - Selects all LUNs of a target.
   -m <hba instance>|<hba wwpn> unselect|disable <target wwnn> <target wwpn>
                     - Unselects all LUNs of a target.
   -m <hba instance>|<hba wwpn> select all
                     - Selects all LUNs of all targets.
   -m <hba instance>|<hba wwpn> unselect all
                     - Unselects all LUNs of all targets.
                       Selective LUNs need a persistent binding first.
                       enable and disable are taken for single LUNs only.
)";

void DisplayTargetPersistentBindingUsage() {
    print_page(R"(Target Persistent Binding
USAGE:
      tsxadm -p <hba instance>|<hba wwpn>|<all> view|info
      tsxadm -p <hba instance>|<hba wwpn> {<target wwnn> <target wwpn> 
             <target portid> <target id>}
      tsxadm -p <hba instance>|<hba wwpn> remove|unbind <target wwnn>
      tsxadm -p <hba instance>|<hba wwpn>|<all> bind all
      tsxadm -p <hba instance>|<hba wwpn>|<all> remove|unbind all

      Target IDs are 0-254. A change takes effect when the driver is loaded
      again. From the first binding on, it presents bound targets only, on all
      its HBAs, also when none is bound any more (see -fs). Targets that are
      away keep their bindings until these are removed. So do HBAs that were
      taken out of this host: name one by its WWPN.
)");
}

void DisplaySelectiveLunUsage() {
    print_page(R"(Selective LUNs
USAGE:
      tsxadm -m <hba instance>|<hba wwpn> view|info
      tsxadm -m <hba instance>|<hba wwpn> <target wwnn> <target wwpn> <lun id>
             info|view
      tsxadm -m <hba instance>|<hba wwpn> {<target wwnn> <target wwpn>
             <lun id> <op_type>}
      tsxadm -m <hba instance>|<hba wwpn> select <target wwnn> <target wwpn>
      tsxadm -m <hba instance>|<hba wwpn> unselect <target wwnn> <target wwpn>
      tsxadm -m <hba instance>|<hba wwpn> select all
      tsxadm -m <hba instance>|<hba wwpn> unselect all

      <op_type> is 1, select or enable; or 0, unselect or disable.
      The targets must be bound (-p), and the driver must bind by port name
      (-fs).
)");
}

constexpr char kBindingGate[] = "ENABLE_TARGET_PERSISTENT_BINDING", kLunGate[] = "ENABLE_SELECTIVE_LUNS";

constexpr Command kCommands[] = {
    {.words = {"-p"},
     .gate = {kBindingGate, kStrict},
     .parse = parse_bindings,
     .page = {Topic::Bindings, DisplayTargetPersistentBindingUsage}},
    {.words = {"-m"},
     .gate = {kLunGate, kStrict},
     .parse = parse_luns,
     .page = {Topic::SelectiveLuns, DisplaySelectiveLunUsage}},
};
constexpr UsageLines kUsage[] = {
    {Listed::Bindings, PersistentBindingUsage, kBindingGate},
    {Listed::SelectiveLuns, SelLunUsage, kLunGate},
};

}  // namespace

const Subject kBindingCommands = {kCommands, kUsage};
