/* Updates of an adapter's flash, and the versions in flash and in image files. */
#ifndef ISCSIMGR_FIRMWARE_H
#define ISCSIMGR_FIRMWARE_H

#include "flash_update.h"
#include "iscsimgr/types.h"

ISCSI_BEGIN

/* What the file of an update holds; any other option means firmware, too. Converged adapters take multiboot
 * files as firmware, once the host has set their ISCSI_FEATURE2_UPDATE bit. */
#define ISCSI_UPDATE_FIRMWARE 1u
#define ISCSI_UPDATE_BOOT_CODE 6u
#define ISCSI_UPDATE_BOOT_ROM 0x1Fu

/* Called with the lock held, for the steps of a multiboot file. */
typedef void (*IscsiUpdateProgress)(uint32_t step);
/* A text that fills textSize gets no terminator. */
ISCSI_API uint32_t SDGetFlashUpdateMessage(uint32_t step, uint32_t textSize, char* text);

/* New firmware runs after a reset. */
ISCSI_API uint32_t SDUpdateiSCSIFW(uint32_t handle, const char* imagePath, uint16_t option);
ISCSI_API uint32_t SDUpdateiSCSIFWv2(uint32_t handle, const char* imagePath, uint16_t option,
                                     IscsiUpdateProgress progress);
ISCSI_API uint32_t SDResetHBA(uint32_t handle, const uint32_t* resetOption); /* the option may be null */

/* Converged adapters: whether the flash holds what an update with this image writes. */
ISCSI_API uint32_t SDValidateCardFlashiSCSI(uint32_t handle, const char* imagePath);
ISCSI_API uint32_t SDValidateCardFlashiSCSIBuffer(uint32_t handle, uint32_t imageSize, const void* image);
/* Converged adapters: reads a region and writes it back; code 0 means all regions. */
ISCSI_API uint32_t SDTestNVRAMFlashWrite(uint32_t handle, uint8_t regionCode);

/* A firmware file of the first generation. The handle is not used. */
typedef struct {
    uint32_t model;
    char version[32];
} IscsiImageModel;
ISCSI_SIZE(IscsiImageModel, 36);
ISCSI_API uint32_t SDGetImageModel(uint32_t handle, const char* imagePath, IscsiImageModel* imageModel);
/* For a converged model 16 characters from 0 on, else 11 from 16 on, filled up with '0'; no terminator. */
ISCSI_API uint32_t SDGetFileImageVerV2(uint32_t hbaModel, const char* imagePath, char imageVersion[32]);

typedef struct {
    char Bios[16], FCode[16], Efi[16]; /* "02.04", or "NA" */
} IscsiBootVersions;
ISCSI_SIZE(IscsiBootVersions, 48);
ISCSI_API uint32_t SDGetiSCSIBootVersions(uint32_t handle, IscsiBootVersions* versions); /* converged */

typedef struct {
    char MultiBootVersion[32], MultiBootVersionF2[32];
    char FCFirmwareVersion[32], FCoEFirmwareVersion[32], NICFirmwareVersion[32];
    char NicBiosBoot[32], NicFCodeBoot[32], NicEFIBoot[32];
    char FCBiosBoot[32], FCFCodeBoot[32], FCEFIBoot[32];
    char FCoEBiosBoot[32], FCoEFCodeBoot[32], FCoEEFIBoot[32];
    char iSCSIBiosBoot[32], iSCSIFCodeBoot[32], iSCSIEFIBoot[32];
    char CRBInit[32], PegTune[32], BootLoader[32];
} SubcomponentVersions;
ISCSI_SIZE(SubcomponentVersions, 640);
/* These three may also answer a CVFU_STATUS. */
ISCSI_API uint32_t SDGetCNACardVersions(uint32_t handle, SubcomponentVersions* versions);
ISCSI_API uint32_t SDGetFileFlashVersions(SubcomponentVersions* versions, const char* imagePath);
ISCSI_API uint32_t SDGetBufferFlashVersions(uint32_t imageSize, const uint8_t* image,
                                            SubcomponentVersions* versions);

ISCSI_API uint32_t SDGetFlashFileSupportedAdapterInfo(const char* imagePath,
                                                      CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY* adapterEntries,
                                                      uint32_t maxEntries, uint32_t* entryCount,
                                                      char* chipRevisionText, uint32_t chipRevisionTextSize);

ISCSI_END

#endif
