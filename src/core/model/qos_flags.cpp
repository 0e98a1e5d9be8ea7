/*
 * Reads and writes the enable and lock flags of a port in the alias file, with the record as
 * fallback. One get() and one set() serve both flags; a constant Flag tells them the key endings,
 * the fields and the error codes. Setting goes from the file to the record to the model, so a
 * failed write changes neither of the latter.
 */
#include "core/model/qos_flags.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/qos.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "core/runtime/prefs.h"

bool g_bQoSConfigChanged = false;

namespace {

// The member pointers let the same code reach a flag's field in the record and in the model.
struct Flag {
    const char* name;
    const char *of_virtual_port, *of_physical_port;  // ends of its keys
    i16 SDMDevice::*in_record;
    i16 QoSvPortEntry::*in_model;
    int failed, failed_on_physical_port;
};
constexpr Flag kEnable = {"Enable",
                          "qos.enable",
                          "qos.enable",
                          &SDMDevice::QoSSettingEnable,
                          &QoSvPortEntry::QoSSettingEnable,
                          kQosEnableFailed,
                          kQosPortEnableFailed};
constexpr Flag kLock = {
    "Lock",         "lock.enable",     "qos.lock", &SDMDevice::QoSSettingLock, &QoSvPortEntry::QoSSettingLock,
    kQosLockFailed, kQosPortLockFailed};

// A virtual port's key has the names of its physical port and its own id, ending in
// ".vp3.lock.enable" for id 3. The flags thus belong to the id, not to the virtual port's name.
std::optional<std::string> key_of(const Flag& flag, const SDMDevice& port) {
    const bool is_virtual = isVirtualPortHBA(port);
    const SDMDevice* physical = is_virtual ? port.PhysicalPort : &port;
    if (!physical) {
        VTCXLogMessage(kDebug, "GetQoS%sState: Failed to get the physical port!", flag.name);
        return std::nullopt;
    }
    const std::string key =
        "adapter.wwnn." + base::to_text(physical->node()) + ".wwpn." + base::to_text(physical->port());
    return is_virtual ? key + base::format(".vp%d.%s", GetVirtualPortID(port), flag.of_virtual_port)
                      : key + ".vpp." + flag.of_physical_port;
}

// A stored word other than "true" means off; the record counts only without a key or a stored
// value.
bool get(const Flag& flag, const SDMDevice& port) {
    const auto key = key_of(flag, port);
    const auto stored = key ? read_host_property(*key) : std::nullopt;
    return stored ? base::same_word(*stored, "true") : port.*flag.in_record != 0;
}

int set(const Flag& flag, SDMDevice& port, bool wanted) {
    const auto key = key_of(flag, port);
    if (!key) return flag.failed_on_physical_port;
    const char* value = wanted ? "true" : "false";
    const auto stored = read_host_property(*key);
    if (!stored || !base::same_word(*stored, value)) {
        if (set_host_property(*key, value) != 0) {
            VTCXLogMessage(kDebug, "Unable to open preference file (%s).\n",
                           VTCXGetGlobalAliasFileName().c_str());
            return isVirtualPortHBA(port) || !stored ? flag.failed : flag.failed_on_physical_port;
        }
        // The first value stored under a key does not count as a change, only the replacement of
        // one.
        g_bQoSConfigChanged |= stored.has_value();
    }
    port.*flag.in_record = wanted;
    // The look-up may build the model, so the record is set first. A physical port has no entry
    // there.
    if (QoSvPortEntry* node = GetVirtualPort(port.port())) node->*flag.in_model = wanted;
    return kSuccess;
}

}  // namespace

bool GetQoSEnableState(const SDMDevice& port) { return get(kEnable, port); }
bool GetQoSLockState(const SDMDevice& port) { return get(kLock, port); }
int SetQoSEnableState(SDMDevice& port, bool enabled) { return set(kEnable, port, enabled); }
int SetQoSLockState(SDMDevice& port, bool locked) { return set(kLock, port, locked); }
