// What a port boots from: `-e ... view`.
#pragma once
#include "port/nvram/boot_settings.h"

// Whole reports, text or XML. That of all ports returns the status of its last read.
int ViewSingleAdapterBootDevices(SDMDevice& port);
int ViewAllAdaptersAllBootDevices();

// Sections of an open document, without the port's element.
void XML_PrintBootDeviceInfo(const HBAParameters& settings);
void XML_PrintBootDeviceUnsupport();

inline constexpr const char* kBootSlotNames[] = {"Primary", "Alternate 1", "Alternate 2", "Alternate 3"};
