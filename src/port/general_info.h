// A port's general information: the page of `-i`.
#pragma once
#include "core/device.h"

int PrintHBAGenInfos(SDMDevice* port);  // 0

// The element, in an HBA element of its own if wanted; with the main header a whole document. 8 without a
// port.
int XML_EmitHBAGenInfo(SDMDevice* port, bool withMainHeader, bool withHBA);
