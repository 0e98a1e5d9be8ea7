// Virtual ports: further logins that a physical port has on its fabric. And virtual fabrics, to which they
// are bound.
#pragma once
#include <array>
#include <optional>
#include <vector>

#include "core/adapters.h"

// The virtual ports of a physical port as the library lists them. One call reads them all; keep the answer.
std::vector<VPORT_INFO> read_virtual_ports(const SDMDevice& port);
std::optional<VPORT_INFO> FindVPortByVPortID(u32 instance, u32 id);

// The record of a virtual port under a VMware driver, which makes it a port with an instance of its own. Null
// when there is none.
SDMDevice* FindVMwareVirtualPort(const SDMDevice* port, const std::string& serial_number, u32 id);

bool IsWwpnValid(const base::Wwn& name);  // not one of the three ways to say "none"

// Most virtual ports on a physical port: 126, or 63 once a port has been listed.
u32 GetMaxVports();
void SetMaxSupportedVPortsByDriver();

// The user's virtual fabrics.
struct UserVSAN {
    i32 id = 0;
    i32 QoS = 0;                                           // priority, 0 to 7
    std::array<i32, kVirtualPortSlots> iVPortBoundIdList;  // ids of the bound virtual ports, -1 free
};
std::vector<UserVSAN>& GetUserVSANList();
void CreateUservSANs();  // the seven that every host has
void FreeUservSANList();
