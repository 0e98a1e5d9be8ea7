// -ha and -pa: names that the administrator gives to adapters and ports.
#pragma once
#include "cli/arguments.h"

// The new alias becomes command.FileName.
Parsed parse_adapter_alias();
extern const char SetHBAAliasUsage[];
void DisplaySetHBAAliasUsage();

Parsed parse_port_alias();
extern const char SetHBAPortAliasUsage[];
void DisplaySetHBAPortAliasUsage();
