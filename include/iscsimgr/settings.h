/* A port's addresses and iSCSI settings, and the parameters of its adapter.
 *
 * The firmware keeps one block of settings three times: running, stored (loaded at a reset) and default. Two
 * records show it. Fields that the library only carries are named after their offsets in the block; those
 * from 516 on exist from model 7630 on.
 *
 * To change settings, read the stored ones (SDGetInitFWFlash), change the record and write it back
 * (SDSetInitFW): nothing is written when nothing has changed. The running ones (SDGetInitFW) lack what was
 * stored since the last reset, which would be lost, and have the address that DHCP has leased, which would be
 * stored. Only they can be read on the first generation through the low-level library.
 *
 * Erased settings, and erased parameters of the first generation, are ISCSI_INVALID_INIT_DATA for who changes
 * a part of them. SDSetInitFW stores a whole block: over an erased one, what the record does not carry is
 * zero. */
#ifndef ISCSIMGR_SETTINGS_H
#define ISCSIMGR_SETTINGS_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

#define ISCSI_OPTION_DHCP 0x0200u       /* word 50: the address may be all zero */
#define ISCSI_OPTIONS_BOOT_DHCP 0x0FC0u /* word 52: always as stored (iscsimgr/boot.h) */
#define ISCSI_OPTION_IPV6 0x8000u       /* word 518: no IPv4 address is needed */

typedef struct {
    uint8_t reserved0;
    uint8_t ifwByte0; /* version of the block */
    uint8_t ifwByte58, reserved3;
    uint16_t ifwWord2, ifwWord10, ifwWord16, reserved10[2], ifwWord520;
    IscsiIpAddress ipAddress;
    IscsiIpAddress ipAddress96;  /* subnet mask */
    IscsiIpAddress ipAddress112; /* gateway */
    IscsiIpAddress ipAddress76;  /* from the defaults only */
    uint8_t reserved96[304];
    char ifwText144[32]; /* alias */
    char iscsiName[225];
    uint8_t reserved657[31];
    IscsiDeviceSettings settings; /* words 50, 52 and 518 are v4Word10, v4Word12 and v6Word12 */
    uint8_t ifwByte56, ifwByte57, ifwByte550, reserved765[2];
    uint8_t ifwBytes525[3], reserved770[2];
    uint16_t ifwWord8;              /* MTU */
    uint16_t ifwWord84, ifwWord544; /* VLAN tags */
    uint8_t ifwByte6, ifwByte201, ifwByte524, reserved781[2];
    uint8_t ifwByte86; /* state of the IPv4 address */
    uint8_t reserved784[12], ifwByte200, reserved797;
    IscsiIpAddress ipAddress224; /* read only */
    IscsiIpAddress ipv6Address560, ipv6Address576, ipv6Address528;
    uint8_t ifwBytes546[4]; /* states of the IPv6 addresses */
    uint8_t ifwByte551, ifwBytes552[8], reserved891;
    uint32_t ifwDwords592[3];
    uint8_t ifwByte604, ifwByte605;
    IscsiIpAddress ipv6Address608; /* read only */
    uint8_t reserved926[2];
    uint32_t ifwDword624;
} InitFwControlBlock;
ISCSI_SIZE(InitFwControlBlock, 932);
ISCSI_OFFSET(InitFwControlBlock, settings, 688);
ISCSI_OFFSET(InitFwControlBlock, ifwBytes546, 878);

ISCSI_API uint32_t SDGetInitFW(uint32_t handle, InitFwControlBlock* record);      /* running */
ISCSI_API uint32_t SDGetInitFWFlash(uint32_t handle, InitFwControlBlock* record); /* stored */
ISCSI_API uint32_t SDSetInitFW(uint32_t handle, InitFwControlBlock* record);      /* stored */
/* The defaults replace some fields of the record; the others stay, the option words (48, 50, 52) among them.
 * Not through the low-level library. */
ISCSI_API uint32_t SDGetFWDefaults(uint32_t handle, InitFwControlBlock* record);
ISCSI_API uint32_t SDSetFWDefaults(uint32_t handle, InitFwControlBlock* record); /* and stores the result */
ISCSI_API uint32_t SDGetDefaultiSCSIName(uint32_t handle, char name[224]);

/* From model 7620 on; changes the running addresses, too. */
typedef struct {
    uint8_t reserved0[2];
    uint16_t acbWord520;
    IscsiIpAddress ipAddress;
    IscsiIpAddress ipAddress96;  /* subnet mask */
    IscsiIpAddress ipAddress112; /* gateway */
    char acbText144[32];         /* alias */
    char iscsiName[224];
    uint8_t reserved320[32];
    uint16_t acbWord48, acbWord50, acbWord522, acbWord52, acbWord518, acbWord54;
    uint16_t acbWord62, acbWord68, acbWord72, acbWord516, acbWord74, acbWord60;
    uint8_t acbByte56, acbByte57, acbByte550, reserved379;
    uint8_t acbBytes525[3], reserved383;
    uint16_t acbWord84, acbWord544; /* VLAN tags */
    uint8_t acbByte201, acbByte524, reserved390;
    uint8_t acbByte86; /* state of the IPv4 address */
    uint8_t acbByte200, reserved393;
    IscsiIpAddress ipAddress224; /* read only */
    IscsiIpAddress ipv6Address560, ipv6Address576, ipv6Address528;
    uint8_t acbBytes546[4]; /* states of the IPv6 addresses */
    uint8_t acbByte551, acbBytes552[8], reserved487;
    uint32_t acbDwords592[3];
    uint8_t acbByte604, acbByte605;
    IscsiIpAddress ipv6Address608; /* read only */
    uint8_t reserved522[2];
    uint32_t acbDword624;
} AddressControlBlock;
ISCSI_SIZE(AddressControlBlock, 528);
ISCSI_OFFSET(AddressControlBlock, acbWord52, 358);
ISCSI_OFFSET(AddressControlBlock, acbBytes546, 474);

#define ISCSI_ACB_RUNNING 1u
#define ISCSI_ACB_STORED 2u
/* The running one. Of two changes that are written to the stored copy alone, the first is lost: SDSetACB
 * writes the whole record, and this does not show the stored copy. */
ISCSI_API uint32_t SDGetACB(uint32_t handle, AddressControlBlock* record);
ISCSI_API uint32_t SDSetACB(uint32_t handle, AddressControlBlock* record, uint32_t copies);
ISCSI_API uint32_t SDDisableACB(uint32_t handle);
/* *reason: 0 when the port has such a block, else ISCSI_WRONG_MODEL or ISCSI_WRONG_DRIVER. The call fails
 * while the port is busy. */
ISCSI_API uint32_t SDGetACBNotSupported(uint32_t handle, uint32_t* reason);

/* Factory defaults: the first call serves ports without an address control block, the second all others. */
ISCSI_API uint32_t SDRestoreDefaults(uint32_t handle, uint32_t blockMask, uint32_t IFCBMask);
ISCSI_API uint32_t SDRestoreDefaultsV2(uint32_t handle, uint32_t blockMask, uint32_t IFCBMask1,
                                       uint32_t IFCBMask2);

/* Parameters of the adapter. Converged chips have the alias only, and set it with SDSetHBAAlias. */
typedef struct {
    uint16_t TCPMaxWindowSize;
    uint16_t valueA; /* model 7630 */
    uint32_t valueB; /* model 7630; 0 leaves the stored value */
    char alias[65];
    uint8_t reserved73[39];
} HbaLevelParams;
ISCSI_SIZE(HbaLevelParams, 112);
ISCSI_API uint32_t SDGetHBALevelParams(uint32_t handle, HbaLevelParams* params);
ISCSI_API uint32_t SDSetHBALevelParams(uint32_t handle, const HbaLevelParams* params);
ISCSI_API uint32_t SDSetTCPMaxWindowSize(uint32_t handle, uint16_t windowSize);
ISCSI_API uint32_t SDSetHBAAlias(uint32_t handle, const char* alias);

/* Models 7620 and 7630: auto-negotiation, flow control and speed of the port. */
ISCSI_API uint32_t SDGetAutoNegFlowCntlLinkSpd(uint32_t handle, uint16_t* linkSettings);
ISCSI_API uint32_t SDSetAutoNegFlowCntlLinkSpd(uint32_t handle, uint16_t linkSettings);

ISCSI_END

#endif
