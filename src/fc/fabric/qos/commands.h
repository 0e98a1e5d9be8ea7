// -qos: the requests that its parser collects, and what it shows.
#pragma once
#include "core/runtime/per_command.h"
#include "fc/fabric/qos/settings.h"

struct FabricPriority {
    int fabric, priority;
};
extern PerCommand<std::vector<UservPortQoSParameters>> g_ParsingvPortList;
extern PerCommand<std::vector<FabricPriority>> g_ParsingVSANList;

// They empty their list. The status of the last request that failed.
int UpdateVirtualPorts(const SDMDevice& port);
int UpdateVirtualFabrics(const SDMDevice& port);

// The virtual ports of g_UserVPortOption; shares are shown kAsPercent or kAsRate.
int show_virtual_port_qos(const SDMDevice& port, i16 view);
int show_fabric_qos(const SDMDevice& port, std::optional<int> fabric);  // without one: all

// " [Priority] [High] [QoSSettingEnable]"; a share has a bar in a second line.
std::string GetVirtualPortStr(const QoSvPortEntry& port);
