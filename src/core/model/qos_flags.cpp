#include "core/model/qos_flags.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/model/qos.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "core/runtime/prefs.h"

bool g_bQoSConfigChanged = false;

namespace {

struct Flag {
    const char* name;
    const char *of_virtual_port, *of_physical_port;  // ends of its keys
    i16 AdapterEntry::*in_entry;
    i16 QoSvPortEntry::*in_model;
    int failed, failed_on_physical_port;
};
constexpr Flag kEnable = {"Enable",
                          "qos.enable",
                          "qos.enable",
                          &AdapterEntry::QoSSettingEnable,
                          &QoSvPortEntry::QoSSettingEnable,
                          kQosEnableFailed,
                          kQosPortEnableFailed};
constexpr Flag kLock = {"Lock",
                        "lock.enable",
                        "qos.lock",
                        &AdapterEntry::QoSSettingLock,
                        &QoSvPortEntry::QoSSettingLock,
                        kQosLockFailed,
                        kQosPortLockFailed};

std::optional<std::string> key_of(const Flag& flag, const AdapterEntry& entry) {
    const AdapterEntry* physical =
        entry.is_virtual() ? FindPhysicalAdapterEntryByVirtualPortInAdapterList(&entry) : &entry;
    if (!physical) {
        VTCXLogMessage(kDebug, "GetQoS%sState: Failed to get the physical port!", flag.name);
        return std::nullopt;
    }
    const std::string port =
        "adapter.wwnn." + base::to_text(physical->WWNN) + ".wwpn." + base::to_text(physical->WWPN);
    return entry.is_virtual() ? port + base::format(".vp%d.%s", entry.vPortId, flag.of_virtual_port)
                              : port + ".vpp." + flag.of_physical_port;
}

bool get(const Flag& flag, const AdapterEntry& entry) {
    const auto key = key_of(flag, entry);
    const auto stored = key ? read_host_property(*key) : std::nullopt;
    return stored ? base::same_word(*stored, "true") : entry.*flag.in_entry != 0;
}

int set(const Flag& flag, AdapterEntry& entry, bool wanted) {
    const auto key = key_of(flag, entry);
    if (!key) return flag.failed_on_physical_port;
    const char* value = wanted ? "true" : "false";
    const auto stored = read_host_property(*key);
    if (!stored || !base::same_word(*stored, value)) {
        if (set_host_property(*key, value) != 0) {
            VTCXLogMessage(kDebug, "Unable to open preference file (%s).\n",
                           VTCXGetGlobalAliasFileName().c_str());
            return entry.is_virtual() || !stored ? flag.failed : flag.failed_on_physical_port;
        }
        g_bQoSConfigChanged |= stored.has_value();
    }
    entry.*flag.in_entry = wanted;
    if (QoSvPortEntry* node = GetVirtualPort(entry.WWPN)) node->*flag.in_model = wanted;
    return kSuccess;
}

}  // namespace

bool GetQoSEnableState(const AdapterEntry& entry) { return get(kEnable, entry); }
bool GetQoSLockState(const AdapterEntry& entry) { return get(kLock, entry); }
int SetQoSEnableState(AdapterEntry& entry, bool enabled) { return set(kEnable, entry, enabled); }
int SetQoSLockState(AdapterEntry& entry, bool locked) { return set(kLock, entry, locked); }
