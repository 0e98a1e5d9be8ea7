// Persistent names of LUNs, which the driver keeps for the host's udev rules: `-pl`.
#pragma once
#include "fc/info/luns.h"

struct LunNameRequest {
    u16 target, lun;  // their ids
    std::string name;
    bool operator==(const LunNameRequest&) const = default;
};
using LunNameRequests = std::vector<LunNameRequest>;
// Adds one that is not there yet.
void CreateUDevTargetLunList(LunNameRequests& requests, LunNameRequest request);

// The commands.
int DisplayLinuxUDevLunNamePerHBA(SDMDevice& port);
int DisplayUDevPersistentLunName(SDMDevice& port, const LunNameRequests& requests);
int SetUDevPersistentLunName(SDMDevice& port, const LunNameRequests& requests);
int DeleteUDevPersistentLunName(SDMDevice& port, const LunNameRequests& requests);  // all or none

// What the menus make their pages of.
int SetLinuxLunUDevNamePerHBA(SDMDevice& port, const LunNameRequest& request);  // a name twice is no mistake
int DisplayPersistentNamesForSpecificLun(const SDMDevice& port, const SDMTarget& target, const SDMLun& lun);
int CheckUdevOSSupport();  // 0, or why driver or kernel have no such names, which the user is told
bool IsSupportedUDevLunType(const SDMLun& lun);

// The names of a LUN in one text, which is empty when it has none. 0 or the library's status.
u32 GetUdevLunName(const SDMDevice& port, u16 target, u16 lun, std::string& names);
using UdevNameList = std::vector<std::string>;
UdevNameList BuildUDevNameList(const std::string& names);
void PrintUdevNameList(const UdevNameList& names);
int CheckDuplicateExistingUdevNames(const UdevNameList& names,
                                    const std::string& name);  // 0, or kLunNameExists

enum UdevNameFault { kNameIsGood = 0, kNoName = -1, kNameTooLong = -2, kNameIsPath = -4, kBadCharacter = -6 };
constexpr std::size_t kLongestLunName = 80;
UdevNameFault ValidateUdevLUNNames(const std::string& name);
std::string lun_name_fault(UdevNameFault fault);  // in words

// The library's status when it could not tell a LUN's names; the second one that of the last such LUN.
u32 XML_EmitOnlyThisLunUdevInfo(const SDMDevice& port, const SDMTarget& target, const SDMLun& lun);
int XML_EmitUdevLunInfo(LunChoice choice);
