// Questions to the fabric's name server, through an open adapter of the HBA API library.
#pragma once
#include "port/fabric/ct.h"

// The accepted answer; the core log says why there is none.
std::optional<ct::Answer> GetPortIDFromPortName(u32 handle, const base::Wwn& port_name);  // id at 17
std::optional<ct::Answer> GetPortFC_4_Feautures(u32 handle, const base::PortId& id);      // from 16

// These tell the core log what they learn, and return the library's status.
u32 GetFC_4_Feautures(u32 handle);  // of the adapter's own port
u32 GetFC_4_Types(u32 handle);
// All SCSI ports of the fabric. With `selection` the user picks one by its number.
u32 GetPortNames(u32 handle, base::Wwn* selection);
u32 GetNodeNames(u32 handle, base::Wwn* selection);
