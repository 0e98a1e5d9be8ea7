// What a port's transceiver tells about itself.
#pragma once
#include <string>

#include "core/board/device.h"

// Without `withHeader` they are sections of a document that the caller has begun, each with its status block.
// Without `in_element` the port's element is the caller's, too.
int DisplayDMIGenHBA(SDMDevice& port, bool withHeader = true, bool in_element = true);
int DisplayDMIDetailsHBA(SDMDevice& port, bool withHeader = true);

// The status of the last physical port.
int DisplayDMIGenAllHBAs();
int DisplayDMIDetailsAllHBAs();

// The same pages for 512 bytes that were saved in a file. One that cannot be read gives its status alone.
int display_saved_transceiver(SDMDevice& port, const std::string& file, bool details);
