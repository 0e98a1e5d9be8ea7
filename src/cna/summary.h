// All that the full report tells of a converged adapter's port, as text or inside its open XML element.
#pragma once
#include "core/board/device.h"

void print_converged_section(SDMDevice& port);
