// -t, -l and -pl: the targets of a port, their LUNs, and the persistent names of these.
#include "cli/commands.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "fc/info/lun_names.h"
#include "port/targets/target_display.h"

namespace {

Refusal parse_target(const std::string& text, std::optional<TargetKey>& key) {
    TargetChoice choice;
    if (auto bad = ParseTargetId(text, choice)) return bad;
    if (choice.port_name) key = *choice.port_name;
    if (choice.port_id) key = *choice.port_id;
    return {};
}

Parsed parse_targets() {
    if (auto bad = ParseHBAId(word_count() == 1 ? "all" : word(2))) return *bad;
    if (typed.all_adapters && word_count() > 2) return refuse_word(kOptionUnrecognized, word(2));
    if (typed.all_adapters) return inspect({.all = [] { return DisplayAllHBATargetInfo(TargetForm::Full); }});
    std::optional<TargetKey> target;
    if (auto bad = parse_target(word(3), target)) return *bad;
    return inspect({.port =
                        [=, named = *typed.port](SDMDevice& port) {
                            return target ? display_target(named, *target)
                                          : display_targets(port, TargetForm::Full);
                        },
                    .only_shows = true});
}

Parsed parse_luns() {
    if (word_count() == 1) return refuse_missing_input();
    if (auto bad = parse_one_hba(word(2))) return *bad;
    std::optional<TargetKey> target;
    std::optional<u16> lun;
    if (auto bad = parse_target(word(3), target)) return *bad;
    if (auto bad = word(4).empty() ? Refusal() : ParseLunId(word(4), lun.emplace())) return *bad;
    return inspect({.port =
                        [=, named = *typed.port](SDMDevice&) {
                            if (!target) return display_luns(named);
                            return lun ? display_lun(named, *target, *lun) : display_luns(named, *target);
                        },
                    .only_shows = true});
}

Refusal check_lun_name(const std::string& name) {
    const UdevNameFault fault = ValidateUdevLUNNames(name);
    if (fault == kNameIsGood) return {};
    return refuse(kLunNameInvalid, lun_name_fault(fault));
}

// From word 4 on: a target id, a LUN id and, in groups of three, a name.
Refusal ParseUDevParameters(std::size_t group, LunNameRequests& requests) {
    VTCXLogMessage(kDebug, "ParseUDevParameters: iOption=%s", word(3).c_str());
    for (std::size_t at = 4; at <= word_count(); at += group) {
        LunNameRequest request = {0, 0, group == 3 ? word(at + 2) : ""};
        if (word(at).empty() || word(at + 1).empty())
            return refuse(kInputMissing, "Invalid/unsupported value!");
        if (auto bad = parse_target_number(word(at), request.target)) return bad;
        if (auto bad = ParseLunId(word(at + 1), request.lun)) return bad;
        if (auto bad = group == 3 ? check_lun_name(request.name) : Refusal()) return bad;
        VTCXLogMessage(kDebug, "ParseUDevParameters: Adding TID=%d LID=%d UDevLunName=%s", request.target,
                       request.lun, request.name.c_str());
        CreateUDevTargetLunList(requests, request);
    }
    return {};
}

Parsed parse_lun_names() {
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = parse_one_hba(word(2))) return *bad;
    const bool view = is_one_of(word(3), {"--info"}), set = is_one_of(word(3), {"--set"});
    if (!view && !set && !is_one_of(word(3), {"--del"}))
        return refuse_word(kOptionValueUnrecognized, word(3));
    if (view && word_count() == 3) return inspect({.port = DisplayLinuxUDevLunNamePerHBA});

    const std::size_t group = view ? 2 : 3;
    if (word_count() == 3 || (word_count() - 3) % group != 0)
        return refuse(kOptionValueUnrecognized, kUnrecognized);
    LunNameRequests requests;
    if (auto bad = ParseUDevParameters(group, requests)) return *bad;
    const auto handle = view  ? DisplayUDevPersistentLunName
                        : set ? SetUDevPersistentLunName
                              : DeleteUDevPersistentLunName;
    return choose({.port = [=](SDMDevice& port) { return handle(port, requests); }, .takes_model = view});
}

constexpr char TargetInfoUsage[] = R"(   -t [<all>]
                     - Displays the targets of all HBAs.
   -t <hba instance>|<hba wwpn>
                     - Displays the targets of one HBA.
   -t <hba instance>|<hba wwpn> <target wwpn>|<target portid>
                     - Displays one target.
)";

void DisplayTargetInfoUsage() {
    print_page(R"(Device List.
USAGE:
      tsxadm -t [<all>|<hba instance>|<hba wwpn>] 
      tsxadm -t <hba instance>|<hba wwpn> [<target wwpn>|<target portid>]

      Displays the targets that the HBAs have discovered, or one of them.
)");
}

constexpr char LunInfoUsage[] = R"(   -l <hba instance>|<hba wwpn>
                     - Displays the LUNs of all targets of an HBA.
   -l <hba instance>|<hba wwpn> <target wwpn>|<target portid>
                     - Displays the LUNs of one target.
   -l <hba instance>|<hba wwpn> <target wwpn>|<target portid> <lun id>
                     - Displays one LUN.
)";

void DisplayLunListInfoUsage() {
    print_page(R"(LUN list.
USAGE:
      tsxadm -l <hba instance>|<hba wwpn>
      tsxadm -l <hba instance>|<hba wwpn> <target wwpn>|<target portid>
      tsxadm -l <hba instance>|<hba wwpn> <target wwpn>|<target portid
             <lun id>

      Displays the LUNs of all targets of an HBA, those of one target, or one
      LUN.
)");
}

constexpr char PersistentDeviceNamingUsage[] = R"(   -pl <hba instance>|<hba wwpn> --info [<targetid> <lunid>]
                     - Displays the persistent names of LUNs.
   -pl <hba instance>|<hba wwpn> --del {<targetid> <lunid> <lunname>}
                     - Deletes persistent names of LUNs.
   -pl <hba instance>|<hba wwpn> --set {<targetid> <lunid> <lunname>}
                     - Gives a LUN a persistent name: 1 to 80 letters, digits
                       and the characters _ @ # %.
)";

void DisplayPersistentLunUDevUsage() {
    dkmoPrint(R"(Provides persistent device names for storage devices
USAGE:
      tsxadm -pl <hba instance>|<hba wwpn> --info [<targetid> <lunid>]
      tsxadm -pl <hba instance>|<hba wwpn> --del {<targetid> <lunid>
             <lunname>}
      tsxadm -pl <hba instance>|<hba wwpn> --set {<targetid> <lunid>
             <lunname>}

      A name has up to 80 letters, digits and the characters _ @ # %.
      One command sets or deletes several names. When one cannot be deleted, all
      stay.
)");
}

constexpr Gate kTargetList = {"ENABLE_TARGET_LIST", kOpen};
constexpr Command kCommands[] = {
    {.words = {"-t"},
     .gate = kTargetList,
     .parse = parse_targets,
     .page = {Topic::Targets, DisplayTargetInfoUsage}},
    {.words = {"-l"},
     .gate = kTargetList,
     .parse = parse_luns,
     .page = {Topic::Luns, DisplayLunListInfoUsage}},
    {.words = {"-pl"}, .parse = parse_lun_names, .page = {Topic::LunNames, DisplayPersistentLunUDevUsage}},
};
constexpr UsageLines kUsage[] = {
    {Listed::Targets, TargetInfoUsage, kTargetList.name},
    {Listed::Luns, LunInfoUsage, kTargetList.name},
    {Listed::LunNames, PersistentDeviceNamingUsage},
};

}  // namespace

const Subject kTargetCommands = {kCommands, kUsage};
