// The HBA API library `libHBAAPI_cna_provider`: the industry's interface, version 2, as far as the system
// uses it.
#pragma once
#include "base/types.h"

enum HbaStatus : u32 {
    HBA_STATUS_OK = 0,
    HBA_STATUS_ERROR = 1,
    HBA_STATUS_ERROR_INVALID_HANDLE = 3,
    HBA_STATUS_ERROR_ILLEGAL_WWN = 5,
    HBA_STATUS_ERROR_ILLEGAL_INDEX = 6,
};

extern "C" {

struct HBA_WWN {
    u8 wwn[8];
};

struct HBA_ADAPTERATTRIBUTES {
    char Manufacturer[64], SerialNumber[64], Model[256], ModelDescription[256];
    HBA_WWN NodeWWN;
    char NodeSymbolicName[256], HardwareVersion[256], DriverVersion[256], OptionROMVersion[256],
        FirmwareVersion[256];
    u32 VendorSpecificID, NumberOfPorts;
    char DriverName[256];
};
static_assert(sizeof(HBA_ADAPTERATTRIBUTES) == 2192);

struct HBA_PORTATTRIBUTES {
    HBA_WWN NodeWWN, PortWWN;
    u32 PortFcId, PortType, PortState, PortSupportedClassofService;
    u8 PortSupportedFc4Types[32], PortActiveFc4Types[32];
    char PortSymbolicName[256], OSDeviceName[256];
    u32 PortSupportedSpeed, PortSpeed, PortMaxFrameSize;
    HBA_WWN FabricName;
    u32 NumberofDiscoveredPorts;
};
static_assert(sizeof(HBA_PORTATTRIBUTES) == 632);

u32 HBA_LoadLibrary(void);
u32 HBA_FreeLibrary(void);
u32 HBA_GetNumberOfAdapters(void);
u32 HBA_GetAdapterName(u32 index, char* name256);
u32 HBA_OpenAdapter(char* name);  // the handle, 0 when it fails
void HBA_CloseAdapter(u32 handle);
u32 HBA_GetAdapterAttributes(u32 handle, HBA_ADAPTERATTRIBUTES* attributes);
u32 HBA_GetAdapterPortAttributes(u32 handle, u32 port, HBA_PORTATTRIBUTES* attributes);
u32 HBA_GetDiscoveredPortAttributes(u32 handle, u32 port, u32 index, HBA_PORTATTRIBUTES* attributes);
u32 HBA_GetPortAttributesByWWN(u32 handle, HBA_WWN port, HBA_PORTATTRIBUTES* attributes);
u32 HBA_SendScsiInquiry(u32 handle, HBA_WWN port, u64 lun, u8 evpd, u32 page, void* response,
                        u32 response_size, void* sense, u32 sense_size);
u32 HBA_SendCTPassThru(u32 handle, void* request, u32 request_size, void* response, u32 response_size);
u32 HBA_SendCTPassThruV2(u32 handle, HBA_WWN port, void* request, u32 request_size, void* response,
                         u32* response_size);

}  // extern "C"
