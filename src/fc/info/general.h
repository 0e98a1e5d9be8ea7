// The commands `-g` and `-i`: the adapters of this host, and all about a port on one page.
#pragma once
#include "port/info/port_display.h"

// Adapters with their ports, below the host's own lines. 0, or 8 without any. The XML form of `-g` is written
// with the host's element, so that this prints nothing then.
int DisplayCorvaneDevices();

int DisplayAllHBAGeneralInfo();
int display_general_info(const PortKey& port);
inline int DisplayHBAGeneralInfoByDevNum(u32 instance) { return display_general_info(instance); }
inline int DisplayHBAGeneralInfoByDevWWPN(const base::Wwn& name) { return display_general_info(name); }

int display_board_information(int instance);  // the older, shorter page
