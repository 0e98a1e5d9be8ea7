// The machine itself: its description, its faults, and what it answers in place of the operating system.
#include "tests/support/machine.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <filesystem>
#include <fstream>

#include "base/file.h"
#include "base/host.h"
#include "base/outside/sdm.h"
#include "sim/machine/machine.h"
#include "tests/support/child.h"

namespace host = base::host;

TEST(Simulation, RefusesADescriptionThatItDoesNotUnderstand) {
    const struct {
        const char* text;
        const char* complaint;
    } cases[] = {
        {"[fcport fc0]\nstaet = 1\n", "no key \"staet\""},
        {"[fcprot fc0]\n", "unknown kind"},
        {"state = 1\n", "line 1"},
    };
    // EXPECT_EXIT runs the statement in a child process, so the exit with 70 does not end the
    // test. The complaint is a pattern looked for in the child's error output, so part of the
    // message is enough.
    for (const auto& c : cases)
        EXPECT_EXIT(sim::Description::parse(c.text), testing::ExitedWithCode(70), c.complaint) << c.text;
    EXPECT_EXIT(sim::Description::parse("[fcport fc0]\nstate = up\n").all("fcport")[0]->number("state"),
                testing::ExitedWithCode(70), "\"up\" is no number");
}

TEST(Simulation, AFolderThatIsNoMachineIsNamedAndLeftAlone) {
    Machine m;
    const std::string mistyped = m.directory + "/other";
    // Runs only inside EXPECT_EXIT, so the changed environment stays in the child and the Machine
    // above keeps its folder.
    auto use = [](const std::string& folder) {
        sim_use("");
        setenv("CVSIM_DIR", folder.c_str(), 1);
        sim::Session session;
    };
    EXPECT_EXIT(use(""), testing::ExitedWithCode(70), "CVSIM_DIR is empty");
    EXPECT_EXIT(use("/dev/null/x"), testing::ExitedWithCode(70), "no description in /dev/null/x");
    EXPECT_EXIT(use(mistyped), testing::ExitedWithCode(70), "no description in .*/other");
    // A refused folder must not be created on the way.
    EXPECT_FALSE(std::filesystem::exists(mistyped));

    // Others may enter and read the folder but not write to it, which is the case the last check
    // needs.
    std::filesystem::permissions(m.directory, std::filesystem::perms(0755));
    constexpr uid_t kNobody = 65534;
    // setuid returns 0 when it succeeds, and only then does || go on to use(). Without root rights
    // setuid fails, use() is skipped, nothing exits with 70 and the test fails. The comma gives
    // the void call a value that || can take.
    EXPECT_EXIT((void)(setuid(kNobody) || (use(m.directory), 0)), testing::ExitedWithCode(70),
                "cannot write .*folder of your own");
}

TEST(Simulation, AValueThatIsTooLongIsNoCrash) {
    for (auto [record, key] : {std::pair("host", "release"), {"fc4", "module"}}) {
        Machine m;
        m.set(record, key, std::string(3000, 'x'));
        EXPECT_EXIT(host::path("/etc"), testing::ExitedWithCode(70), "too long") << key;
    }
}

TEST(Simulation, AProcessThatIsKilledInACallHoldsNobodyUp) {
    Machine m;
    host::identity();
    // ready() comes after the Session is made, so the parent ends the child while the session is
    // still open. The child then never leaves this scope by itself, and the parent's next call
    // must get through all the same.
    Child caller([](Child& self) {
        sim::Session session;
        self.ready();
        return Child::stay();
    });
    ASSERT_TRUE(caller.wait_until_ready());
    caller.kill();
    EXPECT_EQ(host::identity().real_uid, 0u);
}

TEST(Simulation, TheCallLogBeginsAnewWhenItIsLong) {
    Machine m;
    auto call = [] { sim::Session().serve({"call"}, [] { return 0u; }); };
    // resize_file needs a file that exists, so one call is logged first. The file is then
    // stretched to 16 MiB without writing that much.
    call();
    std::filesystem::resize_file(m.directory + "/calls.log", 16 << 20);
    for (int i = 0; i < 300; ++i) call();
    // The log can only be this small if the long one was set aside.
    EXPECT_LT(std::filesystem::file_size(m.directory + "/calls.log"), 10000u);
    EXPECT_TRUE(std::filesystem::exists(m.directory + "/calls.log.old"));
}

TEST(Simulation, FaultsAreCountedOverAllProcesses) {
    Machine m;
    // The fault begins with the second call on fc4 and lasts for two calls.
    m.fault("SDOpenDevice", "fc4", SDM_NOT_READY, 2, 2);
    std::vector<u32> results;
    for (int i = 0; i < 4; ++i) {
        // The restart falls between the two faulty calls. A count kept in the process would begin
        // again here and give SDM_OK for the third call.
        if (i == 2) m.restart();
        u32 handle = 0;
        EXPECT_EQ(SDOpenDevice(3, &handle), SDM_OK) << "another port";
        results.push_back(SDOpenDevice(4, &handle));
    }
    EXPECT_EQ(results, (std::vector<u32>{SDM_OK, SDM_NOT_READY, SDM_NOT_READY, SDM_OK}));
}

TEST(Simulation, AFaultMayActFirstOrCutTheAnswerShort) {
    Machine m;
    // With "after" the call does its work and then reports the failure, so the beacon is on
    // although the caller was told otherwise.
    m.add("fault", "late", {{"call", "SDUpdateBeaconControl"}, {"status", "0x20000075"}, {"after", "1"}});
    m.add("fault", "cut", {{"call", "SDGetNVRam"}, {"short", "4"}});
    u32 handle = 0, state = 0;
    ASSERT_EQ(SDOpenDevice(4, &handle), SDM_OK);
    EXPECT_EQ(SDUpdateBeaconControl(handle, SDM_BEACON_ON), SDM_UNKNOWN);
    EXPECT_EQ(SDGetBeaconControl(handle, &state), SDM_OK);
    EXPECT_EQ(state, SDM_BEACON_ON);

    // Filled with ones to show what a short answer does to the rest: byte 16 turns to 0 instead of
    // keeping its 1, while the status is still SDM_OK.
    std::vector<u8> image(512, 1);
    EXPECT_EQ(SDGetNVRam(handle, 0, 1, image.data(), 512), SDM_OK);
    EXPECT_EQ(std::string(image.begin(), image.begin() + 4), "KXP ");
    EXPECT_EQ(image[16], 0);
}

TEST(Simulation, WaitsAreShortButTakeTheirFullTimeOnTheClock) {
    Machine m;
    m.set("host", "start", "1700000000");
    EXPECT_NEAR(static_cast<double>(host::wall_clock()), 1700000000, 5);
    u64 before = host::now_us();
    timespec start{}, end{};
    clock_gettime(CLOCK_MONOTONIC, &start);
    // Two clocks are compared: the machine's must move on by the whole minute, CLOCK_MONOTONIC by
    // less than ten seconds.
    host::wait(std::chrono::minutes(1));
    clock_gettime(CLOCK_MONOTONIC, &end);
    EXPECT_LT(end.tv_sec - start.tv_sec, 10);
    EXPECT_GE(host::now_us() - before, 60'000'000u);
    m.restart();
    // 1700000000 + 60: the time already waited is kept with the machine, and "start" is not
    // applied afresh.
    EXPECT_GE(host::wall_clock(), 1700000060) << "the next process goes on from there";
}

TEST(Simulation, SystemFilesLieInTheMachine) {
    Machine m;
    // Only the beginning of a path counts, so an etc further inside is left alone.
    EXPECT_EQ(host::path("/home/user/etc/file"), "/home/user/etc/file");
    std::string type = host::path("/proc//sys/kernel/ostype");
    EXPECT_EQ(type, m.directory + "/root/proc/sys/kernel/ostype");
    // A path that was already translated comes back unchanged, so translating twice does no harm.
    EXPECT_EQ(host::path(type), type);
    EXPECT_EQ(base::file::read_text(type), "Linux\n");

    // Programs find them too, and a file that was removed stays away.
    EXPECT_EQ(host::run({"cp", "/etc/redhat-release", "/etc/copy"}).exit_code, 0);
    EXPECT_EQ(base::file::read_text(host::path("/etc/copy")), "SimLinux release 9 (sim)\n");
    EXPECT_EQ(host::run({"rm", "/etc/redhat-release"}).exit_code, 0);
    m.restart();
    EXPECT_FALSE(std::filesystem::exists(host::path("/etc/redhat-release")));
    // 127 is the exit code by which shells report a command that was not found.
    EXPECT_EQ(host::run({"no-such-program"}).exit_code, 127);

    m.add("fault", "gone", {{"call", "path"}, {"region", "/etc/copy"}, {"times", "0"}});
    EXPECT_FALSE(std::filesystem::exists(host::path("/etc/copy")));
}

TEST(Simulation, ADriverThatIsToldToMakesADumpFile) {
    Machine m;
    const std::string folder = "/opt/Corvane_Corporation/FW_Dumps";
    // This variable has the name of the namespace alias, yet host::path below still works, because
    // a lookup before :: passes over variables.
    const std::string host = m.get("iscsi5", "hostno");
    EXPECT_TRUE(std::filesystem::is_empty(host::path(folder)));
    // The temporary stream is closed at the end of this statement, so the driver has its order
    // before the folder is read.
    std::ofstream(host::path("/sys/class/scsi_host/host" + host + "/device/fw_dump")) << "2\n";
    std::vector<std::string> files;
    // The second look shows that reading the folder makes no further dump: a new one would bring
    // the count to three.
    for (int look = 0; look < 2; ++look)
        for (const auto& file : std::filesystem::directory_iterator(host::path(folder)))
            files.push_back(file.path());
    ASSERT_EQ(files.size(), 2u) << "one file, seen twice";
    EXPECT_NE(files[0].find("/cva7xxx_fw_dump_" + host + "_"), std::string::npos);
    EXPECT_EQ(host::run({"gunzip", "-c", files[0]}).output, "CRVN");
}

TEST(Simulation, AVmkernelHasAFlashToolThatTakesOnlyImages) {
    constexpr int kNoImage = 16;
    Machine m;
    m.set("host", "sysname", "VMkernel");
    const std::string tool = "/usr/lib/vmware/bin/frflash", image = m.directory + "/image";
    EXPECT_TRUE(std::filesystem::exists(host::path(tool)));
    std::ofstream(image) << "no image";
    EXPECT_EQ(host::run({"/usr/lib/vmware/bin/vmkload_app", tool, "eth4", image}).exit_code, kNoImage);
    // The refusal comes before anything is written: no flash call reached the log.
    EXPECT_TRUE(m.calls("nic:rom").empty());
    EXPECT_NE(host::run({"vmkload_app", tool, "eth99", image}).exit_code, 0);
}

TEST(Simulation, NodesOfMissingDriversAreNotThere) {
    Machine m;
    // Cleared so that ENOENT can only come from the call below.
    errno = 0;
    EXPECT_EQ(host::open_node("/dev//cva7630", 0), -1);
    EXPECT_EQ(errno, ENOENT);
}

TEST(Simulation, HandlesMayBeClosedAfterTheirFolderIsGone) {
    // Declared outside the block so that it outlives the Machine, which is destroyed at the
    // closing brace.
    u32 handle = 0;
    {
        Machine m;
        ASSERT_EQ(SDOpenDevice(4, &handle), SDM_OK);
    }
    EXPECT_EQ(SDCloseDevice(handle), SDM_OK);
}
