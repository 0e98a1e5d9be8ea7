// Quality of service of virtual ports: a priority, or a share of the physical port's bandwidth in percent.
// All virtual ports of a physical port have the same type.
#pragma once
#include "core/adapters.h"

constexpr u16 kVirtualPortsWithQoS = 15;  // ids 0 to 14

// For the build of the lists.
bool DetectQoSTypeInconsistenciesPerHBA(const SDMDevice* port);  // its virtual ports have different types
int AddjustVirtualPortsQoS(
    const SDMDevice* port);  // lowers shares that exceed 100 percent together; 0, 8 no port

float PercentageToSpeed(int percent, u32 port_speed);  // Gb/s

// The model is built when first used. Whoever empties or rebuilds the adapter list frees it.
void FreeQoSList();
