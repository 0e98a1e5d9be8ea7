// How credit recovery runs on a link, and the credits that were lost.
#pragma once
#include "flash/regions/switches/credit_recovery.h"

// 0, kBbcrLinkDown, kBbcrReadFailed; kHbaNotFound for another chip.
int GetAdapterBBCreditInfo(const SDMDevice& port, BBCRData& live);
// Lays the live state over the configuration. Of all ports, those that cannot be read are noted in `info`;
// one whose link is down keeps its configuration.
int GetAdapterBBCreditData(const SDMDevice& port, BBCRSupportInfo& info, bool allPorts);
int GetAdapterFwPrivateStats(const SDMDevice& port, u32& received, u32& transmitted);
const char* GetBBCreditOfflineReasonCodeString(u8 code);
void PrintBBCrData(const BBCRData& live);

// Without `live` the flash alone is asked. A port whose link is down shows that; asked for alone, it ends
// with kBbcrLinkDown.
int DisplayAdapterBBCreditsInfo(const SDMDevice& port, bool allPorts, bool live);
int DisplayAllAdaptersBBCreditsInfo(bool allPorts, bool live);
int DisplayAdapterBBCreditsStats(const SDMDevice& port);
