// The iSCSI driver's character node: one request header that points at the caller's buffers, and the records
// that travel in them. All little-endian.
#pragma once
#include <cstring>

#include "base/types.h"

// A request's number is kIscsiRequestBase + its code.
constexpr u32 kIscsiRequestBase = 0xC06A7A00;
enum IoctlCommandCode : u8 {
    EXT_CC_QUERY = 0x00,
    EXT_CC_REG_AEN = 0x01,
    EXT_CC_GET_AEN = 0x02,
    EXT_CC_GET_DATA = 0x03,
    EXT_CC_SET_DATA = 0x04,
    EXT_CC_SEND_SCSI_PASSTHRU = 0x05,
    EXT_CC_SEND_ISCSI_PASSTHRU = 0x06,
    EXT_CC_DISABLE_ACB = 0x07,
    EXT_CC_SEND_ROUTER_SOL = 0x08,
    INT_CC_GET_DATA = 0x10,
    INT_CC_SET_DATA = 0x11,
    INT_CC_DIAG_PING = 0x12,
    INT_CC_DIAG_LOOPBACK = 0x13,
    INT_CC_HBA_RESET = 0x14,
    INT_CC_COPY_FW_FLASH = 0x15,
    INT_CC_LOGOUT_ISCSI = 0x16,
    INT_CC_FW_PASSTHRU = 0x17,
    INT_CC_IOCB_PASSTHRU = 0x18,
    INT_CC_RESTORE_DEFAULTS = 0x19,
    INT_CC_DIAG_TEST = 0x1B,
    INT_CC_GET_RAM_DDB = 0x1C,
    INT_CC_GET_FW_DETAIL_INFO = 0x22,
    INT_CC_DCBX_TLV = 0x29,
    INT_CC_CREATE_MINI_DUMP = 0x2A,
    INT_CC_SET_MINI_DUMP_CONFIG = 0x2B,
    EXT_CC_GET_OS_DEVICE_NAME = 0xFB,
    EXT_CC_GET_HBA_COUNT = 0xFF,
};

// Sub-codes.
enum : u16 {
    EXT_SC_QUERY_HBA_ISCSI_NODE = 1,
    EXT_SC_QUERY_HBA_ISCSI_PORTAL = 2,
    EXT_SC_QUERY_DISC_ISCSI_NODE = 3,
    EXT_SC_QUERY_DISC_ISCSI_PORTAL = 4,
    EXT_SC_QUERY_DRIVER = 6,
    EXT_SC_QUERY_CHIP = 8,

    EXT_SC_GET_INIT_FW_DEFAULTS = 5,
    EXT_SC_GET_ACB = 9,
    EXT_SC_SET_ACB = 6,

    INT_SC_FLASH = 1,  // items, both ways
    INT_SC_GET_CORE_DUMP = 2,
    INT_SC_GET_MINI_DUMP_CONFIG = 3,
};

enum IscsiDriverStatus : u32 {
    EXT_STATUS_OK = 0,
    EXT_STATUS_ERR = 1,
    EXT_STATUS_BUSY = 2,
    EXT_STATUS_PENDING = 3,
    EXT_STATUS_SUSPENDED = 4,
    EXT_STATUS_RETRY_PENDING = 5,
    EXT_STATUS_INVALID_PARAM = 6,
    EXT_STATUS_DATA_OVERRUN = 7,
    EXT_STATUS_DATA_UNDERRUN = 8,
    EXT_STATUS_DEV_NOT_FOUND = 9,
    EXT_STATUS_COPY_ERR = 10,
    EXT_STATUS_MAILBOX = 11,
    EXT_STATUS_UNSUPPORTED_SUBCODE = 12,
    EXT_STATUS_UNSUPPORTED_VERSION = 13,
    EXT_STATUS_UNSUPPORTED = 14,
    EXT_STATUS_SCSI_STATUS = 15,  // in DetailStatus
    EXT_STATUS_BUFFER_TOO_SMALL = 16,
    EXT_STATUS_NO_MEMORY = 17,
    EXT_STATUS_UNKNOWN = 18,
    EXT_STATUS_UNKNOWN_DETAIL = 19,
    EXT_STATUS_INVALID_REQUEST = 20,
    EXT_STATUS_DEVICE_NOT_READY = 21,
    EXT_STATUS_DEVICE_OFFLINE = 22,
    EXT_STATUS_HBA_NOT_READY = 23,
    EXT_STATUS_HBA_QUEUE_FULL = 24,
    EXT_STATUS_DUMP_HEADER_TOO_SMALL = 25,
    EXT_STATUS_ISNS_DISABLED = 26,
};

constexpr char kIscsiSignature[8] = "CORVANE";
constexpr u16 kIscsiInterfaceVersion = 6;

#pragma pack(push, 1)

struct ExtIoctlHead {
    char Signature[8];
    u16 AddrMode;  // 1; 2 on an x86_64 kernel
    u16 Version;
    u16 SubCode;
    u16 Instance;  // a target or an entry
    u32 Status, DetailStatus;
    u32 Reserved1;  // the request's option word
    u32 RequestLen;
    u32 ResponseLen;  // the room; afterwards the bytes returned
};
struct EXT_IOCTL : ExtIoctlHead {
    u64 RequestAdr, ResponseAdr;
    u16 HbaSelect;  // the port, by the driver's number
    u32 VendorSpecificStatus[11];
    u8 Reserved2[8];
};
// Drivers on kernels before 2.5 take the same fields with gaps between them, under other numbers.
struct ExtIoctlWide32 : ExtIoctlHead {
    u64 RequestAdr, ResponseAdr;
    u16 HbaSelect, gap54;
    u32 VendorSpecificStatus[11];
    u8 Reserved2[8];
};
struct ExtIoctlWide64 : ExtIoctlHead {
    u32 gap36;
    u64 RequestAdr, ResponseAdr;
    u16 HbaSelect, gap58;
    u32 VendorSpecificStatus[11], gap104;
    u8 Reserved2[8];
};

#pragma pack(pop)
static_assert(sizeof(EXT_IOCTL) == 106 && sizeof(ExtIoctlWide32) == 108 && sizeof(ExtIoctlWide64) == 116);

template <typename To, typename From>
To in_form(const From& from) {
    To to{};
    static_cast<ExtIoctlHead&>(to) = from;
    to.RequestAdr = from.RequestAdr;
    to.ResponseAdr = from.ResponseAdr;
    to.HbaSelect = from.HbaSelect;
    std::memcpy(to.VendorSpecificStatus, from.VendorSpecificStatus, sizeof to.VendorSpecificStatus);
    std::memcpy(to.Reserved2, from.Reserved2, sizeof to.Reserved2);
    return to;
}

// What the driver tells of a port.

struct DriverAddress {
    u8 bytes[16];
    u16 type;  // not 0: IPv6
    u16 reserved;
};

struct DriverNodeRecord {
    char path[128];  // ends in "/hostN"
    u16 port;
    DriverAddress address;
    char name[256], alias[32];
    u16 word438;
    u8 reserved[12];
};
static_assert(sizeof(DriverNodeRecord) == 452);

struct DriverHBAPortalData {
    DriverAddress address;
    u8 mac[6], reserved26[6];
    char Manufacturer[128], Model[128], DriverVersion[128], FWVersion[128], OptRomVersion[128];
    u16 word672, word674;
    u32 word676, word680;
    u16 DiscoverTgtCount;
    u8 reserved686[6];
};
static_assert(sizeof(DriverHBAPortalData) == 692);

struct DriverInfoRecord {
    char version[128];
    u8 attributes[40];
    u8 reserved[32];
};
static_assert(sizeof(DriverInfoRecord) == 200);

struct DriverChipRecord {
    static constexpr u16 kHasVersion = 0x4000;  // of ChipRevision, whose low byte is the version then
    u16 VendorID, DeviceID, SubVID, SubSysID, BoardID, ChipRevision;
    u8 reserved[68];
};
static_assert(sizeof(DriverChipRecord) == 80);

struct DriverDiscNodeRecord {
    u16 words0[3];
    DriverAddress address;
    char name[256], alias[32];
    u16 word314;
    u8 reserved316[10];
    u16 scsi_address[3];  // bus, target, LUN
    u8 reserved332[12];
};
static_assert(sizeof(DriverDiscNodeRecord) == 344);

struct DriverDiscPortalRecord {
    DriverAddress address;
    u16 word20;
    u8 bytes22[128];
    u16 word150, reserved;
};
static_assert(sizeof(DriverDiscPortalRecord) == 154);

// The driver's default settings.
struct ExtDeviceRecord {
    u16 word0, word2;
    u8 reserved4[2], byte6, byte7;
    u16 word8, word10, word12, word14, words16[5], word26, word28, word30;
    char text32[32];
};
struct ExtInitFwRecord {
    u8 reserved0, version;
    u16 word2, word4, reserved6;
    DriverAddress addresses[4];  // own, mask, gateway, a fourth
    u8 reserved88[132];
    char alias[32], name[224];
    u8 reserved476[32];
    ExtDeviceRecord device;
    u8 reserved572[4];
};
static_assert(sizeof(ExtDeviceRecord) == 64 && sizeof(ExtInitFwRecord) == 576);

struct INT_FW_DETAIL_INFO {
    u32 uptime_seconds, uptime_milliseconds;
    u16 firmware[4];
    u8 reserved16[48];
    u16 word64;
    u8 reserved66[6];
    u16 iscsi_version[2], boot_code[4];
    u8 reserved84[220];
};
static_assert(sizeof(INT_FW_DETAIL_INFO) == 304);

struct RamDdbRecord {
    u32 id;
    u32 entries_in_use, next_id, state;
    u8 is_ipv6, reserved[23];
    u8 entry[512];
};
static_assert(sizeof(RamDdbRecord) == 552);

struct DriverEvent {
    u32 code;  // 0: none
    u32 payload[7];
};
constexpr u32 kEventsOn = 0, kEventsOff = 0xFFFFFFFF;  // the first of the four words of EXT_CC_REG_AEN

// Items of flash and memory, and what some of them hold.

constexpr u32 kLargestItem = 16384;
struct DataPassthruRecord {
    u32 areaType, dataLen;
    u32 TypeOffset;  // the item's type in the top byte
    u8 data[kLargestItem];
    u32 options;
};
static_assert(sizeof(DataPassthruRecord) == 16400);

struct MailboxPassthruBlock {
    static constexpr u32 kComplete = 0x4000, kAccepted = 0x1000;
    u32 mailboxIn[8];   // the command, then its parameters
    u32 mailboxOut[8];  // the completion status, then the return code or the results
};
enum MailboxCommand : u32 {
    INT_MB_GET_UPTIME = 0x09,
    INT_MB_GET_DDB = 0x64,
    INT_MB_GET_FW_STATE = 0x69,
    INT_MB_READ_NVRAM = 0x78,
    INT_MB_WRITE_NVRAM = 0x79,
};
constexpr u32 kNvramOfOwnFunction = 0x8000;  // in an offset: it counts from 512 times the PCI function

struct INT_FW_INFO {
    u16 firmware[4];
    u8 reserved8[48];
    u16 word56;
    u8 reserved58[6];
    u16 iscsi_version[2], boot_code[4];
    u8 reserved76[180];
};
static_assert(sizeof(INT_FW_INFO) == 256);

// First generation.
struct FirmwareSystemInfo {
    u8 reserved0[72];
    char VendorID[128], ProductID[128];
    u16 PCIDevID, PCIVendID, PCISubDevID, PCISubVenID;
    char serial[16];
    u8 reserved352[4];
};
static_assert(sizeof(FirmwareSystemInfo) == 356 && offsetof(FirmwareSystemInfo, serial) == 336);

// Converged chips have no NVRAM; they answer with this at its offset 8.
struct BoardRecord {
    char BoardStr[16];
    u16 BoardId, PhysPortCount, BoardPortNum;
    u8 MAC_ADDR[6];
    u32 NumIscsiPciFuncs, PCIFunction;
    char SerialNumber[28];
};
static_assert(sizeof(BoardRecord) == 64);

struct FwArpEntry {
    static constexpr u8 kValid = 0x01, kMoreFollow = 0x80;  // the latter in the last row of a read
    u8 reversed_address[4], mac[6], flags, state;
};
static_assert(sizeof(FwArpEntry) == 12);

struct ConnErrorRing {
    u8 entries[100][20];
    u32 written;  // ever
};
static_assert(sizeof(ConnErrorRing) == 2004);

struct IocbPassthruRecord {
    u32 word0, word1;
    u8 request[64], response[64];
    u32 command_length;
    u8 command[1500];
    u32 response_length;
    u8 reserved1644[2], response_data[1500], reserved3146[2];
};
static_assert(sizeof(IocbPassthruRecord) == 3148);

// A firmware dump is asked for by its header, then block by block. A first word of 0 asks for the header.
struct MiniDumpHeader {
    char ValidCookie[4], DumpIDString[12];
    u64 Timestamp;
    u32 TotalImageSize, Core_Dump_Offset, Probe_Dump_Offset, Queue_Dump_Offset;
    u8 reserved40[24];
    char Driver[48], ioctlmod[144];
};
static_assert(sizeof(MiniDumpHeader) == 256);

struct MiniDumpBlock {
    static constexpr u32 kData = 19, kOverhead = 20;  // where the data begin; how much longer the buffer is
    u32 DataLen, Offset;
    u8 LastBlockFlag, reserved9[3];
    u32 TotalMdLength;
};
