/*
 * Runs the tests that address targets, namely read/write buffer, FC ping, CT ping and trace route,
 * against simulated ports. Part of the tests go through the command path, which takes its settings
 * from the shared user table and prints its results. Others call a single pass with a TargetTest,
 * which carries the request from one pass to the next, and walk the linked list of results. The
 * last two use the calls meant for host programs, which return a status and a message instead of
 * printing.
 */
#include "fc/diag/target_tests.h"

#include <thread>

#include "base/host.h"
#include "fc/diag/exclusions.h"
#include "fc/diag/run.h"
#include "fc/diag/single_ping.h"
#include "fc/diag/target_passes.h"
#include "tests/support/host_with_ports.h"

namespace {

class TargetTestThreads : public HostWithPorts {
  protected:
    TargetTestThreads() {
        machine.only({"card4"});  // the second port sees two targets
        std::ignore = std::freopen("/dev/null", "r", stdin);
    }
    const std::string disk = machine.get("T1", "wwpn");
};

TEST_F(TargetTestThreads, StopAtAVanishingTargetOnlyWhenThePolicySaysSo) {
    using enum DiagTestMode;
    for (DiagTestMode mode : {ReadWriteBuffer, FcPing, CtPing, TraceRoute}) {
        // Only policy 1 ends the run in the pass that meets the fault. Policies 0 and 2 go on to
        // the third pass, yet the run reports 42 with each of them.
        for (auto [policy, passes] : {std::pair{"0", 3}, {"1", 2}, {"2", 3}}) {
            SDMDevice& listed = port(1);
            AddUserDiagnosticsData("TC", "3");
            AddUserDiagnosticsData("OE", policy);
            machine.fault("SDGetPortStatisticsFC", "fc5", SDM_MAILBOX_FAILED, 5);  // the second pass begins
            const std::string shown = printed_by([&] { EXPECT_EQ(test_targets(listed, mode), 42); });
            // The last report in the text counts. Its number is read as one character, 27 places
            // after the start of the label, so the expected passes must stay below ten.
            EXPECT_EQ(shown[shown.rfind("Number of Pass") + 27], '0' + passes) << shown;
        }
    }
}

// As a signal does it, whose process ends without the results of the other targets.
TEST_F(TargetTestThreads, HaveFailedWhenTheirOnlyPassIsBrokenOff) {
    SDMDevice& listed = port(1);
    command.bXmlOutPut = true;
    // Values this large keep the run from ending by itself before the thread below stops it.
    for (const char* name : {"TC", "TI"}) AddUserDiagnosticsData(name, "65535");
    (*listed.Targets)[0]->TargetAbilityFlags = 0;  // has its result at once, and no error
    // Without this, a SCSI command recorded during the setup could make the thread stop the test
    // before its pass has begun.
    machine.forget_calls();
    // The thread waits until a command is on its way, so the stop falls into the first pass. A
    // jthread joins when it is destroyed and so cannot outlive the fixture it refers to.
    std::jthread signal([&] {
        while (machine.calls("SDSendScsiPassThruFC").empty()) std::this_thread::yield();
        stop_test();
    });
    const std::string document =
        printed_by([&] { EXPECT_EQ(test_targets(listed, DiagTestMode::ReadWriteBuffer), -1); });
    EXPECT_NE(document.find(machine.get("T1", "wwpn")), document.npos) << document;
    EXPECT_NE(document.find("<Status> 1 </Status>"), document.npos) << document;
}

TEST_F(TargetTestThreads, LoopOnTheRandomDataThatCameBackWrong) {
    SDMDevice& listed = port(1);
    TargetTest test = {CopyUserDiagnosticsDataToDiagTable(listed, DiagTestMode::ReadWriteBuffer)};
    test.request.on_error = kLoopOnError;
    // The pattern of a pass is read back from the request, and the same TargetTest is handed in
    // each time because it is what remembers the pattern. The pause gives the clock time to yield
    // a different one.
    auto pattern_of_next_pass = [&] {
        base::host::wait(std::chrono::seconds(1));
        DiagnosticsReadWriteBufferTest(listed, test);
        return test.request.pattern;
    };
    const DataPattern good = pattern_of_next_pass();
    machine.set("T1", "echo", "corrupt");
    const DataPattern bad = pattern_of_next_pass();
    EXPECT_NE(bad, good);
    // After the good pass a new pattern was drawn; after the failed one the same pattern must be
    // sent again.
    EXPECT_EQ(pattern_of_next_pass(), bad);
}

TEST_F(TargetTestThreads, TakeAShortAnswerForWrongData) {
    SDMDevice& listed = port(1);
    AddUserDiagnosticsData("DP", "FF");
    TargetTest test = {CopyUserDiagnosticsDataToDiagTable(listed, DiagTestMode::ReadWriteBuffer)};
    test.request.data_size = 256;
    machine.add("fault", "cut", {{"call", "SDSendScsiPassThruFC"}, {"nth", "4"}, {"short", "100"}});
    const RWBufferTestResultList list = DiagnosticsReadWriteBufferTest(listed, test);
    // The shortened answer counts as one miscompare of the first target, and the target after it
    // still passes.
    EXPECT_EQ(list.begin()->miscompares, 1u);
    EXPECT_EQ(list.begin()->data_length, 128u);
    EXPECT_EQ(list.begin()->next->status, kTargetPassed);
}

TEST_F(TargetTestThreads, LeaveOutThePortIdsOfAHostsRequest) {
    SDMDevice& listed = port(1);
    TargetTest test = {CopyUserDiagnosticsDataToDiagTable(listed, DiagTestMode::FcPing)};
    // The first target's port id is stored in the first excluded place below, so the results must
    // begin and end with T2.
    test.request.excluded_marker = 'D';
    (*listed.Targets)[0]->port_id().store(test.request.excluded_port_ids[0]);
    const RWBufferTestResultList list = DiagnosticsFCPingTest(listed, test);
    EXPECT_EQ(list.begin()->port_name, name_of("T2"));
    EXPECT_EQ(list.begin()->next, nullptr);
}

TEST_F(TargetTestThreads, CountAnExcludedTargetOnceAndForgetIt) {
    SDMDevice& listed = port(1);
    // The port sees two targets. If both entries for T1 were counted, none would seem to be left
    // and the run would be refused, as it is with 45 when T1 and T2 are both excluded.
    for (int number : {0, 1}) AddDeviceToDisableList(name_of("T1"), number);
    printed_by([&] { EXPECT_EQ(RunDiagnosticsRwBufferTest(listed), 0); });
    EXPECT_EQ(CountDisableDiagDeviceList(), 0);
    for (const char* target : {"T1", "T2"}) AddDeviceToDisableList(name_of(target), 0);
    EXPECT_EQ(RunCTPingTest(listed), 45);
}

TEST_F(TargetTestThreads, ForAHostRefuseWithStatusesOfTheirOwn) {
    SDMDevice& listed = port(0);
    (*listed.Targets)[1]->TargetFlags = 0;
    (*listed.Targets)[2]->LunList[0].LunID = 1;
    // Each row goes to both calls. A count of 0 is refused by the ping with 1350 but accepted by
    // the trace route, and an empty name gets the same statuses as a malformed one.
    const struct {
        std::string target;
        int count, fc, ct;
    } kCases[] = {{disk, 3, 0, 0},
                  {disk, 0, 1350, 0},
                  {"", 1, 132, 1361},
                  {"22-00", 1, 132, 1361},
                  {machine.get("T2", "wwpn"), 1, 46, 1360},
                  {machine.get("T3", "wwpn"), 1, 118, 1362}};
    for (const auto& c : kCases) {
        EXPECT_EQ(DiagnosticsFCPing(listed, c.target, c.count, true).status, c.fc) << c.target;
        EXPECT_EQ(DiagnosticsCTCommand(listed, c.target, c.count, true, CtCommand::TraceRoute).status, c.ct)
            << c.target;
    }
}

TEST_F(TargetTestThreads, ForAHostCountRepliesAndTheTimeSpentWaiting) {
    SDMDevice& listed = port(0);
    machine.fault("SDSendScsiPassThruFC", "", SDM_UNKNOWN, 2);
    // One command fails and 99 replies remain, so a count of -1 makes a hundred tries here. With
    // the last argument true, the same fault makes the whole ping fail.
    EXPECT_TRUE(DiagnosticsFCPing(listed, disk, -1, false).message.starts_with("99 replies in "));
    machine.fault("SDSendScsiPassThruFC", "", SDM_UNKNOWN, 2);
    EXPECT_EQ(DiagnosticsFCPing(listed, disk, -1, true).message, "Failed");
    // Two busy answers are waited out, and the two seconds or more must show in the elapsed time.
    // Six are too many and end in 1364.
    machine.set("fabric", "busy", "2");
    EXPECT_GE(DiagnosticsCTCommand(listed, disk, 1, true, CtCommand::Ping).elapsed_ms, 2000u);
    machine.set("fabric", "busy", "6");
    EXPECT_EQ(DiagnosticsCTCommand(listed, disk, 1, true, CtCommand::TraceRoute).status, 1364);
}

}  // namespace
