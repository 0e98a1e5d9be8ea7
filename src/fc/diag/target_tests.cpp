/*
 * Runs one kind of test on a port's targets, pass after pass, and turns the outcome into output
 * and a status. The entry points are layered: test_targets deals with the exclusions around
 * run_target_test, which refuses when nothing is left to test, and start_target_test finds the
 * mode in kKinds and gives the work to a worker. Text shows each pass as it ends; XML shows one
 * list, chosen in run_passes.
 */
#include "fc/diag/target_tests.h"

#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "fc/diag/exclusions.h"
#include "fc/diag/run.h"
#include "fc/diag/target_passes.h"
#include "port/targets/lookup.h"
#include "port/worker/worker.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

struct Kind {
    DiagTestMode mode;
    const char *creator, *worker;  // in the log
    RWBufferTestResultList (*pass)(const SDMDevice& port, TargetTest& test);
};
constexpr Kind kKinds[] = {
    {DiagTestMode::ReadWriteBuffer, "CreateReadWriteBufferThreadTest", "DiagReadWriteBufferTest",
     DiagnosticsReadWriteBufferTest},
    {DiagTestMode::FcPing, "CreateFCPingThreadTest", "StartAdapterDiagnosticsFCPingTest",
     DiagnosticsFCPingTest},
    {DiagTestMode::CtPing, "CreateCTPingThreadTest", "StartAdapterDiagnosticsCTPingTest",
     DiagnosticsCTPingTest},
    {DiagTestMode::TraceRoute, "CreateCTFabricTraceRouteThreadTest",
     "StartAdapterDiagnosticsCTFabricTraceRouteTest", DiagnosticsCTFabricTraceRouteTest},
};

struct Verdict {
    RWBufferTestResultList list;
    bool failed = false;  // also when a signal broke off the only pass
};

// Shows each pass as text. The last pass that had an error, else the last one that came to all targets.
Verdict run_passes(const SDMDevice& port, const Kind& kind) {
    PrintUserDiagnosticsData();
    TargetTest test = {CopyUserDiagnosticsDataToDiagTable(port, kind.mode)};
    Verdict verdict;
    TestRun run(kind.worker, test.request);
    while (run.goes_on()) {
        RWBufferTestResultList list = kind.pass(port, test);
        run.count_iteration();
        // A pass without results still counts as an iteration, but is not shown and leaves the
        // verdict as it was.
        if (!list.empty()) {
            if (!command.xml())
                PrintDiagnosticsReadWriteBufferResult(list, test.request, kind.mode, run.done());
            const bool failed = count_errors(list) > 0, is_first = verdict.list.empty();
            // With passes clean, failed, clean, the second one stays: its failure bars the third.
            // A later failed pass would replace it. A pass that was broken off without errors is
            // kept only when there is no list yet, and then counts as failed.
            if (failed || is_first || (!verdict.failed && !test.broken_off))
                verdict = {std::move(list), failed || test.broken_off};
        }
        // The pattern is kept before the policy may stop the run.
        if (test.g_bDiagErr) test.keep_pattern();
        if (test.g_bDiagErr && test.request.on_error == kStopOnError) stop_test();
        run.obey_abort_key();
    }
    VTCXLogMessage(kDebug, "\n%s: Finished %lu iterations in %.0f second(s)...", kind.worker, run.done(),
                   run.seconds());
    return verdict;
}

int work(const SDMDevice& port, const Kind& kind) {
    // run_target_test has checked this already, but start_target_test can be called without it.
    if (port.Targets->empty()) return report(kNoDevices, no_targets(port));
    const Verdict verdict = run_passes(port, kind);
    if (!command.xml())
        dkmoPrint("\n");
    else if (verdict.list.empty())
        xml_status({.status = 1});
    else
        XML_EmitHBAReadWriteBufferTestResult(port, verdict.list, kind.mode, verdict.failed);
    if (verdict.list.empty()) return kNoVerdict;
    if (!verdict.failed) return 0;
    return command.xml() ? -1 : kDiagFailed;
}

// Plain text under XML too.
int refuse(int status, const char* why) {
    dkmoPrint(why);
    return status;
}

}  // namespace

int test_targets(SDMDevice& port, DiagTestMode mode) {
    if (int refused = CheckExDevicesToRunDiagnostics(port)) return refused;
    const int status = run_target_test(port, mode);
    DeleteAllDeviceFromDisableDiagList();
    return status;
}

int run_target_test(SDMDevice& port, DiagTestMode mode) {
    if (port.Targets->empty()) return refuse(kDiagTargetMissing, kNoTargetToTest);
    // With 4 targets, 3 exclusions let the test run and 4 refuse it.
    if (CountDisableDiagDeviceList() >= GetDiscTargetCount(port))
        return refuse(kDiagAllDisabled, "All devices are currently disabled!");
    return start_target_test(port, mode);
}

int start_target_test(SDMDevice& port, DiagTestMode mode) {
    const Kind* kind = std::ranges::find(kKinds, mode, &Kind::mode);
    if (kind == std::end(kKinds)) return kDiagOptionInvalid;
    // The lambda refers to this function's locals, so it must not run after the function has
    // returned.
    return run_worker({kind->creator, true}, [&] { return work(port, *kind); });
}
