// One pass of a per-target test: each target that is not excluded is exercised, and its link errors are read
// before and after. A target that fails does not end the pass.
#pragma once
#include <map>

#include "fc/diag/target_results.h"

// What a run keeps from pass to pass.
struct TargetTest {
    DiagTestRequest request;
    bool g_bDiagErr = false;  // an error that the on-error policy acts upon: not every one does
    bool broken_off = false;  // the pass has not come to all of its targets
    std::map<const SDMTarget*, LinkErrors> baselines =
        {};                                 // the FC ping counts errors from its first reading
    std::optional<u32> adapter_index = {};  // in the HBA API library, once it is known

    void keep_pattern();  // when the policy is to loop on the data that showed an error
};

RWBufferTestResultList DiagnosticsReadWriteBufferTest(const SDMDevice& port, TargetTest& test);
RWBufferTestResultList DiagnosticsFCPingTest(const SDMDevice& port, TargetTest& test);
RWBufferTestResultList DiagnosticsCTPingTest(const SDMDevice& port, TargetTest& test);
RWBufferTestResultList DiagnosticsCTFabricTraceRouteTest(const SDMDevice& port, TargetTest& test);

u32 send_fc_ping(const SDMDevice& port, const SDMTarget& target);  // the library's status
