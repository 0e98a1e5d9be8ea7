// Whether a port's quality of service is enabled, and locked. Of all its settings only these two outlive the
// process, in the alias file.
#pragma once
#include "core/model/adapters.h"

// What the entry says where the file does not.
bool GetQoSEnableState(const AdapterEntry& entry);
bool GetQoSLockState(const AdapterEntry& entry);

// Into the file, then into the entry and the model. 0; else kQosEnableFailed or kQosLockFailed, and for a
// physical port or a virtual one without it kQosPortEnableFailed or kQosPortLockFailed.
int SetQoSEnableState(AdapterEntry& entry, bool enabled);
int SetQoSLockState(AdapterEntry& entry, bool locked);

extern bool g_bQoSConfigChanged;  // for the menus: a stored flag, or a value, has been changed
