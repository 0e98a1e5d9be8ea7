/* The host's network interfaces that one of the maker's drivers serves, by their names. */
#ifndef NICMGR_INTERFACES_H
#define NICMGR_INTERFACES_H
#include "types.h"
CNA_BEGIN

enum { CNA_LINK_UP = 1, CNA_LINK_DOWN = 2, CNA_LINK_UNKNOWN = 4 };

typedef struct _cna_interface_attributes {
    CNA_MACADDR MacAddr; /* the current one */
    CNA_MACADDR PhysicalMacAddr;
    char Name[128];
    char Description[256];
    char Alias[32];
    CNA_UINT32 IfIndex;
    CNA_UINT32 Status; /* CNA_LINK_... */
    CNA_UINT32 IfType, Port;
    CNA_BOOLEAN IsCorvane, IsTeam, IsVLAN, IsSlave;
    CNA_UINT32 MTU;
    CNA_UINT16 VLAN_ID, FullOperStatus;
    CNA_UINT32 OSFlags;
    CNA_BOOLEAN IsCNA;
    CNA_UINT8 reserved[27];
} CNA_INTERFACE_ATTR;
CNA_ASSERT_SIZE(CNA_INTERFACE_ATTR, 492);

typedef struct _cna_if_resources {
    CNA_UINT64 MemoryAddrBase, MemoryAddrEnd;
    CNA_UINT32 IRQ, BusNo, DeviceNo, FunctionNo;
} CNA_IF_RESOURCES;
CNA_ASSERT_SIZE(CNA_IF_RESOURCES, 32);

typedef struct _cna_if_driver {
    char Provider[32], Name[256], FileName[256], Version[32], Date[32];
    CNA_UINT8 Status; /* 1: filled */
    CNA_UINT8 reserved[7];
} CNA_IF_DRIVER;
CNA_ASSERT_SIZE(CNA_IF_DRIVER, 616);

/* The head of one block; the rows that its pointers name follow it. */
typedef struct _cna_if_ip_properties {
    CNA_UINT32 Length; /* of the whole block */
    CNA_BOOLEAN IPv4DHCPEnabled;
    CNA_UINT8 reserved[3];
    CNA_IPADDR IPv4Address, IPv4SubnetMask, IPv4GatewayAddr, IPv6GatewayAddr;
    CNA_UINT32 IPv6AddressCount, DHCPServerCount, DNSServerCount;
    char InterfaceScopeID[32];
    CNA_IPADDR *IPv6Addresses, *DHCPServers, *DNSServers;
    CNA_UINT8 reserved3[4];
    char GUIDName[128];
    CNA_UINT32 IPv4AddressCount, reserved4;
    CNA_IPADDR* IPv4Addresses;
} CNA_IF_IP_PROPERTIES;
CNA_ASSERT_SIZE(CNA_IF_IP_PROPERTIES, 328);

/* A new block. The first call always asks the host; the second has no answer for "not loaded" but an empty
 * list. */
CNA_STATUS cnaGetInterfaces(CNA_INTERFACE_ATTR** interfaces, CNA_UINT32* count);
CNA_STATUS cnaGetInterfacesV2(CNA_INTERFACE_ATTR** interfaces, CNA_UINT32* count, CNA_BOOLEAN forceNonCache);

CNA_STATUS cnaGetInterface(const char* ifName, CNA_INTERFACE_ATTR* attributes);
CNA_STATUS cnaGetInterfaceV2(const char* ifName, CNA_INTERFACE_ATTR* attributes, int forceNonCache);
CNA_STATUS cnaGetIfResources(const char* ifName, CNA_IF_RESOURCES* resources);
CNA_STATUS cnaGetIfFWVersion(const char* ifName, char* version, CNA_UINT32 size); /* 8 bytes at least */
CNA_STATUS cnaGetIfSupportsWOL(const char* ifName, CNA_UINT32* supported);        /* ethtool's WAKE_ bits */
CNA_STATUS cnaGetIfDriver(const char* ifName, CNA_IF_DRIVER* driver);

/* A new block. */
CNA_STATUS cnaGetIPProperties(const char* ifName, CNA_IF_IP_PROPERTIES** properties);
CNA_STATUS cnaGetIPPropertiesV2(const char* ifName, CNA_IF_IP_PROPERTIES** properties, int forceNonCache);

/* A board's name from adapters.properties: beside the program, in the installation directory, or in /etc. 1
 * found, 0 not. */
int cnaGetInterfaceDescription(CNA_UINT16 subVendorID, CNA_UINT16 subSystemID, CNA_UINT16 deviceID,
                               char* description, CNA_UINT32 size);

enum { CNA_ESX_OS_TYPE_VISOR = 1 /* VMkernel */, CNA_ESX_OS_TYPE_COS = 2 /* any other */ };
CNA_UINT8 cnaCheckESXType(void);

/* Always CNA_STATUS_NOT_SUPPORTED. */
CNA_STATUS cnaSetInterfaceIPSettings(void);
CNA_STATUS cnaGetHyperVStatus(void);

CNA_END
#endif
