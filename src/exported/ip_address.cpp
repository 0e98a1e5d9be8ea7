#include "hbacli/ip_address.h"

#include "base/address.h"
#include "base/bytes.h"
#include "base/cli_status.h"
#include "base/guard.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "hbacli/log.h"

namespace {
thread_local char ipv6addr_error_msg[255];

void hand_out(const base::AddressBytes& address, u8* bytes) {
    if (bytes) std::ranges::copy(address, bytes);
}

// Runs a step of the IPv6 parser; when memory runs out, the text is refused.
bool accepted(base::Ipv6Text (*parse)(std::string_view), const char* text, int* error, u8* bytes) {
    const base::Ipv6Text address = base::guarded(base::Ipv6Text{{}, 3, ""}, [&] { return parse(text); });
    hand_out(address.bytes, bytes);
    if (error) *error = address.error;
    if (address.error) base::set_field(ipv6addr_error_msg, address.message);
    return !address.error;
}
}  // namespace

int inet_aton1(const char* text, u32* address) {
    const auto parsed = text ? base::inet_aton1(text) : std::nullopt;
    if (parsed && address) *address = *parsed;
    return parsed.has_value();
}

u32 parse_inetaddr(const char* text) {
    if (u32 address; inet_aton1(text, &address)) return address;
    base::guarded([&] { VTCXLogMessage(kDebug, "Invalid IP address `%s'.", text ? text : ""); });
    return kIpAddressInvalid;
}

int validate_ip(const char* text) { return text && base::validate_ip(text) ? 0 : kIpAddressInvalid; }

int cnaIPaddStrToUintWithProtType(const char* text, u8* bytes, int asked, int* type) {
    const auto address =
        base::guarded(base::Address{}, [&] { return base::parse_address(text ? text : "", asked); });
    hand_out(address.bytes, bytes);
    if (type) *type = static_cast<int>(address.type);
    base::set_field(ipv6addr_error_msg, address.message);
    if (!address.message.empty()) LogError("ipv6addr", __LINE__, "%s", ipv6addr_error_msg);
    return address.type == base::AddressType::None;
}

int IPv4addStrToUint(const char* text, u8* bytes) {
    const auto address =
        base::guarded(std::nullopt, [&] { return base::IPv4addStrToUint(text ? text : ""); });
    if (address) hand_out(*address, bytes);
    return !address;
}

int ipv6addr_IsIPv6Address(const char* text, int* error, u8* bytes) {
    return accepted(base::parse_ipv6, text ? text : "", error, bytes);
}

void tokenize_ipv6_addr(u8* bytes, const char* text, int* error) {
    auto without_text = [](std::string_view) {
        return base::Ipv6Text{{}, 1, "Unexpected NULL string while tokenizing IPv6 address"};
    };
    accepted(text ? base::tokenize_ipv6_addr : +without_text, text ? text : "", error, bytes);
}

int ipv6_CORE_verifyNumStr(const char* text) {
    return !text || !*text || !std::ranges::all_of(std::string_view(text), base::is_digit);
}

const char* ipv6addr_get_error_msg() { return ipv6addr_error_msg; }
void ipv6addr_init_error_msg() { ipv6addr_error_msg[0] = '\0'; }
