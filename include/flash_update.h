/* The flash-update library: multiboot image files of converged adapters, checked against an adapter, written
 * to its flash region by region, and read back. libhbacli and libiscsimgr export it, but for
 * a few names. (EXPORTS_OF_... is defined only while a library's list of exports is made.)
 *
 * The library touches no device. A host program or library adds one row for each PCI device id that it serves
 * to gDeviceUpdateFunctions, then calls the functions below with a port handle of its own, which comes back
 * untouched in every callback. Calls for one process must not overlap. */
#ifndef FLASH_UPDATE_H
#define FLASH_UPDATE_H
#include <stddef.h>
#include <stdint.h>
#include <stdio.h>
#ifdef __cplusplus
extern "C" {
#endif

/* Results. The texts are those that users see. */
typedef int CVFU_STATUS;
enum {
    CVFU_SUCCESS = 0,
    CVFU_FAILED = 1,               /* "Flash Update Error - unknown" */
    CVFU_UNKNOWN_DEVICE = 2,       /* "Flash Update Error - unknown device" */
    CVFU_UNKNOWN_CHIP = 3,         /* "Flash Update Error - unknown chip" */
    CVFU_NO_MEMORY = 4,            /* "Flash Update Error - memory allocation" */
    CVFU_WRONG_IMAGE = 5,          /* "Flash Update Error - incorrect flash image" */
    CVFU_NO_LAYOUT_SIGNATURE = 6,  /* "Flash Update Error - ILT signature mismatch" */
    CVFU_DATA_SIGNATURE = 7,       /* "Flash Update Error - invalid data signature" */
    CVFU_NOT_COMBINED = 8,         /* "Flash Update Error - error modifying flash image" */
    CVFU_INVALID_IMAGE = 9,        /* "Flash Update Error - flash image failed validation" */
    CVFU_BOOT_CODE = 10,           /* "Flash Update Error - issue updating boot code" */
    CVFU_PEGTUNE_WRITE = 11,       /* "Flash Update Error - issue updating pegtune region" */
    CVFU_NOT_ACTIVATED = 12,       /* "Flash Update warning - flash updated but not activated" */
    CVFU_VPD_CORRUPT = 13,         /* "Flash Update Error - corrupted VPD" */
    CVFU_VPD_BLANK = 14,           /* "Flash Update Error - blank VPD" */
    CVFU_VPD_INVALID = 15,         /* "Flash Update Error - invalid VPD" */
    CVFU_VPD_READ = 16,            /* "Flash Update Error - unable to read VPD"; also: no such keyword */
    CVFU_VPD_CHECKSUM = 17,        /* "Flash Update Error - invalid VPD checksum" */
    CVFU_FLASH_LAYOUT = 18,        /* "Flash Update Error - unable to ready card FLT" */
    CVFU_BOOT_LOADER_WRITE = 19,   /* "Flash Update Error - unable to update boot code flash region" */
    CVFU_CRBINIT_WRITE = 20,       /* "Flash Update Error - unable to update CRBINIT flash region" */
    CVFU_NIC_BOOT_WRITE = 21,      /* "Flash Update Error - unable to update NIC boot flash region" */
    CVFU_ISCSI_BOOT_WRITE = 22,    /* "Flash Update Error - unable to update iSCSI boot  flash region" */
    CVFU_FCOE_BOOT_WRITE = 23,     /* "Flash Update Error - unable to update FCoE boot flash region" */
    CVFU_FIRMWARE_WRITE = 24,      /* "Flash Update Error - unable to update firmware flash region" */
    CVFU_INVALID_LAYOUT = 25,      /* "Flash Update Error - flash file ILT section is not valid" */
    CVFU_OTHER_CHIP = 26,          /* "Flash Update Error - flash file not valid for card's chip version" */
    CVFU_INVALID_PARAMETER = 27,   /* "Flash Update Library Error - Invalid input parameter" */
    CVFU_NO_REGION = 28,           /* "Flash Update Library Error - Flash region not found on card" */
    CVFU_FC_BOOT_WRITE = 29,       /* "Flash Update Library Error - Error updating FC boot code region" */
    CVFU_FC_FIRMWARE_WRITE = 30,   /* "Flash Update Library Error - Error updating FC firmware region" */
    CVFU_FCOE_FIRMWARE_WRITE = 31, /* "Flash Update Library Error - Error updating FCoE firmware region" */
    CVFU_INVALID_BOOT_CODE = 32,   /* "Flash Update Library Error - Error validating boot code" */
    CVFU_VPD_WRITE = 33,           /* "Flash Update Library Error - Error updating VPD region" */
    CVFU_MINIDUMP_WRITE = 34, /* "Flash Update Error - unable to update Minidump Template flash region" */
    CVFU_RESET_SEQUENCE_WRITE = 35, /* "Flash Update Error - unable to update Reset Sequence flash region" */
    CVFU_FLASH_DIFFERS = 36,   /* "Flash Update Library Error - Error validating card's flash to reference
                                  buffer/file" */
    CVFU_FLASH_READ = 37,      /* "Flash Update Library Error - Error reading card's flash memory" */
    CVFU_VPD_NOT_RESTORED = 39 /* Breska adapters only, without a text: all is written but the VPD */
};

/* ---- What a host gives ---- */

/* The regions of an adapter's flash. Size counts the whole record: 8 + 8 for each region. */
struct _cvfu_flash_layout_table_region {
    uint32_t Region; /* flash region code */
    uint32_t Size;   /* bytes */
};
typedef struct _cvfu_flash_layout_table {
    uint32_t Size;
    uint32_t NoOfRegions;
    struct _cvfu_flash_layout_table_region Region[];
} CVFU_FLASH_LAYOUT_TABLE;

/* Callbacks for one PCI device id. 0 is success; any other value becomes the library's result where it does
 * not say otherwise. The layout table is allocated with malloc, the library frees it. Log levels: 0 debug, 1
 * info, 2 warning, 3 error. */
typedef struct deviceUpdateFunctions {
    uint32_t deviceID;
    CVFU_STATUS (*cvfuReadFlashRegion)(void* portID, int region, int bufsize, uint8_t* buffer);
    CVFU_STATUS (*cvfuWriteFlashRegion)(void* portID, int region, int bufsize, uint8_t* buffer);
    CVFU_STATUS (*cvfuGetFlashLayoutTable)(void* portID, CVFU_FLASH_LAYOUT_TABLE** pflt, uint32_t* size);
    void (*cvfuLogMsg)(int loglevel, const char* message);
    CVFU_STATUS(*cvfuGetRunningFirmwareVersion)
    (void* portID, uint32_t* major_version, uint32_t* minor_version, uint32_t* sub_version);
} DEVICE_UPDATE_FUNCTIONS;

/* Told the stage of an update: 1 validation, 2 to 9 and 11 to 17 one region each, 10 the end. */
typedef void (*CVFU_UPDATE_STATUS_HANDLER)(int stage);

/* ---- Records that files and flash hold; they may stand at any address ---- */
#pragma pack(push, 1)

/* Image layout table: header, region entries, time stamp entry, card-type lists. */
typedef struct {
    char signature[4];      /* "VFIM" or "VILT" */
    uint16_t tableVersion;  /* 1 or 2 */
    uint16_t tableLength;   /* bytes from the start of the file */
    uint16_t tableChecksum; /* the table's 16-bit words sum to 0 */
    uint16_t numOfEntries;  /* region entries and the time stamp */
    uint8_t cardtypeexists;
    uint8_t imageVersion[3];
    uint8_t reserved[16];
} ILT_Header_t;

typedef struct {
    uint16_t regionType; /* flash region code */
    uint8_t regionVerLen;
    uint8_t regionVerMajor;
    uint8_t regionVerMinor;
    uint8_t regionVerUpdate;
    uint16_t offsetLo; /* from the start of the file */
    uint16_t offsetHi;
    uint16_t sizeLo;
    uint16_t sizeHi;
    uint16_t swapModeCardType; /* card types that take this component, as bits 0-14; none: all */
    uint16_t chipRevision;     /* 0: any */
    uint8_t reserved[14];
} ILT_Region_t;

typedef struct {
    uint16_t regionType;
    uint8_t regionVerLen;
    uint8_t regionVerMajor;
    uint8_t regionVerMinor;
    uint8_t regionVerSubMinor;
    uint16_t dateYear;
    uint8_t dateMonth;
    uint8_t dateDay;
    uint8_t timeHour;
    uint8_t timeMin;
    uint8_t funSource;
    uint8_t originatorID; /* the library that built the image */
    uint16_t reserved0;
    uint32_t reserved1[4];
} ILT_Timestamp_t;

typedef struct {
    uint16_t noCardTypeList;
    uint16_t reserved0;
    uint32_t reserved1;
} ILT_CardType_Header_t;

typedef struct {
    uint16_t listForCardType; /* 0: the default list, which names every adapter of the file */
    uint16_t noEntriesInList;
    uint32_t reserved;
} ILT_CardTypeList_t;

typedef struct {
    uint16_t vendorID;
    uint16_t deviceID;     /* only its chip family counts */
    uint16_t subSystemVID; /* 0xFFFF: any */
    uint16_t subSystemDID; /* 0xFFFF: any */
} ILT_CardTypeList_Entry_t;

/* Behind the last boot image of some regions: where the flash layout table lies. */
typedef struct {
    char signature[4]; /* "VFLT" */
    uint16_t addr_l;
    uint16_t addr_h;
    uint8_t reserved[6];
    uint16_t checksum; /* the eight 16-bit words sum to 0 */
} FLT_Locator;

/* Version of a package whose file holds firmware only, at file offset 0xBFFC0. */
typedef struct {
    char signature[4]; /* "VMBV" */
    uint8_t versionMajor;
    uint8_t versionMinor;
    uint8_t versionSubMinor;
    uint8_t build_month;
    uint8_t build_date;
    uint8_t pad0;
    uint16_t build_year;
    uint8_t reserved_0[4];
    uint8_t version_string_len;
    char version_string[36];
    uint8_t reserved_1[10];
    uint8_t pad1;
    uint16_t checksum;
} MBI_Version_t;

/* RISC firmware; every number is big-endian. */
typedef struct {
    uint32_t preamble[2];
    uint32_t start;
    uint32_t length;
    uint32_t revision[3]; /* major, minor, subminor */
    uint32_t attribute;
    uint32_t supported; /* 8, 16 or 32: the engine that it is for */
    uint32_t reserved;
    char notice[36];
    char name[38];
    uint8_t pad[2];
    uint32_t postamble;
} Fw_Header_t;

/* EDC (PHY) firmware. Bytes 1 to 3 of the revision are its version; `supported` is big-endian. */
typedef struct {
    uint32_t cookie; /* 0x5555BBBB */
    uint32_t checksum;
    uint32_t start;
    uint32_t length;
    uint8_t revision[4];
    uint32_t reserved;
    uint32_t reserved_2;
    uint32_t attribute;
    uint32_t supported; /* 0x20000008 */
} EDC_Header_t;

/* MPI firmware, likewise. */
typedef struct {
    uint32_t preamble[2];
    uint32_t start;
    uint32_t length;
    uint8_t revision[4];
    uint32_t reserved;
    uint32_t reserved_2;
    uint32_t attribute;
    uint32_t supported; /* 0x10000008 */
} Mpi_Header_t;

/* MPI configuration parameters. */
typedef struct {
    uint32_t cookie;   /* 0x5555AAAA */
    uint32_t checksum; /* the first 320 words sum to 0 */
    uint32_t start;
    uint32_t length;
    uint32_t port0_offset;
    uint32_t port1_offset;
    uint16_t vendor_id;
    uint16_t device_id;
    uint8_t revision[4]; /* subminor, minor, major */
} MpiCfg_Header_t;

/* Components of the NIC processor: at the start of its firmware, at the end of the others. */
typedef struct {
    uint32_t Signature;
    uint8_t Version[4]; /* major, minor, subminor */
    uint32_t Attributes;
    uint32_t Length;
    uint32_t Reserved1;
    uint32_t Reserved2;
    uint32_t Reserved3;
    uint32_t Checksum; /* the component's 32-bit words sum to 0 */
} sFlashSectionHeader;

/* One image of a PCI expansion ROM: its header, and the data structure that the header points to. */
typedef struct {
    uint8_t signature[2]; /* 0x55, 0xAA */
    uint8_t reserved[22];
    uint16_t dataoffset;
    uint8_t pad[6];
} Pci_Header_t;

typedef struct {
    char signature[4]; /* "PCIR" */
    uint16_t vid;
    uint16_t did;
    uint8_t reserved0[2];
    uint16_t pcidatalen;
    uint8_t pcidatarev;
    uint8_t classcode[3];
    uint16_t imagelength;     /* in 512 bytes */
    uint8_t revisionlevel[2]; /* minor, major */
    uint8_t codetype;         /* 0 x86 BIOS, 1 FCode, 2 PXE, 3 EFI */
    uint8_t indicator;        /* bit 7: the last image */
    uint8_t reserved1[2];
    uint8_t pad[8];
} Pci_Data_t;
#pragma pack(pop)

/* ---- Records that callers and the library hand to each other ---- */

/* Versions of all components: Existing on the adapter, New in a file. 0 where none was found.
 * The library fills New fields only, and knows nothing of the build date. */
typedef struct {
    uint8_t ExistingPxeBootVersionMajor, ExistingPxeBootVersionMinor;
    uint8_t NewPxeBootVersionMajor, NewPxeBootVersionMinor;
    uint8_t ExistingNicFCodeVersionMajor, ExistingNicFCodeVersionMinor;
    uint8_t NewNicFCodeVersionMajor, NewNicFCodeVersionMinor;
    uint8_t ExistingNicEfiVersionMajor, ExistingNicEfiVersionMinor;
    uint8_t NewNicEfiVersionMajor, NewNicEfiVersionMinor;
    uint8_t ExistingiSCSIEfiVersionMajor, ExistingiSCSIfiVersionMinor;
    uint8_t NewiSCSIEfiVersionMajor, NewiSCSIEfiVersionMinor;
    uint8_t ExistingiSCSIFCodeVersionMajor, ExistingiSCSIFcodeVersionMinor;
    uint8_t NewiSCSIFCodeVersionMajor, NewiSCSIFCodeVersionMinor;
    uint8_t ExistingiSCSIBiosVersionVersionMajor, ExistingiSCSIBiosVersionMinor;
    uint8_t NewiSCSIBiosVersionMajor, NewiSCSIBiosVersionMinor;
    /* Fibre Channel boot code */
    uint8_t ExistingBiosVersionMajor, ExistingBiosVersionMinor;
    uint8_t NewBiosVersionMajor, NewBiosVersionMinor;
    uint8_t ExistingFCodeVersionMajor, ExistingFCodeVersionMinor;
    uint8_t NewFCodeVersionMajor, NewFCodeVersionMinor;
    uint8_t ExistingEFIVersionMajor, ExistingEFIVersionMinor;
    uint8_t NewEFIVersionMajor, NewEFIVersionMinor;
    uint8_t ExistingFCoEBiosVersionMajor, ExistingFCoEBiosVersionMinor;
    uint8_t NewFCoEBiosVersionMajor, NewFCoEBiosVersionMinor;
    uint8_t ExistingFCoEFCodeVersionMajor, ExistingFCoEFCodeVersionMinor;
    uint8_t NewFCoEFCodeVersionMajor, NewFCoEFCodeVersionMinor;
    uint8_t ExistingFCoEEFIVersionMajor, ExistingFCoEEFIVersionMinor;
    uint8_t NewFCoEEFIVersionMajor, NewFCoEEFIVersionMinor;
    uint8_t ExistingRiscFwVersionMajor, ExistingRiscFwVersionMinor, ExistingRiscFwVersionSubMinor;
    uint8_t NewRiscFwVersionMajor, NewRiscFwVersionMinor, NewRiscFwVersionSubMinor;
    uint8_t ExistingFCoERiscFwVersionMajor, ExistingFCoERiscFwVersionMinor, ExistingFCoERiscFwVersionSubMinor;
    uint8_t NewFCoERiscFwVersionMajor, NewFCoERiscFwVersionMinor, NewFCoERiscFwVersionSubMinor;
    /* Minor before major, here and in the MPI configuration. */
    uint8_t ExistingMpiFwVersionMinor, ExistingMpiFwVersionMajor, ExistingMpiFwVersionSubMinor;
    uint8_t NewMpiFwVersionMajor, NewMpiFwVersionMinor, NewMpiFwVersionSubMinor;
    uint8_t ExistingEdcFwVersionMajor, ExistingEdcFwVersionMinor, ExistingEdcFwVersionSubMinor;
    uint8_t NewEdcFwVersionMajor, NewEdcFwVersionMinor, NewEdcFwVersionSubMinor;
    uint8_t ExistingMultibootVersionMajor, ExistingMultibootVersionMinor, ExistingMultibootVersionSubMinor;
    uint8_t NewMultibootVersionMajor, NewMultibootVersionMinor, NewMultibootVersionSubMinor;
    uint8_t ExistingMpiCfgVersionMinor, ExistingMpiCfgVersionMajor, ExistingMpiCfgVersionSubMinor;
    uint8_t NewMpiCfgVersionMajor, NewMpiCfgVersionMinor, NewMpiCfgVersionSubMinor;
    uint8_t ExistingBootlaoderVersionMajor, ExistingBootlaoderVersionMinor, ExistingBootlaoderVersionSubMinor;
    uint8_t NewBootlaoderVersionMajor, NewBootlaoderVersionMinor, NewBootlaoderVersionSubMinor;
    uint8_t ExistingCRBinitVersionMajor, ExistingCRBinitVersionMinor, ExistingCRBinitVersionSubMinor;
    uint8_t NewCRBinitVersionMajor, NewCRBinitVersionMinor, NewCRBinitVersionSubMinor;
    uint8_t ExistingPegtuneVersionMajor, ExistingPegtuneVersionMinor, ExistingPegtuneVersionSubMinor;
    uint8_t NewPegtuneVersionMajor, NewPegtuneVersionMinor, NewPegtuneVersionSubMinor;
    /* NIC firmware */
    uint8_t ExistingR7VFirmwareVersionMajor, ExistingR7VFirmwareVersionMinor,
        ExistingR7VFirmwareVersionSubMinor;
    uint8_t NewR7VFirmwareVersionMajor, NewR7VFirmwareVersionMinor, NewR7VFirmwareVersionSubMinor;
    uint8_t BuildDateByte1, BuildDateByte2;
    uint16_t BuildDateWord;
} MultibootVersions;

/* The adapter function that images are made for. */
typedef struct cvfuHbaIdentifiers {
    uint32_t vendorId; /* subsystem ids */
    uint32_t deviceId;
    uint32_t deviceNumber;
    uint32_t region;
    uint32_t bufSize;
    uint16_t deviceKXP; /* PCI device id */
    uint16_t chipRev;
    uint32_t reserved1;
    char acHBAModel[256];
    uint32_t reserved2[256];
} cvfuHbaIdentifiers;

/* Versions as texts; empty where there is no such component. */
typedef struct cvfu_fw_image_versions {
    char MultiBootVersion[24];   /* 5.02.07 */
    char MultiBootVersionF2[24]; /* 5.2.7 */
    char FCFirmwareVersion[24];
    char FCoEFirmwareVersion[24];
    char NICFirmwareVersion[24];
    char NicBiosBoot[24];
    char NicFCodeBoot[24];
    char NicEFIBoot[24];
    char FCBiosBoot[24];
    char FCFCodeBoot[24];
    char FCEFIBoot[24];
    char FCoEBiosBoot[24];
    char FCoEFCodeBoot[24];
    char FCoEEFIBoot[24];
    char iSCSIBiosBoot[24];
    char iSCSIFCodeBoot[24];
    char iSCSIEFIBoot[24];
    char CRBInit[24];
    char PegTune[24];
    char BootLoader[24];
} CVFU_FW_IMAGE_VERSIONS;

typedef struct cvfu_image_supported_adapter_entry {
    uint32_t deviceID;
    uint32_t vendorID;
    uint32_t subsystemDeviceID;
    uint32_t subsystemVendorID;
} CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY;

typedef struct cvfu_bootinfo_s {
    uint32_t ISCSIFlags;
    uint8_t ISCSIMode;    /* 0 to 4 */
    uint8_t FCBFSEnabled; /* boot from SAN over FCoE, R7V adapters only */
    uint8_t reserved[128];
} CVFU_BOOTINFO_T;

struct _cvfu_vpd_entry {
    char Tag[4]; /* two characters; "00" for the product's name */
    uint8_t FieldData[128];
    char Description[81];
};
struct _cvfu_vpd_info {
    uint32_t NumEntries;
    struct _cvfu_vpd_entry Entries[30];
};

#pragma GCC visibility push(default)

/* ---- Host rows ---- */
extern DEVICE_UPDATE_FUNCTIONS gDeviceUpdateFunctions[100];
extern int gDeviceUpdateFunctionCount;
extern void (*g_cvfuLogMsg)(int loglevel, const char* message); /* the logger of the row used last */

/* ---- Update, check, read back ---- */

/* Writes a multiboot file to the adapter. chipVersion is the chip's revision; the subsystem ids decide which
 * components of the file it takes. Blocks for two seconds and more a region. */
CVFU_STATUS cvfuUpdateFirmwareImage2(void* portID, int deviceID, int chipVersion, int subsysDeviceID,
                                     int subsysVendorID, const char* acAdapterModel, int bufSize,
                                     const uint8_t* imageBuf, CVFU_UPDATE_STATUS_HANDLER callback);
CVFU_STATUS cvfuUpdateFirmwareImage(void* portID, int deviceID, int chipVersion, int subsysDeviceID,
                                    int subsysVendorID, const char* acAdapterModel, int bufSize,
                                    const uint8_t* imageBuf);

/* Whether a file fits an adapter; touches no device. */
CVFU_STATUS cvfuValidateFirmwareImage(uint32_t deviceID, uint32_t ssDeviceID, uint32_t ssVendorID,
                                      uint32_t chipVersion, int imageBufSize, const uint8_t* imageBuf);
CVFU_STATUS cvfuValidateChipRevision(int deviceID, int chipRevision);

#ifndef EXPORTS_OF_HBACLI
/* Compares the adapter's flash with what an update from the file writes. Not in libhbacli. */
CVFU_STATUS cvfuPostValidateFirmwareImage(void* portID, uint32_t deviceID, uint32_t ssDeviceID,
                                          uint32_t ssVendorID, uint32_t chipVersion,
                                          const char* acAdapterModel, int imageBufSize,
                                          const uint8_t* imageBuf);
#endif

/* ---- Information ---- */

CVFU_STATUS cvfuGetFirmwareImageVersion(CVFU_FW_IMAGE_VERSIONS* pVersions, int bufSize,
                                        const uint8_t* imageBuf);
CVFU_STATUS cvfuGetFlashVersions(void* portID, uint32_t deviceID, uint32_t chipVersion,
                                 CVFU_FW_IMAGE_VERSIONS* pVersions);

/* The adapters that a file is meant for, and (V2, V3) its chip revisions as a text. V3 also knows files of
 * plain Fibre Channel firmware. The caller frees list and text with free(). */
CVFU_STATUS cvfuGetFirmwareImageSupportedAdapters(CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY** cardList,
                                                  uint32_t* cardCount, const uint8_t* imageBuffer,
                                                  uint32_t imageBufferSize);
CVFU_STATUS cvfuGetFirmwareImageSupportedAdaptersV2(CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY** cardList,
                                                    uint32_t* cardCount, char** chipIDs,
                                                    const uint8_t* imageBuffer, uint32_t imageBufferSize);
CVFU_STATUS cvfuGetFirmwareImageSupportedAdaptersV3(CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY** cardList,
                                                    uint32_t* cardCount, char** chipIDs,
                                                    const uint8_t* imageBuffer, uint32_t imageBufferSize);

/* Boot settings of a physical port, 0 to 3. */
CVFU_STATUS cvfuGetPortBootInfo(void* portID, uint32_t deviceID, uint32_t physicalPort,
                                CVFU_BOOTINFO_T* pBootInfo);

/* ---- Board configuration, from its text description ---- */

/* Changes the fields that the text names, if the text is made for this adapter. */
CVFU_STATUS cvfuUpdateBoardConfigData(void* portID, int deviceID, int subsysDeviceID, int subsysVendorID,
                                      int bufSize, const char* datBuf);
/* The same for whole 32-bit fields and without looking at ids. */
CVFU_STATUS cvfuReplaceBoardConfigData(void* portID, int deviceID, int bufSize, const char* datBuf);

/* ---- Single steps of the above ----
 * Where no length is given, the caller vouches for the lengths that the data itself names; a part larger than
 * any flash region is refused. `buffer` is the start of a multiboot file, `region` an entry of its layout
 * table, `dufIndex` a host's row.
 */

CVFU_STATUS cvfuMakeFlashRegionBuffer(void* portID, uint32_t deviceID, uint32_t region, uint32_t* pBufLen,
                                      uint8_t** ppBuf);
CVFU_STATUS cvfuGetHBAOptionROMInfos(void* portID, uint32_t dufIndex, uint8_t* OptionROMBuffer,
                                     uint32_t RegionNo);
void cvfuLogMessage(int loglevel, const char* fmt, ...) __attribute__((format(printf, 2, 3)));
int cvfustriscmp(const char* string1, const char* string2);
char* cvfuRightTrim(const char* chString, uint32_t len);
void* cvfuZMalloc(size_t sizeToAllocate);
int cvfuOSSSleep(uint32_t sleepLengthInSeconds);

/* Families and protocols of PCI device ids. */
int cvfuIsKallorDevice(int deviceID);
int cvfuIsR7VDevice(int deviceID);
int cvfuIsOrvellDevice(int deviceID);
int cvfuIsBreskaDevice(int deviceID);
int cvfuIsNICDevice(int deviceID);
int cvfuIsFCOEDevice(int deviceID);
int cvfuIsISCSIDevice(int deviceID);
int cvfuIsRDMADevice(int deviceID);
int cvfuIsFCDevice(int deviceID);

/* Region codes in the order of writing; the arrays have room for 8, 13 and 10. */
void cvfuInitR7VFlashUpdateSequence(uint32_t* R7VFlashUpdateSequence, uint32_t* sequenceCount,
                                    uint16_t chipVersion, int iltOnly);
void cvfuInitOrvellFlashUpdateSequence(uint32_t* FlashUpdateSequence, uint32_t* sequenceCount, int iltOnly);
void cvfuInitBreskaFlashUpdateSequence(uint32_t* flashUpdateSequence, uint32_t* sequenceCount);
CVFU_STATUS cvfuGetUpdateErrorCode(uint32_t region, uint32_t deviceID);

/* Image layout table. */
int cvfuILT_ValidateILTHeader(const uint8_t* buffer, uint32_t buflen);
uint32_t cvfuILT_Header_GetImageHeaderSize(const uint8_t* buffer);
int cvfuILT_Header_CompareSignature(const uint8_t* buffer);
uint16_t cvfuILT_Header_GetTableVersion(const uint8_t* buffer);
uint16_t cvfuILT_Header_GetTableLength(const uint8_t* buffer);
uint16_t cvfuILT_Header_GetTableCheckSum(const uint8_t* buffer);
uint16_t cvfuILT_Header_GetNumOfRegionEntries(const uint8_t* buffer);
char* cvfuILT_Header_GetImageVersion(const uint8_t* buffer, char* pImageVer);
int cvfuILT_Header_GetImageVersionNoSeparator(const uint8_t* buffer, char* pImageVer);
ILT_Timestamp_t* cvfuILT_Region_GetTimeStampEntry(const uint8_t* buffer);
ILT_Region_t* cvfuILT_Region_GetRegionByIndex(const uint8_t* buffer, uint16_t index);
CVFU_STATUS cvfuValidateILTImageHeader(uint32_t deviceID, uint32_t subsysDeviceId, uint32_t subsysVendorId,
                                       const uint8_t* buffer, uint32_t bufsize);
CVFU_STATUS cvfuValidateILTChipVersion(uint32_t chipVersion, const uint8_t* buffer, uint32_t bufsize);
int cvfuGetSpecificImageComponentInBuffer(uint8_t* outBuffer, const uint8_t* inBuffer,
                                          const ILT_Region_t* region);
int cvfuUdpateTimeStamp(uint8_t* updatedbuffer, const uint8_t* buffer);

/* Card types: the adapter's own (-1: none) and the bits of a region entry. */
ILT_CardType_Header_t* cvfuILT_CardType_Header_GetCardListHeader(const uint8_t* buffer);
uint16_t cvfuILT_CardType_Header_GetNumOfCardTypeList(const uint8_t* buffer);
ILT_CardTypeList_t* cvfuILT_CardTypeList_GetCardTypeListByIndex(const uint8_t* buffer, uint16_t index);
int cvfuILT_CardTypeList_CompareSignature(const ILT_CardTypeList_Entry_t* entry, uint32_t deviceID,
                                          uint32_t subsysDeviceId, uint32_t subsysVendorId);
int cvfuILT_CardTypeList_SearchSignatureInDefaultCardList(const uint8_t* buffer, uint32_t deviceID,
                                                          uint32_t subsysDeviceId, uint32_t subsysVendorId);
int cvfuILT_CardTypeList_GetMyCardTypeFromCardList(const uint8_t* buffer, uint32_t deviceID,
                                                   uint32_t subsysDeviceId, uint32_t subsysVendorId);
int cvfuILT_R7VCardTypeList_GetMyCardTypeFromCardList(const uint8_t* buffer, uint32_t deviceID,
                                                      uint32_t subsysDeviceId, uint32_t subsysVendorId);
void cvfuResetSwapBit(uint16_t* cardType);
int cvfuCardTypeCompare(uint16_t cardType_1, uint16_t cardType_2);

/* Sums and words. `size` and `bytes` count words. */
uint16_t cvfuHLPR_Sum16(const void* buf, uint32_t size);
uint16_t cvfuCalculateChksum(const void* buf, uint32_t bytes);
uint32_t cvfuHLPR_Sum32(const void* buf, uint32_t size);
uint32_t cvfuHLPR_GetDoubleWord(uint16_t lo, uint16_t hi);
uint8_t cvfuHLPR_GetByte0(uint32_t input);
uint8_t cvfuHLPR_GetByte1(uint32_t input);
uint8_t cvfuHLPR_GetByte2(uint32_t input);
uint8_t cvfuHLPR_GetByte3(uint32_t input);
uint32_t cvfuHLPR_BEndian4(const uint8_t* p);
int cvfuValidateFLTLocator(const uint8_t* buffer);
int cvfuValidateR7VFLTLocator(const uint8_t* buffer);

/* Whole files and their components for an adapter. */
CVFU_STATUS cvfuValidateFlash(uint32_t deviceID, uint32_t ssDeviceID, uint32_t ssVendorID,
                              uint16_t chipVersion, uint32_t imageBufSize, const uint8_t* imageBuf,
                              MultibootVersions* pVersions, uint16_t* pCardType,
                              const CVFU_FLASH_LAYOUT_TABLE* pFLT);
int8_t cvfuHowManyImagesForCardType(const uint8_t* buffer, int16_t cardType, uint16_t chipVersion);
int8_t cvfuValidateImageComponents(uint32_t deviceID, uint16_t chipVersion, const uint8_t* buffer,
                                   uint16_t totalImages, int16_t cardType, MultibootVersions* pVersions);
CVFU_STATUS cvfuGetImageFWVersions(const uint8_t* buffer, MultibootVersions* pVersions);
int cvfuValidateMBV(const uint8_t* imageBuf, int bufSize);
int cvfuValidateFCFirmwareImage(const uint8_t* imageBuffer, uint32_t imageBufferSize, const char* familyCode,
                                uint32_t familyCodeLength);
void cvfuAddChipIDToList(uint16_t chipID, uint16_t* chipIDList, uint32_t* chipIDCount);

/* One component, by the rules of a family: 0, or a negative code. */
int8_t cvfuValidateImages(const ILT_Region_t* region, const uint8_t* buffer, MultibootVersions* pVersions);
int8_t cvfuValidateR7VImages(const ILT_Region_t* region, const uint8_t* buffer, MultibootVersions* pVersions);
int8_t cvfuValidateOrvellImages(const ILT_Region_t* region, const uint8_t* buffer,
                                MultibootVersions* pVersions);
int8_t cvfuValidateBreskaImages(const ILT_Region_t* region, const uint8_t* buffer,
                                MultibootVersions* pVersions);

/* One component, by what it holds: 1 when it is good. */
int cvfuValidateRiscFirmwareImage(const uint8_t* buffer, const ILT_Region_t* region,
                                  MultibootVersions* pVersions, uint32_t supported_value);
int cvfuValidateEdcFirmwareImage(const uint8_t* buffer, const ILT_Region_t* region,
                                 MultibootVersions* pVersions);
int cvfuValidateMpiFirmwareImage(const uint8_t* buffer, const ILT_Region_t* region,
                                 MultibootVersions* pVersions);
int cvfuValidateMpiConfigParamImage(const uint8_t* buffer, const ILT_Region_t* region,
                                    MultibootVersions* pVersions);
int cvfuValidateBootloaderImage(const uint8_t* buffer, const ILT_Region_t* region,
                                MultibootVersions* pVersions);
int cvfuValidateCRBinitImage(const uint8_t* buffer, const ILT_Region_t* region, MultibootVersions* pVersions);
int cvfuValidatePegtuneImage(const uint8_t* buffer, const ILT_Region_t* region, MultibootVersions* pVersions);
int cvfuValidateR7VFirmwareImage(const uint8_t* buffer, const ILT_Region_t* region,
                                 MultibootVersions* pVersions);
int cvfuValidateR7VFirmwareBuffer(const uint8_t* firmware);

int cvfuValidateNICBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                            MultibootVersions* pVersions);
int cvfuValidateFCoEBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                             MultibootVersions* pVersions);
int cvfuValidateR7VNICBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                               MultibootVersions* pVersions);
int cvfuValidateR7VFCoEBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                                MultibootVersions* pVersions);
int cvfuValidateR7ViSCSIBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                                 MultibootVersions* pVersions);
int cvfuValidateOrvellNICBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                                  MultibootVersions* pVersions);
int cvfuValidateOrvellFCBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                                 MultibootVersions* pVersions);
int cvfuValidateOrvellFCoEBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                                   MultibootVersions* pVersions);
int cvfuValidateOrvelliSCSIBootCode(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                                    MultibootVersions* pVersions);

/* Firmware headers: copy, version, log, check. */
void cvfuGetFirmwareHeader(Fw_Header_t* fw, const uint8_t* buffer);
void cvfuGetRiscVersion(Fw_Header_t fw, MultibootVersions* pVersions);
void cvfuPrintFirmwareHeader(Fw_Header_t fw);
int cvfuValidateFirmware(Fw_Header_t fw, const ILT_Region_t* region, uint32_t supported_value);
void cvfuGetEdcFirmwareHeader(EDC_Header_t* edc, const uint8_t* buffer);
void cvfuGetEdcFirmwareVersion(EDC_Header_t edc, MultibootVersions* pVersions);
void cvfuPrintEdcFirmwareHeader(EDC_Header_t edc);
int cvfuValidateEdcFirmware(EDC_Header_t edc, const ILT_Region_t* region);
void cvfuGetMpiFirmwareHeader(Mpi_Header_t* mpi, const uint8_t* buffer);
void cvfuGetMpiFirmwareVersion(Mpi_Header_t mpi, MultibootVersions* pVersions);
void cvfuPrintMpiFirmwareHeader(Mpi_Header_t mpi);
int cvfuValidateMpiFirmware(Mpi_Header_t mpi, const ILT_Region_t* region);
void cvfuGetMpiCfgParamsHeader(MpiCfg_Header_t* mpiCfg, const uint8_t* buffer);
void cvfuGetMpiCfgParamsVersion(MpiCfg_Header_t mpiCfg, MultibootVersions* pVersions);
void cvfuPrintMpiCfgParamsHeaderInfo(MpiCfg_Header_t mpiCfg);
int cvfuValidateMpiCfgParamsSignature(MpiCfg_Header_t mpiCfg, const ILT_Region_t* region);
int cvfuVerifyMpiCfgParamsHeaderChkSum(MpiCfg_Header_t mpiCfg, const uint8_t* buffer, uint32_t bufsize);
int cvfuValidateBootloader(const uint8_t* bootloader, const ILT_Region_t* region,
                           MultibootVersions* pVersions, uint32_t BootLoaderSize);
int cvfuValidateCRBinit(const uint8_t* crbinit, const ILT_Region_t* region, MultibootVersions* pVersions,
                        uint32_t CrbInitSize);
int cvfuValidatePegtune(const uint8_t* pegtune, const ILT_Region_t* region, MultibootVersions* pVersions,
                        uint32_t pegTuneSize);
int cvfuValidateR7VFirmware(const uint8_t* firmware, const ILT_Region_t* region,
                            MultibootVersions* pVersions);

/* Components of a file, at their own offsets in a buffer of the file's size, as an adapter will get them: all
 * of a card type (their number, or 235 and above), or one (0, or 235 and above). */
int16_t cvfuCombineR7VImageComponentsInBuffer(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                                              uint16_t totalImages, int16_t cardType,
                                              cvfuHbaIdentifiers subSystemInfo);
int16_t cvfuCombineOrvellImageComponentsInBuffer(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                                                 uint16_t totalImages, int16_t cardType,
                                                 cvfuHbaIdentifiers subSystemInfo);
int16_t cvfuCombineBreskaImageComponentsInBuffer(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                                                 uint16_t totalImages, int16_t cardType,
                                                 cvfuHbaIdentifiers subSystemInfo);
uint8_t cvfuCombineR7VImage(uint8_t* updateBuffer, const ILT_Region_t* region, const uint8_t* buffer,
                            cvfuHbaIdentifiers subSystemInfo);
uint8_t cvfuCombineOrvellImage(uint8_t* updateBuffer, const ILT_Region_t* region, const uint8_t* buffer,
                               cvfuHbaIdentifiers subSystemInfo);
uint8_t cvfuCombineBreskaImage(uint8_t* updateBuffer, const ILT_Region_t* region, const uint8_t* buffer,
                               cvfuHbaIdentifiers subSystemInfo);

/* The same for one component by what it holds: 1 when that worked. */
int cvfuUpdateR7VFirmware(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                          const ILT_Region_t* region);
int cvfuUpdateGeneric(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer, const ILT_Region_t* region);
int cvfuUpdateR7VCRBInitRegion(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                               const ILT_Region_t* region);
int cvfuUpdateR7VPegTuneRegion(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                               const ILT_Region_t* region);
int cvfuUpdateR7VBoardConfigRegion(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                                   const ILT_Region_t* region);
int cvfuUpdateR7VBootLoaderRegion(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                                  const ILT_Region_t* region);
int cvfuUpdateOrvellNICBootCode(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                                const ILT_Region_t* region);
int cvfuUpdateR7VNICPartition(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                              const ILT_Region_t* region);
int cvfuUpdateR7VNICBootCode(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                             const ILT_Region_t* region);
int cvfuUpdateR7VFCoEBootCode(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                              const ILT_Region_t* region, cvfuHbaIdentifiers subSystemInfo,
                              uint16_t deviceID);
int cvfuUpdateOrvellFCoEBootCode(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                                 const ILT_Region_t* region, cvfuHbaIdentifiers subSystemInfo,
                                 uint16_t deviceID);
int cvfuUpdateR7ViSCSIBootCode(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                               const ILT_Region_t* region, cvfuHbaIdentifiers subSystemInfo,
                               uint16_t deviceID);
int cvfuUpdateOrvelliSCSIBootCode(uint8_t* pUpdatedFlashImageBuffer, const uint8_t* buffer,
                                  const ILT_Region_t* region, cvfuHbaIdentifiers subSystemInfo,
                                  uint16_t deviceID);

/* The drivers behind cvfuUpdateFirmwareImage2, and single region writes. */
CVFU_STATUS cvfuFlashUpdateR7V(void* portID, uint32_t dufIndex, uint32_t deviceID, uint32_t ssDeviceID,
                               uint32_t ssVendorID, uint16_t chipVersion, const char* acAdapterModel,
                               uint32_t imageBufSize, const uint8_t* imageBuf,
                               CVFU_UPDATE_STATUS_HANDLER callback);
CVFU_STATUS cvfuFlashUpdateOrvell(void* portID, uint32_t dufIndex, uint32_t deviceID, uint32_t ssDeviceID,
                                  uint32_t ssVendorID, uint16_t chipVersion, const char* acAdapterModel,
                                  uint32_t imageBufSize, const uint8_t* imageBuf,
                                  CVFU_UPDATE_STATUS_HANDLER callback);
CVFU_STATUS cvfuFlashUpdateBreska(void* portID, uint32_t dufIndex, uint32_t deviceID, uint32_t ssDeviceID,
                                  uint32_t ssVendorID, uint16_t chipVersion, const char* acAdapterModel,
                                  uint32_t imageBufSize, const uint8_t* imageBuf,
                                  CVFU_UPDATE_STATUS_HANDLER callback);
CVFU_STATUS cvfuEthernetUpdateR7VOptionRom(void* portID, uint32_t dufIndex, uint8_t* pBuffer, uint32_t Region,
                                           uint32_t RegionSize);
CVFU_STATUS cvfuFCUpdateR7VOptionRom(void* portID, uint32_t dufIndex, uint16_t chipVersion, uint8_t* pBuffer,
                                     uint32_t Region, uint32_t RegionSize);
CVFU_STATUS cvfuFCUpdateOrvellOptionRom(void* portID, uint32_t dufIndex, uint16_t chipVersion,
                                        uint8_t* pBuffer, uint32_t Region, uint32_t RegionSize);
#ifndef EXPORTS_OF_HBACLI
/* Not in libhbacli, like the read-back that it does. */
CVFU_STATUS cvfuPostValidateFlash(void* portID, uint32_t dufIndex, uint32_t deviceID, uint32_t ssDeviceID,
                                  uint32_t ssVendorID, uint16_t chipVersion, const char* acAdapterModel,
                                  uint32_t imageBufSize, const uint8_t* imageBuf);
CVFU_STATUS cvfuCompareILTWithFLT(uint32_t deviceID, uint16_t chipVersion, uint32_t imageBufSize,
                                  const uint8_t* imageBuf, const CVFU_FLASH_LAYOUT_TABLE* pFLT);
#endif

/* Vital product data. */
int cvfuIsBlankVpd(const uint8_t* pVpdBuffer, int iVpdSize);
CVFU_STATUS cvfuVerifyVpdStartTag(const uint8_t* pVpdBuffer, uint32_t vpdSize);
CVFU_STATUS cvfuVerifyVpdEndTag(const uint8_t* pVpdBuffer, uint32_t* ETPos, uint32_t vpdSize);
CVFU_STATUS cvfuUpdateVpdField(uint8_t* pVpdBuffer, int iVpdSize, const char* pVpdTag, const char* pFieldData,
                               int iFieldDataLen);
CVFU_STATUS cvfuFindEmbeddedFFVTag(const uint8_t* vpdBuffer, int iVpdSize, char* altTag);
const char* cvfuGetVPDFieldDescripton(const char* pVpdTag);
int cvfuIsVPDTagAlreadyDiscovered(const struct _cvfu_vpd_info* pVPDInfo, const char* pVPDTag);
CVFU_STATUS cvfuGetVPDInfoFromBuf(const uint8_t* vpdBuffer, uint32_t vpdSize,
                                  struct _cvfu_vpd_info* pVPDInfo);
CVFU_STATUS cvfuUpdateR7VVpdRegion(void* portID, uint32_t dufIndex, uint32_t deviceID,
                                   const MultibootVersions* pVersions, int iRegionNo, int iVpdSize,
                                   uint8_t* pReturnVpdForRestore);
CVFU_STATUS cvfuUpdateAndRestoreR7VVPD(void* portID, uint32_t dufIndex, uint32_t deviceID,
                                       const MultibootVersions* pVersions, int iVpdSize);
CVFU_STATUS cvfuUpdateAndRestoreOrvellVPD(void* portID, uint32_t dufIndex, uint32_t deviceID,
                                          const MultibootVersions* pVersions, int iRegionNo, int iVpdSize);

/* PCI expansion-ROM images: `buf` is the first byte of one, `pcir` its data structure. */
int cvfuCompareSignature(const uint8_t* buffer, const char* signature);
uint16_t cvfuGetDataOffset(const uint8_t* buf);
uint16_t cvfuGetDataLength(const Pci_Data_t* pcir);
uint32_t cvfuGetImageLength(const Pci_Data_t* pcir);
int cvfuIsBIOSImage(const Pci_Data_t* pcir);
int cvfuIsBiosImage(const Pci_Data_t* pcir);
int cvfuIsFcodeImage(const Pci_Data_t* pcir);
int cvfuIsEfiImage(const Pci_Data_t* pcir);
int cvfuIsPXEImage(const Pci_Data_t* pcir);
int cvfuIsLastImage(const Pci_Data_t* pcir);
int cvfuIsDriverImage(const Pci_Data_t* pcir);
int cvfuIsVendorImage(const Pci_Data_t* pcir);
int cvfuGetHeaderAndData(const uint8_t* buf, const Pci_Header_t** header, const Pci_Data_t** data);
int cvfuGetFileImageHeader(FILE* fp, uint8_t* header, uint8_t* data, long start);
void cvfuPrintDataStructure(const Pci_Header_t* h, const Pci_Data_t* p, int image);
const uint8_t* cvfuGetBootCodeEnd(const uint8_t* buffer);
uint16_t cvfu_cvpci_chg_endian(const uint8_t* tbuf, int size);

/* Versions of a chain of boot images. `type`: 0 NIC, 1 FCoE, 2 iSCSI, 4 FC; in libhbacli a PCI device id. */
int cvfuGetImageBootVersions(const uint8_t* buf, MultibootVersions* versions, uint16_t type);
#ifndef EXPORTS_OF_ISCSIMGR
/* libhbacli only. */
int cvfuGetR7VImageBootVersions(const uint8_t* buf, MultibootVersions* versions, uint16_t type);
int cvfuGetOrvellImageBootVersions(const uint8_t* buf, MultibootVersions* versions, uint16_t type);
int cvfuValidateR7VNICPartition(const uint8_t* buffer, const ILT_Region_t* region, uint16_t deviceID,
                                MultibootVersions* pVersions);
#endif

/* Carries the BIOS settings and the subsystem id of the adapter's boot code over to a new one. */
int cvfuPreserveKXPDefaults(const uint8_t* biosOriBuf, uint8_t* pBuffer, uint32_t iMaxSize);

/* Boot images common to several chips: one image at iOffset. KXPString is "KXP" and the device id in
 * hexadecimal, adapterhwtype and hardwareType the id alone. */
int cvfuComputeChecksum(int bUpdate, uint8_t* m_Data, int iOffset);
int cvfuIsCommonBIOSImage(const uint8_t* m_Data, int iOffset);
int cvfuValidate(const uint8_t* m_Data, const char* adapterhwtype, int iOffset);
int cvfuUpdateImage(uint16_t subsysDeviceId, uint16_t subsysVendorId, uint8_t* m_Data, const char* HBAModel,
                    const char* KXPString, int iOffset);
int cvfuUpdateiSCSIImage(uint16_t subsysDeviceId, uint16_t subsysVendorId, uint8_t* m_Data,
                         const char* HBAModel, const char* KXPString, int iOffset);
int cvfuIsCommonEFIImage(const uint8_t* m_Data, const char* hardwareType);
int cvfuValidateEFI(const uint8_t* m_Data, const char* adapterhwtype, int iOffset);
int cvfuUpdateImageEFI(uint16_t subsysDeviceId, uint16_t subsysVendorId, uint8_t* m_Data,
                       const char* KXPString, int iOffset);
int cvfuIsCommonFCodeImage(const uint8_t* m_Data, const char* hardwareType);
int cvfuValidateFCode(const uint8_t* m_Data, const char* hardwareType, int iType, int iOffset);
int cvfuUpdateImageFCode(uint16_t subsysDeviceId, uint16_t subsysVendorId, uint8_t* m_Data,
                         const char* KXPString, int iOffset);

/* Whole chains of boot images: 1 when they suit the function, and rewriting them for it (0 when done). */
int cvfuValidateNICPciHeaders(const uint8_t* buf, uint16_t deviceID);
int cvfuValidateNICPartitionPciHeaders(const uint8_t* buf, uint16_t deviceID);
int cvfuValidateFCoEPciHeaders(const uint8_t* buf, uint16_t deviceID);
int cvfuValidateiSCSIPciHeaders(const uint8_t* buf, uint16_t deviceID);
int cvfuUpdateAllPciHeaders(uint8_t* buf, uint16_t ssvid, uint16_t ssdid, uint16_t deviceID,
                            const char* model);
int cvfuUpdateiSCSIPciHeaders(uint8_t* buf, uint16_t ssvid, uint16_t ssdid, uint16_t deviceID,
                              const char* model);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
