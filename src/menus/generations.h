// Which generations of adapters the host has; the menus offer their rows by it.
#pragma once
#include "core/board/device.h"

bool Detect2GbHBA();
bool Detect4GbHBA();
bool Detect8GbHBA();
bool Detect16GbHBA();  // and 32 Gb
inline bool DetectQoSSupportedDevice() { return Detect8GbHBA(); }

u16 GetAdapterOSInstance(const SDMDevice& port);
inline int ResyncAllAdaptersFlashVersion() {
    return 0;
}  // the versions are read with each build of the lists
