// What a port boots from: the changes of `-e`. Each is one write of its NVRAM, and tells whether the host
// must be restarted.
#pragma once
#include "core/runtime/parameters.h"
#include "fc/persist/boot/requests.h"

int SetAdapterBootDevices(SDMDevice& port, const BootDeviceList& requests);  // sets and clears slots
int SetAutoBootDevices(SDMDevice& port);  // the BIOS takes the first device that it finds

// Selectable boot and the fabric-assigned boot LUN, as values of hba_parameters().
int SetSelectableBootOption(SDMDevice& port, const UserParameters& given);

std::string unsupported_adapter(const SDMDevice& port);  // the messages that the displays share
std::string parameters_unreadable(const SDMDevice& port);
