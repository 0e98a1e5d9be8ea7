// Requests to the FCoE bridge engine, through SDVestraMgt() of the FC device-management library.
#pragma once
#include <cstddef>

#include "base/types.h"

enum VestraRequestType : u16 { kVestraReset = 1, kVestraVersion = 2, kVestraUpdate = 3, kVestraManage = 4 };
enum VestraOperation : u16 { kVestraRead = 0, kVestraWrite = 1, kVestraSetConfig = 2, kVestraGetInfo = 3 };

// Of kVestraGetInfo, with what the second parameter chooses.
enum VestraInfo : u32 {
    kVestraLogTable = 1,
    kVestraLog = 2,           // its id
    kVestraPortCounters = 3,  // 0, 1 Ethernet; 2, 3 NSL; 4, 5 FC
    kVestraLifCounters = 4,   // 0, 1 Ethernet; 2, 3 FC; 6 CPU
    kVestraAsicCounters = 5,
    kVestraParameters = 6,
    kVestraPanicLog = 7,
};

// Of kVestraSetConfig. The engine port is the one of the handle.
enum VestraConfigId : u32 {
    kVestraPortType = 2,
    kVestraCos = 3,
    kVestraPause = 4,
    kVestraTimeouts = 5,
    kVestraFrameFormat = 6,
};

constexpr u32 kVestraLargestTransfer = 32768;

// Bits of the port's LinkState3.
constexpr u16 kVestraGolden = 0x4, kVestraLoggedIn = 0x8;

#pragma pack(push, 1)
union SD_VESTRA_MGT {
    struct {
        u16 Operation, Reserved;
        u32 Parameters[3];
        u32 TotalByteCount;  // comes back as what was transferred
        u8* pDataBytes;
    } VestraManageInfo;
    struct {
        u16 Flags, Reserved;
    } VestraReset;
    struct {
        u32 FwVersion;  // major, minor and sub-minor from the third byte down
    } VestraGetFwVer;
    struct {
        u16 Flags, Reserved;
        u32 TotalByteCount;
        const u8* pFwDataBytes;
    } VestraUpdateFw;
};
#pragma pack(pop)
static_assert(sizeof(SD_VESTRA_MGT) == 28 && offsetof(SD_VESTRA_MGT, VestraManageInfo.pDataBytes) == 20 &&
              offsetof(SD_VESTRA_MGT, VestraUpdateFw.pFwDataBytes) == 8);
