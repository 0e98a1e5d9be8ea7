// The full report, `-z`: all that the single commands tell of a port, one section behind the other. A section
// that fails says so in its place, and the report goes on.
#pragma once
#include "port/info/port_display.h"

// 0, or kHbaNotFound.
int DisplayAllInformation();
int display_all_information(const PortKey& port);
inline int DisplayAllInformationByDevNum(u32 instance) { return display_all_information(instance); }
inline int DisplayAllInformationByDevWWPN(const base::Wwn& name) { return display_all_information(name); }

// One port's part of it.
void AllInfoForThisOneDevice(SDMDevice& port);
void XML_EmitAllInfoForThisOneDevice(SDMDevice& port);

// A bridge engine's report, which only host programs ask for; the second is an element for a document of
// theirs.
void AllInfoForThisFCoEDevice(SDMDevice& engine);
void XML_EmitAllInfoForThisFCoEDevice(SDMDevice& engine);

// Whether its driver has bindings, selective LUNs and settings to show.
bool has_persistent_settings(const SDMDevice& port);

constexpr int kReportedLogs[] = {8, 9};  // of a bridge engine: link events and DCX
