// -q: the speed that a port uses towards each of its targets.
#include "cli/arguments.h"
#include "cli/commands.h"
#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "fc/fabric/link_speed/set.h"
#include "port/info/port_display.h"
#include "port/targets/target_display.h"

namespace {

// This command has a refusal of its own for a VMware driver, before it looks for the port.
Operation for_link_speeds(std::function<int(SDMDevice&)> for_port, std::function<int()> for_all) {
    return {.run = [=, named = typed.port] {
        if (DetectLinuxVmWareDriver())
            return report(kPlatformUnsupported, "Option is unsupported with current OS platform!");
        if (!named) return for_all();
        SDMDevice* port = find_port(*named);
        return port ? for_port(*port) : report_no_such_port();
    }};
}

// Without a target: all of them.
Parsed choose_view(std::optional<base::Wwn> target) {
    const bool by_number = typed.port && std::holds_alternative<u32>(*typed.port);
    auto show = [=](SDMDevice& port) {
        if (by_number && has_no_link_speeds(port)) return report_unsupported_feature(port);
        return target ? DisplaySpecificTargetInfo(port, *target, TargetForm::LinkSpeed)
                      : display_targets(port, TargetForm::LinkSpeed);
    };
    return inspect(for_link_speeds(show, [] { return DisplayAllHBATargetInfo(TargetForm::LinkSpeed); }));
}

Parsed choose_change(const LinkSpeeds& speeds, int (*change)(const SDMDevice&, const LinkSpeeds&)) {
    auto for_port = [=](SDMDevice& port) {
        if (!port.HasAnswered) return report_unsupported_option(port);
        if (has_no_link_speeds(port)) return report_unsupported_feature(port);
        return isVirtualPortHBA(port) ? report_virtual_port(port) : change(port, speeds);
    };
    return choose(for_link_speeds(for_port, [=] { return SetFCTargetLinkSpeedAllTargetsAllHBAs(speeds); }));
}

// A target that is named twice keeps its first speed.
Refusal AddTargetToTargetCmdList(const SpeedFor& who, const std::string& speed, LinkSpeeds& speeds) {
    VTCXLogMessage(kDebug, "AddTargetToTargetCmdList: enter...");
    VTCXLogMessage(kDebug, "AddTargetToTargetCmdList: Set Link Speed Mode");
    const std::optional<u32> code = parse_link_speed(speed);
    if (!code) return refuse_word(kOptionUnrecognized, speed);
    if (speeds.emplace(who, *code).second)
        VTCXLogMessage(kDebug, "AddTargetToTargetCmdList: Calling AddTargetToBeaconTargetList with WWPN %s",
                       base::to_text(who.target).c_str());
    return {};
}

Parsed parse_speeds_of_targets() {
    LinkSpeeds speeds;
    base::Wwn target;
    if (word_count() == 4)
        if (auto bad = RetrieveTargetWWPN(word(3), target)) return *bad;
    if (typed.all_adapters) return refuse(kHbaNotGiven, kNameOneAdapter);
    auto read = [&](const std::string& name, const std::string& speed) -> Refusal {
        if (RetrieveTargetWWPN(name, target)) return refuse_word(kOptionUnrecognized, speed);  // not the name
        return AddTargetToTargetCmdList({target}, speed, speeds);
    };
    if (auto bad = read_pairs(3, read)) return *bad;
    return choose_change(speeds, SetFCTargetLinkSpeedSelectedTargets);
}

Parsed parse_link_speed_command() {
    if (word_count() < 2) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (auto bad = ParseHBAId(word(2))) return *bad;
    const bool every_target = is_one_of(word(3), {"-targets", "-t"});
    if (word_count() == 2 || (word_count() == 3 && every_target)) return choose_view({});
    if (word_count() == 3) {
        base::Wwn target;
        if (auto bad = RetrieveTargetWWPN(word(3), target)) return *bad;
        return typed.all_adapters ? refuse_word(kOptionUnrecognized, word(3)) : choose_view(target);
    }
    if (word_count() % 2) return refuse_missing_input();
    if (word_count() > 4 || !every_target) return parse_speeds_of_targets();
    LinkSpeeds speeds;
    if (auto bad = AddTargetToTargetCmdList(kEveryOtherTarget, word(4), speeds)) return *bad;
    return choose_change(speeds, SetFCTargetLinkSpeedAllTargets);
}

constexpr char TargetLinkSpeedUsage[] = R"(   -q <hba instance>|<hba wwpn>|<all> [-t|-targets]
                     - Displays the link speed (adDMA) of all targets.
   -q <hba instance>|<hba wwpn> <target wwpn>
                     - Displays the link speed of one target.
   -q <hba instance>|<hba wwpn>|<all> ) -t|-targets <addma speed>
                     - Sets the link speed of all targets.
   -q <hba instance>|<hba wwpn> {<target wwpn> <addma speed>}
                     - Sets the link speed of the given targets.
)";

constexpr char TargetLinkSpeedUsage2[] =
    R"(   <addma speed>     - 1, 2, 4, 8, 10, 16 or 32 (Gbps), as far as the HBA goes.
                       Link speed settings are not supported with 2Gb or Dasken
                       HBAs.
)";

void DisplayTargetLinkSpeedUsage() {
    print_page(R"(adDMA (Adaptive Data Delivery Factor) Settings
USAGE:
      tsxadm -q <hba instance>|<hba wwpn>|<all> [-t|-targets|]
      tsxadm -q <hba no>|<hba wwpn> <target wwpn>
      tsxadm -q <hba instance>|<hba wwpn>|<all> -t|-targets <addma speed>
      tsxadm -q <hba instance>|<hba wwpn> {<target wwpn> <addma speed>}

      The forms with a speed (1, 2, 4, 8, 10, 16 or 32 Gbps) set it, the others
      display it. <hba no> is the HBA instance.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-q"},
     .gate = {"ENABLE_TARGET_LINK_SPEED", kLinkSpeedPolicy},
     .parse = parse_link_speed_command,
     .page = {Topic::LinkSpeed, DisplayTargetLinkSpeedUsage}},
};

constexpr UsageLines kUsage[] = {
    {Listed::LinkSpeed, TargetLinkSpeedUsage, "ENABLE_TARGET_LINK_SPEED"},
    {Listed::LinkSpeedTable, TargetLinkSpeedUsage2, "ENABLE_TARGET_LINK_SPEED"},
};

}  // namespace

const Subject kLinkSpeedCommands = {kCommands, kUsage};
