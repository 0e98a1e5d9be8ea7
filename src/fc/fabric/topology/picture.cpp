#include "fc/fabric/topology/picture.h"

#include "base/maker.h"
#include "core/runtime/log.h"

std::map<u32, ElementList> g_topoArray;

int OSSCleanupTopo() {
    g_topoArray.clear();
    return 0;
}

int OSSUpdateBeaconTopo(const base::Wwn& name, u32 state) {
    for (auto& [index, elements] : g_topoArray)
        for (InterConnectElement& element : elements) {
            if (element.name == name) element.beacon = state;
            for (InterConnectPort& port : element.ports)
                for (InterConnectAttachedPort& attached : port.attached)
                    if (attached.port_name == name) attached.beacon = state;
        }
    return 0;
}

std::string GetSwitchIPFromMA(const std::string& address) {
    const std::size_t slash = address.find('/');
    return slash == address.npos ? "" : address.substr(std::min(slash + 2, address.size()));
}

std::optional<std::string> GetSwitchIP(const InterConnectElement& element) {
    if (element.management_addresses.empty()) return std::nullopt;
    const std::string& first = element.management_addresses[0];
    VTCXLogMessage(kDebug, "pma name=%s", first.c_str());
    VTCXLogMessage(kDebug, "pma length=%zu", first.size());
    std::string address = GetSwitchIPFromMA(first);
    address.erase(address.find_last_not_of('/') + 1);
    address.erase(0, address.find_first_not_of('/'));
    if (address.empty()) VTCXLogMessage(kDebug, "GetSwitchIP: Unable to get IP address of the switch!");
    return address;
}

std::optional<std::string> FindCVSWAPISwitchIPByWWN(const base::Wwn& name) {
    for (const auto& [index, elements] : g_topoArray)
        if (!elements.empty() && elements[0].name == name) return GetSwitchIP(elements[0]).value_or("");
    return std::nullopt;
}

bool has_makers_prefix(const base::Wwn& port_name) {
    return port_name.bytes[2] == MakerOuiTable[0][0] && port_name.bytes[3] == MakerOuiTable[0][1];
}
