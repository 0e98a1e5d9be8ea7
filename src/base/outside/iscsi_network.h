// The iSCSI driver's requests about targets, the network and tests, and their records. All little-endian.
#pragma once
#include "base/outside/iscsi_driver.h"

// Sub-codes.
enum : u16 {
    EXT_SC_QUERY_IP_STATE = 9,
    EXT_SC_QUERY_DEVICE_CURRENT_IP = 10,

    EXT_SC_STATISTICS_GEN = 1,  // read, and cleared by a write
    EXT_SC_STATISTICS_ISCSI = 2,
    EXT_SC_GET_DEVICE_ENTRY = 3,
    EXT_SC_GET_ISNS_SERVER = 7,
    EXT_SC_GET_ISNS_TARGETS = 8,
    EXT_SC_GET_NEIGHBOR_CACHE = 10,
    EXT_SC_GET_DESTINATION_CACHE = 11,
    EXT_SC_GET_DEFAULT_ROUTERS = 12,
    EXT_SC_GET_LOCAL_PREFIXES = 13,
    EXT_SC_GET_STATISTICS_BLOCK = 14,
    EXT_SC_GET_ISNS_ANSWER = 15,

    EXT_SC_SET_ISNS_SERVER = 5,
};

// Commands to the firmware; the last three travel in records of their own.
enum : u32 {
    INT_MB_GET_STATISTICS = 0x1E,
    INT_MB_FREE_DDB = 0x31,
    INT_MB_LOGOUT = 0x56,
    INT_MB_SET_DDB = 0x63,
    INT_MB_GET_DEFAULT_DDB = 0x6B,
    INT_MB_LOOPBACK = 0x75,
    INT_MB_BEACON = 0x125,
    INT_MB_DCBX_FLAGS = 0x131,
    INT_MB_DCBX_TLVS = 0x132,
};
constexpr u32 kFirmwareFailure = 0x4003, kFirmwareCommandError = 0x4005, kFirmwareParameterError = 0x4006;

struct DriverEntryRecord {
    u8 bytes0[476];
    u32 state;  // 0: free
    u8 bytes480[36];
};
static_assert(sizeof(DriverEntryRecord) == 516);

struct DriverLogoutRecord {
    u16 target, connection, option, zero;
    u32 word8;
};

struct TdrDeleteRecord {
    u32 id, use_flash;
    u8 reserved[16];
};

// The data follow it.
struct ScsiPassThruRecord {
    static constexpr u8 kDataIn = 1, kDataOut = 2;
    u16 Bus, Target, Lun, reserved6[5];
    u8 Direction, CdbLength, Cdb[16], reserved34[16];
    u8 SenseData[256];
};
static_assert(sizeof(ScsiPassThruRecord) == 306);

// A PDU to a target, as item 0x8D. A block of 64 bytes with the probe mark only asks whether this works.
struct TextExchangeBlock {
    static constexpr u32 kProbe = 0xABCDDCBA;
    u32 item, word4, word8, word12, pdu_length, probe;
    u8 reserved24[40];
    struct {
        u8 type, reserved1[2], count, reserved4[4];
        u16 entry, handle, flags, timeout;
        u8 reserved16[8];
        u32 pdu_length;
        u8 reserved28[18];
        u16 word46;
        u8 reserved48[16];
    } iocb;
    u8 pdu[68];
};
static_assert(sizeof(TextExchangeBlock) == 196 && offsetof(TextExchangeBlock, pdu) == 128);

struct IsnsServerRecord {
    u8 options[2], state[2];
    DriverAddress address;
    u16 port;
    u8 byte26, byte27;
    char text[225];
    u8 reserved[35];
};
static_assert(sizeof(IsnsServerRecord) == 288);

struct DriverIsnsTarget {
    u32 portal_count;
    struct {
        DriverAddress address;
        u16 port, reserved;
    } portals[4];
    u32 domain;
    char name[256], alias[32];
};
struct DriverIsnsBlock {
    u32 start, count;
    DriverIsnsTarget targets[32];
};
static_assert(sizeof(DriverIsnsBlock) == 12552);

// One answer of the iSNS server, as it came.
struct DriverIsnsAnswer {
    u8 filled, header[287];
    u8 pdu[16384];
};
static_assert(sizeof(DriverIsnsAnswer) == 16672);

// An IPv6 table comes as a head of 8 bytes and all its rows.
struct Ipv6TableForm {
    static constexpr u32 kHead = 8;
    u16 sub_code;
    u32 rows, row_size;
    u32 in_use_at, in_use_width;

    constexpr u32 size() const { return kHead + rows * row_size; }
};
constexpr Ipv6TableForm kNeighborCacheForm = {EXT_SC_GET_NEIGHBOR_CACHE, 128, 40, 22, 1},
                        kDestinationCacheForm = {EXT_SC_GET_DESTINATION_CACHE, 128, 56, 34, 1},
                        kDefaultRoutersForm = {EXT_SC_GET_DEFAULT_ROUTERS, 3, 40, 16, 2},
                        kLocalPrefixesForm = {EXT_SC_GET_LOCAL_PREFIXES, 5, 32, 8, 2};

struct DcbxRequestRecord {
    enum View : u32 { kLocal, kOperational, kRemote };
    enum Kind : u32 {
        kGroups = 0x200000,
        kFlowControl = 0x400000,
        kApplications = 0x800000,
        kAllKinds = 0xE00000
    };
    u32 command, selector;  // kinds + view
    u32 reserved8[2], room, reserved20[3];
    u32 mbSts[5];  // the completion status, two words of flags; the last is the length of the data
    u32 reserved52[3];
    u8 data[256];
};
static_assert(sizeof(DcbxRequestRecord) == 320);

struct DiagTestBlock {
    static constexpr u32 kBeaconOff = 0x0D, kBeaconOn = 0x0E;
    u32 command, test, reserved8[2], beacon, reserved20[3];
    u32 completion, detail;
    u8 reserved40[88];
};
static_assert(sizeof(DiagTestBlock) == 128);

struct DriverPingRecord {
    DriverAddress address;
    u16 parameter, options;
};
static_assert(sizeof(DriverPingRecord) == 24);
