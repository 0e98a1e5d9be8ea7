#include "fc/diag/loopback.h"

#include <cstring>

#include "base/maker.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/port_state.h"
#include "core/model/version_gates.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "fc/diag/loopback_iteration.h"
#include "fc/diag/run.h"
#include "port/info/port_query.h"
#include "port/info/port_text.h"
#include "port/nvram/image.h"
#include "port/worker/worker.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

constexpr char kWorker[] = "StartAdapterDiagnosticsLoopbackTest";

bool is_supported(const ChipReports& chip, int type) {
    if (type < kInternal10Bit || type > kMaxIo || !std::strchr(chip.loopback_types, '0' + type)) return false;
    if (type == kInternal10Bit || type == kMaxIo) return true;
    if (chip.loopback_needs == LoopbackNeeds::PlainPattern) return !is_named(user_pattern_type());
    if (chip.loopback_needs == LoopbackNeeds::Nothing) return true;
    const bool internal = type == kInternalSerial || type == kInternal;
    return VTCXPreferenceGetKeyValue("node.fcoe.r7v.loopback.enable") == 1 &&
           (!internal || VTCXPreferenceGetKeyValue("node.cna.diag.intloopback.enable") == 1);
}

constexpr u32 kPointToPoint = 1, kLoop = 2;

u32 connection_of(const SDMDevice& port) {
    const u32 connection = GetAdapterConnectionMode(port);
    VTCXLogMessage(kDebug, "%s: %s", kWorker,
                   connection == kPointToPoint ? "P2P Connection."
                   : connection == kLoop       ? "Loop Connection."
                                               : "Unknown Connection!");
    return connection;
}

// Only a switch echoes, and a converged port that is logged in to one cannot loop back itself.
void fit_type_to_link(SDMDevice& port, u32 connection) {
    constexpr int kUp = 1;
    const int type = GetUserDiagParamValue("LT");
    if (connection != kPointToPoint) {
        if (type == kExternalEcho) AddUserDiagnosticsData("LT", std::to_string(kExternal));
    } else if (chip_of(port).reports.echo_when_online && type == kExternal &&
               GetHBADevicePortStatus(port) == kUp && port.DeviceStatus == 0) {
        AddUserDiagnosticsData("LT", std::to_string(kExternalEcho));
    }
}

// From point to point, the data must fit a frame.
int check_frame_size(const SDMDevice& port) {
    const int frame_size = static_cast<int>(held_nvram(port).get(NvramVariable::FrameSize));
    const int data_size = GetUserDiagParamValue("DS");
    VTCXLogMessage(kDebug, "%s: HBA Frame Size=%d\n", kWorker, frame_size);
    if (frame_size >= data_size) return 0;
    return report(
        kDiagFrameSize,
        base::format("The HBA NVRAM Max Frame size (HBA %d - %d bytes) is smaller than the diagnostics data "
                     "size (%d bytes). Diagnostics test aborted!",
                     port.DeviceNumber, frame_size, data_size));
}

void print_header(const char* columns, const char* underlines) {
    for (const char* line : {"----------------------------------", "Diagnostics - Loopback Test Result",
                             "----------------------------------", "Press <Enter> to abort",
                             "---------------------------------------------", columns, underlines})
        dkmoPrint(line);
}

void PrintDiagnosticsLoopbackHeader() {
    print_header("HBA Test Data Pattern          Status    CRC       Disparity FrameLength",
                 "--- -----------------------  ----------- --------- --------- -----------");
}

// The line of a good iteration is overwritten by the next; that of a failed one stays.
void PrintDiagnosticsLoopBackResult(const DiagTestRequest& request, const LoopbackTestResult& result) {
    const bool named = is_named(request.pattern_type);
    const std::string pattern = named ? pattern_name(request.pattern_type) : base::hex_pairs(request.pattern);
    const std::string line =
        base::format(named ? "%2d %15s %19s %5d %9d %11d" : "%2d  %s %10s %9d %9d %11d",
                     request.device_number, pattern.c_str(), result.status_text, result.crc_errors,
                     result.disparity_errors, result.frame_length_errors);
    dkmoDiagnosticsPrint(result.result_code == 0 ? line + "\r" : "\n" + line + "\n");
}

void XML_EmitHBALoopbackTestResult(const SDMDevice& port, const LoopbackTestResult& result) {
    XmlDocument document;
    if (result.result_code) xml_status({.status = 1});
    XmlPort element(&port);
    xml_line("\t\t<%s ID=\"%s\"", is_point_to_point(port) ? "Port" : "Loop",
             base::to_text(port.port_id()).c_str());
    xml_line("\t\tCRCError=\"%d\"", result.crc_errors);
    xml_line("\t\tDisparityError=\"%d\"", result.disparity_errors);
    xml_line("\t\tFrameLengthError=\"%d\"", result.frame_length_errors);
    xml_line("\t\tResult=\"%s\"/>", result.status_text);
}

// The last iteration that failed, else the last one; nothing when none was made.
std::optional<LoopbackTestResult> iterate(const SDMDevice& port, DiagTestRequest& request, TestRun& run) {
    std::optional<LoopbackTestResult> verdict;
    LoopbackTestResult result{};
    while (run.goes_on()) {
        run.obey_abort_key();
        if (test_is_stopped()) break;
        DiagnosticsLoopBackTest(port, request, result,
                                request.on_error == kLoopOnError && result.result_code != 0);
        run.count_iteration();
        if (!command.xml()) PrintDiagnosticsLoopBackResult(request, result);
        if (result.result_code || !verdict || !verdict->result_code) verdict = result;
        if (result.result_code && request.on_error == kStopOnError) stop_test();
    }
    return verdict;
}

int StartAdapterDiagnosticsLoopbackTest(SDMDevice& port) {
    const u32 connection = connection_of(port);
    fit_type_to_link(port, connection);
    if (connection == kPointToPoint)
        if (int refused = check_frame_size(port)) return refused;
    PrintUserDiagnosticsData();
    DiagTestRequest request = CopyUserDiagnosticsDataToDiagTable(port, DiagTestMode::Loopback);
    if (request.loopback_type <= kInternalSerial && !chip_of(port).reports.internal_loopback)
        return report(kDiagOptionInvalid,
                      base::format("Internal loopback is not supported with selected HBA (Instance %u - %s)",
                                   port.DeviceNumber, model_text(port).c_str()));
    if (!command.xml()) {
        PrintDiagnosticsDataParams(port, request, DiagTestMode::Loopback);
        PrintDiagnosticsLoopbackHeader();
    }
    TestRun run(kWorker, request);
    const std::optional<LoopbackTestResult> verdict = iterate(port, request, run);
    if (!command.xml()) {
        dkmoPrint("\n");
        dkmoPrint(base::format("Finished %lu iterations in %.0f second(s)...", run.done(), run.seconds()));
    } else if (verdict) {
        XML_EmitHBALoopbackTestResult(port, *verdict);
    } else {
        xml_status({.status = 1});
    }
    return verdict ? static_cast<int>(verdict->result_code) : kNoVerdict;
}

}  // namespace

int DiagnosticsLoopbackTest(SDMDevice& port) {
    const std::string board =
        base::format("(HBA instance %u - %s)!", port.DeviceNumber, model_text(port).c_str());
    if (isVornPavrelCard(port))
        return report(kHbaNotFound, "Loopback is not supported for this adapter type " + board);
    if (!driver_can_loop_back(port))
        return report(kDriverUnsupported,
                      "Diagnostic loopback test is currently disabled (Driver unsupported).\n");
    if (int refused = CheckSupportedLoopbackType(port))
        return report(refused, "Unsupported loopback settings for selected adapter " + board);
    return CreateLoopbackThreadTest(port);
}

int CreateLoopbackThreadTest(SDMDevice& port) {
    return run_worker({"CreateLoopbackThreadTest", true},
                      [&] { return StartAdapterDiagnosticsLoopbackTest(port); });
}

int CheckSupportedLoopbackType(const SDMDevice& port) {
    const int type = GetUserDiagParamValue("LT");
    const int status = is_supported(chip_of(port).reports, type) ? kSuccess : kDiagOptionInvalid;
    VTCXLogMessage(kDebug, "CheckSupportedLoopbackType: kxpType=%d pattern=%s type=%d: return %d",
                   CoreGetKXPType(port), GetUserDiagParamValueStr("DP").c_str(), type, status);
    return status;
}

bool isVornPavrelCard(const SDMDevice& port) {
    constexpr u32 kBoards[] = {0x0228, 0x0229, 0x0230, 0x0231};
    const NvramImage nvram = held_nvram(port);
    return nvram.get(NvramVariable::SubsystemVendor) == MakerPciVendorId &&
           std::ranges::count(kBoards, nvram.get(NvramVariable::SubsystemDevice));
}

bool driver_can_loop_back(const SDMDevice& port) {
    const std::string version = base::field_text(port.DeviceNodeProperty.DriverVersion);
    if (isCurrDriverType(&port, "ioctl"))
        return isLinuxIOCTLModuleOnlyDriverVersion(version) && chip_of(port).reports.ioctl_loopback;
    if (isCurrDriverType(&port, "-k") || isCurrDriverType(&port, ".k"))
        return isImprovedInboxPhase2DriverVersion(version);
    return true;
}

void PrintWindowsDiagnosticsLoopbackHeader() {
    print_header("HBA Test Data Pattern          Status    CRC  Disparity FrameLength  Active",
                 "--- -----------------------  ----------- ---- --------- -----------  ------");
}
