// Fills a port's record with its targets and LUNs, and with what the failover driver knows about them.
#pragma once
#include <optional>

#include "core/device.h"
#include "core/scsi.h"

// Targets. Each source adds those that the ones before it did not have.
int RetrieveTargetSummaryForDevice(SDMDevice& port);                   // seen by the driver
int RetrievePortSummaryForDevice(SDMDevice& port, bool by_port_name);  // in the library's port database
int RetrieveTargetPersistForDevice(SDMDevice& port);                   // known only to the persistent store

// What LUN 0 told when its target was found. It is not asked for it again.
struct LunZero {
    bool ready = false;
    std::optional<scsi::InquiryData> inquiry;
};
int RetrieveLunsForTarget(const SDMDevice& port, SDMTarget& target, LunZero known = {});

// The operating system's name of a LUN; empty when it has none.
std::string GetSingleTargetsOSMapping(const SDMDevice& port, const SDMTarget& target, u16 lun);

// Failover data.
int RetrieveLunDataForTargets(SDMDevice& port);  // which LUNs are enabled
int RetrieveTargetDataForTargets(SDMDevice& port,
                                 bool by_port_name);  // target ids, and device names with them
int RetrievePathInfoForTargets(SDMDevice& port);      // which LUNs are reached through this port

int CoreHandleTargetBeacon();
