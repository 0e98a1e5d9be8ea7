// The entry points of the low-level driver library, and what is odd about each.
#pragma once
#include "base/outside/tdrapi.h"

namespace iscsi::tdr {

// Bits of DriverSupported1: what the driver behind the library can do.
enum Group : u32 {
    kAlways = 0,
    kDevice = 0x1,
    kFlash = 0x2,
    kReadAcb = 0x4,
    kWriteAcb = 0x8,
    kReadEntries = 0x10,
    kWriteEntries = 0x20,
    kErrorLog = 0x40,
    kFirmwareDetail = 0x80,
    kPing = 0x100,
    kStatistics = 0x200,
    kAddressTables = 0x400,
    kTests = 0x1000,
    kIsns = 0x2000,
    kDcbx = 0x4000,
    kDiscovered = 0x8000,
    kSessionAddress = 0x10000,
    kDumps = 0x20000,
    kBootTarget = 0x80000,
};

enum Oddity : u8 {
    kPlain,
    kFirstGenerationOnly,
    kConvergedOnly,
    // Without the group's bit the record is cleared, and the answer is ...
    kMaskedIsOldDriver,  // ISCSI_WRONG_DRIVER
    kMaskedIsEmpty,      // success
    kMaskedIsGuessed,    // success, with the iSCSI version that all firmware speaks
    // Unless the host has asked for the extras ...
    kExtra,        // the record is cleared: success
    kExtraChange,  // ISCSI_LOW_LEVEL_NOT_SUPPORTED, for nothing would change
};

struct Entry {
    const char* name;
    Group group;
    Oddity oddity = kPlain;
    u32 record_size = 0;  // where it may be cleared
};

#define TDR_ENTRIES(ROW)                                         \
    ROW(Init, kAlways)                                           \
    ROW(CleanUp, kDevice)                                        \
    ROW(OpenDeviceiSCSI, kDevice)                                \
    ROW(CloseDeviceiSCSI, kDevice)                               \
    ROW(GetAPIFeatures, kAlways)                                 \
    ROW(SetAPIFeatures, kDevice)                                 \
    ROW(GetVersion, kAlways)                                     \
    ROW(GetRawFlashData, kFlash)                                 \
    ROW(SetRawFlashData, kFlash)                                 \
    ROW(Get7xxxNVRamData, kFlash, kFirstGenerationOnly)          \
    ROW(Set7xxxNVRamData, kFlash, kFirstGenerationOnly)          \
    ROW(HBAReset, kFlash)                                        \
    ROW(GetISCSIHBANode, kDevice)                                \
    ROW(HBAGetSysInfo, kDevice, kConvergedOnly)                  \
    ROW(GetFWSysInfo, kDevice, kFirstGenerationOnly)             \
    ROW(GetFWState, kDevice)                                     \
    ROW(GetFWDetailInfo, kFirmwareDetail, kMaskedIsGuessed, 304) \
    ROW(GetISCSIHBAPortal, kDevice)                              \
    ROW(GetDriverInfo, kDevice)                                  \
    ROW(GetChipInfo, kDevice)                                    \
    ROW(GetIPState, kDevice)                                     \
    ROW(GetDCBXInfo, kDcbx)                                      \
    ROW(GetStatistics, kStatistics)                              \
    ROW(GetRamInitFW, kDevice)                                   \
    ROW(DisableACB, kWriteAcb)                                   \
    ROW(SetACB, kWriteAcb)                                       \
    ROW(GetACB, kReadAcb, kMaskedIsOldDriver, 768)               \
    ROW(GetRamDDB, kReadEntries, kMaskedIsEmpty, 552)            \
    ROW(SetRamDDB, kWriteEntries)                                \
    ROW(GetPersistDDB, kReadEntries)                             \
    ROW(SetPersistDDB, kWriteEntries)                            \
    ROW(SetDDBBootTgt, kBootTarget)                              \
    ROW(DeleteDDB, kWriteEntries)                                \
    ROW(GetTargetList, kReadEntries)                             \
    ROW(GetDefaultDDB, kReadEntries)                             \
    ROW(SetInteractiveSendTarget, kWriteEntries)                 \
    ROW(LogOutDDB, kWriteEntries)                                \
    ROW(GetCurrentDDBIP, kSessionAddress, kExtra, 32)            \
    ROW(GetISCSIHBADiscPortal, kDiscovered)                      \
    ROW(GetISCSIDiscNode, kDiscovered)                           \
    ROW(SendSCSIPassThru, kDevice)                               \
    ROW(RefreshCHAP, kAlways)                                    \
    ROW(DiagPing, kPing)                                         \
    ROW(DiagTest, kTests)                                        \
    ROW(GetCoreDump, kDumps)                                     \
    ROW(GetMiniDumpConfig, kDumps, kExtra, 16)                   \
    ROW(SetMiniDumpConfig, kDumps, kExtraChange, 16)             \
    ROW(CmdMiniDump, kDumps, kExtraChange, 8)                    \
    ROW(RestoreFactorDefaults, kFlash)                           \
    ROW(GetNeighborCache, kAddressTables)                        \
    ROW(GetDestinationCache, kAddressTables)                     \
    ROW(GetDefaultRouter, kAddressTables)                        \
    ROW(GetLocalPrefixList, kAddressTables)                      \
    ROW(GetConnErrorTable, kErrorLog)                            \
    ROW(GetARPTable, kAddressTables)                             \
    ROW(RegisterAEN, kAlways, kExtraChange)                      \
    ROW(GetAEN, kAlways, kExtra)                                 \
    ROW(SetISNSServer, kAlways, kExtraChange)                    \
    ROW(GetISNSServer, kAlways)                                  \
    ROW(GetISNSTargetBuffer, kIsns)                              \
    ROW(GetISNSDiscoveredTargetsV1, kIsns)

#define TDR_NUMBER(name, ...) k##name,
enum Number { TDR_ENTRIES(TDR_NUMBER) kEntryCount };
#undef TDR_NUMBER

#define TDR_ROW(name, ...) {"TDR" #name, __VA_ARGS__},
constexpr Entry kEntries[] = {TDR_ENTRIES(TDR_ROW)};
#undef TDR_ROW

}  // namespace iscsi::tdr
