// Whether a port's quality of service is enabled, and locked. Of all its settings only these two outlive the
// process, in the alias file.
#pragma once
#include "core/board/device.h"

// What the record says where the file does not.
bool GetQoSEnableState(const SDMDevice& port);
bool GetQoSLockState(const SDMDevice& port);

// Into the file, then into the record and the model. 0; else kQosEnableFailed or kQosLockFailed, and for a
// physical port or a virtual one without it kQosPortEnableFailed or kQosPortLockFailed.
int SetQoSEnableState(SDMDevice& port, bool enabled);
int SetQoSLockState(SDMDevice& port, bool locked);

extern bool g_bQoSConfigChanged;  // for the menus: a stored flag, or a value, has been changed
