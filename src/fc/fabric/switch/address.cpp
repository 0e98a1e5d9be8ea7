#include "fc/fabric/switch/address.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "fc/fabric/topology/picture.h"
#include "hbacli/ip_address.h"
#include "port/fabric/adapter.h"
#include "port/fabric/ct.h"

namespace {

constexpr u16 kSetAddresses = 0x0200, kCommit = 0x0401;

SwitchCallStatus send(u32 handle, ct::Request request, const char* operation) {
    const ct::Exchange exchange = ct::carry(handle, std::move(request));
    if (exchange.status == HBA_STATUS_OK && exchange.answer.accepted()) return kSwitchOk;
    if (exchange.status != HBA_STATUS_OK)
        VTCXLogMessage(kError, "%s - Status Error %x.", operation, exchange.status);
    if (!exchange.port_known) return kSwitchPortUnknown;
    VTCXLogMessage(kError, "%s Command Response 0x%x - Reason Code %x", operation, exchange.answer.code(),
                   exchange.answer.reason());
    return exchange.status == HBA_STATUS_OK ? kSwitchRequestRefused : kSwitchRequestFailed;
}

// As an IPv6 address that maps it: ::FFFF:a.b.c.d
void store_address(base::MutableBytes request, std::size_t at, const std::string& text) {
    base::store_be16(request, at + 10, 0xFFFF);
    const std::vector<std::string_view> parts = base::tokens(std::string_view(text).substr(0, 127), ".");
    for (std::size_t i = 0; i < std::min<std::size_t>(parts.size(), 4); ++i)
        base::store_u8(request, at + 12 + i,
                       static_cast<u8>(std::strtol(std::string(parts[i]).c_str(), nullptr, 10)));
}

// A fabric names first the switch that was asked.
std::optional<u32> adapter_attached_to(const base::Wwn& name) {
    const CoreLockGuard lock;
    for (const auto& [index, elements] : g_topoArray)
        if (!elements.empty() && elements[0].type == kSwitchElement && elements[0].name == name) return index;
    return std::nullopt;
}

}  // namespace

bool is_switch_address(const std::string& text) {
    return text.size() < sizeof SwitchLoginInfo::address && validate_ip(text.c_str()) == 0 &&
           parse_inetaddr(text.c_str()) != kIpAddressInvalid;
}

SwitchCallStatus SwitchSetIPAddress(const base::Wwn& switch_name, const SwitchAddresses& wanted) {
    const std::optional<u32> index = adapter_attached_to(switch_name);
    if (!index) {
        VTCXLogMessage(
            kError,
            "Switch (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x) not directly connected to any HBA, IP "
            "address set aborted...",
            NAME_BYTES(switch_name.bytes));
        return kSwitchNotAttached;
    }
    const HbaApiAdapter adapter(*index);
    if (adapter.name().empty()) {
        VTCXLogMessage(kError, "Unable to get the adapter name from the specified adapter number:  %d.\n",
                       *index);
        return kSwitchAdapterNameUnknown;
    }
    if (!adapter) {
        VTCXLogMessage(kError, "Unable to open the specified adapter:  %s, number:  %d.\n",
                       adapter.name().c_str(), *index);
        return kSwitchAdapterNotOpened;
    }
    ct::Request request(ct::kSwitchConfiguration, kSetAddresses, 88, ct::kPayload);
    store_address(request.bytes, 24, wanted.address);
    store_address(request.bytes, 40, wanted.mask);
    store_address(request.bytes, 56, wanted.gateway);
    const SwitchCallStatus status = send(adapter.handle(), std::move(request), "SetSwitchConfiguration");
    return status == kSwitchOk ? CommitSwitchConfiguration(adapter.handle()) : status;
}

SwitchCallStatus CommitSwitchConfiguration(u32 handle) {
    return send(handle, ct::Request(ct::kSwitchConfiguration, kCommit, 24, ct::kPayload),
                "CommitSwitchConfiguration");
}
