// What the commands that change the driver's configuration have in common.
#pragma once
#include "core/driver/store_options.h"
#include "port/walk/told.h"

// A failover driver numbers targets and LUNs by itself. 1 when a port has one, 0 when none has;
// kPersistentDataReadFailed, and the user is told, on a host without ports.
int DetectFailOverConfigBySBMAllHBAs();
bool has_failover_driver(const SDMDevice& port);
int refuse_failover_driver();  // 0 when a change may go on; else the user is told

constexpr char kStoreUnreadable[] = "Unable to read persistent data from persistent storage!";
constexpr char kNothingBound[] =
    "Configuration aborted with this HBA (Instance %u). No persistent binding data found!";
std::string not_bound(const base::Wwn& target);  // the message

// The pattern takes the port's instance and port name, or the first of them. A success waits for a restart.
Told told_of(const SDMDevice& port, int status, const char* pattern);
