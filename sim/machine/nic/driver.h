// The network driver: a node for each interface, and the standard requests on ordinary sockets.
//
// In the call log and in fault records a request is "nic:0x89F1/10" (ioctl, then its command where it has
// one), "nic:open", or "nic:rom" for an instruction to the serial flash. The item is the register, address,
// sector or opcode. A fault's `status` is the driver's own result of a failed request, its `errno` fails one
// without; a fault on "nic:rom" makes the flash ignore the instruction.
#pragma once
#include "sim/machine/host/nodes.h"

namespace sim {

SystemResult open_network_node(const std::string& path);
SystemResult control_network_node(const std::string& path, unsigned long request, void* argument);
// False unless it is a request on a socket that names an interface of the machine.
bool control_socket(int descriptor, unsigned long request, void* argument, SystemResult& result);

}  // namespace sim
