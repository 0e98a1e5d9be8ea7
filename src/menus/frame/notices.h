// What many pages have to say or to ask in the same words.
#pragma once
#include <string>

#include "core/board/device.h"

namespace menus {

void say_and_wait(const std::string& text);     // for Enter
void say_not_supported(const SDMDevice& port);  // and waits

constexpr char kCurrentHbaUnsupported[] = "Current HBA is not supported!\n";
constexpr char kNoFabricDevices[] = "No fabric attached devices on selected HBA!\n";
constexpr char kEnginePortSelected[] = "FCoE Engine port selected!";
constexpr char kNoChanges[] = "Save configuration aborted (No changes)!\n";

constexpr char kAbortedByUser[] = "Command aborted by user!\n";
bool confirmed(const std::string& warning);  // says so when the answer is not Yes

bool readable_file(const std::string& name);  // says why not, and waits

}  // namespace menus
