// -qos: quality of service of virtual ports and virtual fabrics.
#pragma once
#include "cli/arguments.h"
#include "fc/fabric/qos/commands.h"

// The words "--vf NUMBER --pri PRIORITY", as a request.
Refusal read_fabric_group(const std::string& vf, const std::string& number, const std::string& pri,
                          const std::string& level, std::vector<FabricPriority>& requests);
