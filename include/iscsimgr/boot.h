/* Booting from iSCSI: a port's boot settings and the adapter's boot code. */
#ifndef ISCSIMGR_BOOT_H
#define ISCSIMGR_BOOT_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

#define ISCSI_BOOT_CODE_BIOS 1u
#define ISCSI_BOOT_CODE_FCODE 2u
#define ISCSI_BOOT_CODE_EFI 3u

typedef struct {
    uint16_t BootOptions; /* the high byte is the boot mode */
    uint8_t PrimaryTargetId, reserved3;
    uint8_t PrimaryLun[8];
    uint8_t SecondaryTargetId, reserved13[3];
    uint8_t SecondaryLun[8];
    /* The rest is read only. */
    uint8_t MajorVersion, MinorVersion;
    char VersionText[80]; /* of a BIOS image */
    uint8_t CodeType;     /* ISCSI_BOOT_CODE_..., or 0 */
    uint8_t FcBootPorts;  /* converged chips: sum of (port + 1) over those that boot over Fibre Channel */
    uint8_t reserved108[32];
} BootcodeInfo;
ISCSI_SIZE(BootcodeInfo, 140);
ISCSI_OFFSET(BootcodeInfo, CodeType, 106);
ISCSI_API uint32_t SDGetBootcodeInfo(uint32_t handle, BootcodeInfo* info);
ISCSI_API uint32_t SDSetBootcodeInfo(uint32_t handle, const BootcodeInfo* info);
ISCSI_API uint32_t SDGetBIOSInfo(uint32_t handle, BootcodeInfo* info); /* the same under older names */
ISCSI_API uint32_t SDSetBIOSInfo(uint32_t handle, const BootcodeInfo* info);

typedef struct {
    char dhcpText1[16]; /* at most 11 characters */
    char dhcpText2[16]; /* at most 10 */
    uint8_t dhcpText1Len, reserved33;
    uint16_t dhcpFlags1; /* bits 0x0700; stored only with a first text */
    uint8_t dhcpText2Len, reserved37;
    uint16_t dhcpFlags2; /* bits 0x00C0 */
    uint8_t reserved40[22];
} BootcodeDhcpSettings;
ISCSI_SIZE(BootcodeDhcpSettings, 62);
ISCSI_API uint32_t SDGetBootcodeDhcp(uint32_t handle, BootcodeDhcpSettings* dhcp);
ISCSI_API uint32_t SDSetBootcodeDhcp(uint32_t handle, BootcodeDhcpSettings* dhcp); /* from model 7620 on */

ISCSI_API uint32_t SDChecksumBootCode(uint32_t handle);
ISCSI_API uint32_t SDEraseBootCode(uint32_t handle); /* first generation */
ISCSI_API uint32_t SDdumpBootcode(uint32_t handle);  /* to c:/temp/bootcode.dl0.dl below the current folder */

ISCSI_END

#endif
