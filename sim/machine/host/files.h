// The system files of the machine, in root/ of its folder.
#pragma once
#include "sim/machine/machine.h"

namespace sim {

// Where a fixed system path lies; nothing for a path that is not the machine's. The first question fills
// root/ from the description; later a file is as whoever wrote it last left it.
std::optional<std::string> system_path(std::string_view path);

std::string squeeze_slashes(std::string_view path);

}  // namespace sim
