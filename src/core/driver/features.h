// The FC driver's options as features; the calls are in hbacli/driver_features.h.
#pragma once
#include <optional>
#include <string>

#include "base/types.h"
#include "hbacli/driver_features.h"

// The module name of an adapter's driver; all its adapters share the options.
std::optional<std::string> driver_of(u32 handle);
