// The fabric pings a port for us, or tells the switches on the way to it. It may take its time: a request
// carries a token, and is sent again while the fabric says that it is still at work.
#pragma once
#include "port/fabric/ct.h"

struct TraceRoutePathEntry {
    base::Wwn switch_name;
    std::array<u8, 4> domain;  // as received
    base::Wwn ingress_name;
    u32 ingress_number;
    base::Wwn egress_name;
    u32 egress_number;
};
using TraceRoutePathList = std::vector<TraceRoutePathEntry>;

// With the waiting, five seconds at most. Nothing when the port was not reached; the core log says why.
std::optional<ct::Answer> CTDoFCPing(u32 handle, const base::Wwn& port_name);
std::optional<TraceRoutePathList> CTGetTraceRoutePath(u32 handle, const base::Wwn& port_name);

// One request. The fabric's answer, a refusal too; nothing when none came.
std::optional<ct::Answer> SendFCP(u32 handle, const base::Wwn& port_name, u32 token);
std::optional<ct::Answer> GetFTRList(u32 handle, const base::Wwn& port_name, u32 token);
