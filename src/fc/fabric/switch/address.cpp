#include "fc/fabric/switch/address.h"

#include <algorithm>

#include "base/address.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "fc/fabric/topology/picture.h"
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
void store_address(base::MutableBytes request, std::size_t at, const Ipv4Address& address) {
    base::store_be16(request, at + 10, 0xFFFF);
    base::store_bytes(request, at + 12, address);
}

// A fabric names first the switch that was asked.
std::optional<u32> adapter_attached_to(const base::Wwn& name) {
    const CoreLockGuard lock;
    for (const auto& [index, elements] : g_topoArray)
        if (!elements.empty() && elements[0].type == kSwitchElement && elements[0].name == name) return index;
    return std::nullopt;
}

}  // namespace

std::optional<Ipv4Address> switch_address(const std::string& text) {
    const auto address = base::parse_address(text, 4);
    Ipv4Address bytes{};
    if (address.type != base::AddressType::Ipv4 || std::ranges::count(text, '.') != 3) return std::nullopt;
    std::copy_n(address.bytes.begin(), bytes.size(), bytes.begin());
    return bytes;
}

std::string to_text(const Ipv4Address& address) {
    return base::format("%d.%d.%d.%d", address[0], address[1], address[2], address[3]);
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
