#include "fc/persist/refusals.h"

#include "base/text.h"
#include "core/model/driver_kind.h"
#include "core/model/ports.h"

bool has_failover_driver(const SDMDevice& port) { return isCurrDriverType(&port, "-fo"); }

int DetectFailOverConfigBySBMAllHBAs() {
    if (GetMyDeviceList().empty()) {
        report_no_adapters();
        return kPersistentDataReadFailed;
    }
    return std::ranges::any_of(GetMyDeviceList(),
                               [](const auto& port) { return has_failover_driver(*port); });
}

int refuse_failover_driver() {
    const int found = DetectFailOverConfigBySBMAllHBAs();
    if (found == 1) return report(kFailoverUnsupported, "Option is unsupported with failover driver!");
    return found == 0 ? kSuccess : report(kPersistentDataReadFailed, kStoreUnreadable);
}

std::string not_bound(const base::Wwn& target) {
    return "Configuration aborted. Target " + base::to_text(target) + " is not persistently bound!";
}

Told told_of(const SDMDevice& port, int status, const char* pattern) {
    return {status, base::format(pattern, port.DeviceNumber, base::to_text(port.port()).c_str()),
            status == kSuccess};
}
