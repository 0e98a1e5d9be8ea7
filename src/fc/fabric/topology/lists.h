// What commands and pages take from the picture. These are copies: a later scan does not touch them.
#pragma once
#include "fc/fabric/topology/picture.h"

// Each switch, hub and bridge once, as the first port saw it. The first also has the ports without a fabric.
ElementList CopyHostTopology();
ElementList BuildSwitchOnlyTopology();

// Scans for -tp and its page, with a word to the user; the status of the scan. Ask the option first.
int rescan_fabric();

// The switch commands and pages scan whatever the installation prefers, and leave the option off.
class SwitchScan {
  public:
    SwitchScan();
    ~SwitchScan();
    SwitchScan(const SwitchScan&) = delete;
    SwitchScan& operator=(const SwitchScan&) = delete;

    int status;
    ElementList switches;
};
