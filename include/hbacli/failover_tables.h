// Target and LUN tables of the FC failover driver, as its live calls and its persistent store carry them.
#ifndef HBACLI_FAILOVER_TABLES_H
#define HBACLI_FAILOVER_TABLES_H
#include <assert.h>
#include <stdint.h>

typedef struct FOPORTSUMMARYENTRY {
    uint16_t LoopId;
    uint8_t PathId;
    uint8_t TargetId;
    uint32_t DeviceFlags;
    uint8_t MultipathControl;
    uint8_t Reserved1;
    uint16_t BaseLunNumber;
    uint8_t PortId[4];  // the first three
    uint8_t NodeName[8], PortName[8];
} FOPORTSUMMARYENTRY;
static_assert(sizeof(FOPORTSUMMARYENTRY) == 32, "layout");

typedef struct FOPORTSUMMARYLISTBUFFER {
    uint16_t Reserved0, EntryCount;
    uint32_t Reserved[7];
    FOPORTSUMMARYENTRY Entry[256];
} FOPORTSUMMARYLISTBUFFER;
static_assert(sizeof(FOPORTSUMMARYLISTBUFFER) == 8224, "layout");

typedef struct FOEXTERNALLUNDATAENTRY {
    uint8_t NodeName[8], PortName[8];
    uint16_t Reserved2;
    uint8_t Dev_No;
    uint8_t TargetId;
    uint32_t Reserved[3];
    uint8_t Data[4096];  // a flag byte for each LUN
} FOEXTERNALLUNDATAENTRY;
static_assert(sizeof(FOEXTERNALLUNDATAENTRY) == 4128, "layout");

typedef struct FOLUNDATALIST {  // a megabyte: keep it off the stack
    uint16_t Version, EntryCount;
    uint32_t Reserved[7];
    FOEXTERNALLUNDATAENTRY DataEntry[256];
} FOLUNDATALIST;
static_assert(sizeof(FOLUNDATALIST) == 1056800, "layout");

// By which rule the driver spreads the commands for a target over its paths.
typedef struct FOTGTLBENTRY {
    uint8_t NodeName[8];
    uint32_t LBPolicy;  // 0 is the driver's own choice, and is not stored
    uint32_t Reserved[3];
} FOTGTLBENTRY;

typedef struct FOTGTLBDATALIST {
    uint16_t Reserved0, EntryCount;  // the first: the driver's number of the adapter
    uint32_t Reserved[7];
    FOTGTLBENTRY Entry[256];
} FOTGTLBDATALIST;
static_assert(sizeof(FOTGTLBDATALIST) == 6176, "layout");

// Which adapter a table belongs to. The persistent store knows it by its port name.
typedef struct FOHBADATA {
    uint8_t NodeName[8], PortName[8];
    char Model[32];
    uint32_t Reserved0[20];
} FOHBADATA;
static_assert(sizeof(FOHBADATA) == 128, "layout");

// What the persistent store knows, in lists that end at the first name of zeros.
typedef struct FOPERSISTENTDEVICEENTRYLIST {
    struct {
        uint8_t PortName[8];
    } DeviceList[32];  // adapters
} FOPERSISTENTDEVICEENTRYLIST;
typedef struct FOPERSISTENTTARGETENTRYLIST {
    struct {
        uint8_t NodeName[8];
    } TargetList[256];
} FOPERSISTENTTARGETENTRYLIST;

#endif
