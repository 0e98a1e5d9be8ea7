// The iSCSI driver's nodes. Faults: `open` and `mknod` with a path as region, and the requests (port.h).
#pragma once
#include "sim/machine/host/nodes.h"

namespace sim {

SystemResult open_iscsi_node(const std::string& path);
SystemResult control_iscsi_node(const std::string& path, unsigned long request, void* argument);

}  // namespace sim
