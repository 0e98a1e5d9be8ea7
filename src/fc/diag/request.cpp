/*
 * Turns the user's settings into a DiagTestRequest and prints requests as blocks of text.
 * CopyUserDiagnosticsDataToDiagTable reads the parameter table by abbreviation and fits the data
 * size to the test and the chip. A random pattern is not drawn there: a test calls
 * GenerateRandomPattern for it later, which is why one printing function shows the word "Random"
 * and the other shows the bytes. DisplayDiagnosticSettings makes a request just to show what a
 * test would use.
 */
#include "fc/diag/request.h"

#include <random>

#include "base/host.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "port/info/port_text.h"
#include "report/fields.h"

namespace {

// The buffer test and the FC ping get at most 128 bytes, whatever the user has set. For the other
// modes 65535 and 65536 mean the same wish, the largest size near 64K that the chip can loop:
// 65536 becomes 65535 on a chip without loops_64k, and 65535 becomes 65536 on one with it.
i32 data_size(const SDMDevice& port, DiagTestMode mode) {
    const i32 size = std::min(GetUserDiagParamValue("DS"), 2097152);
    if (mode == DiagTestMode::ReadWriteBuffer || mode == DiagTestMode::FcPing) return std::min(size, 128);
    if (size != 65535 && size != 65536) return size;
    return chip_of(port).reports.loops_64k ? 65536 : 65535;
}

void print_setting(const char* name, const std::string& value) {
    dkmoPrint(base::format("%-25s: %s", name, value.c_str()));
}

void print_title(const char* title, std::size_t width, DiagTestMode mode) {
    // Indexed by DiagTestMode, so the order must follow that enum.
    constexpr const char* kModes[] = {"Loopback", "R/W Buffer", "FC Ping", "CT Ping", "CT FTR"};
    dkmoPrint(std::string(width, '-'));
    dkmoPrint(title);
    dkmoPrint(std::string(width, '-'));
    print_setting("Diagnostic Mode", kModes[static_cast<int>(mode)]);
}

// kWords is indexed by the pattern type and ends at kCspat; later types show their bytes instead.
// A random pattern shows its bytes only when random_is_drawn, because before that the request
// holds zeros.
void print_data(const DiagTestRequest& request, bool random_is_drawn) {
    constexpr const char* kWords[] = {"Random", "CRPAT (192B)", "CJTPAT (228B)", "CSPAT (2048B)"};
    const std::string bytes = base::hex_pairs(request.pattern);
    if (request.pattern_type == kRandomPattern && random_is_drawn)
        print_setting("Data Pattern (Random)", bytes);
    else if (request.pattern_type <= kCspat)
        print_setting("Data Pattern", kWords[request.pattern_type]);
    else
        print_setting(request.pattern_type == kCustomPattern ? "Data Pattern (Custom)" : "Data Pattern",
                      bytes);
    print_setting("Data Size (Bytes)", std::to_string(request.data_size));
}

// The loopback flag changes only the ranges in the labels. Without a pass number that line is left
// out, as in the settings shown before a run.
void print_repetitions(const DiagTestRequest& request, bool loopback, std::optional<u64> pass) {
    print_setting(loopback ? "Number of tests (1-65535)" : "Number of tests (1-10000)",
                  request.continuous ? "N/A" : std::to_string(request.test_count));
    if (pass) print_setting("Number of Pass", std::to_string(*pass));
    print_setting(loopback ? "Test Increment(1-65535)" : "Test Increment(1-10000)",
                  std::to_string(request.test_increment));
    print_setting("Abort On Error", request.on_error == kStopOnError   ? "Stop"
                                    : request.on_error == kLoopOnError ? "Loop"
                                                                       : "Ignore");
    print_setting("Test Continuous", request.continuous ? "ON" : "OFF");
}

const char* loopback_name(const SDMDevice& port, LoopbackType type) {
    switch (type) {
        case kInternal10Bit:
            return "10 bit Internal Loopback";
        case kInternalSerial:
            return "1 bit Serial Internal Loopback";
        case kExternalEcho:
            return chip_of(port).reports.fcoe_echo ? "Special Echo FCoE Loopback (252) in size"
                                                   : "External Loopback";
        case kInternal:
            return "Internal Loopback";
        case kMaxIo:
            return "Max IO";
        // kExternal ends up here, together with values outside the enum.
        default:
            return "External Loopback";
    }
}

}  // namespace

// Rounds up, so a last step that is cut short still counts: 10 tests in steps of 3 give (10 + 2) /
// 3 = 4 iterations. An increment below 1 is taken as 1, which also avoids a division by zero, and
// a negative count gives 0.
u64 DiagTestRequest::iterations() const {
    const u64 step = static_cast<u64>(std::max(test_increment, 1));
    return (static_cast<u64>(std::max(test_count, 0)) + step - 1) / step;
}

DiagTestRequest CopyUserDiagnosticsDataToDiagTable(const SDMDevice& port, DiagTestMode mode) {
    VTCXLogMessage(kDebug, "Updating Diagnostics Parameter ***");
    // The zeros matter: they clear the reserved fields and leave excluded_marker without its 'D',
    // so a request made here excludes no port by id.
    DiagTestRequest request{};
    request.device_number = port.DeviceNumber;
    request.pattern_type = user_pattern_type();
    request.pattern = user_pattern();
    request.data_size = data_size(port, mode);
    request.test_count = GetUserDiagParamValue("TC");
    request.test_increment = GetUserDiagParamValue("TI");
    request.on_error = static_cast<OnError>(GetUserDiagParamValue("OE"));
    request.loopback_type = static_cast<LoopbackType>(GetUserDiagParamValue("LT"));
    request.data_integrity = request.loopback_type == kMaxIo;
    // A count of 0 is how the user asks for an endless test; iterations() would give 0 for it, so
    // users of the request have to look at this flag first.
    request.continuous = request.test_count == 0;
    VTCXLogMessage(kDebug, "Pattern type=%u size=%d count=%d increment=%d on error=%d loopback type=%d",
                   request.pattern_type, request.data_size, request.test_count, request.test_increment,
                   request.on_error, request.loopback_type);
    VTCXLogMessage(kDebug, "End Updating Diagnostics Parameters ***");
    return request;
}

DataPattern GenerateRandomPattern() {
    std::mt19937 draw(static_cast<u32>(base::host::wall_clock()));
    DataPattern pattern;
    for (u8& byte : pattern) byte = static_cast<u8>(draw());
    return pattern;
}

// The pattern must not be empty unless the buffer is, as its size is the divisor. With 8 bytes of
// pattern a buffer of 12 gets bytes 0 to 7 and then 0 to 3.
void repeat_pattern(base::Bytes pattern, base::MutableBytes buffer) {
    for (std::size_t i = 0; i < buffer.size(); ++i) buffer[i] = pattern[i % pattern.size()];
}

void PrintDiagnosticsDataParams(SDMDevice& port, const DiagTestRequest& request, DiagTestMode mode) {
    const bool loopback = mode == DiagTestMode::Loopback;
    PrintHBAHeader(port);
    print_title("Diagnostics Settings", 20, mode);
    if (!is_ping(mode)) print_data(request, false);
    print_repetitions(request, loopback, std::nullopt);
    if (loopback) print_setting("Loopback Type", loopback_name(port, request.loopback_type));
    dkmoPrint(kRule);
}

void PrintCurrDiagnosticsParams(const DiagTestRequest& request, DiagTestMode mode, u64 pass) {
    print_title("Diagnostics Test Configuration", 51, mode);
    if (!is_ping(mode)) print_data(request, true);
    print_repetitions(request, false, pass);
    dkmoPrint(kRule);
}

int DisplayDiagnosticSettings(SDMDevice& port, DiagTestMode mode) {
    PrintUserDiagnosticsData();
    PrintDiagnosticsDataParams(port, CopyUserDiagnosticsDataToDiagTable(port, mode), mode);
    return 0;
}
