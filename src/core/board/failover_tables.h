// Target and LUN tables of the FC failover driver, as its live calls and its persistent store carry them.
#pragma once
#include "base/types.h"

// Bits of a target's MultipathControl, and of a LUN's flag byte.
constexpr u8 kNotConfigured = 0x40, kPathsByPortName = 0x10;  // the latter: it has several node names
constexpr u8 kLunEnabled = 0x80, kLunPreferred = 0x40;        // preferred: on this path

struct FOPORTSUMMARYENTRY {
    u16 LoopId;
    u8 PathId;
    u8 TargetId;
    u32 DeviceFlags;
    u8 MultipathControl;
    u8 Reserved1;
    u16 BaseLunNumber;
    u8 PortId[4];  // the first three
    u8 NodeName[8], PortName[8];
};
static_assert(sizeof(FOPORTSUMMARYENTRY) == 32);

struct FOPORTSUMMARYLISTBUFFER {
    u16 Reserved0, EntryCount;
    u32 Reserved[7];
    FOPORTSUMMARYENTRY Entry[256];
};
static_assert(sizeof(FOPORTSUMMARYLISTBUFFER) == 8224);

struct FOEXTERNALLUNDATAENTRY {
    u8 NodeName[8], PortName[8];
    u16 Reserved2;
    u8 Dev_No;
    u8 TargetId;
    u32 Reserved[3];
    u8 Data[4096];  // a flag byte for each LUN
};
static_assert(sizeof(FOEXTERNALLUNDATAENTRY) == 4128);

struct FOLUNDATALIST {  // a megabyte: keep it off the stack
    u16 Version, EntryCount;
    u32 Reserved[7];
    FOEXTERNALLUNDATAENTRY DataEntry[256];
};
static_assert(sizeof(FOLUNDATALIST) == 1056800);

// Which adapter a table belongs to. The persistent store knows it by its port name.
struct FOHBADATA {
    u8 NodeName[8], PortName[8];
    char Model[32];
    u32 Reserved0[20];
};
static_assert(sizeof(FOHBADATA) == 128);

// What the persistent store knows, in lists that end at the first name of zeros.
struct FOPERSISTENTDEVICEENTRYLIST {
    struct {
        u8 PortName[8];
    } DeviceList[32];  // adapters
};
struct FOPERSISTENTTARGETENTRYLIST {
    struct {
        u8 NodeName[8];
    } TargetList[256];
};
