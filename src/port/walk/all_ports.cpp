#include "port/walk/all_ports.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/writing.h"
#include "report/report.h"

bool needs_reboot(int status) {
    return status == kSuccessRebootRequired || status == kActivatedRebootRequired;
}

Outcome::Outcome(int status)
    : Outcome(status == kSuccess || needs_reboot(status) ? kDone : kFailed, status) {}

void Tally::add(const Outcome& outcome) {
    last_status = outcome.status;
    switch (outcome.kind) {
        case Outcome::kDone:
            done++;
            reboot |= needs_reboot(outcome.status);
            break;
        case Outcome::kFailed:
            failed++;
            last_failure = outcome.status;
            break;
        case Outcome::kPassedOver:
            passed_over++;
            break;
        case Outcome::kForOtherHardware:
            for_other_hardware++;
            last_misfit = outcome.status;
            break;
    }
}

int Tally::result(int some_failed) const {
    if (!has_failed()) return done > 0 ? kSuccess : last_status;
    if (some_failed) return some_failed;
    return failed > 0 ? last_failure : last_misfit;
}

void print_unsupported(const SDMDevice& port) { print_unless_xml(unsupported_option(port)); }

static Tally walk(const Change& change, const TellUnanswered& tell, bool of_flash) {
    Tally tally;
    for (const auto& port : GetMyDeviceList()) {
        WritingAdapter writing;
        const bool is_asked = port->HasAnswered || isVirtualPortHBA(*port);
        if (!is_asked && of_flash && &FindSDMDeviceToUpdateFlash(*port) != port.get()) continue;
        if (!is_asked) tell(*port);
        tally.add(is_asked ? change(*port) : Outcome(kHbaNotSupported));
    }
    return tally;
}

Tally change_all_ports(const Change& change, const TellUnanswered& tell) { return walk(change, tell, false); }
Tally change_all_flash(const Change& change, const TellUnanswered& tell) { return walk(change, tell, true); }
