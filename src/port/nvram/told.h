// What is said of a port whose NVRAM does not serve.
#pragma once
#include "port/walk/told.h"

constexpr char kCannotRetrieve[] = "Unable to retrieve HBA parameters of HBA instance %d!";

// After read_sound_nvram() has given nothing: that it could not be read, or that a file has to be loaded.
Told not_to_be_changed(SDMDevice& port);
