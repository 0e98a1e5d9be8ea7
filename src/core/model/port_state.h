// How a port is doing, in numbers and in words.
#pragma once
#include "core/board/device.h"

// The port's state, asked from the library: 1 up; 2, 3 down. Keeps the flags in DeviceStatus in step, from
// which the words come.
int GetHBADevicePortStatus(SDMDevice& port);

// Brings the notification bits up to date that tell why a link is down. One that is up only loses them.
void update_link_reasons(u32& notification, const DEVICEPORTPROPERTY& link);
constexpr u32 kDportDiagnosis = 0x200;  // one of them

// "Online", "Link Down", "SFP not installed" ...
std::string GetAdapterStatus(SDMDevice& port);        // asks the library first
std::string adapter_status_as_read(SDMDevice& port);  // by the port property that the record holds

u16 GetVirtualPortID(const SDMDevice& port);           // of a virtual port
base::Mac GetDeviceMacAddress(const SDMDevice& port);  // ENode address of a converged adapter's FC function
