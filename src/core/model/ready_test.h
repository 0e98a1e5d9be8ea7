// Whether a target, and then each of its LUNs, can be asked for more: TEST UNIT READY, repeated as the
// answers demand it.
#pragma once
#include "core/model/scsi.h"

struct ReadyAnswer {
    bool ready = false;
    bool passive = false;  // a LUN that exists but does no work on this path
    bool good = false;     // the LUN that was asked first answered without any sense data
};

// A target is ready when any of its LUNs shows that it is there; `lun` is where to begin.
ReadyAnswer CheckTargetReady(const scsi::Lun& lun);
ReadyAnswer CheckLunReady(const scsi::Lun& lun);
