// The page of a port's HBA parameters.
#pragma once
#include "port/nvram/parameters.h"

int DisplayAllHBAParamsInfo();  // 0, or kNvramReadFailed when a port could not be read

// They differ in how they name a port that cannot be read, and in that status.
int DisplayHBAParamsInfoByDevNum(SDMDevice& port);
int DisplayHBAParamsInfoByDevWWPN(SDMDevice& port);

// The section of a record that was read: text under the port's heading, or the element Param alone.
void PrintHBAParamsInfo(SDMDevice& port, const HBAParameters& record);
int XML_EmitHbaParametersSettingInfo(const SDMDevice& port,
                                     const HBAParameters& record);  // 0, kVportUnsupported
