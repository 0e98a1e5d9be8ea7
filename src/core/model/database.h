// Builds the list of core/board/device.h: a record for each port that the FC library opens, with its
// properties, NVRAM images, targets and LUNs.
#pragma once
#include <vector>

#include "base/names.h"
#include "base/types.h"

int CoreInitialize();         // the core's settings, and an empty list. 0
int CoreUninitialize();       // an empty list again. 0
int CoreInitializeDevices();  // adds to the list, which the caller has emptied. 0
void RemoveAllDevicesFromDeviceList();

// Which links the hosts know to be down. Without it, each rebuild would make a change of an unplugged port.
class KnownLinks {
  public:
    KnownLinks();            // of the list as it is
    void give_back() const;  // to the list that has been built anew

  private:
    struct Link {
        u32 instance;
        base::Wwn port;
        u32 status;
    };
    std::vector<Link> links_;
};

// Builds it anew after a change and tells management hosts of it. Each port keeps its link-down state. 0
//
// The port list (core/model/ports.h) keeps the old records, with closed handles: a command that goes on with
// it calls BuildVTCXDevices() first.
int CoreReinitializeDevices(int event);
