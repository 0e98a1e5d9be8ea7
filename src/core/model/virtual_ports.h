// Virtual ports: further logins that a physical port has on its fabric. And virtual fabrics, to which they
// are bound.
#pragma once
#include <array>
#include <vector>

#include "base/outside/sdm.h"
#include "core/board/device.h"

// The virtual ports of a physical port as the library lists them. This asks the library for each of them:
// keep the answer.
std::vector<VPORT_INFO> read_virtual_ports(const SDMDevice& port);

// For the build of the port list: which of the core's records are a physical port's virtual ports. One that a
// command makes afterwards is with its physical port alone, until the next build.
void find_virtual_ports(SDMDevice& port);
std::vector<SDMDevice*> virtual_ports_of(const SDMDevice& port);  // by their ids
SDMDevice* FindVirtualPortInAdapterListByVPortID(u32 id);         // the first that is listed

u32 ConvertPortSpeedToDecimal(u32 code);  // Gb/s
inline u32 speed_of(const SDMDevice& port) {
    return ConvertPortSpeedToDecimal(port.DevicePortProperty.PortSpeed);
}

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
