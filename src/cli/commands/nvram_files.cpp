// -r, -gnvl, -pn and four keywords of -xmfgoem: whole NVRAM images.
#include "cli/commands.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "fc/nvram/images/factory.h"
#include "fc/nvram/images/global.h"
#include "fc/nvram/images/load.h"
#include "fc/nvram/images/save.h"
#include "fc/nvram/images/serial.h"

namespace {

constexpr char kProgramPreference[] = "node.hba.nvram.program.enable";

Operation load_from(const std::string& file) {
    const bool force = typed.force && VTCXPreferenceGetKeyValue(kProgramPreference);
    Operation load{.port = [=](SDMDevice& port) { return UpdateAdapterNVRAMFromFile(port, file, force); },
                   .refuses = kVirtualPorts};
    if (!force) load.all = [=] { return DoRawNVRAMUpdateAll(file); };
    return load;
}

Parsed parse_image() {
    if (word_count() < 3) return refuse_missing_input();
    const bool save = base::same_word(word(3), "save");
    if (auto bad = save ? parse_one_hba(word(2)) : ParseHBAId(word(2))) return *bad;
    if (word_count() == 3) return choose(load_from(file_name(word(3))));
    if (word_count() > 4) return refuse(kOptionUnrecognized, kUnrecognized);
    if (!save) return refuse_word(kOptionValueUnrecognized, word(3));
    return inspect({.port = [file = dat_file_name(word(4))](
                                SDMDevice& port) { return SaveSingleAdapterNVRAMToFile(port, file); },
                    .refuses = kVirtualPorts});
}

Parsed parse_global() {
    if (word_count() < 3) return refuse_missing_input();
    if (ParseHBAId(word(2))) return refuse(kHbaNotGiven, kNameOneAdapter);
    if (word_count() > 3) return refuse_word(kOptionUnrecognized, word(4));
    const std::string file = file_name(word(3));
    return choose({.port = [=](SDMDevice& port) { return UpdateAdapterGlobalNVRAMFromFile(port, file); },
                   .all = [=] { return DoGlobalNVRAMUpdateAll(file); },
                   .refuses = kVirtualPorts});
}

Refusal read_serial_number(const std::string& value, NovramOptions& options) {
    constexpr const char* kFaults[] = {
        nullptr,
        "Error: Missing digits Serial Number!",
        "Error: Serial Number must be a 13 characters!",
        "Error: Serial Number must be between a00000 - u97151!",
        "Error: The last 5 characters of serial number must be numberic values!",
        "Error: Serial Number must be less then u97152",
    };
    const int fault = static_cast<int>(validateSerialNumber(value, options));
    VTCXLogMessage(kDebug, "parseNOVRAMProgramOption: validateSerialNumber returns %d", fault);
    return fault ? refuse(kSerialNumberInvalid, kFaults[fault]) : Refusal();
}

enum ProgramOption : std::size_t { kSerialNumber, kMultiPort, kUnknownOption };
constexpr struct { const char *name, *alias; } kProgramOptions[] = {{"SerialNo", "SN"}, {"MultiPort", "MP"}};

Refusal parseNOVRAMProgramOption(const std::string& name, const std::string& value, NovramOptions& options) {
    VTCXLogMessage(kDebug, "Param Name=%s Value=%s", name.c_str(), value.c_str());
    VTCXLogMessage(kDebug, "parseNOVRAMProgramOption: %s %s", name.c_str(), value.c_str());
    const auto row = find_parameter(kProgramOptions, name).value_or(kUnknownOption);
    VTCXLogMessage(kDebug, "parseNOVRAMProgramOption: returns index (%zu)", row);
    if (row == kSerialNumber) return read_serial_number(value, options);
    if (row != kMultiPort) return refuse(kOptionDisabled, kUnrecognized);
    const auto number = base::parse_number(value);
    if (!number || *number > 1)
        return refuse(kNvramOptionInvalid, "Invalid command option (" + name + "=" + value + ")!");
    options.multi_port = *number == 1;
    VTCXLogMessage(kDebug, "Adding option %s=%d...", "MP", options.multi_port);
    return {};
}

Parsed parse_program() {
    VTCXLogMessage(kDebug, "Enable Program NVRAM=%d", VTCXPreferenceGetKeyValue(kProgramPreference));
    if (word_count() < 3 || word_count() % 2 != 0) return refuse_missing_input();
    if (auto bad = parse_one_hba(word(2))) return *bad;
    NovramOptions options;
    if (auto bad = read_pairs(
            3, [&](auto& name, auto& value) { return parseNOVRAMProgramOption(name, value, options); }))
        return *bad;
    VTCXLogMessage(kDebug, "End parsing.!");
    return choose({.port = [=](SDMDevice& port) { return programAdapterNOVRAM(port, options); },
                   .refuses = kVirtualPorts});
}

// The last lines of the section about flash files.
constexpr char NVRAMFileUsage[] = R"(   -r <hba instance>|<hba wwpn>|<all> <file name>
                     - Loads the HBA parameters (NVRAM) from a file.
   -r <hba instance>|<hba wwpn> save <file name>
                     - Saves the HBA parameters (NVRAM) to a file.
)";

void DisplayNVRAMUpdateUsage() {
    print_page(R"(HBA Parameters Update/Save
USAGE:
      tsxadm -r <all>|<hba instance>|<hba wwpn> <file name>
      tsxadm -r <hba instance>|<hba wwpn> save <file name>

      A port keeps its names, addresses and boot settings when a file is loaded.
      The HBA is reset, unless the message asks for a reboot.
      A saved file ends in .dat. Saving is not available with several HBAs
      selected.
)");
}

void DisplayProgramNVRAMUsage() {
    print_page(R"(Program HBA Paramters (NVRAM).
USAGE:
      tsxadm -pn <hba instance>|<hba wwpn> {<param name>|<param alias>
             <param value>}

      SerialNo   SN  13 characters, the last six between a00000 and u97151
      MultiPort  MP  0-1

      The serial number becomes part of the port name. All parameters return to
      their defaults.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-r"}, .parse = parse_image, .page = {Topic::NvramUpdate, DisplayNVRAMUpdateUsage}},
    {.words = {"-gnvl"}, .parse = parse_global},
    {.words = {"-pn"},
     .gate = {kProgramPreference, kPreference, kUnrecognized},
     .parse = parse_program,
     .page = {Topic::ProgramNvram, DisplayProgramNVRAMUsage}},
};
constexpr UsageLines kUsage[] = {{Listed::Utilities, NVRAMFileUsage, "ENABLE_UTILITIES"}};

// A keyword's handlers, for one kind of NVRAM.
template <auto kAll, auto kPort, NvramKind kKind>
constexpr FactoryKeyword keyword(const char* word, const char* traced_for_all, const char* traced_for_port) {
    return {word, traced_for_all, traced_for_port,
            [](const FactoryRequest& request) { return kAll(request, kKind); },
            [](SDMDevice& port, const FactoryRequest& request) { return kPort(port, request, kKind); }};
}
template <NvramKind kKind>
constexpr auto loading = keyword<XMFGUpdateNVRAMFromFileToAllHBAs, XMFGUpdateNVRAMFromFileToHBAPort, kKind>;
template <NvramKind kKind>
constexpr FactoryKeyword saving(const char* word, const char* traced_for_all, const char* traced_for_port) {
    return only_saving(keyword<XMFGSaveAllAdapterNVRAMToFiles, XMFGSaveAdapterNVRAMToFile, kKind>(
        word, traced_for_all, traced_for_port));
}

constexpr FactoryKeyword kKeywords[] = {
    loading<NvramKind::Fc>("--nvl", "Flashing FC NVRAM to all HBAs..",
                           "Flashing FC NVRAM to a specific HBA port..."),
    loading<NvramKind::Fcoe>("--fnl", "Flashing FCoE NVRAM to all HBAs..",
                             "Flashing FCOE NVRAM to a specific HBA port..."),
    saving<NvramKind::Fc>("--nvs", "Saving FC NVRAM to files..", "Saving FC NVRAM to a file..."),
    saving<NvramKind::Fcoe>("--fns", "Saving FCOE NVRAM to files..", "Saving FCOE NVRAM to a file..."),
};

}  // namespace

const Subject kNvramFileCommands = {.commands = kCommands, .usage = kUsage, .factory = kKeywords};
