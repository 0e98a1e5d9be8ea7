// A change or a save that goes to all adapters: one walk, and one rule for its result.
#pragma once
#include <functional>

#include "core/board/device.h"

// The change was made, and is in force after the host's next start.
bool needs_reboot(int status);

// What became of one port. A bare status converts: 0 and those that need a reboot are done, all else has
// failed.
struct Outcome {
    enum Kind { kDone, kFailed, kPassedOver, kForOtherHardware };
    Outcome(int status);
    Outcome(Kind kind, int status) : kind(kind), status(status) {}
    Kind kind;
    int status;
};
// Not meant: a virtual port, another chip or model, the partner of a port that was served, nothing to do.
inline Outcome passed_over(int status = 0) { return {Outcome::kPassedOver, status}; }
// The file is not for this port: a failure only when no other port takes it.
inline Outcome for_other_hardware(int status) { return {Outcome::kForOtherHardware, status}; }

struct Tally {
    int done = 0, failed = 0, passed_over = 0, for_other_hardware = 0;
    bool reboot = false;  // a change is in force only after a restart of the host
    int last_failure = 0, last_misfit = 0, last_status = 0;

    void add(const Outcome& outcome);
    bool has_failed() const { return failed > 0 || (done == 0 && for_other_hardware > 0); }

    // No success hides a failure: `some_failed` where the command has such a status, else that of the last
    // port that failed. Without a failure 0; when every port was passed over, the status of the last one.
    int result(int some_failed = 0) const;
};

// Every port in list order; a physical one that told nothing about itself has failed. Most changes pass over
// virtual ports; one that does not has to look whether they have answered. A signal waits for the port at
// work, and no further one is begun.
using Change = std::function<Outcome(SDMDevice& port)>;
using TellUnanswered = std::function<void(const SDMDevice& port)>;
void print_unsupported(const SDMDevice& port);
Tally change_all_ports(const Change& change, const TellUnanswered& tell = print_unsupported);
// The same for what the ports of a board share in its flash: a silent one whose chip another one carries has
// not failed.
Tally change_all_flash(const Change& change, const TellUnanswered& tell = print_unsupported);
