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

// Where a switch can be reached. What it shall be reached at is switch_address().
bool is_switch_address(const std::string& text);

SwitchLoginInfo switch_login(std::string_view address, std::string_view account, std::string_view password);

// The administrator with a stored password. Nothing when none is stored: then no login is tried.
std::optional<SwitchLoginInfo> stored_login(std::string_view address,
                                            const char* secret = kDefaultSwitchPassword);
