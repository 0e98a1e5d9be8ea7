// Virtual ports: further logins that a physical port has on its fabric. And virtual fabrics, to which they
// are bound.
#pragma once
#include <array>
#include <vector>

#include "core/model/adapters.h"

// The virtual ports of a physical port as the library lists them. This asks the library for each of them:
// keep the answer.
std::vector<VPORT_INFO> read_virtual_ports(const SDMDevice& port);

// The core record of a virtual port under a VMware driver, which gives it an instance of its own. Null when
// there is none.
SDMDevice* FindVMwareVirtualPort(const SDMDevice* port, const std::string& serial_number, u32 id);

bool IsWwpnValid(const base::Wwn& name);  // not one of the three ways to say "none"

// Most virtual ports that a physical port can have.
u32 GetMaxVports();
void SetMaxSupportedVPortsByDriver();  // once the driver's ports are known

// Each physical port counts its virtual ports from 1.
struct VirtualPortKey {
    base::Wwn physical_port;
    i32 id;
    bool operator==(const VirtualPortKey&) const = default;
};

// The user's virtual fabrics.
struct UserVSAN {
    i32 id = 0;
    i32 QoS = 0;                                         // priority, 0 to 7
    std::vector<VirtualPortKey> iVPortBoundIdList = {};  // the virtual ports that are bound to it
};
std::vector<UserVSAN>& GetUserVSANList();
void CreateUservSANs();  // the seven that every host begins with
void FreeUservSANList();
