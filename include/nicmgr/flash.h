/* An adapter's flash: updates, checks, regions, versions; firmware dumps and the chip reset. Adapters of the
 * network driver need cache mode. Whatever writes holds the access mutex, and answers CNA_STATUS_MUTEX
 * without it. */
#ifndef NICMGR_FLASH_H
#define NICMGR_FLASH_H
#include "types.h"
CNA_BEGIN

/* ---- Updates ---- */

/* Told the stages of an update of an R7V, Orvell or Breska adapter: those of flash_update.h, and these. It
 * must not throw, and may be null. */
typedef void (*CNA_FLASH_PROGRESS)(CNA_INT32 stage);
enum { CNA_FLASH_RESETTING = 101, CNA_FLASH_FINISHED = 102, CNA_FLASH_READING_BACK = 103 };
enum { CNA_FLASH_WHOLE_IMAGE = 255 }; /* the only `region` */

/* Of the switches the low byte counts. Where the chip cannot be reset (cnaIsChipResetSupported()),
 * `resetChip` refuses the update, and nothing is written. A failure of the read-back or the reset is the
 * result, although the flash has been written. R7 adapters, and R7V adapters on a host that is no VMkernel,
 * answer with the numbers of their flasher or of the host's flash tool, which cnaGetStatusDescription() does
 * not explain. */
CNA_STATUS cnaLoadFlashImage(CNA_HANDLE adapter, const char* path, CNA_UINT32 region);
CNA_STATUS cnaLoadFlashImageV2(CNA_HANDLE adapter, const char* path, CNA_INT32 resetChip,
                               CNA_FLASH_PROGRESS progress);
CNA_STATUS cnaLoadFlashImageV3(CNA_HANDLE adapter, const char* path, CNA_INT32 resetChip,
                               CNA_INT32 disableHealthM, CNA_INT32 postValidate, CNA_FLASH_PROGRESS progress);
CNA_STATUS cnaLoadFlashImageBuffer(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size,
                                   CNA_UINT32 region);
CNA_STATUS cnaLoadFlashImageBufferV2(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size,
                                     CNA_INT32 resetChip, CNA_FLASH_PROGRESS progress);
CNA_STATUS cnaLoadFlashImageBufferV3(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size,
                                     CNA_INT32 resetChip, CNA_INT32 disableHealthM, CNA_INT32 postValidate,
                                     CNA_FLASH_PROGRESS progress);

/* Whether an image fits the adapter (`downgrade` may be null), and whether the flash holds it. */
CNA_STATUS cnaValidateFlashImage(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size,
                                 CNA_BOOLEAN* downgrade);
CNA_STATUS cnaPostValidateFlashImage(CNA_HANDLE adapter, const CNA_UINT8* image, CNA_UINT32 size);

/* ---- What an image or a flash holds. Images need no load. ---- */

typedef struct {
    char ImageVersionF2[24]; /* 5.02.07 */
    char ImageVersion[24];   /* 5.2.7 */
    char FCFirmwareVersion[24], FCoEFirmwareVersions[24], NICFirmwareVersion[24];
    char NicBiosBoot[24], NicFCodeBoot[24], NicEFIBoot[24];
    char FCBiosBoot[24], FCFCodeBoot[24], FCEFIBoot[24];
    char FCoEBiosBoot[24], FCoEFCodeBoot[24], FCoEEFIBoot[24];
    char iSCSIBiosBoot[24], iSCSIFCodeBoot[24], iSCSIEFIBoot[24];
    char CRBInit[24], PegTune[24], BootLoader[24];
} CNA_IMAGEVERSIONS;
CNA_ASSERT_SIZE(CNA_IMAGEVERSIONS, 480);
CNA_STATUS cnaGetFlashImageVersion(CNA_IMAGEVERSIONS* versions, const CNA_UINT8* image, CNA_UINT32 size);
CNA_STATUS cnaGetAdapterVersions(CNA_HANDLE adapter, CNA_IMAGEVERSIONS* versions);

typedef struct {
    CNA_UINT32 deviceID, vendorID, subsystemDeviceID, subsystemVendorID;
} CNA_IMAGE_SUPPORTED_ADAPTER_ENTRY;
/* New blocks: the adapters, and a text with the chip revisions. */
CNA_STATUS cnaGetFlashImageSupportedAdapters(CNA_IMAGE_SUPPORTED_ADAPTER_ENTRY** cards, CNA_UINT32* count,
                                             const CNA_UINT8* image, CNA_UINT32 size);
CNA_STATUS cnaGetFlashImageSupportedAdaptersV2(CNA_IMAGE_SUPPORTED_ADAPTER_ENTRY** cards, CNA_UINT32* count,
                                               char** chipIDs, const CNA_UINT8* image, CNA_UINT32 size);
CNA_STATUS cnaGetFlashImageSupportedAdaptersV3(CNA_IMAGE_SUPPORTED_ADAPTER_ENTRY** cards, CNA_UINT32* count,
                                               char** chipIDs, const CNA_UINT8* image, CNA_UINT32 size);

/* Over all ports. The caller clears the record: only what is found is written. */
typedef struct {
    CNA_UINT16 ISCSIFlags;
    CNA_UINT8 ISCSIMode;
    CNA_BOOLEAN FCBFSEnabled;
    CNA_UINT8 reserved[132];
} CNA_BOOTINFO;
CNA_ASSERT_SIZE(CNA_BOOTINFO, 136);
CNA_STATUS cnaGetAdapterBootInfo(CNA_HANDLE adapter, CNA_BOOTINFO* info);

/* From a text file. The first serves R7V and Breska; the second R7V, and does not look at the board's ids. */
CNA_STATUS cnaUpdateBoardConfig(CNA_HANDLE adapter, const char* path);
CNA_STATUS cnaReplaceBoardConfig(CNA_HANDLE adapter, const char* path);

/* ---- Single regions, through a port of the network driver ---- */

typedef struct {
    CNA_UINT32 Region, Size, ReadOnly, Offset, reserved[8];
} CNA_FLASH_LAYOUT_TABLE_REGION;
typedef struct {
    CNA_UINT32 Size; /* of the whole table */
    CNA_UINT32 NoOfRegions;
    CNA_FLASH_LAYOUT_TABLE_REGION Region[1]; /* and the others */
} CNA_FLASH_LAYOUT_TABLE;
CNA_ASSERT_SIZE(CNA_FLASH_LAYOUT_TABLE, 8 + 48);

/* New blocks; the first in the form of flash_update.h. */
struct _cvfu_flash_layout_table;
CNA_STATUS cnaSDGetOptionRomLayout(CNA_HANDLE port, struct _cvfu_flash_layout_table** table,
                                   CNA_UINT32* size);
CNA_STATUS cnaSDGetOptionRomLayout2(CNA_HANDLE port, CNA_FLASH_LAYOUT_TABLE** table, CNA_UINT32* size);
CNA_STATUS cnaSDGetOptionRomRegion(CNA_HANDLE port, CNA_UINT32 region, CNA_UINT32 size, CNA_UINT8* buffer);
CNA_STATUS cnaSDSetOptionRomRegion(CNA_HANDLE port, CNA_UINT32 region, CNA_UINT32 size, CNA_UINT8* buffer);
/* Carries the BIOS settings of the `current` boot code into a `fresh` one. */
CNA_STATUS cnacvfuPreserveKXPDefaults(CNA_UINT8* current, CNA_UINT8* fresh, CNA_UINT32 size);

/* ---- Firmware ---- */

/* With 1 in `capture` a new dump is taken, in 40 seconds. Both pointers may be null. A failure of the dump
 * itself has the driver layer's number. */
CNA_STATUS cnaGetFirmwareDump(CNA_HANDLE adapter, const char* path, CNA_UINT32* size, CNA_UINT32* capture,
                              CNA_UINT32 reserved);
CNA_STATUS cnaSetAdapterFwMiniDumpState(CNA_HANDLE adapter, CNA_UINT32 state); /* on all ports, or on none */

/* R7V only. The reset returns a minute after all ports are back. */
CNA_STATUS cnaIsChipResetSupported(CNA_HANDLE adapter, CNA_BOOLEAN* supported);
CNA_STATUS cnaChipReset(CNA_HANDLE adapter);

/* Always CNA_STATUS_NOT_SUPPORTED. */
CNA_STATUS cnaIsolateCorvaneNics(void);
CNA_STATUS cnaRestoreCorvaneNics(void);

CNA_END
#endif
