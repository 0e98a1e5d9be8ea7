// -tr, -sd, -fwdump, -trace and -ss: single readings of a port, and the Traloq setting.
#include "fc/info/readings.h"

#include "cli/commands.h"
#include "core/runtime/log.h"
#include "fc/info/dump_command.h"
#include "fc/info/traloq.h"

namespace {

Parsed parse_temperature() {
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = ParseHBAId(word(2))) return *bad;
    if (word_count() > 3 || !is_switch(word(3), "--info")) return refuse_word(kOptionUnrecognized, word(3));
    return inspect({.port = DisplayAdapterBoardTemperatureInfo, .only_shows = true});
}

Parsed parse_serdes() {
    if (word_count() > 1 && ParseHBAId(word(2))) return refuse_word(kOptionUnrecognized, word(2));
    if (word_count() > 2) return refuse(kOptionUnrecognized, kUnrecognized);
    return inspect({.port = DisplayAdapterSerdesParams, .without_port = report_no_adapters});
}

Operation dump_in_format(const char* format) {
    return {.port = [format, file = file_name(word(3))](SDMDevice& port) {
        VTCXLogMessage(kDebug, "Retrieving a firmware dump in %s format...", format);
        return GetAdapterPortFirmwareDump(port, file);
    }};
}

int force_dump(SDMDevice&) {
    VTCXLogMessage(kDebug, "Forcing a FW dump...");
    return ForceAdapterFirmwareDump();
}

// This one and the next name the file's word, whichever is wrong.
Parsed parse_dump() {
    if (word_count() < 3) return refuse_missing_input();
    const bool typed = word_count() == 5 && is_switch(word(4), "--type");
    if (!parse_one_hba(word(2)) && (typed || word_count() == 3)) {
        if (!typed || is_one_of(word(5), {"raw", "0"})) return inspect(dump_in_format("raw"));
        if (is_one_of(word(5), {"txt", "1"})) return inspect(dump_in_format("txt"));
        if (is_one_of(word(5), {"force", "2"})) return inspect({.port = force_dump});
    }
    return refuse_word(kOptionUnrecognized, word(3));
}

Parsed parse_trace() {
    if (word_count() < 3) return refuse_missing_input();
    if (parse_one_hba(word(2)) || word_count() != 3) return refuse_word(kOptionUnrecognized, word(3));
    return inspect(
        {.port = [file = file_name(word(3))](SDMDevice& port) { return GetAdapterFCTrace(port, file); },
         .refuses = kVirtualPorts});
}

Operation traloq(std::function<int(SDMDevice&)> one, std::function<int()> all) {
    if (typed.all_adapters) return {.run = std::move(all)};
    return {.port = std::move(one), .refuses = kVirtualPorts};
}

Parsed parse_traloq() {
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = ParseHBAId(word(2))) return *bad;
    const std::string option = word_count() == 3 ? word(3) : "";
    if (is_switch(option, "--info")) return inspect(traloq(GetTraloqStatusFC, GetTraloqStatusFCAllAdapters));
    const bool enable = is_switch(option, "--enable");
    if (!enable && !is_switch(option, "--disable")) return refuse(kOptionValueUnrecognized, kUnrecognized);
    return choose(traloq([=](SDMDevice& port) { return ConfigureTraloqFC(port, enable); },
                         [=] { return ConfigureTraloqFCAllAdapters(enable); }));
}

void DisplayHBAReadThermalTempUsage() {
    print_page(R"(HBA Temperature Status
USAGE:
      tsxadm -tr <hba instance>|<hba wwpn> --info

      Displays the temperature of the board. Supported with 16Gb HBAs or later.
)");
}

constexpr char GetFirmwareDumpUsage[] = R"(   -fwdump <hba instance>|<hba wwpn> <file name>
                     - Adds the firmware dump of an HBA to a file.
                       It needs a 93xx/94xx or later adapter.
)";

void DisplayGetFirmwareDumpUsage() {
    print_page(R"(Adapter Retrieve Firmware Dump Option
USAGE:
      tsxadm -fwdump <hba instance>|<hba wwpn> <file name>

      Adds the dump that the firmware made at its last failure to the end of the
      file.
)");
}

void DisplayGetFCTraceUsage() {
    print_page(R"(Retrieve FCE Trace Option
USAGE:
      tsxadm -trace <hba instance>|<hba wwpn> <file name>

      Saves the trace of the HBA's Fibre Channel events. -fcetrace is the same.
)");
}

void DisplayTraloqCmdLineUsage() {
    print_page(R"(Configure Traloq option
USAGE:
      tsxadm -ss <hba instance>|<hba wwpn>|<all> <option>

      <option>:
         --info      Displays whether Traloq is enabled.
         --enable    Enables it.
         --disable   Disables it.

      FC adapters only. It is one driver setting for all FC adapters of the
      host. This version can neither read nor change it: each option ends with
      an error.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-tr"},
     .parse = parse_temperature,
     .page = {Topic::Temperature, DisplayHBAReadThermalTempUsage}},
    {.words = {"-sd"}, .checked_for_help = true, .parse = parse_serdes},
    {.words = {"-fwdump"}, .parse = parse_dump, .page = {Topic::FirmwareDump, DisplayGetFirmwareDumpUsage}},
    {.words = {"-trace", "-fcetrace"}, .parse = parse_trace, .page = {Topic::Trace, DisplayGetFCTraceUsage}},
    {.words = {"-ss"}, .parse = parse_traloq, .page = {Topic::Traloq, DisplayTraloqCmdLineUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::FirmwareDump, GetFirmwareDumpUsage}};

}  // namespace

const Subject kReadingCommands = {kCommands, kUsage};
