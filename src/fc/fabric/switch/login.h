// Logging in to a switch.
#pragma once
#include <optional>
#include <string>

#include "hbacli/switch.h"

constexpr char kSwitchAdministrator[] = "admin";
constexpr std::size_t kLongestSwitchPassword = 20;

// Keys of the installation's secrets.
constexpr char kDefaultSwitchPassword[] = "switch.login.password",
               kConnectedSwitchPassword[] = "switch.connected.password";

SwitchLoginInfo switch_login(std::string_view address, std::string_view account, std::string_view password);

// The administrator with a stored password. Nothing when none is stored: then no login is tried.
std::optional<SwitchLoginInfo> stored_login(std::string_view address,
                                            const char* secret = kDefaultSwitchPassword);
