// Targets that the buffer test and the pings leave out, by their port names.
#pragma once
#include "core/board/device.h"

struct DisableDiagDeviceEntry {
    base::Wwn port_name;
    int number;  // on the command line, or in the menu
};

void AddDeviceToDisableList(const base::Wwn& port_name, int number);  // a name counts once
const DisableDiagDeviceEntry* FindDeviceInDisableDiagList(const base::Wwn& port_name);
void DeleteDeviceFromDisableDiagList(const base::Wwn& port_name);
void DeleteAllDeviceFromDisableDiagList();
int CountDisableDiagDeviceList();
void PrintDisableDiagDeviceList();  // into the log

// 0 when the port has all of them and one more; else the user is told what is wrong.
int CheckExDevicesToRunDiagnostics(const SDMDevice& port);

constexpr char kNoTargetToTest[] = "Unable to find any target device. Diagnostics test aborted!";
