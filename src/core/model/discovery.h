// Fills a port's record with its targets and LUNs, and with what the failover driver knows about them.
#pragma once
#include <optional>

#include "core/board/device.h"
#include "core/driver/binding.h"
#include "core/driver/failover.h"
#include "core/model/scsi.h"

// Targets. Each source adds those that the ones before it did not have. `by_port_name`: binds_by_port_name().
int RetrieveTargetSummaryForDevice(SDMDevice& port);                   // seen by the driver
int RetrievePortSummaryForDevice(SDMDevice& port, bool by_port_name);  // in the library's port database
int RetrieveTargetPersistForDevice(SDMDevice& port);  // stored by a driver that binds by port id
constexpr u32 kTargetsUnread = 1u << 25;              // DeviceStateFlags: the port database did not tell all
constexpr u16 kTargetOnlyStored = 0x20;               // TargetAgentFlags: of the last source alone

// LUNs. What LUN 0 told when its target was found is not asked for again.
struct LunZero {
    bool ready = false;
    std::optional<scsi::InquiryData> inquiry;
};
int RetrieveLunsForTarget(const SDMDevice& port, SDMTarget& target, LunZero known);

// The operating system's name of a LUN; empty when it has none.
std::string GetSingleTargetsOSMapping(const SDMDevice& port, const SDMTarget& target, u16 lun);

// Failover data: which LUNs are enabled, the targets' ids with the device names that follow from them, and
// which LUNs are reached through this port.
int RetrieveLunDataForTargets(SDMDevice& port);
int RetrieveTargetDataForTargets(SDMDevice& port, bool by_port_name);
int RetrievePathInfoForTargets(SDMDevice& port);

bool has_paths(const SDMTarget& target);  // configured and online
u32 query_paths(const SDMDevice& port, const SDMTarget& target, FOPATHSINFO& paths);
constexpr u8 kNoPathInformation = 0xFF;  // as a LUN's current path

// Makes targets whose beacon was left on flash it, as they do at each INQUIRY. The library's last status.
int CoreHandleTargetBeacon();
