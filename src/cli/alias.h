// -ha and -pa: names that the administrator gives to adapters and ports.
#pragma once
#include "cli/arguments.h"
#include "core/device.h"

Parsed parse_adapter_alias();
int adapter_alias(SDMDevice* port);
extern const char SetHBAAliasUsage[];
void DisplaySetHBAAliasUsage();

Parsed parse_port_alias();
int port_alias(SDMDevice* port);
extern const char SetHBAPortAliasUsage[];
void DisplaySetHBAPortAliasUsage();
