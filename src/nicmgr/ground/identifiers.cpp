#include "nicmgr/ground/identifiers.h"

#include <vector>

#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/state.h"

namespace {
constexpr std::size_t kMostRemembered = 128;  // the others get the next free number each time

std::vector<std::string> adapters;
std::vector<std::pair<std::string, std::string>> ports;
}  // namespace

u32 getAdapterID(const std::string& serial) {
    ProcessLock lock;
    if (!lock) return 0;
    const auto id = static_cast<u32>(std::ranges::find(adapters, serial) - adapters.begin());
    if (id == adapters.size() && id < kMostRemembered) adapters.push_back(serial);
    return id;
}

u32 getPortID(const cna_port_data& port) {
    const std::string name = is_set(port.portPhysAddr) ? text_of(port.portPhysAddr) : port.netCfgGuid;
    ProcessLock lock;
    if (!lock) return 0;
    u32 id = 0;
    for (const auto& [serial, its_name] : ports) {
        if (serial != port.serialNo) continue;
        if (its_name == name) return id;
        ++id;
    }
    if (ports.size() < kMostRemembered) ports.emplace_back(port.serialNo, name);
    return id;
}
