#include "cli/commands.h"

#include "cli/alias.h"
#include "cli/beacon.h"
#include "cli/information.h"
#include "fc/info/alias.h"
#include "fc/info/pci_function.h"
#include "fc/info/vpd.h"
#include "report/version.h"

namespace {

using Line = CommandLineState;

constexpr Command kCommands[] = {
    {.words = {"-g"},
     .flag = &Line::bHostInfo,
     .gate = {"ENABLE_GENERAL_INFO", kOpen},
     .checked_for_help = true,
     .parse = parse_host,
     .run = show_host,
     .usage = {{SysInfoUsage, "ENABLE_GENERAL_INFO"}},
     .page = DisplaySysInfoUsage,
     .topic = 1},
    {.words = {"-i"},
     .flag = &Line::bHBAGenInfo,
     .operation = kGeneralInformation,
     .gate = {"ENABLE_HBA_INFORMATION", kInformationPolicy},
     .parse = parse_information,
     .run = show_general_information,
     .usage = {{HBAInfoUsage, "ENABLE_HBA_INFORMATION"}},
     .page = DisplayHBAGeneralInfoUsage,
     .topic = 3},
    {.flag = &Line::bHBAGenInfo, .operation = kVpd, .run = GetAllHBAsVPDData, .port = GetHBAVPDData},
    {.flag = &Line::bHBAGenInfo,
     .operation = kPciFunction,
     .run = DisplayAllAdaptersPCIFunction,
     .port = DisplayAdapterPCIFunctionNumber},
    {.words = {"-a"},
     .flag = &Line::bAdapterLED,
     .gate = {"ENABLE_BEACON", kStrict},
     .parse = parse_beacon,
     .port = port_beacon,
     .refuses = kVirtualPorts,
     .usage = {{HBABeaconUsage, "ENABLE_BEACON"}},
     .page = DisplayFlashAdapterLEDUsage,
     .topic = 13},
    {.flag = &Line::bGetHBAAlias,
     .port = [](SDMDevice& port) { return DisplayAdapterAlias(port, Alias::Adapter); }},
    {.words = {"-ha"},
     .flag = &Line::bSetHBAAlias,
     .parse = parse_adapter_alias,
     .port = [](SDMDevice& port) { return UpdateAdapterAlias(port, command.FileName, Alias::Adapter); },
     .usage = {{SetHBAAliasUsage, nullptr, 4}},
     .page = DisplaySetHBAAliasUsage,
     .topic = 26},
    {.flag = &Line::bGetHBAPortAlias,
     .port = [](SDMDevice& port) { return DisplayAdapterAlias(port, Alias::Port); }},
    {.words = {"-pa"},
     .flag = &Line::bSetHBAPortAlias,
     .parse = parse_port_alias,
     .port = [](SDMDevice& port) { return UpdateAdapterAlias(port, command.FileName, Alias::Port); },
     .usage = {{SetHBAPortAliasUsage, nullptr, 5}},
     .page = DisplaySetHBAPortAliasUsage,
     .topic = 27},
    {.words = {"-ei"},
     .flag = &Line::bGetExitCode,
     .checked_for_help = true,
     .parse = parse_exit_codes,
     .run = DisplayAppExitCodes,
     .usage = {{GetExitCodesUsage, nullptr, 1}},
     .page = DisplayGetExitCodeUsage,
     .topic = 29},
    {.words = {"-v"}, .flag = &Line::bGetAppVersion, .parse = [] { return Parsed{}; }},
};

}  // namespace

std::span<const Command> commands() { return kCommands; }
