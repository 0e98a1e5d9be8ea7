// What a port's chip and board are, and what they can do. Ask here; compare no device id or chip code
// elsewhere.
#pragma once
#include "core/device.h"

int CoreGetKXPType(
    const SDMDevice* port);  // the chip type code: selects NVRAM size, update method, parameters ...

int isVirtualPortHBA(const SDMDevice* port);
int isFCOeHBA(const SDMDevice* port);  // the engine's own entry for a bridge engine
int isRAVONHBA(const SDMDevice* port);

// The model as shown to users: cleaned, "-S" behind it on RAVON boards.
std::string model_text(const SDMDevice& port);
