// The FC device-management library `libcvsdm_cna_provider`: records, status words and calls.
//
// Every call answers a status word, 0 for success, unless it is declared otherwise. `port` is 0 on all but
// the first-generation converged adapters, where the handle decides as well.
#pragma once
#include "base/types.h"
#include "hbacli/address.h"

// Status words.
enum SdmStatus : u32 {
    SDM_OK = 0,
    SDM_CHECK_CONDITION = 0x20000040,  // sense data is filled
    SDM_SCSI_BUSY = 0x20000042,
    SDM_RESERVATION_CONFLICT = 0x20000045,
    SDM_TERMINATED = 0x20000046,
    SDM_QUEUE_FULL = 0x20000047,
    SDM_ACTIVATED_REBOOT = 0x20000063,
    SDM_INVALID_PARAMETER = 0x20000064,
    SDM_INVALID_HANDLE = 0x20000065,
    SDM_NOT_SUPPORTED = 0x20000066,
    SDM_BUSY = 0x20000067,  // chip or MPI reset pending: ask again
    SDM_DATA_OVERRUN = 0x2000006B,
    SDM_DATA_UNDERRUN = 0x2000006C,
    SDM_NOT_FOUND = 0x2000006D,
    SDM_MAILBOX_FAILED = 0x2000006F,  // also: the device was removed
    SDM_NOT_READY = 0x20000071,       // the adapter is not ready yet: open again
    SDM_BUFFER_TOO_SMALL = 0x20000072,
    SDM_INVALID_REQUEST = 0x20000073,
    SDM_DRIVER_MEMORY = 0x20000074,
    SDM_UNKNOWN = 0x20000075,           // flash: chip reset pending; credit recovery: link down
    SDM_INVALID_STORE = 0x20000076,     // what a driver has stored cannot be read, and must not be replaced
    SDM_REPORT_LUNS_DONE = 0x20000077,  // counts as success of REPORT LUNS
    SDM_FILE_ERROR = 0x20000078,
    SDM_NO_DUMP = 0x2000007B,
    SDM_FLASH_SESSION_BUSY = 0x200000C0,
    SDM_WRITTEN_NOT_RESET = 0x20000100,
    SDM_DUMP_IN_FILE = 0x20000110,
};

extern "C" {

struct CHIPPROPERTY {
    u16 VendorID, DeviceID, SubVendorID, SubSystemID;
    u16 PciBusNumber;
    u16 PciSlotNumber;  // device in bits 3-7, function in bits 0-2
    u32 IoAddress, IoAddressLength, MemoryAddress, MemoryAddressLength;
    u16 ChipType;  // chip revision
    u16 InterruptLevel;
    u16 OutMbx[8];
    u16 DomainNr;
    u16 PcieLinkCap, PcieLinkStat;  // width in bits 4-9, speed in bits 0-3
    u8 PortNumber;                  // from 1
    u8 Reserved1;
    u32 Reserved[6];
};
static_assert(sizeof(CHIPPROPERTY) == 80 && offsetof(CHIPPROPERTY, OutMbx) == 32 &&
              offsetof(CHIPPROPERTY, PortNumber) == 54);

struct DRIVERPROPERTY {
    char Version[32];
    u16 NumberOfBus, TargetsPerBus, LunsPerTarget;
    u32 MaximumTransferLen, MaximumDataSegments;
    u16 DmaBitAddresses, IoMapType;
    u32 Attributes, InternalFlags[4], Reserved[8];
};
static_assert(sizeof(DRIVERPROPERTY) == 104 && offsetof(DRIVERPROPERTY, MaximumTransferLen) == 40);

enum InterfaceKind : u16 {
    kPhysicalInterface = 1,
    kVirtualInterface = 3,
    kBridgeEngineInterface = 4,  // only in the engine's own entries
};

struct DEVICENODEPROPERTY {
    u8 WWN[8];
    char Manufacturer[80];
    char Model[32];  // filled up with blanks
    char SerialNumber[32];
    char DriverVersion[32], FirmwareVersion[32], OptionRomVersion[32];
    u16 NumberOfPorts;  // of a virtual port: its id
    u16 InterfaceType;  // InterfaceKind
    u32 DriverAttributes, FirmwareAttributes;
    u32 BIValid;  // which of the flash versions are known: 1 firmware, 2 EFI, 4 FCode, 32 MPI, 64 XTB
    u8 BIFwVersion[4], BIEfiVersion[4], BIFCodeVersion[4];
    u8 RunningMpiFwVersion[4], RunningXtbFwVersion[4], BIMpiFwVersion[4], BIXtbFwVersion[4];
    u8 Reserved[96];
};
static_assert(sizeof(DEVICENODEPROPERTY) == 388 && offsetof(DEVICENODEPROPERTY, BIValid) == 260);

struct DEVICEPORTPROPERTY {
    u8 WWN[8];
    u8 PortID[3];
    u8 PortType;
    u8 PortState;       // 1 up; 2, 3 down
    u8 ConnectionMode;  // 1 point to point, 2 loop
    u16 DiscPortCount, DiscTargetCount;
    char DeviceName[32];
    u32 PortSpeed;  // hexadecimal digits spell Gb/s: 1 2 4 8 0x10 0x16 0x20 0x32; 3 automatic
    u16 LinkState1, LinkState2, LinkState3, LinkState6;
    u32 Reserved[21];
};
static_assert(sizeof(DEVICEPORTPROPERTY) == 148 && offsetof(DEVICEPORTPROPERTY, PortSpeed) == 52);

struct STATISTICS {
    u32 ControllerErrorCount, DeviceErrorCount, IOCount, MegabyteCount, LipResetCount, InterruptCount,
        LinkFailureCount, LossOfSyncCount, LossOfSignalCount, PrimitiveSeqProtocolErrorCount,
        InvalidTransmissionWordCount, InvalidCRCCount;
    u32 Reserved[32];
};
static_assert(sizeof(STATISTICS) == 176);

struct DISCTARGETPROPERTY {
    u8 NodeWWN[8], PortWWN[8], PortID[3];
    u16 BusNumber, TargetID;
    u8 PortType, PortState, Local, ReservedByte;
    u16 LoopID;
    u32 Reserved[31];
};
static_assert(sizeof(DISCTARGETPROPERTY) == 156 && offsetof(DISCTARGETPROPERTY, BusNumber) == 20 &&
              offsetof(DISCTARGETPROPERTY, LoopID) == 28);

struct DEVICEINFOENTRY {
    u8 NodeWWN[8], PortWWN[8], PortID[3];
    u8 ControlFlags;
    u16 BusNumber, TargetID, LUN;
    u8 Reserved1[130];
    u32 DeviceFlags;
    u16 LoopID, BaseLunNumber;
    u8 Reserved2[128];
};
static_assert(sizeof(DEVICEINFOENTRY) == 292 && offsetof(DEVICEINFOENTRY, DeviceFlags) == 156);

struct DEVICEINFO {  // followed by further entries
    u32 TotalDevices, ReturnListEntryCount;
    DEVICEINFOENTRY EntryList[1];
};
static_assert(offsetof(DEVICEINFO, EntryList) == 8);

struct SDM_OPT_ROM_LAYOUT {  // followed by further rows
    u32 Size, NoOfRegions;   // in: rows that fit; out: true count
    struct {
        u32 Region, Size;
    } Region[1];
};
static_assert(sizeof(SDM_OPT_ROM_LAYOUT) == 16);

struct SDM_AEN {
    u32 Code;  // 1 LIP, 2 up, 3 down, 4, 5, 6, 8, 9
    u8 Data[12];
};
static_assert(sizeof(SDM_AEN) == 16);

struct VPORT_INFO {
    u32 free, used, id, state, bound;  // bound: virtual fabric, 0 none
    u8 wwnn[8], wwpn[8];
};
static_assert(sizeof(VPORT_INFO) == 36);

struct VSAN_INFO {
    u32 free, used, handle, id, vp_count, reserved, vp_id[126];
};
static_assert(sizeof(VSAN_INFO) == 528);

// Access to the library. The beacon words:
constexpr u32 SDM_BEACON_ON = 0x01ED0017, SDM_BEACON_OFF = 0x01ED00FF;

const char* SDGetErrorString(u32 status);
u32 SDGetVersion(char* text, i32 size);
i32 SDGetNumberOfAdapters(void);
u32 SDFindAllInstances(void);
u32 SDOpenDevice(u32 instance, u32* handle);
u32 SDCloseDevice(u32 handle);

u32 SDGetHbaDeviceChipProperty(u32 handle, CHIPPROPERTY* property);
u32 SDGetHbaDeviceDriverProperty(u32 handle, DRIVERPROPERTY* property);
u32 SDGetHbaDeviceNodeProperty(u32 handle, DEVICENODEPROPERTY* property);
u32 SDGetHbaDevicePortProperty(u32 handle, u16 port, DEVICEPORTPROPERTY* property);
u32 SDGetStatistics(u32 handle, u16 port, STATISTICS* statistics);
u32 SDResetStatistics(u32 handle, u16 port);
u32 SDGetPortStatisticsFC(u32 handle, u16 port, DESTINATIONADDRESS* target, STATISTICS* statistics);
u32 SDGetBeaconControl(u32 handle, u32* state);
u32 SDUpdateBeaconControl(u32 handle, u32 state);

u32 SDGetNVRam(u32 handle, u16 flag, i32 type, u8* buffer, u32 size);  // type 1 current, 2 initial image
u32 SDUpdateNVRam(u32 handle, u16 noreset, i32 type, u8* image, u32 size);
u32 SDGetVariableValue(u32 handle, const void* image, u32 id);  // the value itself, not a status
u32 SDSetVariableValue(u32 handle, void* image, u32 id, u32 value);
u32 SDGetVpd(u32 handle, u16 port, u8* buffer, u32* size);

u32 SDEnableAen(u32 handle);
u32 SDDisableAen(u32 handle);
u32 SDGetAen(u32 handle, void* buffer1024,
             u32* count);  // the count may exceed the 64 events that are written

u32 SDGetDiscTargetProperty(u32 handle, u16 port, u16 index, u32 zero, DISCTARGETPROPERTY* property);
u32 SDGetPortDatabase(u32 handle, u32 type, DEVICEINFO* list, u32 length);
u32 SDSwapTargetDevice(u32 handle, DEVICEINFOENTRY* old_entry, DEVICEINFOENTRY* new_entry);
u32 SDSendScsiInquiryCmdFC(u32 handle, DESTINATIONADDRESS* target, void* data, u32 length, void* sense,
                           u32 sense_length);
u32 SDSendScsiReportLunsCmdFC(u32 handle, DESTINATIONADDRESS* target, void* data, u32 length, void* sense,
                              u32 sense_length);
u32 SDSendScsiReadCapacityCmdFC(u32 handle, DESTINATIONADDRESS* target, void* data, u32 length, void* sense,
                                u32 sense_length);
u32 SDSendScsiPassThruFC(u32 handle, DESTINATIONADDRESS* target, const void* cdb, u32 cdb_length, void* out,
                         u32 out_length, void* in, u32 in_length, void* sense, u32 sense_length);
u32 cva_get_os_device_name_by_handle(u32 handle, u16 target, u16 lun, char* name256);

u32 SDGetFwDump(u32 handle, u16 port, void* buffer, u32* size);
u32 SDGetTraceBuffer(u32 handle, void* buffer, u32* length);
u32 SDReadSerdesParams(u32 handle, char* text, u32 size);
u32 SDGetBoardTemp(u32 handle, u16 port, void* buffer64, u32 size);  // i16 degrees, u16 fraction
u32 SDGetLunUdevName(u32 handle, u16 port, u16 target, u16 lun, char* names253);
u32 SDSetLunUdevName(u32 handle, u16 port, u16 target, u16 lun, char* name);
u32 SDDeleteLunUdevName(u32 handle, u16 port, u16 target, u16 lun, char* name);

u32 SDRunDiagLoopbackEx(u32 handle, u16 port, u32 mode, void* out, u32 out_length, void* in, u32 in_length,
                        u16 iterations, void* result140);
u32 SDDiagIO(u32 handle, void* out, u32 out_length, void* in, u32 in_length, u32 ten, u32 iterations,
             u32 integrity);

u32 SDGetSFPData(u32 handle, u16 port, void* buffer512, u32 size);
u32 SDReadSFPData(u32 handle, u16 port, u16 device, void* buffer, u32 length, u16 offset, u16 option,
                  u16* result);
u32 SDWriteSFPData(u32 handle, u16 port, u16 device, void* buffer, u32 length, u16 offset, u16 option,
                   u16* result);
u32 SDSendElsEcho(u32 handle, u16 port, u32 a, u32 b, u32 c, u32 d, u32* response_size);

u32 SDGetOptionRomLayout(u32 handle, u16 port, SDM_OPT_ROM_LAYOUT* layout);
u32 SDGetOptionRom(u32 handle, u16 port, void* buffer, u32 size);
u32 SDUpdateOptionRom(u32 handle, u16 port, void* buffer, u32 size);
u32 SDGetOptionRomEx(u32 handle, u16 port, void* buffer, u32 size, u32 region);
u32 SDGetOptionRomOffset(u32 handle, u16 port, void* buffer, u32 size, u32 offset);
u32 SDUpdateOptionRomEx(u32 handle, u16 noreset, void* buffer, u32 size, u32 region);
u32 SDUpdateOptionRomEx2(u32 handle, u16 noreset, void* buffer, u32 size, u32 region);
u32 SDGetFlashUpdateCapabilities(u32 handle, u16 port, u64* capabilities);
u32 SDStartFlashUpdate(u32 handle, u16 port, u32* session);
u32 SDSendFlashUpdateFWAttributes(u32 handle, u16 port, u64 attributes, u32 size);
u32 SDEndFlashUpdate(u32 handle, u16 port, u32 session);
u32 SDOnlineActivateFlashUpdate(u32 handle, u16 port);
u32 SDGetBBCRData(u32 handle, u16 port, void* buffer5);
u32 SDGetPrivStats(u32 handle, u16 port, void* buffer, u32 size);

u32 SDCreateVport(u32 handle, const u8* wwnn, const u8* wwpn, u32 options, u32* id);
u32 SDDeleteVport(u32 handle, u32 id);
u32 SDVportGetinfo(u32 handle, u32 index, VPORT_INFO* info);
u32 SDVsanCreate(u32 handle, u32* id);
u32 SDVsanDelete(u32 handle, u32 id);
u32 SDVsanBind(u32 handle, u32 fabric, u32 vport);
u32 SDVsanUnbind(u32 handle, u32 fabric, u32 vport);
u32 SDVsanGetinfo(u32 handle, u32 slot, VSAN_INFO* info);
u32 SDGetTargetIDMALinkSpeed(u32 handle, u16 port, DESTINATIONADDRESS* target, u32* code);
u32 SDSetTargetIDMALinkSpeed(u32 handle, u16 port, u32 one, DESTINATIONADDRESS* target, u32 code);
u32 SDVestraMgt(u32 handle, u16 type, void* request);  // SD_VESTRA_MGT of vestra.h

// Private entries through which the failover interface reaches the driver.
struct ApiInstance {
    u8 InUse;
    i32 Descriptor;
    u32 Handle;  // the latest one still open, 0 none
    u8 Reserved1[68];
    char DriverName[28];
    u16 DriverInstance;  // low byte: host number
    u32 Capability;      // bit 0: failover capable
    u8 Reserved2[8];
    u8 PortName[8];
    u8 Reserved3[8];
    u32 Flags;  // 0x02 new request block, 0x08 new persistent store; on entry 0 also the host's
    u8 Reserved4[40];
};
static_assert(sizeof(ApiInstance) == 184 && offsetof(ApiInstance, Handle) == 8 &&
              offsetof(ApiInstance, DriverName) == 80 && offsetof(ApiInstance, DriverInstance) == 108 &&
              offsetof(ApiInstance, Capability) == 112 && offsetof(ApiInstance, PortName) == 124 &&
              offsetof(ApiInstance, Flags) == 140);
extern ApiInstance api_priv_data[32];

int check_handle(u32 handle, int* instance);
int cvapi_get_api_inst_by_handle(u32 handle, int* instance);
int cvapi_get_driver_specifics(int instance, u8* block, u32 size, u32* noanswer);
u32 cvapi_init_ext_ioctl_n(u16 subcode, const void* request, u32 request_length, void* response,
                           u32 response_length, void* block, u16 instance);
u32 cvapi_init_ext_ioctl_o(u16 subcode, const void* request, u32 request_length, void* response,
                           u32 response_length, void* block, u16 instance);
int sdm_ioctl(int descriptor, u32 code, void* block, int instance);

}  // extern "C"
