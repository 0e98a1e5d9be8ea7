// The link error counters of a port and of its targets: as they are, or since a baseline.
#pragma once
#include <map>

#include "core/board/device.h"
#include "port/worker/chain.h"

struct LinkStatusEntry {
    enum LinkStatus : i32 { kPortNotRead = -1, kNotRead = -11, kHasErrors = -12, kAbsent = -16 };
    i32 iLinkStatus;  // 0, or one of these; the first is the port's, the others a target's
    char acLinkStatusMessage[64];
    u32 iLoopID;
    u8 acPortID[3], acNodeWWN[8], acPortWWN[8];
    char acDevType[17];  // "Port" in the first entry
    // An FCoE port counts virtual link failures as loss of sync, symbol errors as primitive sequence errors
    // and frame check errors as invalid CRC.
    struct Counters {
        u32 ControllerErrorCount, DeviceErrorCount, IOCount, MegabyteCount, LipResetCount, InterruptCount,
            LinkFailureCount, LossOfSyncCount, LossOfSignalCount, PrimitiveSeqProtocolErrorCount,
            InvalidTransmissionWordCount, InvalidCRCCount;
    } counters;
    i32 iStatus;  // 0; of a target: -1 errors or not read, 50 not present
    char acStatusDetail[256];
    char acTimeStamp[72], acLogTime[56];
    LinkStatusEntry* pNext;

    bool is_read() const { return iLinkStatus != kPortNotRead && iLinkStatus != kNotRead; }
};
static_assert(offsetof(LinkStatusEntry, counters) == 108 && offsetof(LinkStatusEntry, pNext) == 544);

using LinkStatusList = Chain<LinkStatusEntry, &LinkStatusEntry::pNext>;  // the port, then its targets

// What a monitor keeps from one sample to the next.
struct LinkSampling {
    bool first = true;             // the next sample takes the baselines
    bool reset = false;            // all samples count from them
    bool refresh_current = false;  // the next one does
    bool refresh_total = false;    // the next one does not, and takes them

    using Identity = std::tuple<base::Wwn, base::Wwn, base::PortId>;
    std::map<Identity, LinkStatusEntry::Counters> baselines = {};
};

LinkStatusList GetLinkStatus(const SDMDevice& port, LinkSampling& sampling);
LinkStatusList GetFCoELinkStatus(const SDMDevice& port, LinkSampling& sampling);

// The port and the targets that answer, with all counters 0.
LinkStatusList ResetCurrentLinkStatus(const SDMDevice& port);

// Of the port's record, and of early chips themselves. The library's status.
u32 ResetLinkStatus(SDMDevice& port);
