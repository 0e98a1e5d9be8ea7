// The four tests that go from a port to each of its targets, as the user's diagnostics settings tell: `-kr`,
// `-fcping`, `-ctping` and `-ftraceroute`.
//
// A test's status is 0 when no pass had an error; else kDiagFailed, or -1 under XML.
#pragma once
#include "core/board/device.h"
#include "fc/diag/parameters.h"

// As the commands run them: the exclusions are checked first and forgotten afterwards.
int test_targets(SDMDevice& port, DiagTestMode mode);
inline int RunDiagnosticsRwBufferTest(SDMDevice& port) {
    return test_targets(port, DiagTestMode::ReadWriteBuffer);
}

// With a check that there is something to test.
int run_target_test(SDMDevice& port, DiagTestMode mode);
inline int RunDiagnosticsReadWriteBufferTest(SDMDevice& port) {
    return run_target_test(port, DiagTestMode::ReadWriteBuffer);
}
inline int RunFCPingTest(SDMDevice& port) { return run_target_test(port, DiagTestMode::FcPing); }
inline int RunCTPingTest(SDMDevice& port) { return run_target_test(port, DiagTestMode::CtPing); }
inline int RunCTFabricTraceRouteTest(SDMDevice& port) {
    return run_target_test(port, DiagTestMode::TraceRoute);
}

// The worker alone.
int start_target_test(SDMDevice& port, DiagTestMode mode);
inline int CreateReadWriteBufferThreadTest(SDMDevice& port) {
    return start_target_test(port, DiagTestMode::ReadWriteBuffer);
}
inline int CreateFCPingThreadTest(SDMDevice& port) { return start_target_test(port, DiagTestMode::FcPing); }
inline int CreateCTPingThreadTest(SDMDevice& port) { return start_target_test(port, DiagTestMode::CtPing); }
inline int CreateCTFabricTraceRouteThreadTest(SDMDevice& port) {
    return start_target_test(port, DiagTestMode::TraceRoute);
}
