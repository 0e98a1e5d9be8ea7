// Whether the host boots through an adapter. Such an adapter must not be reset: what is written to it takes
// effect at the next reboot.
#pragma once
#include "core/board/device.h"

// Through this port or another of its board, over FC or iSCSI.
bool IsConfigureToBootFromSAN(SDMDevice& port);  // by what could be read
bool may_boot_from_san(SDMDevice& port);         // also when something could not
bool GetFCBootConfigInfo(SDMDevice& port);       // this port's FC settings alone

// 0: the port does not boot over iSCSI; up to 4. `mode` stays when the status is not 0.
int GetiSCSIBootConfigInfo(const SDMDevice& port, u8& mode);
