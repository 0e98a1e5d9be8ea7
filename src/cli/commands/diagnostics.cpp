// -kl, -kr, -fcping, -ctping and -ftraceroute: the diagnostic tests.
#include <climits>

#include "cli/commands.h"
#include "fc/diag/exclusions.h"
#include "fc/diag/loopback.h"
#include "fc/diag/target_tests.h"

namespace {

bool accepts(DiagTestMode mode, int index, const std::string& name, const std::string& value) {
    std::string message;  // the command line has one for all
    if (is_one_of(name, {"DP", "DataPattern"})) return ParseDataPattern(value, message) == 0;
    const auto number = base::parse_number(value);
    return number && *number <= INT_MAX &&
           ValidateDiagnosticsParamValue(index, static_cast<int>(*number), message, mode) == 0;
}

Refusal ParseDiagnosticsParameters(DiagTestMode mode, const std::string& name, const std::string& value) {
    if (is_one_of(name, {"-exclude", "-ex"}) && mode != DiagTestMode::Loopback) {
        base::Wwn target;
        if (auto bad = RetrieveTargetWWPN(value, target)) return bad;
        AddDeviceToDisableList(target, CountDisableDiagDeviceList());
        return {};
    }
    const int index = ValidateDiagnosticsParamName(name, mode);
    if (index < 0) return refuse(kDiagOptionInvalid, "Invalid diagnostics option (flag)!");
    if (!accepts(mode, index, name, value))
        return refuse(kDiagOptionInvalid, "Invalid diagnostics option (value)!");
    AddUserDiagnosticsData(name, value);
    return {};
}

Refusal check_increment() {
    if (CompareUserDiagParamValue("tc", "ti") <= 0) return {};
    return refuse(
        kDiagOptionInvalid,
        base::format("Diagnostics Test Increment value (%d) must be less than Test Count value (%d)!",
                     GetUserDiagParamValue("ti"), GetUserDiagParamValue("tc")));
}

template <DiagTestMode kMode>
Parsed parse_test() {
    constexpr bool kLoopback = kMode == DiagTestMode::Loopback;
    InitializeUserDiagnosticsTable(kLoopback ? kExternal : kInternalSerial);
    if (word_count() % 2 != 0) return refuse_missing_input();
    if (auto bad = is_ping(kMode) ? parse_one_hba(word(2)) : ParseHBAId(word(2))) return *bad;
    const Refusal bad_pair = read_pairs(3, [](const auto& name, const auto& value) {
        return ParseDiagnosticsParameters(kMode, name, value);
    });
    if (bad_pair && !kLoopback) return *bad_pair;
    if (auto bad = check_increment()) return *bad;
    if (bad_pair) return *bad_pair;
    if (kLoopback) return inspect({.port = DiagnosticsLoopbackTest});
    return inspect({.port = [](SDMDevice& port) { return test_targets(port, kMode); },
                    .refuses = is_ping(kMode) ? kVirtualPorts : kNothing});
}

constexpr char DiagUsage[] = R"(   -kl <hba instance>|<hba wwpn> {[<param name>|<param alias> <param value>]}
                     - Runs the loopback test (Table 2).
   -kr <hba instance>|<hba wwpn> {[-ex -exclude <target wwpn>]}
                     {[<param name>|<param alias> <param value>]}
                     - Runs the read/write buffer test (Table 2).
)";

constexpr char DiagUsage2[] = "The diagnostic tests take these parameters, each by its name or its alias.\n";

std::string parameter_table(const char* largest_size) {
    return base::format(R"(      Name           Alias  Value
      -------------  -----  ---------------------------------------------------
      DataPattern    DP     00-FF, CRPAT, CSPAT, CJTPAT, Random, or eight bytes
      DataSize       DS     8 to 32768 in powers of two, %s
                            (loopback); 8, 16, 32, 64, 128 (read/write buffer)
      TestCount      TC     0-65535 (loopback), 0-10000 (read/write buffer)
      TestIncrement  TI     1-65535 (loopback), 1-10000 (read/write buffer)
      OnError        OE     0 ignore, 1 stop, 2 loop on error
      LoopbackType   LT     0 internal 10-bit, 1 internal 1-bit serial,
                            2 external/echo, 3 special FCoE echo,
                            4 internal 1-bit serial
)",
                        largest_size);
}

const std::string DiagnosticsTable =
    "Table 2: HBA Diagnostics Configuration Settings\n" + parameter_table("65535 or 65536");

void DisplayDiagnosticsTestUsage() {
    print_page(R"(Dianostics
USAGE:
      tsxadm -kl <hba instance>|<hba wwpn> {<param name>|<param alias>
             <param value>}
      tsxadm -kr <hba instance>|<hba wwpn> [{-ex|-exclude <device wwpn>}
             {<param name>|<param alias> <param value>}]

)" + parameter_table("65535") +
               R"(
      The bytes 00, 55, 5A, A5, AA and FF are repeated. CRPAT, CSPAT and CJTPAT
      have lengths of their own and are for the loopback test. Which loopback
      types there are depends on the HBA. A test count of 0 runs until <Enter>;
      any other must not be less than the increment. -ex leaves a target out.
)");
}

void print_ping_page(const char* title, const char* words) {
    print_page(base::format(R"(%s
USAGE:
      tsxadm %s <hba instance>|<hba wwpn>
             [{-ex|-exclude <device wwpn>}
             {<param name>|<param alias> <param value>}]

      Name           Alias  Value
      -------------  -----  ---------------------------------
      TestCount      TC     0-10000; 0 runs until <Enter>
      TestIncrement  TI     1-10000
      OnError        OE     0 ignore, 1 stop, 2 loop on error

      Tests each target of the HBA; -ex leaves one out. A test count other than
      0 must not be less than the increment.
)",
                            title, words));
}

void DisplayDiagnosticsFCPingUsage() { print_ping_page("FC Ping", "-fcp|-fcping"); }
void DisplayDiagnosticsCTPingUsage() { print_ping_page("CT Ping", "-ctp|-ctping"); }
void DisplayDiagnosticsCTFabricTracerouteUsage() {
    print_ping_page("FC Ping", "-ftr|-ftraceroute");  // it has always had this title
}

constexpr Gate kDiagnostics = {"ENABLE_DIAGNOSTICS", kStrict};
constexpr Gate kPings = {"node.hba.diagnostics.fcping.enable", kPreference};
constexpr Page kTestsPage = {Topic::Diagnostics, DisplayDiagnosticsTestUsage};

constexpr Command kCommands[] = {
    {.words = {"-kl"}, .gate = kDiagnostics, .parse = parse_test<DiagTestMode::Loopback>, .page = kTestsPage},
    {.words = {"-kr"},
     .gate = kDiagnostics,
     .parse = parse_test<DiagTestMode::ReadWriteBuffer>,
     .page = kTestsPage},
    {.words = {"-fcp", "-fcping"},
     .gate = kPings,
     .parse = parse_test<DiagTestMode::FcPing>,
     .page = {Topic::FcPing, DisplayDiagnosticsFCPingUsage}},
    {.words = {"-ctp", "-ctping"},
     .gate = kPings,
     .parse = parse_test<DiagTestMode::CtPing>,
     .page = {Topic::CtPing, DisplayDiagnosticsCTPingUsage}},
    {.words = {"-ftr", "-ftraceroute"},
     .gate = kPings,
     .parse = parse_test<DiagTestMode::TraceRoute>,
     .page = {Topic::TraceRoute, DisplayDiagnosticsCTFabricTracerouteUsage}},
};
const UsageLines kUsage[] = {
    {Listed::Diagnostics, DiagUsage, kDiagnostics.name},
    {Listed::DiagnosticsTable, DiagUsage2, kDiagnostics.name},
    {Listed::DiagnosticsTable, DiagnosticsTable.c_str(), kDiagnostics.name},
};

}  // namespace

const Subject kDiagnosticCommands = {kCommands, kUsage};
