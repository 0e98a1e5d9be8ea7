// The command `-i vpd`: the vital product data that a board carries, field by field.
#pragma once
#include "core/board/device.h"

// As text or as an XML document. 0; 161 damaged, 164 (as XML 160) not readable, 165 a chip
// without such data, which as XML has an empty element.
int GetHBAVPDData(SDMDevice& port);

// Text: 0, or the last failure; chips without such data are none. XML: the status of the last port.
int GetAllHBAsVPDData();

// The lines of the text, for any image.
std::vector<std::string> vpd_lines(base::Bytes image, bool hideVersions);

int XML_EmitHbaVPDInfo(const SDMDevice& port);  // the element alone
