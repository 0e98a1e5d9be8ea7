// The places of help texts: of the pages, and of the lines in the usage listing.
#pragma once
#include <string>

// A line can ask for three pages: its command's, that of -s and that of -f. The first in this order is shown.
// clang-format off
enum class Topic {
    SysInfo, HbaParameters, HbaInformation, Targets, Luns, SetParameters, FlashUpdate,
    NvramUpdate, Bindings, SelectiveLuns, BootDevice, FullReport, Beacon, Diagnostics,
    DriverSettings, Statistics, LinkStatus, TargetBeacon, ProgramNvram, Topology, Transceiver,
    Switch, HbaAlias, PortAlias, LinkSpeed, ExitCodes, VirtualPorts, Engine,
    Qos, PreloadTable, Silent, LunNames, Temperature, SerdesTable, PhyFirmware,
    Converged, CommandFile, Personality, FirmwareDump, Trace, Factory, FcPing,
    CtPing, TraceRoute, FlashVersions, Fec, CreditRecovery, Traloq, XtbConfiguration,
    Listing,
};

// The listing from top to bottom. The sections before ExitCodes stand in the order of the installation's gates.
enum class Listed {
    SysInfo, HbaInformation, HbaParameters, SetParameters, Targets, Luns, LinkSpeed,
    Bindings, SelectiveLuns, BootDevice, DriverSettings, Utilities, Beacon, TargetBeacon,
    Diagnostics, Statistics, LinkStatus, Switch, VirtualPorts, ExitCodes, Transceiver,
    Topology, HbaAlias, PortAlias, Temperature, FullReport, GlobalSwitches, LinkSpeedTable,
    ParameterTable, DiagnosticsTable, DriverSettingsTable, StatisticsTable, Engine, PreloadTable, SerdesTable,
    FirmwareDump, Converged, LunNames,
};
// clang-format on

void DisplayUsage();  // the listing

struct Page {
    Topic topic = Topic::Listing;
    void (*show)() = DisplayUsage;
};

struct UsageLines {
    Listed place;
    const char* text;
    const char* gate = nullptr;  // they are left out unless it is 1
};

void print_page(const std::string& text);  // behind the version banner
