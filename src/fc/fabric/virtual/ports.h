// Creating, deleting and listing the virtual ports of a physical port. Each operation tells the user what
// came of it.
#pragma once
#include "fc/fabric/virtual/marks.h"
#include "fc/fabric/virtual/names.h"

int CreateVirtualPortHBA(SDMDevice& port, std::optional<u8> user_byte = {});  // without one: any free name

// The one that is named, or those that are marked.
int DeleteVirtualPortHBA(SDMDevice& port, const std::optional<base::Wwn>& name = {});
int ListVirtualPortsHBA(SDMDevice& port, const std::optional<base::Wwn>& name = {});

// The one that is named, or all.
int CmdLineDeleteVirtualPortHBA(SDMDevice& port, const std::optional<base::Wwn>& name);
int CmdLineListVirtualPortsHBA(SDMDevice& port, const std::optional<base::Wwn>& name);

int PrintVirtualPortInfo(const SDMDevice& port);
int XML_EmitVirtualPortInfo(const SDMDevice& port);  // a document, or a section of one

std::optional<VPORT_INFO> FindVPortByVPortID(const SDMDevice& port, u32 id);  // as the library knows it

// On the adapter alone, not in the lists. The first notes the id in the request.
VirtualCreateResult create_on_adapter(const SDMDevice& port, RemoteHBAVirtualPortInfo& request);
bool delete_on_adapter(const SDMDevice& port, u32 id);

std::string no_such_virtual_port(const base::Wwn& name, u32 instance);  // the message
int report_no_virtual_ports(const SDMDevice& port);
