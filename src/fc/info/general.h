// The commands `-g` and `-i`: the adapters of this host, and all about a port on one page.
#pragma once
#include "base/names.h"

// Adapters with their ports, below the host's own lines. 0, or 8 without any. The XML form of `-g` is written
// with the host's element, so that this prints nothing then.
int DisplayCorvaneDevices();

int DisplayAllHBAGeneralInfo();
int DisplayHBAGeneralInfoByDevNum(int instance);
int DisplayHBAGeneralInfoByDevWWPN(const base::Wwn& name);

int display_board_information(int instance);  // the older, shorter page
