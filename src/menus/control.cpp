#include "menus/control.h"

#include <cstdlib>

#include "base/file.h"
#include "base/text.h"
#include "core/model/driver_kind.h"
#include "core/model/ports.h"
#include "core/model/version_gates.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "menus/generations.h"

namespace menus {

std::array<MenuControlEntry, kMainRows> MenuControlList = {{
    {"EMPTY", true},
    {"ENABLE_GENERAL_INFO", true},
    {"ENABLE_HBA_INFORMATION", true},
    {"ENABLE_HBA_PARAMETERS"},
    {"ENABLE_TARGET_LIST", true},
    {"ENABLE_TARGET_LINK_SPEED"},
    {"ENABLE_TARGET_PERSISTENT_BINDING"},
    {"ENABLE_SELECTIVE_LUNS"},
    {"ENABLE_BOOT_DEVICE_SELECTION"},
    {"ENABLE_DRIVER_SETTINGS"},
    {"ENABLE_UTILITIES"},
    {"ENABLE_BEACON"},
    {"ENABLE_DIAGNOSTICS"},
    {"ENABLE_STATISTICS"},
    {"ENABLE_SWITCH"},
    {"ENABLE_VIRTUAL"},
    {"ENABLE_QOS"},
    {"ENABLE_FCOE"},
    {"ENABLE_USAGE", true},
    {"QUIT", true},
}};

namespace {

constexpr std::size_t kLongestLine = 255;

// The file can still switch off a row that was forced on, but not the other way round.
void force(MainRow row, bool on) { MenuControlList[row].enabled = MenuControlList[row].compiledDefault = on; }

void force_off(std::initializer_list<MainRow> rows) {
    for (MainRow row : rows) force(row, false);
}

void follow_the_driver() {
    if (DetectLinuxIOCTLModuleDriver()) {
        VTCXLogMessage(kDebug, "MC_ParseConfigFile: bIsIoctlDriver=%d", 1);
        return force_off({kBindingsRow, kSelectiveLunsRow, kDriverSettingsRow, kVirtualRow});
    }
    if (DetectLinuxVmWareDriver()) {
        VTCXLogMessage(kDebug, "MC_ParseConfigFile: bIsVMwareDriver=%d", 1);
        force_off({kBindingsRow, kSelectiveLunsRow, kBootDeviceRow, kDriverSettingsRow});
        force(kVirtualRow, true);
        if (!Detect4GbHBA() && !Detect8GbHBA() && !Detect16GbHBA()) force(kLinkSpeedRow, false);
        if (!VTCXPreferenceGetKeyValue("node.hba.virtual.qos.enable")) force(kQosRow, false);
        return;
    }
    const bool in_box = DetectLinuxSysFSDriver();
    VTCXLogMessage(kDebug, "MC_ParseConfigFile: bIsInboxDriver=%d", in_box);
    if (in_box) force_off({kBindingsRow, kSelectiveLunsRow, kDriverSettingsRow});
    force(kQosRow, false);
    force(kVirtualRow, IsLinuxVPortSupportsDriver());
}

void follow_the_host() {
    const bool supported = DetectSupportedAdapter();
    VTCXLogMessage(kDebug, supported ? "Found supported HBA." : "Found unsupported HBA.");
    if (!supported) force(kBootDeviceRow, false);
    follow_the_driver();
    force(kFcoeRow, bFoundFcoEDevice || bHasVestraDevice);
}

void apply(MenuControlEntry& row, long value) {
    const bool was_on = row.enabled;
    row.enabled = value != 0 && (row.compiledDefault || (value == 1 && was_on));
    if (value != 0 && value != 1)
        VTCXLogMessage(kDebug, "%s Bad variable: using default of %s", row.key,
                       row.enabled ? "LOADED" : "NOT LOADED");
    else if (row.enabled)
        VTCXLogMessage(kDebug, was_on ? "%s Loaded!" : "%s Loaded (explicitly)", row.key);
    else
        VTCXLogMessage(kDebug, value ? "%s NOT Loaded! (Disable at compile time)" : "%s NOT Loaded!",
                       row.key);
}

// A tab parts the value from the key's "=", but belongs to a key that it touches.
void read_line(std::string_view line) {
    const std::string_view text = base::trim(line);
    if (text.empty() || text[0] == ';' || text[0] == '#') return;
    const auto keys = base::tokens(line, "= ");
    if (keys.empty()) return;
    const std::string key(keys[0]);
    const auto values = base::tokens(line.substr(line.find(key) + key.size()), "= \t");
    if (values.empty()) return;
    const long value = std::strtol(std::string(values[0]).c_str(), nullptr, 10);
    VTCXLogMessage(kDebug, "MC_ParseConfigFile: Menu %s Enable=%d", key.c_str(), static_cast<int>(value));
    for (MenuControlEntry& row : MenuControlList)
        if (base::same_word(key, row.key)) apply(row, value);
}

}  // namespace

int MC_ParseConfigFile(const std::string& path) {
    const auto text = base::file::read_text(path);
    if (!text) {
        dkmoPrint("Failed to read menu configuration file!");
        return -1;
    }
    follow_the_host();
    for (std::string_view line : base::lines(*text, kLongestLine)) read_line(line);
    VTCXLogMessage(kDebug, "MC_ParseConfigFile: exit");
    return 0;
}

}  // namespace menus
