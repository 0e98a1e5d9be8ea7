// Which rows the main menu has: what the host's adapters and drivers allow, and of that what the
// installation's menu.properties wants.
#pragma once
#include <array>
#include <string>

namespace menus {

// In the order of the main menu.
enum MainRow {
    kGuardRow,  // never shown
    kGeneralRow,
    kInformationRow,
    kParametersRow,
    kTargetListRow,
    kLinkSpeedRow,
    kBindingsRow,
    kSelectiveLunsRow,
    kBootDeviceRow,
    kDriverSettingsRow,
    kUtilitiesRow,
    kBeaconRow,
    kDiagnosticsRow,
    kStatisticsRow,
    kSwitchRow,
    kVirtualRow,
    kQosRow,
    kFcoeRow,
    kHelpRow,
    kExitRow,
    kMainRows,
};

struct MenuControlEntry {
    const char* key;
    bool enabled = false;
    bool compiledDefault = true;  // the file may switch it on
};
extern std::array<MenuControlEntry, kMainRows> MenuControlList;  // for the life of the process

// 0; -1 when the file cannot be read, which leaves the list as it is.
int MC_ParseConfigFile(const std::string& path);

}  // namespace menus
