/* Converged adapters: one board, known by its serial number. */
#ifndef NICMGR_ADAPTERS_H
#define NICMGR_ADAPTERS_H
#include "ports.h"
CNA_BEGIN

typedef struct {
    CNA_WWN NodeWWN;
    char Manufacturer[64], Model[32], SerialNumber[32];
    char DriverDescription[128], DriverName[32], DriverVersion[32]; /* of the network driver */
    char MPIFirmwareVersion[32], PXEVersion[32], FCodeVersion[32], EFIVersion[32];
    char OptionRomVersion[32], FlashFWVersion[32], ChipModel[32], ChipVersion[32];
    CNA_UINT32 PhysicalPortIDCount, EthernetPortCount;
    CNA_UINT32 AdapterID;   /* the same for the life of the process */
    CNA_UINT8 reserved1[4]; /* the first two: the chip's revision */
    CNA_UINT16 VendorID, SubVendorID, DeviceID, SubSystemID;
    char FCoEFWVersion[32], FCoEDriverVersion[32], FCSDMAPIVersion[32];
    char VTDriverVersion[32], VTDriverFileName[32], VTDriverDate[32];
    char FRU[32], FlashVersion[32];
    CNA_UINT32 reserved2[16];
} CNA_ADAPTER_PROPERTIES;
CNA_ASSERT_SIZE(CNA_ADAPTER_PROPERTIES, 928);

typedef struct {
    char Tag[4]; /* two characters; "00" for the product's name */
    CNA_UINT8 FieldData[128];
    char Description[81];
} CNA_VPD_ENTRY;
typedef struct {
    CNA_UINT32 NumEntries;
    CNA_VPD_ENTRY Entries[30];
} CNA_VPD_INFO;
CNA_ASSERT_SIZE(CNA_VPD_INFO, 6396);

CNA_STATUS cnaGetNumberOfAdapters(CNA_UINT32* count);
CNA_STATUS cnaOpenAdapter(CNA_UINT32 index, CNA_HANDLE* adapter);
CNA_STATUS cnaOpenAdapterByWWN(CNA_WWN wwn, CNA_HANDLE* adapter);
/* `portIndex` is written in demo mode only. */
CNA_STATUS cnaOpenAdapterByMACAddr(CNA_MACADDR address, CNA_HANDLE* adapter, CNA_UINT32* portIndex);
CNA_STATUS cnaCloseAdapter(CNA_HANDLE adapter);

CNA_STATUS cnaGetAdapterProperties(CNA_HANDLE adapter, CNA_ADAPTER_PROPERTIES* properties);
/* A new block. With CNA_STATUS_PARTIAL_RESULTS its last rows are empty. */
CNA_STATUS cnaGetAdapterPorts(CNA_HANDLE adapter, CNA_UINT32* count, CNA_PORT_PROPERTIES** ports);
CNA_STATUS cnaGetAdapterVPDInfo(CNA_HANDLE adapter, CNA_VPD_INFO* info);
CNA_BOOLEAN cnaIsBlankVpdBuf(const CNA_UINT8* buffer, CNA_UINT32 length);

/* The chip family. The R7V and R7VGeneration calls are true for the R7, too. The short forms answer false
 * after a failure. */
CNA_STATUS cnaGetIsKallorAdapter(CNA_HANDLE adapter, CNA_BOOLEAN* result);
CNA_STATUS cnaGetIsR7VAdapter(CNA_HANDLE adapter, CNA_BOOLEAN* result);
CNA_STATUS cnaGetIsOrvellAdapter(CNA_HANDLE adapter, CNA_BOOLEAN* result);
CNA_STATUS cnaGetIsBreskaAdapter(CNA_HANDLE adapter, CNA_BOOLEAN* result);
CNA_STATUS cnaGetIsR7VGenerationAdapter(CNA_HANDLE adapter, CNA_BOOLEAN* result);
CNA_BOOLEAN cnaIsKallorAdapter(CNA_HANDLE adapter);
CNA_BOOLEAN cnaIsR7VAdapter(CNA_HANDLE adapter);
CNA_BOOLEAN cnaIsOrvellAdapter(CNA_HANDLE adapter);
CNA_BOOLEAN cnaIsBreskaAdapter(CNA_HANDLE adapter);
CNA_BOOLEAN cnaIsR7VGenerationAdapter(CNA_HANDLE adapter);

/* Aliases, kept in /etc/agent.properties: up to 31 characters, without "=" and control characters. */
enum { CNA_ADDRESS_PHYSICAL = 1, CNA_ADDRESS_LOCALLY_ADMINISTERED = 2 };
CNA_STATUS cnaGetAdapterAlias(CNA_HANDLE adapter, char* alias, CNA_UINT32 size);
CNA_STATUS cnaSetAdapterAlias(CNA_HANDLE adapter, const char* alias);
CNA_STATUS cnaGetAliasByMACAddr(CNA_HANDLE adapter, CNA_UINT32 addressType, CNA_MACADDR address, char* alias,
                                CNA_UINT32 size);
CNA_STATUS cnaSetAliasByMACAddr(CNA_HANDLE adapter, CNA_UINT32 addressType, CNA_MACADDR address,
                                const char* alias);

CNA_END
#endif
