// -qos: what its parser asks for is carried out or shown.
#pragma once
#include "fc/fabric/qos/settings.h"

struct FabricPriority {
    int fabric, priority;
};

int UpdateVirtualPorts(const SDMDevice& port, std::span<const UservPortQoSParameters> requests);
int UpdateVirtualFabrics(const SDMDevice& port, std::span<const FabricPriority> requests);

// The virtual ports of g_UserVPortOption; shares are shown kAsPercent or kAsRate.
int show_virtual_port_qos(const SDMDevice& port, i16 view);
int show_fabric_qos(const SDMDevice& port, std::optional<int> fabric);  // without one: all

// " [Priority] [High] [QoSSettingEnable]"; a share has a bar in a second line.
std::string GetVirtualPortStr(const QoSvPortEntry& port);
