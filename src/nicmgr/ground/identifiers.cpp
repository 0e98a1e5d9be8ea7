#include "nicmgr/ground/identifiers.h"

#include <vector>

#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/state.h"

namespace {
constexpr std::size_t kMostRemembered = 128;  // the others get the next free number each time

std::vector<std::string> adapters;
std::vector<std::pair<std::string, CNA_MACADDR>> ports;
}  // namespace

u32 getAdapterID(const std::string& serial) {
    ProcessLock lock;
    if (!lock) return 0;
    const auto id = static_cast<u32>(std::ranges::find(adapters, serial) - adapters.begin());
    if (id == adapters.size() && id < kMostRemembered) adapters.push_back(serial);
    return id;
}

u32 getPortID(const std::string& serial, const CNA_MACADDR& address) {
    ProcessLock lock;
    if (!lock) return 0;
    u32 id = 0;
    for (const auto& [its_serial, its_address] : ports) {
        if (its_serial != serial) continue;
        if (its_address == address) return id;
        ++id;
    }
    if (ports.size() < kMostRemembered) ports.emplace_back(serial, address);
    return id;
}
