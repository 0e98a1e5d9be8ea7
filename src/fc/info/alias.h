// The commands `-ha` and `-pa`: the alias of an adapter or of a port, told and set.
#pragma once
#include "port/info/aliases.h"

int DisplayAdapterAlias(const SDMDevice& port, Alias kind);

// A single blank takes the alias away. An adapter's alias is stored for each of its ports; the result is the
// number of ports for which that failed.
int UpdateAdapterAlias(const SDMDevice& port, const std::string& alias, Alias kind);
