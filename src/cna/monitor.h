// The Ethernet counters of a converged adapter's port, live.
#pragma once
#include "core/board/device.h"
#include "port/worker/settings.h"

// Its setting "Details": the counters as they are, their growth in a second, or since the monitor began.
enum DceDetails { kAbsolute, kRate, kBaseline };
extern const MonitorSettings kDceSettings;

int CreateThreadForCnaStatistics(SDMDevice& port);
inline int StartGetCnaStatisticsData(SDMDevice& port) { return CreateThreadForCnaStatistics(port); }

void PrintUserDataForCNAStatistics();
inline void AddUserDataForCNAStatistics(std::string_view key, std::string_view value) {
    kDceSettings.set(key, value);
}
inline int GetCNAStatisticsUserConfig(std::string_view key, std::string& text) {  // its length, or -1
    kDceSettings.get(key, &text);
    return kDceSettings.index(key) < 0 ? -1 : static_cast<int>(text.size());
}
inline int ValidateCNAStatisticsParamName(std::string_view key) { return kDceSettings.index(key); }
inline int ValidateCNAStatisticsParamValue(int index, u32 value, std::string& message) {
    return kDceSettings.check(index, value, message);
}
