// The failover driver's target and LUN tables, and what their bits mean.
#pragma once
#include "base/types.h"
#include "hbacli/failover_tables.h"

// Bits of a target's MultipathControl, and of a LUN's flag byte.
constexpr u8 kNotConfigured = 0x40, kPathsByPortName = 0x10;  // the latter: it has several node names
constexpr u8 kLunEnabled = 0x80, kLunPreferred = 0x40;        // preferred: on this path
