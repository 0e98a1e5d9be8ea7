// The engine's firmware: what runs, a new one, a reset.
#pragma once
#include <string>

#include "core/board/device.h"

int DisplayVestraGeneralInfo(SDMDevice& port);
void XML_EmitVestraGenInfo(const SDMDevice& port);  // the element alone

int VestraFirmwareUpdate(SDMDevice& port, const std::string& file);
int ResetVestraChip(SDMDevice& port);
