// The names under which boards are sold, from the enciphered file adapters.properties.
#pragma once
#include <optional>
#include <string>

#include "base/types.h"

// In the deciphered text.
std::optional<std::string> get_adapter_description(std::string_view text, u16 sub_vendor, u16 subsystem,
                                                   u16 device);
