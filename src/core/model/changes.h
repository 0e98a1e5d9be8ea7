// What changes on the adapters by itself: events that the driver has queued, links, the paths of LUNs. The
// handlers keep the ports' PolledStatus in step and tell the management hosts.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "core/board/device.h"
#include "hbacli/events.h"

constexpr int kRebuildWanted = -2;  // of the handlers

// Takes the events that a port has queued into a status word of its, and tells the management hosts what is
// new. True when the host's configuration is no longer what the model has.
using EventNames = std::vector<const char*>;
struct EventReader {
    u32& status;                                        // DeviceStatus, or PolledStatus
    const char* caller;                                 // in the log,
    std::string port;                                   // and what it calls the port there
    std::function<void(u32 status)> failed;             // of the library, which did not answer
    std::function<void(const EventNames& names)> show;  // in their order; at least one
    bool forgets_diagnosis = false;                     // once a D_Port test has been told
};
bool follow_events(SDMDevice& port, const EventReader& reader);

// When the next look at the adapters is due, and the beacons of targets between two looks.
class PollClock {
  public:
    bool beacons_due() const;
    bool poll_due() const;
    void polled();

  private:
    u64 seconds_since_poll() const;
    std::optional<u64> last_poll_us_;
};
