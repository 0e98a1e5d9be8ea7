// The FCoE side of a converged adapter's port: firmware, address and VLAN.
#pragma once
#include "cna/page.h"

int DisplayCNAGeneralInfo(SDMDevice& port, Frame frame = Frame::Whole);
