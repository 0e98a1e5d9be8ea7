/* What a port is: its board, chip, driver, addresses, state and product data. */
#ifndef ISCSIMGR_PROPERTIES_H
#define ISCSIMGR_PROPERTIES_H

#include "flash_update.h"
#include "iscsimgr/types.h"

ISCSI_BEGIN

#define ISCSI_LINK_UP 0x10u /* in linkStatus */

typedef struct {
    uint8_t PortalAddress[16];
    uint16_t PortalWord;
    uint8_t reserved18[2];
    char SerialNumber[48];
    uint8_t MacAddr[6];
    char Manufacturer[128], Model[128], DriverVersion[128], FWVersion[128], OptRomVersion[128];
    uint16_t fwState;
    uint16_t driverWord674;
    uint16_t DDBEntryCount;
    uint32_t driverWord676, driverWord680;
    char ISCSIVersion[4];           /* "1.00", without a terminator */
    uint16_t dhcpState, linkStatus; /* ISCSI_LINK_UP */
    uint16_t flwDupLSpeed;          /* flow control, duplex and speed */
    uint8_t reserved738[14];
} HbaPortalProperty;
ISCSI_SIZE(HbaPortalProperty, 752);
ISCSI_OFFSET(HbaPortalProperty, FWVersion, 458);
ISCSI_OFFSET(HbaPortalProperty, ISCSIVersion, 728);
/* portalIndex is not used. */
ISCSI_API uint32_t SDGetHbaDevicePortalPropertyiSCSI(uint32_t handle, uint16_t portalIndex,
                                                     HbaPortalProperty* record);

/* Zero it before the call, which leaves alone what it does not know. */
typedef struct {
    uint16_t VendorID, DeviceID, SubVendorID, SubSystemID;
    char BoardType[64], BoardName[64];
    uint16_t ChipVersion, BoardID;
    char ChipType[6];
    uint8_t byte146;
    uint8_t reserved147[35];
} HbaChipProperty;
ISCSI_SIZE(HbaChipProperty, 182);
ISCSI_API uint32_t SDGetHbaDeviceChipPropertyiSCSI(uint32_t handle, HbaChipProperty* chip);

typedef struct {
    char Version[128];
    uint16_t driverWords128[4];
    uint32_t driverWords136[2];
    uint16_t driverWords144[2];
    uint32_t driverWords148[5];
    uint32_t isLowLevel; /* 1: the port is reached through the low-level library */
    uint8_t reserved172[28];
} HbaDriverProperty;
ISCSI_SIZE(HbaDriverProperty, 200);
ISCSI_API uint32_t SDGetHbaDeviceDriverPropertyiSCSI(uint32_t handle, HbaDriverProperty* driver);

/* The two images in the flash of a first-generation adapter; "Unknown" for a bad one. */
typedef struct {
    char PrimaryVersion[128];
    uint32_t reserved128;
    char SecondaryVersion[128];
    uint32_t reserved260;
} HbaFirmwareProperty;
ISCSI_SIZE(HbaFirmwareProperty, 264);
ISCSI_API uint32_t SDGetHbaDeviceFirmwarePropertyiSCSI(uint32_t handle, HbaFirmwareProperty* firmware);

typedef struct {
    char DevicePath[128];
    uint16_t driverWord128;
    uint16_t PhysicalPort, PhysicalPortCount, PciFunction, IscsiFunctionCount;
    uint8_t reserved138[6];
    IscsiIpAddress Address;
    char iSCSIName[256];
    char Alias[32];
    uint16_t driverWord438;
    uint8_t reserved454[10];
    char HostName[32]; /* the SCSI host, "host3" */
    char PCI_ID[32];
    uint8_t reserved528[8];
} HbaNodeProperty;
ISCSI_SIZE(HbaNodeProperty, 536);
ISCSI_OFFSET(HbaNodeProperty, iSCSIName, 164);
ISCSI_OFFSET(HbaNodeProperty, HostName, 464);
ISCSI_API uint32_t SDGetHbaDeviceNodePropertyiSCSI(uint32_t handle, HbaNodeProperty* node);

typedef struct {
    uint16_t fwState, dhcpState, linkStatus, flwDupLSpeed;
    uint32_t lowLevelWord;
    uint8_t reserved12[8];
} FWSTATEPROPS;
ISCSI_SIZE(FWSTATEPROPS, 20);
ISCSI_API uint32_t SDGetHbaFWStateProps(uint32_t handle, FWSTATEPROPS* props);

ISCSI_API uint32_t SDGetiSCSIMac(uint32_t handle, uint8_t mac[6]);
/* First generation: the network function beside a port of the card; a negative port means this one. */
ISCSI_API uint32_t SDGetNetworkMac(uint32_t handle, int32_t port, uint8_t mac[6]);
ISCSI_API uint32_t SDGetChipType(uint32_t handle, uint8_t chipType[4]); /* first generation; no terminator */

/* Product data of the first generation. The caller sets the signature. */
#define ISCSI_VPD_SIGNATURE 0x02010000u
typedef struct {
    uint32_t signature;
    uint8_t reserved4[8];
    uint8_t data[128];
} VpdInfoLegacy;
ISCSI_SIZE(VpdInfoLegacy, 140);
ISCSI_API uint32_t SDGetVPDInfo(uint32_t handle, VpdInfoLegacy* record);

/* Product data of converged adapters. */
ISCSI_API uint32_t SDGetVPDInfoV2Raw(uint32_t handle, uint8_t rawVpd[1024]);
ISCSI_API uint32_t SDGetVPDInfoV2(uint32_t handle, struct _cvfu_vpd_info* record);
ISCSI_API uint32_t SDGetFlashSerialNum_V2(uint32_t handle, uint32_t serialSize, char* serial);
ISCSI_API uint32_t SDGetFlashImageVerV2(uint32_t handle, char packageVersion[9]); /* "02.14.06" */
ISCSI_API const char* SDGetVPDFieldDescripton(const char* keyword);

ISCSI_END

#endif
