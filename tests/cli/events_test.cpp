// Changes on the adapters while the menus or an agent are running.
#include <gtest/gtest.h>

#include <thread>

#include "base/host.h"
#include "core/model/changes.h"
#include "core/model/model.h"
#include "core/runtime/at_work.h"
#include "hbacli/alarms.h"
#include "hbacli/commands.h"
#include "hbacli/preferences.h"
#include "hbacli/virtual_ports.h"
#include "port/worker/worker.h"
#include "tests/support/command_line.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

struct Alarm {
    int instance, type;
    unsigned status;
    bool operator==(const Alarm&) const = default;
};
std::mutex alarms_in_use;
std::vector<Alarm> alarms;

void note(int instance, int type, unsigned status, const char*) {
    std::lock_guard lock(alarms_in_use);
    alarms.push_back({instance, type, status});
}

bool has_come(const std::function<bool(const Alarm&)>& wanted) {
    std::lock_guard lock(alarms_in_use);
    return std::ranges::any_of(alarms, wanted);
}

// The waits of the other thread pass in a thousandth of their time.
bool soon(const std::function<bool()>& holds) {
    for (int tries = 0; tries < 20000 && !holds(); tries++)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return holds();
}

struct Events : testing::Test {
    Events() {
        machine.only({"card4"});  // fc4 and fc5 are the instances 0 and 1
        VEXIL_RegisterAlarmCallback(note);
    }
    bool has_polled() { return !machine.calls("SDGetAen").empty(); }

    Machine machine;
    const Installation installed{machine.directory};
};

TEST_F(Events, BecomeAlarmsAndAskForARebuild) {
    initialize(0, nullptr);
    EXPECT_EQ(CoreHandleAEN(), 0);
    machine.set("fc5", "aen", "3,2");  // down and up again
    EXPECT_EQ(CoreHandleAEN(), kRebuildWanted);
    machine.set("fc5", "state", "2");
    EXPECT_EQ(CoreHandlePortStateChange(), kRebuildWanted);
    EXPECT_EQ(CoreHandlePortStateChange(), 0) << "once for each loss";
    machine.set("fc5", "state", "1");
    EXPECT_EQ(CoreHandlePortStateChange(), kRebuildWanted);
    EXPECT_EQ(alarms, (std::vector<Alarm>{{1, 0, 0x8008}, {1, 0, 0x1009}, {1, 0, 0x1009}, {1, 0, 0x8}}));
    cleanup();
}

TEST_F(Events, OfAnUnpluggedPortAskForOneRefresh) {
    initialize(0, nullptr);
    machine.set("fc5", "state", "2");
    machine.set("fc5", "portid", "000000");
    EXPECT_EQ(CoreHandlePortStateChange(), kRebuildWanted);
    at_work(VTCXReinitializeDevices);
    EXPECT_EQ(CoreHandlePortStateChange(), 0);
    testing::internal::CaptureStdout();
    run_command_line("-g");
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(CoreHandlePortStateChange(), 0) << "after a command, too";
    cleanup();
}

TEST_F(Events, TellOfALunWhosePathHasComeToAPort) {
    initialize(0, nullptr);
    CoreHandleLunPathChange();
    EXPECT_TRUE(alarms.empty());
    GetDeviceList()[0]->Targets->begin()->get()->LunList.at(0).LunIsCurrentPath = false;
    CoreHandleLunPathChange();
    CoreHandleLunPathChange();
    EXPECT_EQ(alarms, (std::vector<Alarm>{{0, 5, 0}}));
    cleanup();
}

TEST_F(Events, AreAnnouncedByAThreadThatOutlivesRefreshes) {
    installed.prefer("node.app.core.aen.enable", 1);
    testing::internal::CaptureStdout();
    initialize(0, nullptr);
    EXPECT_TRUE(soon([&] { return has_polled(); }));
    for (int i = 0; i < 10; i++) {
        at_work(VTCXReinitializeDevices);
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    at_work([&] {
        machine.set("fc5", "aen", "3,7");
        machine.set("fc5", "state", "2");
        return 0;
    });
    EXPECT_TRUE(soon(GetConfigChangeStatus));
    cleanup();
    const std::string shown = testing::internal::GetCapturedStdout();
    EXPECT_NE(shown.find("HBA 1-VKE6642: Event[0] (Link Down)\nHBA 1-VKE6642: Event[1] (**Unknown**)\n"),
              shown.npos)
        << shown;
    EXPECT_NE(shown.find(": Change detected, please refresh current configuration.\n"), shown.npos);
    EXPECT_TRUE(has_come([](const Alarm& alarm) { return alarm.instance == 1 && alarm.status & kLinkDown; }));
}

// Such a test never rests between its passes.
TEST_F(Events, AreAnnouncedByTheThreadWhileATestRuns) {
    installed.prefer("node.app.core.aen.enable", 1);
    initialize(0, nullptr);
    auto link_is_told = [] { return has_come([](const Alarm& alarm) { return alarm.status & kLinkDown; }); };
    const int told = at_work([&] {
        return run_worker({"test", true}, [&] {
            machine.set("fc5", "state", "2");
            return int{soon([&] {
                pressed_key('q');
                return link_is_told();
            })};
        });
    });
    EXPECT_TRUE(told);
    cleanup();
}

TEST_F(Events, ReachACallbackThatAsksTheEngineOnTheEventThread) {
    static std::atomic<int> answer = -1;
    VEXIL_RegisterAlarmCallback(
        [](int instance, int, unsigned, const char*) { answer = DisplayHBAGeneralInformation(instance); });
    installed.prefer("node.app.core.aen.enable", 1);
    initialize(0, nullptr);
    machine.set("fc5", "aen", "5");  // a change in the fabric; the link stays up
    EXPECT_TRUE(soon([] { return answer == 0; }));
    cleanup();
    EXPECT_EQ(alarms, (std::vector<Alarm>{{1, 0, 0x8010}}));
}

TEST_F(Events, ThreadEndsWithAHostProgramThatCleansUpLastOrNever) {
    installed.prefer("node.app.core.aen.enable", 1);
    auto host = [&](bool cleans_up) {
        if (cleans_up) std::atexit(cleanup);
        machine.forget_calls();
        initialize(0, nullptr);
        std::exit(soon([&] { return machine.calls("SDGetAen").size() > 4; }) ? 7 : 1);
    };
    for (bool cleans_up : {false, true})
        EXPECT_EXIT(host(cleans_up), testing::ExitedWithCode(7), "^$") << cleans_up;
}

TEST_F(Events, AreFollowedByAHostsOwnThreadBetweenRefreshes) {
    initialize(0, nullptr);
    const base::Wwn name = GetDeviceList()[1]->port();
    std::jthread host([&](const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1))) {
            CoreHandleAEN();
            CoreHandlePortStateChange();
            CoreHandleLunPathChange();
            GetAdapterNumberFromWWPNString("adapter.wwpn.21-01-B4-C0-4A-04-00-01.name");
            FindAdapterInAdapterListByWWN(name.bytes.data());
        }
    });
    EXPECT_TRUE(soon([&] { return has_polled(); }));
    for (int i = 0; i < 5; i++) at_work(VTCXReinitializeDevices);
    machine.set("fc5", "state", "2");
    EXPECT_TRUE(soon([] { return has_come([](const Alarm& alarm) { return alarm.status & kLinkDown; }); }));
    cleanup();
}

TEST_F(Events, MakeAnAgentsThreadRebuildItsRecords) {
    testing::internal::CaptureStderr();
    VTCXOSSInitialize(0, nullptr);
    std::thread agent(CorePollingLoop);
    EXPECT_TRUE(soon([&] { return machine.calls("SDGetAen").size() > 4; }));  // the first look never rebuilds
    machine.set("fc5", "state", "2");
    EXPECT_TRUE(soon([] { return has_come([](const Alarm& alarm) { return alarm.type == 1; }); }));
    cleanup();
    agent.join();
    EXPECT_TRUE(GetDeviceList().empty());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "the preferences silence the core log";
}

TEST(TurnThread, HasNoneWhenItsLoopEndedWhileOthersWereAtWork) {
    const AtWork busy;
    bool taken = true;
    std::jthread([&] {
        static int asked = 0;
        const BackgroundTurn turn([] { return int{asked++ > 0}; });  // ended, and begun anew at once
        taken = static_cast<bool>(turn);
    }).join();
    EXPECT_FALSE(taken);
}

}  // namespace
