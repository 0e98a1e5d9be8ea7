// The host in one record, and the question that adapter and driver rules ask: what kind of host is this?
#pragma once
#include <string>

#include "base/types.h"

struct HostInformation {
    std::string HostName, HostType, HostVersion, AgentVersion;  // as all texts here, at most 63 characters
    bool bViewVyPortName = false;                               // set once the record is filled
    std::string SdmApiVersion;                                  // of the FC library
    u32 FoApiCapabilities = 0;                                  // of the failover interface
    std::string FoApiVersion, FoDriverVersion;
};
int GetHostInformation(HostInformation& record);  // 0

bool isHostSystemType(const std::string& part);  // upper and lower case differ
bool CoreIsHostSystemEFISupportedType();
