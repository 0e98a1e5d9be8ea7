// What there is to know about a port and its board, on one page.
#pragma once
#include "core/board/device.h"

int PrintHBAGenInfos(SDMDevice& port);  // the page of `-i`. 0

int XML_EmitHBAGenInfo(SDMDevice& port);  // the same as an element. 0

// An older, shorter page that leaves out what belongs to the port alone.
int PrintHBAInformation(SDMDevice& port);
int XML_EmitHBAInformation(SDMDevice& port);
