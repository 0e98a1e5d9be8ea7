// What a port and its switch have told each other about bridging (DCBX), and what they have agreed on.
#pragma once
#include "cna/page.h"

enum class TlvForm { Decoded, Raw };

// After a failed read the result is libnicmgr's status.
int GetCnaDcbxParametersInfo(SDMDevice& port, TlvForm form, Frame frame = Frame::Whole);
