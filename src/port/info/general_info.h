// What there is to know about a port and its board, on one page.
#pragma once
#include "core/board/device.h"

int PrintHBAGenInfos(SDMDevice& port);  // the page of `-i`. 0

// The same as an element; xml_open_section() tells of the frame. 0
int XML_EmitHBAGenInfo(SDMDevice& port, bool withMainHeader, bool withHBA);

// An older, shorter page that leaves out what belongs to the port alone.
int PrintHBAInformation(SDMDevice& port);
int XML_EmitHBAInformation(SDMDevice& port, bool withMainHeader, bool withHBA);
