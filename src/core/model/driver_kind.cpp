#include "core/model/driver_kind.h"

#include <cstdlib>
#include <string>

#include "base/host.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"

namespace {
bool has_mark(const SDMDevice& port, const char* mark) {
    std::string version = base::field_text(port.DeviceNodeProperty.DriverVersion);
    return version.find(mark) != version.npos;
}

bool is_driver(const SDMDevice* port, const char* mark, const char* question) {
    bool answer = port && has_mark(*port, mark);
    VTCXLogMessage(kDebug, "%s: return %d", question, answer);
    return answer;
}
}  // namespace

int _IsESX5OrAbove() {
    utsname system = base::host::identity().system;
    if (std::string(system.sysname) == "Linux") return 0;
    char* rest = system.release;
    long major = std::strtol(rest, &rest, 10);
    if (major != 5) return major > 5 ? 3 : 0;
    long minor = *rest == '.' ? std::strtol(rest + 1, nullptr, 10) : 0;
    return minor < 5 ? 1 : 2;
}

bool isCurrDriverType(const SDMDevice* port, const char* mark) {
    if (!port || !mark) return false;
    return has_mark(*port, mark) || (std::string(mark) == "vmw" && _IsESX5OrAbove() >= 2);
}

bool isCVXDriver(const SDMDevice* port) { return is_driver(port, "cvc", "isCVXDriver"); }
bool isVKADriver(const SDMDevice* port) { return is_driver(port, "cva", "isVKADriver"); }

bool DetectLinuxIOCTLModuleDriver() {
    for (const auto& port : GetMyDeviceList())
        if (has_mark(*port, "ioctl")) return true;
    return false;
}

// "-k" settles it at the first port that has it; ".k" leaves it to the ports behind, as does a port whose
// driver is not known.
bool DetectLinuxSysFSDriver() {
    bool any_known = false;
    for (const auto& port : GetMyDeviceList()) {
        if (port->DeviceNodeProperty.DriverVersion[0] == '\0') continue;
        if (has_mark(*port, "-k")) return true;
        if (!has_mark(*port, ".k")) return false;
        any_known = true;
    }
    return any_known;
}

// Asks the core records: the port list is built by the answer.
bool DetectLinuxVmWareDriver() {
    for (const auto& port : GetDeviceList())
        if (isCurrDriverType(port.get(), "-vm") || isCurrDriverType(port.get(), "vmw")) return true;
    return false;
}
