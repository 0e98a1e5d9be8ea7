// The failover (multipath) layer of the FC driver: its settings, the paths to a device, and the tables of
// targets and LUNs, live or as stored for the driver's next start.
//
// Results are status words of the FC library; `instance` is the library's number of the adapter.
#pragma once
#include <memory>

#include "core/board/device.h"
#include "core/board/failover_tables.h"

struct FOPARAMS {
    u32 InspectionInterval;
    u8 MaxPathsPerDevice, MaxRetriesPerPath, MaxRetriesPerIo, Reserved1;
    u32 Flags;
    u8 DeviceErrorThreshold, DeviceTimeoutThreshold, FrameErrorThreshold, LinkErrorThreshold;
    u8 Reserved2[16];
    u8 RollingAverageIntervals, MaxDevicesToMigrate, BalanceMethod, Reserved3;
    u16 LoadShareMinPercentage, LoadShareMaxPercentage;
    u8 FailoverNotifyType, FailoverNotifyCdbLength, Reserved4[2], FailoverNotifyCdb[16], Reserved5[4];
};
static_assert(sizeof(FOPARAMS) == 64 && offsetof(FOPARAMS, FailoverNotifyCdb) == 44);

struct FOGETPATHS {
    u8 HbaInstance;
    DESTINATIONADDRESS HbaAddr;
    u32 Reserved[5];
};
static_assert(sizeof(FOGETPATHS) == 36);

struct FOPATHENTRY {
    u8 Reserved1, Visible, Priority, Reserved2;
    u8 HbaInstance;
    u8 PortName[8];
    u16 Reserved3;
    u32 Reserved[3];
};
static_assert(sizeof(FOPATHENTRY) == 28);

struct FOPATHSINFO {
    u8 HbaInstance;
    DESTINATIONADDRESS HbaAddr;
    u32 Reserved[5];
    u8 PathCount, Reserved3, VisiblePathIndex, Reserved4;
    u8 CurrentPathIndex[4096];  // of each LUN number; 0xFF: no path information
    FOPATHENTRY PathEntry[256];
    u32 Reserved5[4];
};
static_assert(sizeof(FOPATHSINFO) == 11320 && offsetof(FOPATHSINFO, CurrentPathIndex) == 40);

struct FOCURRENTPATH {
    u8 HbaInstance;
    DESTINATIONADDRESS HbaAddr;
    u8 NewCurrentPathIndex, FailoverType;
    u32 Reserved[3];
};
static_assert(sizeof(FOCURRENTPATH) == 28);

struct FODRIVERVERSION {
    u8 Version, Revision, Subrevision, Reserved1;
    char VersionStr[32];
    u8 Reserved2[64];
};
static_assert(sizeof(FODRIVERVERSION) == 100);

enum FailoverCapability : u32 { kNoFailover = 0x30000002, kByTarget = 0x30000003, kByLun = 0x30000004 };

#pragma GCC visibility push(default)
extern "C" {
u32 ISDFoGetSysParams(u32 handle, FOPARAMS* parameters, int instance);
u32 ISDFoSetSysParams(u32 handle, const FOPARAMS* parameters, int instance);
u32 ISDFoGetPaths(u32 handle, const FOGETPATHS* device, FOPATHSINFO* paths, int instance);
u32 ISDFoSetCurrentPath(u32 handle, const FOCURRENTPATH* path, int instance);
u32 ISDFoGetStatistics(u32 handle, int instance);  // hands no counters back
u32 ISDFoResetStatistics(u32 handle, int instance);

// `persistent` 0 asks the driver, else the store that it reads when it is loaded; `adapter` is the store's
// key.
u32 ISDFoGetLunData(u32 handle, int instance, const FOHBADATA* adapter, FOLUNDATALIST* luns, int persistent);
u32 ISDFoSetLunData(u32 handle, int instance, const FOHBADATA* adapter, const FOLUNDATALIST* luns,
                    int persistent);
u32 ISDFoGetTargetData(u32 handle, int instance, const FOHBADATA* adapter, FOPORTSUMMARYLISTBUFFER* targets,
                       int persistent);
u32 ISDFoSetTargetData(u32 handle, int instance, const FOHBADATA* adapter,
                       const FOPORTSUMMARYLISTBUFFER* targets, int persistent);

u32 ISDFoGetFoDriverVersion(u32 handle, FODRIVERVERSION* version);
u32 ISDFoGetApiVersion(char* text, u32 size);  // the version as a number, whatever fits into the text
u32 ISDFoGetFoCapability(u32 handle, u32* capability);

// Whether the driver reads the newer of the two persistent stores: the driver of a port, or the one with this
// module name, which is `found` when a port has it.
int cvapi_hba_support_new_cfg_store(u32 handle, int instance);
int cvapi_drvr_support_new_cfg_store(const char* driver, int* found);

int q_system(const char* command_line);  // runs a program, without a shell; its wait status
}
#pragma GCC visibility pop

// The key of a port's tables, and the port id of an entry.
FOHBADATA failover_key(const SDMDevice& port);
base::PortId port_id_of(const FOPORTSUMMARYENTRY& entry);

// One request to the failover layer of a port's driver; a failed ioctl gives the system's error number.
u32 CvFailOverDeviceIoControl(u32 handle, u32 code, u16 subcode, base::Bytes request,
                              base::MutableBytes response);

// The driver's live LUN table, read in place: it has a megabyte, and the device model asks for one on every
// port.
class LiveLunTable {
  public:
    struct Entry {
        base::Wwn node, port;
        u8 target_id, device_number;
        base::Bytes flags;  // by LUN number
    };

    u32 read(u32 handle, int instance);
    u16 version() const;
    std::size_t size() const;  // at most 256
    Entry operator[](std::size_t i) const;

  private:
    std::unique_ptr<u8[]> reply_;
    std::size_t luns_ = 0;  // flag bytes of an entry
    base::Bytes view() const;
};
