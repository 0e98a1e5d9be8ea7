#include "port/info/aliases.h"

#include "base/cli_status.h"
#include "base/preferences.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/alarm.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"

namespace {

constexpr std::size_t kLongestAlias = 255;

// Nothing for an adapter whose first port did not tell its name: all of these would share an alias.
std::optional<std::string> alias_key(const SDMDevice& port, Alias kind) {
    if (kind == Alias::Port)
        return "adapter.wwnn." + base::to_text(port.node()) + ".wwpn." + base::to_text(port.port()) + ".name";
    // The adapter goes by the node name of its first port.
    const SDMDevice* first = GetPortIndex(&port) == 1 ? nullptr : FindAdapterPortMultiPortHBA(&port);
    const base::Wwn node = (first ? first : &port)->node();
    return node.empty() ? std::nullopt : std::optional("adapter.wwnn." + base::to_text(node) + ".name");
}

}  // namespace

std::string GetAdapterAlias(const SDMDevice& port, Alias kind) {
    const auto key = alias_key(port, kind);
    return (key ? read_host_property(*key) : std::nullopt).value_or("").substr(0, kLongestAlias);
}

int SetAdapterAlias(const SDMDevice& port, const std::string& alias, Alias kind) {
    const bool is_new = alias != GetAdapterAlias(port, kind);
    std::string id = base::format("(HBA ID %d-%s)", port.DeviceNumber, model_text(port).c_str());
    const auto key = alias_key(port, kind);
    if (!key || !base::is_preference_value(alias) || set_host_property(*key, alias) != 0) {
        VTCXLogMessage(kDebug, "Failed to update HBA %s %s!", kind == Alias::Port ? "Port alias" : "Alias",
                       id.c_str());
        return kind == Alias::Port ? kPortAliasFailed : kHbaAliasFailed;
    }
    VTCXLogMessage(kDebug, "HBA %s successfully updated %s", kind == Alias::Port ? "Port Alias" : "Alias",
                   id.c_str());
    if (is_new)
        CoreGenerateHostNotificationAlarm(static_cast<int>(port.DeviceNumber),
                                          kind == Alias::Port ? kPortAliasChanged : kNodeAliasChanged, 0,
                                          alias.empty() ? nullptr : alias.c_str());
    return 0;
}
