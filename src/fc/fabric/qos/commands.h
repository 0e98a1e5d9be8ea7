// -qos: what its parser asks for is carried out or shown.
#pragma once
#include "fc/fabric/qos/settings.h"

struct FabricPriority {
    int fabric, priority;
};

int UpdateVirtualPorts(std::span<const UservPortQoSParameters> requests);  // of whichever ports
int UpdateVirtualFabrics(const SDMDevice& port, std::span<const FabricPriority> requests);

// The one that is named, or all. Shares are shown kAsPercent or kAsRate.
int show_virtual_port_qos(const SDMDevice& port, const std::optional<base::Wwn>& name, i16 view);
int show_fabric_qos(const SDMDevice& port, std::optional<int> fabric);

// " [Priority] [High] [QoSSettingEnable]"; a share has a bar in a second line.
std::string GetVirtualPortStr(const QoSvPortEntry& port);
