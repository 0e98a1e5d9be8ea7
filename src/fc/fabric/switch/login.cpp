#include "fc/fabric/switch/login.h"

#include "base/address.h"
#include "base/bytes.h"
#include "base/cli_status.h"
#include "core/runtime/secrets.h"

bool is_switch_address(const std::string& text) {
    return text.size() < sizeof SwitchLoginInfo::address && base::validate_ip(text) &&
           base::inet_aton1(text).value_or(kIpAddressInvalid) != kIpAddressInvalid;
}

SwitchLoginInfo switch_login(std::string_view address, std::string_view account, std::string_view password) {
    SwitchLoginInfo login{};
    base::set_field(login.address, address);
    base::set_field(login.user, account);
    base::set_field(login.password, password.substr(0, kLongestSwitchPassword));
    return login;
}

std::optional<SwitchLoginInfo> stored_login(std::string_view address, const char* secret) {
    const std::optional<std::string> password = read_secret(secret);
    if (!password) return std::nullopt;
    return switch_login(address, kSwitchAdministrator, *password);
}
