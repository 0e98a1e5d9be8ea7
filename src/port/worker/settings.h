// The settings of the monitors: texts under a name and a two-letter alias, in any case. The command line and
// the menus change them, and they stay from one command to the next.
#pragma once
#include <span>
#include <string>
#include <vector>

#include "base/types.h"

struct UserStatEntry {
    const char *name, *alias;
    std::string value;
};

struct ValueRange {
    u32 least, most;
    const char* message;  // for a value outside; null: the setting is a text
};

// The first rows of a table, as one monitor uses them, with a range for each.
struct MonitorSettings {
    std::span<UserStatEntry> rows;
    std::span<const ValueRange> ranges;
    const char* title;
    int refusal;  // the status for a value that is not accepted

    int index(std::string_view key) const;  // -1 for an unknown one, which is neither stored nor read below
    int check(int index, u32 value, std::string& message) const;
    void set(std::string_view key, std::string_view value) const;
    int get(std::string_view key, std::string* text = nullptr) const;  // its leading number, or -1
    void print() const;
};

// Statistics and temperature share UserHBAStatTable.
extern const MonitorSettings kStatisticsSettings, kTemperatureSettings, kLinkStatusSettings, kBeaconSettings;

void ResetDefaultUserStatSettings();  // the menus' defaults, which are not those at the start

// The same by the names that the menus know.
inline void AddUserDataForHBAStatistics(std::string_view key, std::string_view value, std::size_t rowCount) {
    (rowCount > kStatisticsSettings.rows.size() ? kTemperatureSettings : kStatisticsSettings).set(key, value);
}
inline void AddUserDataForLinkStatus(std::string_view key, std::string_view value) {
    kLinkStatusSettings.set(key, value);
}
inline void AddUserDataForTargetBeacon(std::string_view key, std::string_view value) {
    kBeaconSettings.set(key, value);
}

inline int GetStatisticsUserConfig(std::string_view key, std::string& text) {
    return kTemperatureSettings.get(key, &text);
}
inline int GetLinkStatusUserConfig(std::string_view key, std::string& text) {
    return kLinkStatusSettings.get(key, &text);
}
inline int GetTargetBeaconUserConfig(std::string_view key, std::string& text) {
    return kBeaconSettings.get(key, &text);
}

inline int ValidateHBAStatisticsParamName(std::string_view key) { return kStatisticsSettings.index(key); }
inline int ValidateGetTemperatureParamName(std::string_view key) { return kTemperatureSettings.index(key); }
inline int ValidateTargetBeaconParamName(std::string_view key) { return kBeaconSettings.index(key); }

inline int ValidateHBAStatisticsParamValue(int index, u32 value, std::string& message) {
    return kStatisticsSettings.check(index, value, message);
}
inline int ValidateGetTemperatureParamValue(int index, u32 value, std::string& message) {
    return kTemperatureSettings.check(index, value, message);
}
inline int ValidateTargetBeaconParamValue(int index, u32 value, std::string& message) {
    return kBeaconSettings.check(index, value, message);
}

inline void PrintUserDataForHBAStatistics() { kStatisticsSettings.print(); }
inline void PrintUserDataForThermalTempSettings() { kTemperatureSettings.print(); }
inline void PrintUserDataForLinkStatus() { kLinkStatusSettings.print(); }
inline void PrintUserDataForTargetBeacon() { kBeaconSettings.print(); }
