// What changes on the adapters by itself: events that the driver has queued, links, the paths of LUNs. The
// handlers keep the core records' status words in step and tell the management hosts.
#pragma once
#include <optional>
#include <vector>

#include "core/board/device.h"
#include "hbacli/events.h"

constexpr int kRebuildWanted = -2;  // of the handlers

// Bits of SDMDevice::DeviceStatus beside kLinkDown and kLinkDownNotified.
constexpr u32 kDportDiagnosis = 0x200, kLinkIsUpInAlarm = 0x8000;

struct PortEvents {
    u32 status = 0;                  // of the library
    bool cut = false;                // there were more than it hands over
    std::vector<const char*> names;  // in their order
    u32 bits = 0;                    // what they mean for the status word
    bool changed = false;            // the host's configuration is no longer what the model has
};
PortEvents read_events(const SDMDevice& port);  // empties the port's queue

// Stores such bits in the record; false when they say nothing new.
bool note_events(SDMDevice& port, u32 bits);
u32 alarm_word(const SDMDevice& port);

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
