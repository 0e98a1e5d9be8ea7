/*
 * Runs the monitors for statistics, link status, temperature and target beacons on simulated ports
 * and checks their calls, pauses, output and way of ending. Rounds and intervals come from global
 * settings objects, which a test fills before it starts a monitor. Time is taken from base::host,
 * whose clock a test can move forward. The later tests call the sampling functions directly and
 * follow counters that grow by a fixed step from read to read.
 */
#include <thread>

#include "base/host.h"
#include "fc/monitor/link_samples.h"
#include "fc/monitor/link_status.h"
#include "fc/monitor/statistics.h"
#include "fc/monitor/target_beacon.h"
#include "fc/monitor/temperature.h"
#include "port/worker/monitor.h"
#include "tests/support/host_with_ports.h"
#include "tests/support/keyboard.h"

namespace {

class MonitorThreads : public HostWithPorts {
  protected:
    MonitorThreads() {
        machine.only({"card1", "card8"});  // an early chip, instance 0, and two ports of a later one
        // Standard input is at its end from the start, so no key typed at the terminal of the test
        // run can stop a monitor.
        std::ignore = std::freopen("/dev/null", "r", stdin);
    }

    static int beacon(SDMDevice& port) {
        AddTargetToBeaconTargetList(nullptr, (*port.Targets)[0]->port(), beacon_mode, 0);
        return UpdateTargetBeaconControlFlag(port) | CreateThreadForTargetBeacon(port);
    }
    // Takes a port it does not use, to fit the function pointer in the table of cases.
    static int temperatures(SDMDevice&) { return CreateThreadForHBAGetBoardTemp(); }
    static inline const char* beacon_mode = "preset";

    // The value is text, as in a settings file. "0" sets no limit, so that a monitor runs until
    // its key is pressed.
    static void set_rounds(const char* rounds) {
        kStatisticsSettings.set("AP", rounds);
        kLinkStatusSettings.set("AP", rounds);
    }
};

TEST_F(MonitorThreads, PauseEachByItsOwnRule) {
    // With an interval of 30 seconds, one round of link status ends without a pause, while three
    // rounds take 3 x 30 = 90 seconds. The call counts are those of one case, not a running total:
    // the rows for SDGetStatistics expect 1, 1 and 3.
    const struct {
        int (*run)(SDMDevice&);
        const char *rounds, *call;
        std::size_t calls;
        u64 seconds;
    } kCases[] = {
        {CreateThreadForHBAStatistics, "1", "SDGetStatistics", 1, 0},
        {CreateThreadForLinkStatus, "1", "SDGetStatistics", 1, 0},
        {CreateThreadForLinkStatus, "3", "SDGetStatistics", 3, 90},
        {temperatures, "3", "SDGetBoardTemp", 3, 60},
        {beacon, "", "SDSendScsiInquiryCmdFC", 12, 11 + 3},
    };
    kStatisticsSettings.set("SR", "30");
    kLinkStatusSettings.set("SR", "30");
    for (const auto& c : kCases) {
        SDMDevice& listed = port(1);
        set_rounds(c.rounds);
        const u64 start = base::host::now_us();
        printed_by([&] { EXPECT_EQ(c.run(listed), 0); });
        const u64 seconds = (base::host::now_us() - start) / 1'000'000;
        EXPECT_EQ(machine.calls(c.call).size(), c.calls) << c.call;
        // Up to ten seconds more are accepted: for 90, whole seconds from 90 to 99 pass.
        EXPECT_TRUE(seconds >= c.seconds && seconds < c.seconds + 10) << c.call << " took " << seconds;
    }
}

TEST_F(MonitorThreads, EndOnTheAbortKeyAndGiveTheTerminalBack) {
    const Keyboard keyboard;
    if (!keyboard) GTEST_SKIP() << "this machine has no /dev/pts";
    installation.write("dravo_cna_provider.properties", "node.app.diag.ascii.abortkey=q\n");
    set_rounds("0");
    beacon_mode = "on";
    for (auto [run, key] : {std::pair{&CreateThreadForHBAStatistics, 'q'},
                            {CreateThreadForLinkStatus, 'q'},
                            {temperatures, 'q'},
                            {beacon, '\n'}}) {
        SDMDevice& listed = port(1);
        // The key comes from a second thread because the monitor blocks this one. The jthread
        // joins at the end of the loop body, before the next monitor starts.
        const std::jthread user = keyboard.press_when_asked(key);
        printed_by([&, run = run] { EXPECT_EQ(run(listed), 0); });
        // Reading single keys needs another terminal mode; the monitor must have put line mode
        // back when it returns.
        EXPECT_TRUE(keyboard.takes_lines());
    }
}

TEST_F(MonitorThreads, TellRatesOfMoreThanFourGigabytesBetweenTwoPolls) {
    machine.set("fc11", "rate", "");
    machine.set("fc11", "step", "0,0,3000000,1000000");
    SDMDevice& listed = port(1);
    GetHBAStatistics(listed);
    // Moves the first poll 1000 seconds into the past. The step of 3,000,000 operations then gives
    // 3000 per second, and 1,000,000 megabytes give 1000 per second. The tolerance of one percent
    // covers the time that really passes between the polls.
    listed.LastPollTime -= 1000;
    const HBAStatisticsResult sample = GetHBAStatistics(listed);
    EXPECT_NEAR(sample.iops, 3000, 30);
    EXPECT_NEAR(sample.bps / 1048576.0, 1000, 10);
}

TEST_F(MonitorThreads, SayThatTheirLogLacksSomething) {
    const std::string log = machine.directory + "/full.csv";
    // Writes to /dev/full fail for lack of space. With buffered output this may not show until the
    // file is closed, so the result of closing counts as well.
    ASSERT_EQ(symlink("/dev/full", log.c_str()), 0);
    kStatisticsSettings.set("LF", log);
    set_rounds("1");
    const std::string shown = printed_by([&] { EXPECT_EQ(CreateThreadForHBAStatistics(port(1)), 4); });
    EXPECT_TRUE(shown.ends_with("full.csv) was not successfully closed!\n")) << shown;
}

TEST_F(MonitorThreads, MarkNoonAndMidnight) {
    setenv("TZ", "UTC", 1);
    for (auto [hour, shown, mark] :
         {std::tuple{0, "12:30", "AM"}, {11, "11:30", "AM"}, {12, "12:30", "PM"}, {13, "01:30", "PM"}}) {
        constexpr std::time_t kDay = 86400;
        // Goes to the next midnight, then to half past the wanted hour. At 00:30, for example,
        // 23.5 hours lead to midnight and 11.5 more to 11:30. Days are counted in UTC, hence the
        // time zone set above.
        base::host::passed(base::host::now_us(),
                           std::chrono::seconds(kDay - base::host::wall_clock() % kDay + hour * 3600 + 1800));
        EXPECT_TRUE(sample_time().starts_with(shown) && sample_time().ends_with(mark)) << sample_time();
    }
}

TEST_F(MonitorThreads, ResetOnlyEarlyChips) {
    EXPECT_EQ(StartResetHBAStatistics(port(0)), 0);
    EXPECT_EQ(StartResetHBAStatistics(port(1)), 8);
    EXPECT_EQ(StartResetLinkStatus(port(1)), 0);
    EXPECT_TRUE(machine.calls("SDResetStatistics").empty());
    machine.fault("SDResetStatistics", "fc0", SDM_MAILBOX_FAILED);
    EXPECT_EQ(StartResetLinkStatus(port(0)), 51);
}

TEST_F(MonitorThreads, CountLinkErrorsAsTheirModeSays) {
    machine.set("T1", "counters", "0,0,0,0,0,0,100");
    machine.set("T1", "step", "0,0,0,0,0,0,1");
    SDMDevice& listed = port(1);
    LinkSampling sampling;
    // The first entry is not a target; T1 comes second. Its counter reads 100, 101, 102 and so on,
    // one more with each call.
    auto failures = [&] { return GetLinkStatus(listed, sampling).begin()->pNext->counters.LinkFailureCount; };
    EXPECT_EQ(failures(), 100u);
    sampling.refresh_current = true;
    // The second read gives 101, and 101 - 100 = 1.
    EXPECT_EQ(failures(), 1u);
    EXPECT_EQ(failures(), 102u);  // for one sample only
    sampling.baselines.clear();
    sampling.reset = true;
    // The fourth read, 103, becomes the new baseline and shows as 0. The fifth shows its full 104,
    // and the sixth is again a difference, 105 - 104 = 1.
    EXPECT_EQ(failures(), 0u);
    sampling.refresh_total = true;
    EXPECT_EQ(failures(), 104u);
    EXPECT_EQ(failures(), 1u);
}

TEST_F(MonitorThreads, TellWhatBecameOfEachTargetsLink) {
    machine.set("T1", "counters", "0,0,0,0,0,0,0,0,0,7,7");  // these two kinds are no failure
    machine.set("T2", "echo", "removed");
    SDMDevice& listed = port(1);
    LinkSampling sampling;
    std::string messages;
    for (const LinkStatusEntry& entry : GetLinkStatus(listed, sampling))
        messages += entry.acLinkStatusMessage + std::string("|");
    EXPECT_EQ(messages, "Unknown|Success|Device has been removed|Error |");
    EXPECT_EQ(std::ranges::distance(ResetCurrentLinkStatus(listed)), 3);
}

TEST_F(MonitorThreads, WatchTheTemperatureOfOnePort) {
    set_rounds("1");
    SDMDevice& listed = port(1);
    command.bXmlOutPut = true;
    const std::string shown =
        printed_by([&] { EXPECT_EQ(StartQueryAdapterOnChipThermalTemperature(listed), 0); });
    EXPECT_TRUE(shown.starts_with("<?xml"));
    EXPECT_NE(shown.find("Temperature=\"45.0\"\n\t\tStatus=\"Good\"/>\n\t</HBA>"), shown.npos) << shown;
}

TEST_F(MonitorThreads, FlashNoTargetBehindOneThatIsSilentAndLeaveNoMarks) {
    SDMDevice& listed = port(1);
    for (const char* target : {"T1", "T2"}) AddTargetToBeaconTargetList(nullptr, name_of(target), "1", 0);
    ASSERT_EQ(UpdateTargetBeaconControlFlag(listed), 0);
    EXPECT_EQ(QueryTargetBeaconStatus(*(*listed.Targets)[1]), kTargetBeaconOn);
    // The inquiry fails from the first call on. The 12 calls are as many as one target alone gets
    // in PauseEachByItsOwnRule, so T2 adds none.
    machine.fault("SDSendScsiInquiryCmdFC", "", SDM_NOT_FOUND, 1, 0);
    const std::string shown = printed_by([&] { CreateThreadForTargetBeacon(listed); });
    EXPECT_EQ(machine.calls("SDSendScsiInquiryCmdFC").size(), 12u);
    EXPECT_EQ(shown.find('\b'), shown.npos);
    // The list of targets is empty once the monitor has ended, so there is nothing left to switch
    // on.
    EXPECT_EQ(SetTargetBeaconOn(listed), 8u);
    EXPECT_EQ(CountTargetInBeaconList(), 0);
}

}  // namespace
