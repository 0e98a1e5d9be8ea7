/* Teams, VLAN lists and the drivers behind them. On this host the library manages none of them: the calls
 * check their arguments, and change nothing. */
#ifndef NICMGR_TEAMS_H
#define NICMGR_TEAMS_H
#include "interfaces.h"
CNA_BEGIN

enum {
    CNA_TEAM_ACTIVE_BACKUP = 1,
    CNA_TEAM_DYNAMIC_802_3 = 4,
    CNA_TEAM_STATIC_802_3 = 7,
    CNA_TEAM_LOAD_BALANCE = 8
};

typedef struct {
    CNA_UINT32 Mode; /* CNA_TEAM_... */
    CNA_UINT8 reserved[1400];
} CNA_TEAM_MODE_CFG;
typedef union {
    CNA_UINT32 Mode;
    CNA_TEAM_MODE_CFG aggregator, broadCast, balanced, activeBackup;
} CNA_TEAM_CFG;
CNA_ASSERT_SIZE(CNA_TEAM_CFG, 1404);

typedef struct {
    CNA_UINT32 reserved[332];
} CNA_TEAM_PROPERTIES;
CNA_ASSERT_SIZE(CNA_TEAM_PROPERTIES, 1328);

typedef struct {
    CNA_UINT32 SupportedTeamModes[31], SupportedTeamModeCnt;
} CNA_TEAM_CAPABILITIES;

typedef struct {
    CNA_UINT32 NetConfLockWait;
    CNA_UINT8 b8023adOverCNA;
} CNA_TEAMING_SETTINGS;
CNA_ASSERT_SIZE(CNA_TEAMING_SETTINGS, 8);

CNA_STATUS cnaGetTeamCapabilities(CNA_HANDLE port, CNA_TEAM_CAPABILITIES* capabilities);
CNA_STATUS cnaGetTeamProperties(const char* name, CNA_TEAM_PROPERTIES* properties);
CNA_STATUS cnaGetTeamConfig(const char* name, CNA_TEAM_CFG* config);
CNA_STATUS cnaCreateTeam(CNA_TEAM_CFG* config, char* ifName, CNA_UINT32 ifNameSize);
CNA_STATUS cnaDeleteTeam(const char* name);
/* These three answer 0, without effect. */
CNA_STATUS cnaSetTeamConfig(const char* name, CNA_TEAM_CFG* config);
CNA_STATUS cnaAddTeamMember(const char* name, const char* memberName);
CNA_STATUS cnaRemoveTeamMember(const char* name, const char* memberName);
/* These four need no load. */
CNA_STATUS cnaChangeTeamConfigMode(CNA_TEAM_CFG* config, CNA_UINT32 newMode);
CNA_STATUS cnaGetDefaultTeamConfig(CNA_UINT32 mode, CNA_TEAM_CFG* config);
CNA_STATUS cnaGetTeamingSettings(CNA_TEAMING_SETTINGS* settings);
CNA_STATUS cnaSetTeamingSettings(CNA_TEAMING_SETTINGS settings);

typedef struct {
    char Name[128], UName[256];
    CNA_UINT16 VLAN_ID;
    CNA_UINT8 Priority;
    CNA_UINT8 Tagged; /* 1, or it is not */
    char Description[256];
    CNA_UINT8 reserved[20];
} CNA_VLAN_SETTINGS;
CNA_ASSERT_SIZE(CNA_VLAN_SETTINGS, 664);

CNA_STATUS cnaGetVLANIDList(const char* ifName, CNA_VLAN_SETTINGS** settings, CNA_UINT32* count);
CNA_STATUS cnaGetVLANIDListExistingIFs(const char* ifName, CNA_VLAN_SETTINGS** settings, CNA_UINT32* count,
                                       CNA_INTERFACE_ATTR* interfaces, CNA_UINT32 interfaceCount);
/* A list without faults answers CNA_STATUS_NOT_SUPPORTED. */
CNA_STATUS cnaSetVLANIDList(const char* ifName, CNA_VLAN_SETTINGS* settings, CNA_UINT32 count,
                            CNA_UINT32* errorIndex);

typedef struct {
    char VTDriverVersion[32], VTDriverFileName[32], VTDriverDate[32], VTDriverPath[1024];
    char R7DriverVersion[32], R7DriverFileName[32], R7DriverDate[32];
    CNA_UINT8 IsDriverLoaded, IsR7DriverLoaded, R7DriverSupportsKallor;
    CNA_UINT32 reserved[14];
} CNA_VTDRIVER_PROPERTIES;
CNA_ASSERT_SIZE(CNA_VTDRIVER_PROPERTIES, 1276);

enum { CNA_DRIVER_NIC = 1, CNA_DRIVER_FC = 2, CNA_DRIVER_ISCSI = 3 };
typedef struct {
    CNA_UINT8 Type; /* CNA_DRIVER_... */
    char Name[32], Version[32];
} CNA_CORVANE_DRIVERINFO;
typedef struct {
    CNA_UINT8 is5XNicDriverInstalled;
    CNA_UINT8 reserved[11];
    CNA_UINT32 driverCount;
    CNA_CORVANE_DRIVERINFO drivers[3];
} CNA_CORVANE_DRIVERS;
CNA_ASSERT_SIZE(CNA_CORVANE_DRIVERS, 212);

CNA_STATUS cnaGetVTDriverInfo(CNA_VTDRIVER_PROPERTIES* info, CNA_BOOLEAN forceNonCache); /* always empty */
CNA_STATUS cnaGetCorvaneDrivers(CNA_CORVANE_DRIVERS* drivers, CNA_UINT32* size);         /* a fixed list */
CNA_STATUS cnaGetDriverUtilPath(const char* name, char* path, CNA_UINT32 size);

CNA_END
#endif
