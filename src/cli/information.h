// -g, -i and -ei: the host, general information of adapters, exit codes.
#pragma once
#include "cli/arguments.h"

Parsed parse_host();
int show_host();
extern const char SysInfoUsage[];
void DisplaySysInfoUsage();

enum InformationKind { kGeneralInformation = 110, kVpd = 111, kPciFunction = 112 };
Parsed parse_information();
int show_general_information();
extern const char HBAInfoUsage[];
void DisplayHBAGeneralInfoUsage();

Parsed parse_exit_codes();
extern const char GetExitCodesUsage[];
void DisplayGetExitCodeUsage();
