// -fcoe: the FCoE bridge engine.
#include "cli/commands.h"
#include "cli/commands/engine_help.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "fc/bridge/firmware.h"
#include "fc/bridge/logs.h"
#include "fc/bridge/memory.h"
#include "fc/bridge/panic.h"
#include "fc/bridge/parameters.h"
#include "fc/bridge/statistics.h"

namespace {

Parsed unrecognized() { return refuse(kOptionValueUnrecognized, kUnrecognized); }

Parsed with_words(std::size_t count, std::function<int(SDMDevice&)> run) {
    return word_count() == count ? inspect({.port = std::move(run)}) : unrecognized();
}

// The first of the words --port0, --port1, --lif0 and --lif1, wherever it stands.
struct Place {
    int port = -1, lif = -1;
};

std::optional<Place> scan_for_place() {
    bool mistyped_port = false, mistyped_lif = false;
    for (const std::string& given : typed.words) {
        const bool is_port = given.find("--port") != given.npos, is_lif = given.find("--lif") != given.npos;
        const int number = given.ends_with('1');
        if (is_port && is_one_of(given, {"--port0", "--port1"}))
            return mistyped_lif ? std::nullopt : std::optional(Place{.port = number});
        if (is_lif && is_one_of(given, {"--lif0", "--lif1"}))
            return mistyped_port ? std::nullopt : std::optional(Place{.lif = number});
        mistyped_port |= is_port;
        mistyped_lif |= is_lif;
    }
    return mistyped_port || mistyped_lif ? std::nullopt : std::optional(Place{});
}

bool ParseVestraParameterInputs(const std::string& given_name, const std::string& value,
                                UserParameters& given) {
    // The least and the most frame format have two aliases each.
    const std::string name = is_one_of(given_name, {"FN"})   ? "FI"
                             : is_one_of(given_name, {"FX"}) ? "FA"
                                                             : given_name;
    const auto row = find_parameter(given.table(), name);
    if (row == kEnginePauseMask) return (given[*row] = GetVestraPauseBitMask(value)).has_value();
    if (row == kEngineFcMap) {
        base::PortId map;
        if (RetrieveTargetPortId(value, map)) {
            VTCXLogMessage(kDebug, "ParseVestraParameterInputs: Invalid FC map (%s)", value.c_str());
            return false;
        }
        given[*row] = u32{map.bytes[0]} << 16 | u32{map.bytes[1]} << 8 | map.bytes[2];
        return true;
    }
    if (row == kEngineFrameFormat && !VTCXPreferenceGetKeyValue(kTimeOutKey))
        return false;  // not its own key
    return !read_parameter(name, value, given);
}

Parsed parse_set(int engine_port) {
    if (word_count() % 2) return refuse_missing_input();
    if (!is_one_of(word(4), {"--port0", "--port1"})) return refuse_word(kOptionUnrecognized, word(4));
    UserParameters given = InitializeVestraParamTable();
    auto read = [&](const std::string& name, const std::string& value) -> Refusal {
        const bool taken = ParseVestraParameterInputs(name, value, given);
        VTCXLogMessage(kDebug, "ParseVestraParameterInputs: returns %d", taken ? 0 : -1);
        if (taken) return {};
        return refuse(kEngineParameterInvalid,
                      "Invalid FCoE parameter setting (" + name + "=" + value + ")!");
    };
    if (auto bad = read_pairs(5, read)) return *bad;
    return choose({.port = [=](SDMDevice& port) { return SetVestraParameters(port, engine_port, given); }});
}

Parsed parse_load() {
    if (word_count() == 3) return refuse_missing_input();
    if (word_count() > 4) return unrecognized();
    if (auto bad = check_image_file(word(4))) return *bad;
    return choose(
        {.port = [file = file_name(word(4))](SDMDevice& port) { return VestraFirmwareUpdate(port, file); }});
}

Parsed parse_log() {
    if (is_one_of(word(4), {"--list"})) return with_words(4, ListVestraLogEntryLayOut);
    if (is_one_of(word(4), {"--panic"})) return with_words(4, GetVestraPanicLog);
    if (!is_one_of(word(4), {"--id"})) return refuse_missing_input();
    if (word_count() != 5) return unrecognized();
    const auto id = base::parse_number(word(5));
    if (!id || *id > INT32_MAX) return refuse(kOptionValueUnrecognized, "Invalid log id (" + word(5) + ")!");
    return inspect(
        {.port = [=](SDMDevice& port) { return DisplayVestraLogDataPerLogID(port, static_cast<int>(*id)); }});
}

Parsed parse_counters(const Place& place) {
    const bool lif = place.lif >= 0;
    const int number = lif ? place.lif : place.port;
    if (is_one_of(word(4), {"--asic"})) return with_words(4, GetVestraStatisticsASIC);
    if (is_one_of(word(4), {"--cpu"})) return with_words(4, GetVestraStatisticsCPU);
    if (word_count() != 5 || !is_one_of(word(4), {"--eth", "--fc", "--nsl"})) return unrecognized();

    if (is_one_of(word(4), {"--eth"}))
        return inspect({.port = [=](SDMDevice& port) {
            return number < 0 ? GetVestraStatisticsCPU(port) : GetVestraStatisticsEthernet(port, lif, number);
        }});
    if (number < 0) return inspect({.port = [](SDMDevice&) { return report_disabled(); }});
    if (is_one_of(word(4), {"--fc"}))
        return inspect({.port = [=](SDMDevice& port) { return GetVestraStatisticsFC(port, lif, number); }});
    if (lif) return refuse_word(kOptionUnrecognized, word(5));
    return inspect({.port = [=](SDMDevice& port) { return GetVestraStatisticsNSL(port, number); }});
}

constexpr struct {
    const char *name, *alias;
    u32 UserConfig::*field;
} kMemorySettings[] = {{"--Address", "AD", &UserConfig::address},
                       {"--Size", "DS", &UserConfig::size},
                       {"--Bytes", "HD", &UserConfig::value},
                       {"--Offset", "OS", &UserConfig::offset}};

// A value with an "x" is hexadecimal. A mistyped one must not pass for 0, and change another byte.
Refusal ParseVestraDiagnosticsUserInputs(const std::string& name, const std::string& value,
                                         UserConfig& settings) {
    std::string digits = base::lower(value);
    const int radix = std::erase(digits, 'x') ? 16 : 10;
    const auto row = find_parameter(kMemorySettings, name);
    const auto number = base::parse_number(digits, radix);
    if (!row || !number || *number > UINT32_MAX)
        return refuse(kEngineDiagInputInvalid,
                      "Invalid/unsupported diagnostics inputs (" + name + " = " + value + ")!");
    const u32 taken = settings.*kMemorySettings[*row].field = static_cast<u32>(*number);
    VTCXLogMessage(kDebug, "*** uValue=%x", taken);
    VTCXLogMessage(kDebug, "Adding %s value=%x", name.c_str(), taken);
    return {};
}

Parsed parse_memory() {
    if (!is_one_of(word(4), {"--read", "--write", "--modwrite"}) || word_count() % 2)
        return refuse_missing_input();
    UserConfig settings;
    auto read = [&](const auto& name, const auto& value) {
        return ParseVestraDiagnosticsUserInputs(name, value, settings);
    };
    if (auto bad = read_pairs(5, read)) return *bad;
    const bool writes = !is_one_of(word(4), {"--read"}), modifies = is_one_of(word(4), {"--modwrite"});
    return choose({.port =
                       [=](SDMDevice& port) {
                           VTCXLogMessage(kDebug, "iStartAddress=0x%x", settings.address);
                           VTCXLogMessage(kDebug, "iReadSize=%d", settings.size);
                           EngineMemory unused;
                           return writes ? VestraWriteMemoryCmdLine(port, settings, modifies)
                                         : VestraReadMemory(port, settings.address, settings.size, unused);
                       },
                   .takes_model = !writes});
}

Parsed parse_for_engine() {
    VTCXLogMessage(kDebug, "Number of argument = %d index=%d \n", static_cast<int>(word_count()), 1);
    const std::optional<Place> place = scan_for_place();
    if (!place) return refuse(kInputMissing, "Specified FCoE engine port is invalid!");
    if (word_count() < 3) return refuse_missing_input();
    if (auto bad = parse_one_hba(word(2))) return *bad;

    const std::string what = base::lower(word(3));
    if (what == "--info") return with_words(3, DisplayVestraGeneralInfo);
    if (what == "--reset")
        return word_count() == 3 ? choose({.port = ResetVestraChip})
                                 : refuse_word(kOptionValueUnrecognized, word(3));
    if (what == "--loadfw") return parse_load();
    if (what == "--getparam")
        return with_words(4, [=](SDMDevice& port) { return DisplayVestraParameters(port, place->port); });
    if (what == "--setparam") return parse_set(place->port);
    if (what == "--log") return parse_log();
    if (what == "--mon") return parse_counters(*place);
    if (what == "--diag") return parse_memory();
    return inspect({.port = [](SDMDevice&) { return report_disabled(); }});
}

Parsed parse_engine() {
    Parsed parsed = parse_for_engine();
    if (parsed.operation) parsed.operation->for_engine = true;
    return parsed;
}

constexpr Command kCommands[] = {
    {.words = {"-fcoe"}, .parse = parse_engine, .page = {Topic::Engine, show_engine_page}},
};
constexpr UsageLines kUsage[] = {{Listed::Engine, VestraUsage}};

}  // namespace

const Subject kEngineCommands = {kCommands, kUsage};
