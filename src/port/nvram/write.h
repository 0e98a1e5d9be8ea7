// The one way by which an NVRAM image reaches a port.
#pragma once
#include "port/nvram/preserve.h"

// Writes a whole image, with what it must take over from the port, and reads it back into the port's record.
// The adapter is reset, unless the host boots through it or may do so; then the change waits for a reboot.
//
// 0; kNvramPreserveFailed and kNvramUpdateFailed: the port has its old image; kNvramReadFailed: it has the
// new one, which could not be read back.
int updateNVRam(SDMDevice& port, NvramImage image, Preserve what, bool never_reset = false);

// Its middle part, for an image that is the port's own with changed settings: whether to reset, the checksum,
// the write. The library's status.
u32 write_nvram(SDMDevice& port, NvramImage& image, bool never_reset = false);

// Whether the last change is in effect already. Every write tells it anew.
bool IsNoRebootRequired();
void set_reboot_required(bool required);
