// The network driver's private requests, and the chip registers that they reach. Each request is an ioctl on
// the interface's node whose `ifreq` points at a record.
#pragma once
#include "base/types.h"
#include "nicmgr/npar_records.h"
#include "nicmgr/sriov_records.h"

constexpr char kNicNodes[] = "/vmfs/devices/char/vmkdriver";  // on every kind of host

enum NicRequest : unsigned long {
    kNicCommand = 0x89F1,    // cvcnic_ioctl_data_t with a NicCommand
    kNicName = 0x89F2,       // 16 bytes: kNicNameMark and the port number
    kNicPartition = 0x89F3,  // cvcnic_ioctl_data_t with a NparCommand
    kNicSriov = 0x89F4,      // SriovRequest
};
constexpr char kNicNameMark[] = "CVXNIC";
constexpr u32 kNicNameSize = 16;

struct cvcnic_ioctl_data_t {
    u32 cmd = 0;
    u32 unused1 = 0;
    u64 off = 0;
    u32 size = 0;
    u32 rv = 0;      // the driver's own result
    u32 u[16] = {};  // the first word: value of a register or of configuration space
    void* ptr = nullptr;
};
static_assert(sizeof(cvcnic_ioctl_data_t) == 96 && offsetof(cvcnic_ioctl_data_t, ptr) == 88);

enum NicCommand : u32 {
    kReadRegister = 1,
    kWriteRegister = 2,
    kReadPciConfig = 5,
    kDumpSize = 7,
    kDumpChunk = 8,
    kResetOrCapture = 9,  // `off` 1 resets the chip, 0 captures a dump
    kReadFlash = 10,
    kWriteFlash = 11,
    kEraseFlashSector = 12,  // by number
    kLoopback = 14,
    kReadDcbx = 15,
    kDiagnose = 16,
    kInterfaceVersion = 20,
    kR7DumpSize = 55,
    kR7DumpChunk = 56,
    kR7Capture = 58,
};
enum PciConfigOffset : u32 { kPciIds = 0, kPciRevision = 8, kPciSubsystemIds = 44 };
enum LoopbackMode : u32 { kInternalLoopback = 2, kExternalLoopback = 4 };
enum NicTest : u32 {
    kRegisterTest = 0,
    kHardwareTest = 1,
    kInterruptTest = 3,
    kLedTest = 4,
    kBeaconTest = 5
};
struct NicTestArgument {
    u32 state;
    enum : u32 { kSet = 0, kGet = 1, kBlink = 3 } action;
};
constexpr u16 kR7Device = 0x0100;
constexpr u32 kFlashSector = 0x10000;  // also the most that one flash command moves
constexpr u32 kDumpChunkSize = 4096, kDcbxSize = 196, kR7vDcbxSize = 192;

// Partitions.
enum NparCommand : u32 {
    kNparPciFunctions = 1,
    kNparPartitions = 2,
    kNparEswitch = 3,
    kNparMirroring = 5,
    kNparVersion = 6,
    kNparManagement = 7,
    kNparEswitchCounters = 8,
    kNparFunctionCounters = 10,
};
enum NparOperation : u32 { kNparRead = 1, kNparWrite = 2 };
enum NparFunctionType : u32 { kNicFunction = 1, kFcoeFunction = 2, kIscsiFunction = 3 };
enum NparMode : u32 { kManagementMode = 0, kPrivilegedMode = 1 };
enum EswitchPart : u32 { kEswitchProperties = 1, kEswitchPolicies = 2 };  // bits of `sub_cmd`
constexpr u32 kBothEswitches = 2;                                         // in place of a port number
constexpr u32 kAllFunctions = 0xFFFFFFFF;
constexpr u32 function_bit(u32 function) { return 1u << 4 * function; }
constexpr bool maps_function(u32 map, u32 function) { return (map >> 4 * function & 0xF) != 0; }

constexpr u32 NparManagementCapability = 0x4D474D54;
struct cvcnic_npar_mcap_t {
    u32 op_type, mgmt_cap, mcap_data1, pad;
    u64 mcap_datap, rsvdp;
};
static_assert(sizeof(cvcnic_npar_mcap_t) == 32);

// Virtual functions.
struct SriovRequest {
    u32 cmd, status;
    void* payload;
};
constexpr cna_sriov_ioctl_ver_t kSriovVersion = {0, 2, 0, 0};
struct SriovFunction {
    static constexpr u32 kCommand = 2;
    cna_sriov_ioctl_ver_t version = kSriovVersion;
    u32 max_vfs = 0, active_vfs = 0, assigned_vfs = 0;
    u32 max_ff_vports = 0, ff_active_vports = 0, ff_pf_active_vports = 0, ff_vf_active_vports = 0;
};
struct SriovVirtualFunction {
    static constexpr u32 kCommand = 3;
    cna_sriov_ioctl_ver_t version = kSriovVersion;
    u32 vf = 0;
    char driver_version[256] = {};
    u32 active_vports = 0;
};
struct SriovVirtualPorts {
    static constexpr u32 kCommand = 4;
    cna_sriov_ioctl_ver_t version = kSriovVersion;
    u32 vf = 0, count = 1;
    u8 vport[64] = {};  // the start of a cna_vport_info_t
};
struct SriovBandwidth {
    static constexpr u32 kCommand = 5;
    cna_sriov_ioctl_ver_t version = kSriovVersion;
    u32 vf = 0, vport = 0, min_bw = 0, max_bw = 0;
};
struct SriovAccess {
    static constexpr u32 kCommand = 6;
    enum Check : u32 { kCheckMac = 5, kTrustMac = 6 };
    cna_sriov_ioctl_ver_t version = kSriovVersion;
    u32 vf = 0, vport = 0, check = 0, reserved = 0;
};
static_assert(sizeof(SriovRequest) == 16 && sizeof(SriovFunction) == 44 &&
              sizeof(SriovVirtualFunction) == 280 && sizeof(SriovVirtualPorts) == 88 &&
              sizeof(SriovBandwidth) == 32 && sizeof(SriovAccess) == 32);

// Registers of R7 and R7V.
enum ChipRegister : u32 {
    // Reading the first of a pair takes the semaphore (not 0: granted), reading the second gives it back.
    kRomLock = 0x611C010,
    kRomUnlock = 0x611C014,
    kPcieLock = 0x61FC140,
    kPcieUnlock = 0x61FC144,
    kRomLockOwner = 0x8202100,

    kRomStatus = 0x9300004,
    kRomOpcode = 0x9310004,  // writing it starts the instruction
    kRomAddress = 0x9310008,
    kRomWriteData = 0x931000C,
    kRomAddressBytes = 0x9310010,
    kRomDummyBytes = 0x9310014,
    kRomReadData = 0x9310018,
    kRomWindowBase = 0x9310028,
    kRomWindow = 0x9350000,

    kEngineControl = 0x7100030,  // of the first of four protocol engines
    kEngineHalt = 0x710003C,

    kPcieIds = 0x6100000,
    kPcieRevision = 0x6100008,
    kPcieLinkStatus = 0x61000D0,
    kOldPcieLinkStatus = 0x61000E0,
    kCamRam = 0x82021C0,  // MAC addresses, two in three words

    kBoardType = 0x8202248,  // R7V
    kParityControl = 0x8202290,
    kCoreClock = 0x8800220,

    kSerialHigh = 0x8202018,  // R7
    kSerialLow = 0x820201C,
    kFirmwareMajor = 0x8202150,
    kFirmwareMinor = 0x8202154,
    kFirmwareSub = 0x8202158,
    kSubsystemIds = 0x9B0001C,
};
enum RomStatusBit : u32 { kRomDone = 0x2, kRomBusy = 0x4 };

// The serial flash behind the ROM controller.
enum FlashOpcode : u32 {
    kWriteFlashStatus = 0x01,
    kProgramWord = 0x02,
    kDisableWrite = 0x04,
    kReadFlashStatus = 0x05,
    kEnableWrite = 0x06,
    kReadWord = 0x0B,
    kEraseAll = 0xC7,
    kEraseSector = 0xD8,
};
enum FlashStatusBit : u32 {
    kWriteInProgress = 0x01,
    kWriteEnabled = 0x02,
    kBlockProtect = 0x08,
    kStatusProtect = 0x80,
};
