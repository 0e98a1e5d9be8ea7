// Creating, deleting and listing the virtual ports of a physical port. Which ones, g_UserVPortOption says.
// Each operation tells the user what came of it.
#pragma once
#include "fc/fabric/virtual/marks.h"
#include "fc/fabric/virtual/names.h"

int CreateVirtualPortHBA(SDMDevice& port);

// Where the option says "all", those that are marked.
int DeleteVirtualPortHBA(SDMDevice& port);
int ListVirtualPortsHBA(SDMDevice& port);

// These mark them first.
int CmdLineDeleteVirtualPortHBA(SDMDevice& port);
int CmdLineListVirtualPortsHBA(SDMDevice& port);

int PrintVirtualPortInfo(const AdapterEntry& entry);
int XML_EmitVirtualPortInfo(const AdapterEntry& entry);  // a document, or a section of one

std::optional<VPORT_INFO> FindVPortByVPortID(const SDMDevice& port, u32 id);  // as the library knows it

std::string no_such_virtual_port(const base::Wwn& name, u32 instance);  // the message
int report_no_virtual_ports(const SDMDevice& port);
