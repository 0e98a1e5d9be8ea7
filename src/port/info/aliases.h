// Names that the administrator gives to adapters and ports. They live in the host's alias file; the
// installation keeps a copy.
#pragma once
#include <string>

#include "core/board/device.h"

enum class Alias { Adapter, Port };  // an adapter's alias is shared by all its ports

std::string GetAdapterAlias(const SDMDevice& port, Alias kind);  // empty when there is none

// 0, or 251 (adapter) and 253 (port) when it could not be stored. A single blank takes an alias away.
int SetAdapterAlias(const SDMDevice& port, const std::string& alias, Alias kind);
