// The board's vital product data (VPD): part and serial number, versions of what its flash holds.
#pragma once
#include <string>
#include <vector>

#include "base/vpd.h"
#include "core/board/device.h"

// The whole image, with zeros behind it. The library's status.
u32 read_vpd(const SDMDevice& port, std::vector<u8>& image);

// The text of a keyword such as "SN" or "RM". 0; 1, 2 no start or end tag, 164 not readable or no such
// keyword.
int retrieveSpecificVpdField(const SDMDevice& port, std::string_view keyword, std::string& text);

std::string getVpdTagField(const base::VpdItem& item);  // as shown to users; "" for what is not text

// Checks of an image; 0 when it is sound.
int verifyVpdStartTag(base::Bytes image);  // 1
int verifyVpdEndTag(base::Bytes image);    // 2
int verifyVpdChecksum(base::Bytes image);  // 161 no end tag or checksum, 162 wrong checksum
