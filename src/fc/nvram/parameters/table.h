// The HBA parameters that users change: their names, what each may hold, and on which chip. The command line
// and the menus collect values in a UserParameters over hba_parameters().
#pragma once
#include "core/runtime/parameters.h"
#include "fc/nvram/told.h"
#include "port/nvram/parameters.h"

std::span<const Parameter> hba_parameters();
const Parameter& hba_parameter_row(std::string_view name);
i32 hba_parameter(const HBAParameters& record, std::string_view name);

// By name or alias, which must be a parameter's. The value of EnableBIOS is kept as the NVRAM has it: 1
// disables.
void AddUserNVRAMConfig(UserParameters& given, std::string_view name, u32 value);
std::optional<u32> RetrieveValueFromUserNVRAMConfig(const UserParameters& given, std::string_view name);
// By any word: -1 when it is no parameter's, or that one has no value.
i32 SearchUserNVRAMConfig(const UserParameters& given, std::string_view word);

// Puts the given values into a port's record; after a failure the record must not be written. A setting that
// the port does not permit is left out: when others were taken, the answer is success with its message.
Told UpdateUserNVRAMConfig(const SDMDevice& port, const UserParameters& given, HBAParameters& record);

bool IsConfigChanged(const SDMDevice& port, const UserParameters& given, const HBAParameters& record);
bool CheckForRebootMsg(const UserParameters& given);  // anything but the execution throttle is given
