/*
 * Sets the link speed that a port uses towards its targets, for named targets, for all targets of
 * a port, or for all ports, and shows the speeds. Speeds travel as codes whose hex digits read as
 * the decimal gigabits. Each setting goes through set_targets: set_speeds picks a code for each
 * target, applies it on the adapter and saves the successes together, then the statuses are merged
 * into one outcome. Ports that cannot take a speed are turned away before that.
 */
#include "fc/fabric/link_speed/set.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/model/scsi.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/prefs.h"
#include "core/runtime/prompt.h"
#include "core/runtime/settings.h"
#include "core/runtime/writing.h"
#include "port/targets/target_display.h"
#include "port/walk/told.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

// The hex digits are the gigabits: 0x16 is 16 Gbps, not 22. parse_link_speed and gigabits_of both
// rely on this.
constexpr u32 kSpeedCodes[] = {0x1, 0x2, 0x3, 0x4, 0x8, 0x10, 0x16, 0x32};

// Codes compare in the same order as their gigabits, so the limit can be tested on the codes. With
// a fastest of 0x16, 0x8 is taken and 0x32 is not; 0x10 also needs the chip's own flag, however
// fast the chip is.
bool takes(const SDMDevice& port, u32 code) {
    return code <= chip_of(port).fabric.fastest && (code != 0x10 || chip_of(port).fabric.takes_10_gb);
}

// An empty result means that the port may be set. A fastest speed of 0 marks a chip without this
// option.
std::optional<Told> refusal_of(const SDMDevice& port) {
    if (isVirtualPortHBA(port)) return ignored_virtual_port(port);
    if (has_no_link_speeds(port)) return Told{passed_over(kHbaFeatureUnsupported), unsupported_feature(port)};
    if (chip_of(port).fabric.fastest > 0) return std::nullopt;
    return Told{
        passed_over(kLinkSpeedUnsupported),
        about(port, "Target link speed (adDMA) option is unsupported with current HBA (Instance %d - %s)!")};
}

// 0, kLinkSpeedInvalid or kLinkSpeedSetFailed.
int SetFCTargetADDMA(const SDMDevice& port, const SDMTarget& target, u32 code) {
    VTCXLogMessage(kDebug, "SetFCTargetADDMA: Enter with adDMA=0x%x", code);
    if (!takes(port, code)) return kLinkSpeedInvalid;
    DESTINATIONADDRESS address = scsi::address_of(target.port());
    const u32 status = SDSetTargetIDMALinkSpeed(port.DeviceHandle, 0, 1, &address, code);
    VTCXLogMessage(kDebug, "SetFCTargetADDMA: SDSetTargetIDMALinkSpeed returned 0x%x (%s)", status,
                   SDGetErrorString(status));
    return status == SDM_OK ? kSuccess : kLinkSpeedSetFailed;
}

// Holds a reference into the port's target list, so it must not outlive that list.
struct SetTarget {
    const SDMTarget& target;
    u32 code;
    int status;
};

// On the adapter, then all at once in the alias files, which may hold thousands. The last one may be
// kLinkSpeedInvalid: then no later one is tried.
std::vector<SetTarget> set_speeds(const SDMDevice& port, const LinkSpeeds& speeds) {
    const CoreLockGuard lock;
    std::vector<SetTarget> targets;
    base::PreferenceValues saved;
    for (const auto& target : *port.Targets) {
        const std::optional<u32> code = wanted_speed(speeds, port, *target);
        if (!code) continue;
        const int status = SetFCTargetADDMA(port, *target, *code);
        targets.push_back({*target, *code, status});
        // The code is saved as a decimal number: 16 Gbps, code 0x16, becomes "22". Whatever reads
        // the value back must not take it for gigabits.
        if (status == kSuccess) saved[CoreBuildadDMAKey(port.port(), target->port())] = std::to_string(*code);
        if (status == kLinkSpeedInvalid) break;
    }
    // Nothing is written when no target was set. Otherwise one write covers all successes, so when
    // it fails each of them becomes kLinkSpeedSaveFailed, although the adapter has taken the
    // speed. Targets that had failed before keep their status.
    if (saved.empty() || set_host_properties(saved) == 0) return targets;
    VTCXLogMessage(kError, "SetFCTargetADDMA: Unable to save adDMA value to config file!");
    for (SetTarget& target : targets)
        if (target.status == kSuccess) target.status = kLinkSpeedSaveFailed;
    return targets;
}

void say(const SDMDevice& port, const SetTarget& set) {
    const auto& [target, code, status] = set;
    const u32 speed = gigabits_of(code), instance = port.DeviceNumber;
    const std::string name = base::to_text(target.port());
    if (status == kLinkSpeedInvalid)
        print_unless_xml(
            base::format("Unsupported adDMA setting (%d Gbps) for all target(s) on this HBA (Instance %u)!",
                         speed, instance));
    else if (status == kLinkSpeedSetFailed)
        print_unless_xml(
            base::format("Failed to apply new adDMA setting (%d Gbps) to target %s (HBA instance %d)!", speed,
                         name.c_str(), instance));
    else
        print_unless_xml(base::format(
            "New adDMA setting (%d Gbps) has been applied to target %s (HBA instance %u)%s", speed,
            name.c_str(), instance,
            status == kLinkSpeedSaveFailed ? ". Warning: Configuration will be lost upon reboot since data "
                                             "was not succesfully written to config file!"
                                           : ""));
}

// Text has a line for each target and no more words; XML has only the outcome. Nothing when no target is
// meant.
std::optional<Told> set_targets(const SDMDevice& port, const LinkSpeeds& speeds) {
    const WritingAdapter writing;
    std::optional<Told> told;
    for (const SetTarget& set : set_speeds(port, speeds)) {
        const int status = set.status;
        say(port, set);
        // From here on the result is not empty, which tells the callers that at least one target
        // was meant, even if setting it failed.
        if (!told) told.emplace();
        if (status == kLinkSpeedSaveFailed) {
            // A failed save never hides an earlier error, and under XML it does not change the
            // outcome at all. In text, success followed by a failed setting gives
            // kLinkSpeedSetFailed, and a failed save after that leaves it so.
            if (!command.xml() && told->status() == kSuccess) told = Told{status};
        } else if (status != kSuccess) {
            const std::string why = base::format(
                "Unable to apply new adDMA setting (%d Gbps) to all targets on this HBA (Instance %u)!",
                gigabits_of(set.code), port.DeviceNumber);
            // The last failure wins. XML gets kLinkSpeedSetFailed even for an invalid speed, with
            // the reason as text; plain text keeps the exact status, as say has already printed
            // the line.
            told = command.xml() ? Told{kLinkSpeedSetFailed, why} : Told{status};
        }
    }
    return told;
}

Told set_all_targets(const SDMDevice& port, const LinkSpeeds& speeds) {
    if (auto refusal = refusal_of(port)) return *refusal;
    if (port.Targets->empty())
        return {passed_over(kHbaNotFound),
                about(port, "No fabric attached devices on selected HBA (Instance %u)!")};
    // Targets for which no speed was given are no error here: with none meant, the outcome is a
    // default Told.
    return set_targets(port, speeds).value_or(Told{});
}

}  // namespace

// The text must match exactly: "16" gives 0x16, while "016", "0x16" and "5" give nothing.
std::optional<u32> parse_link_speed(const std::string& gigabits) {
    for (u32 code : kSpeedCodes)
        if (gigabits == base::format("%x", code)) return code;
    return std::nullopt;
}

// 0x32 is 50, so 50 / 16 * 10 + 50 % 16 = 30 + 2 = 32. A code not in the table gives 0.
u32 gigabits_of(u32 code) { return std::ranges::count(kSpeedCodes, code) ? code / 16 * 10 + code % 16 : 0; }

bool has_no_link_speeds(const SDMDevice& port) { return isR7VHBA(port) || isBreskaHBA(port); }

std::optional<u32> wanted_speed(const LinkSpeeds& speeds, const SDMDevice& port, const SDMTarget& target) {
    // The most specific entry wins: first this target on this port, then this target on whichever
    // port, then the entry for all others.
    for (const SpeedFor& one : {SpeedFor{target.port(), port.port()}, {target.port()}, kEveryOtherTarget})
        if (const auto found = speeds.find(one); found != speeds.end()) return found->second;
    return std::nullopt;
}

int SetFCTargetLinkSpeedSelectedTargets(const SDMDevice& port, const LinkSpeeds& speeds) {
    if (auto refusal = refusal_of(port)) return report(*refusal);
    LinkSpeeds named = speeds;
    // Without this, wanted_speed would fall back to the general entry and also set targets that
    // were not named.
    named.erase(kEveryOtherTarget);
    std::string missing;
    for (const auto& [one, code] : named)
        if (!port.Targets->find(one.target)) missing += " " + base::to_text(one.target);
    const std::optional<Told> told = set_targets(port, named);
    if (!told)
        return report(
            kLinkSpeedTargetMissing,
            about(port,
                  "Configuration aborted. Unable to find specified target(s) on this HBA (Instance %u)!"));
    if (missing.empty()) return tell(*told);
    // One missing target decides the status, even when the others were set; the text then joins
    // their outcome with the names not found.
    return report(kLinkSpeedTargetMissing,
                  (told->text.empty() ? "" : told->text + " ") +
                      base::format("Unable to find specified target(s)%s on this HBA (Instance %u)!",
                                   missing.c_str(), port.DeviceNumber));
}

int SetFCTargetLinkSpeedAllTargets(const SDMDevice& port, const LinkSpeeds& speeds) {
    const XmlDocument document;
    const XmlPort element(&port);
    return tell(set_all_targets(port, speeds));
}

int SetFCTargetLinkSpeedAllTargetsAllHBAs(const LinkSpeeds& speeds) {
    if (GetMyDeviceList().empty()) return report_no_adapters();
    const PortBlocks document;
    int last_status = kSuccess;  // of the ports that were meant
    const Tally tally = change_all_ports([&](const SDMDevice& port) {
        // These ports are sorted out before set_all_targets, so they leave last_status alone. When
        // the last port that was meant had failed, a port passed over carries that error on;
        // otherwise it carries kHbaFeatureUnsupported.
        if (isVirtualPortHBA(port) || isFCOeHBA(port) || has_no_link_speeds(port)) {
            report_in_place({kHbaFeatureUnsupported, unsupported_feature(port)});
            return passed_over(last_status ? last_status : kHbaFeatureUnsupported);
        }
        // The targets are set while the arguments are evaluated, thus before the outcome is added
        // to the document.
        const Outcome outcome = document.add(&port, set_all_targets(port, speeds));
        last_status = outcome.status;
        return outcome;
    });
    const int status = tally.result(tally.done ? kLinkSpeedSetFailed : 0);
    if (command.xml())
        report_in_place(
            {status,
             base::format(
                 "Failed to apply new adDMA setting to all available targets (%d of %zu HBA completed)!",
                 tally.done, GetMyDeviceList().size()),
             tally.done > 0});
    return status;
}

int DisplayAllFCTargetLinkSpeedsAllHBAs() {
    const XmlDocument document;
    int status = kSuccess;
    for (const auto& port : GetMyDeviceList()) {
        status = command.xml() ? XML_EmitDeviceTargetInfo(*port, TargetForm::LinkSpeed)
                               : PrintTargetInformation(*port, TargetForm::LinkSpeed);
        // The pause is for the text menu only; under XML it would wait in the middle of the
        // document.
        if (command.bMenu && !command.xml()) press_enter_to_continue();
    }
    if (status && command.xml()) report_no_adapters();
    return status;
}
