// Virtual ports, and the virtual fabrics of the FC device-management library.
#ifndef HBACLI_VIRTUAL_PORTS_H
#define HBACLI_VIRTUAL_PORTS_H
#include <stdint.h>

#include "ports.h"
#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

typedef struct AdapterEntry AdapterEntry;  // of the adapter list; holds as long as a port does
AdapterEntry* FindAdapterInAdapterListByWWN(const uint8_t* port_name8);

typedef struct RemoteHBAVirtualPortInfo {
    uint32_t device_number;  // instance of the physical port
    uint32_t vport_id;
    uint8_t WWNN[8], WWPN[8];
    uint32_t options, free, used;
    struct RemoteHBAVirtualPortInfo* pNextEntry;
} RemoteHBAVirtualPortInfo;

typedef struct VirtualCreateResult {
    uint32_t id, free, used;
    uint32_t status;  // 0, else mostly the library's
} VirtualCreateResult;

typedef struct VirtualPortRequest {
    uint32_t device_number, fabric_id, vport_id;
} VirtualPortRequest;

// These two go to the adapter alone: the engine's lists follow with their next build. The result is the
// engine's, and holds until the next such call.
VirtualCreateResult* CreateVirtualPortAdapter(RemoteHBAVirtualPortInfo* request);
int DeleteVirtualPort(const VirtualPortRequest* request);  // 0, or 281

// Says which virtual ports the next two calls mean: type 0 (list) or 2 (delete) with "all" or a port name. 0,
// or 282.
int ParseVportParameters(int command_type, const char* text);
int ListVirtualPortsHBA_1(SDMDevice* port);  // the general page of each
// The one named; for all, their physical port's entry. 8 unless one was named, or type 2 with "all".
int DeletevPortInAdapterList(AdapterEntry* entry);

SDMDevice* FindSolarisVirtualPort(const SDMDevice* port, const char* serial_number, uint32_t id);

// The second bytes of the names that the menus offer for new virtual ports; -1 is an empty place.
extern int32_t g_VPortWWNs[126];

typedef struct RemoteVirtualSANInfo {
    uint32_t device_number, fabric_id, vport_count, free, used;
    RemoteHBAVirtualPortInfo* pVirtualPort;
    struct RemoteVirtualSANInfo* next;
} RemoteVirtualSANInfo;

typedef struct VirtualSANInfoResult {
    int32_t status;  // 0, or -1
    RemoteVirtualSANInfo* first;
} VirtualSANInfoResult;

VirtualCreateResult* CreateVirtualSAN(const VirtualPortRequest* request);
// The library's status; -1 without such a port.
int DeleteVirtualSAN(const VirtualPortRequest* request);
int BindHBAVportToVSAN(const VirtualPortRequest* request);
int UnbindHBAVportFromVSAN(const VirtualPortRequest* request);
// The port's fabrics; the last, 999, holds the virtual ports that are bound to none. The caller releases the
// result and each record of its chains with CoreFree().
VirtualSANInfoResult* GetVirtualSANInfo(const VirtualPortRequest* request);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
