// Which LUNs of a port's bound targets are selected, as it is stored: `-m ... view`. Tables end with LUN 255;
// higher ones are asked for one by one.
#pragma once
#include <optional>

#include "fc/persist/tables.h"

// Whole reports, text or XML: of all bound targets, of one, of one LUN.
int retrieveLunDataAll(SDMDevice& port);
int retrieveLunDataSpecificTarget(SDMDevice& port, const base::Wwn& node_name, const base::Wwn& port_name);
int retrieveLunDataSpecificTargetSpecificLun(SDMDevice& port, const base::Wwn& node_name,
                                             const base::Wwn& port_name, u16 lun);

// Sections of the full report, from the port's stored table: the caller reads it once for all targets.
void DisplaySelectiveLunsThisOneTarget(SDMDevice& port, const LunTable& stored, const SDMTarget& target);
void XML_EmitSelectiveLunsThisOneTarget(const LunTable& stored, const SDMTarget& target,
                                        bool each_in_target = false);

// Whether a LUN is selected; nothing when the table does not tell.
std::optional<bool> retrieveLunDataSpecificTargetSpecificLunOnMenu(const LunTable& stored,
                                                                   const SDMTarget& target, u16 lun);
