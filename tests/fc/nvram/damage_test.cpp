// NVRAM images that are damaged, blank as on a new board, or come back short.
#include "base/cli_status.h"
#include "base/file.h"
#include "core/board/board.h"
#include "port/nvram/write.h"
#include "port/regions/access.h"
#include "port/templates/builders.h"
#include "tests/fc/nvram/fixture.h"
#include "tests/support/command_line.h"
#include "tests/support/fault_sweep.h"
#include "tests/support/phy_firmware.h"

namespace {

using Image = std::array<u8, kLargeNvram>;

enum Damage { kOneByte, kZeros, kOnes };

// Puts damaged images on the ports and runs whole command lines against them. The machine's log of
// calls tells whether a command wrote, which its status alone would not show.
class DamagedNvram : public NvramCommands {
  protected:
    DamagedNvram() {
        machine.only({"card1", "card4", "card12"});  // instances 0, 1 and 2, 3 and 4
        installation.prefer("node.hba.nvram.program.enable", 1);
    }

    int run(const std::string& command) {
        // The log must hold the calls of this command alone; damage() and earlier commands write
        // NVRAM, too.
        machine.forget_calls();
        const int status = run_command_line(command + " -s");
        cleanup();
        return status;
    }

    // Returns a copy, so the image survives the damage and the commands that follow.
    Image image(u32 instance) { return port(instance).DeviceCurrentNVRAM; }

    void damage(u32 instance, Damage damage, bool initial_too = true) {
        SDMDevice& fc = port(instance);
        NvramImage image = held_nvram(fc);
        if (damage == kOneByte)
            image.bytes()[12] ^= 0x55;
        else
            std::ranges::fill(image.bytes(), damage == kZeros ? 0 : 0xFF);
        // Goes straight to the driver call and leaves the checksum as it is, since write_nvram()
        // would correct it. The second argument is 0 when the initial image is to be damaged along
        // with the current one, and 1 when the initial one stays sound.
        ASSERT_EQ(SDUpdateNVRam(fc.DeviceHandle, !initial_too, 3, image.bytes().data(),
                                static_cast<u32>(image.bytes().size())),
                  SDM_OK);
    }
};

}  // namespace

TEST_F(DamagedNvram, IsNeitherChangedNorSaved) {
    const std::string save = " save " + file;
    const std::pair<u32, std::vector<std::string>> cases[] = {
        {0, {"-n 0 FR 512", "-n 0 OXA", "-e 0 enable", "-r 0" + save}},
        {1, {"-n 1 FR 512", "-n 1 OXA", "-e 1 enable", "-r 1" + save}},
        {3, {"-n 3 FR 512", "-cna 3 --fcf --set VI 5", "-e 3 enable", "-xmfgoem -orv 3 --fns " + file}},
    };
    auto expect_refusals = [&](const std::vector<std::string>& commands) {
        for (const std::string& command : commands) {
            EXPECT_EQ(run(command), kNvramReadFailed) << command;
            EXPECT_TRUE(machine.calls("SDUpdateNVRam").empty()) << command;
        }
        // No test step creates the file, so a file here would be a saved copy of a damaged image.
        EXPECT_FALSE(std::filesystem::exists(file));
    };
    for (const auto& [instance, commands] : cases)
        for (Damage how : {kOneByte, kZeros, kOnes}) {
            const Image sound = image(instance);
            damage(instance, how);
            expect_refusals(commands);
            SDMDevice& fc = port(instance);
            // Puts the sound image back for the next kind of damage. The array has room for the
            // largest NVRAM, so the length has to come from the chip.
            fc.DeviceCurrentNVRAM = sound;
            ASSERT_EQ(
                SDUpdateNVRam(fc.DeviceHandle, 0, 3, fc.DeviceCurrentNVRAM.data(), chip_of(fc).nvram_size),
                SDM_OK);
        }
    machine.add("fault", "short", {{"call", "SDGetNVRam"}, {"short", "100"}, {"times", "0"}});
    for (const auto& [instance, commands] : cases)
        if (instance != 3) expect_refusals(commands);
}

TEST_F(DamagedNvram, ComesBackFromASavedFile) {
    for (u32 instance : {0, 1, 3})
        for (Damage how : {kOneByte, kZeros, kOnes})
            for (bool initial_too : {false, true}) {
                SCOPED_TRACE(testing::Message() << instance << " " << how << initial_too);
                const std::string name = std::to_string(instance);
                // Saving must come before the damage, as a damaged image is refused. The save also
                // replaces the file of the round before.
                ASSERT_EQ(run("-r " + name + " save " + file), kSuccess);
                const Image before = image(instance);
                // With initial_too false, the port still has a sound initial image to draw on;
                // with true it has none. Both must end with the same bytes as before.
                damage(instance, how, initial_too);
                EXPECT_EQ(run("-r " + name + " " + file + " --force"), kSuccess);
                EXPECT_EQ(image(instance), before);
            }
}

TEST_F(DamagedNvram, GetsTheNameThatThePortReportsOrNothing) {
    const std::string commands[] = {
        "-r 1 " + installation.directory + "/nvramdefs/default/nvram66.dat --force", "-n 1 default",
        "-pn 1 MP 0"};
    const Image before = image(1);
    const auto own_name = [&](NvramVariable name) { return held_nvram(port(1)).name(name); };
    const base::Wwn name = own_name(NvramVariable::PortName), node = own_name(NvramVariable::NodeName);
    for (const std::string& command : commands) {
        damage(1, kOnes);
        EXPECT_EQ(run(command), kSuccess) << command;
        // 14 characters are the first five bytes of the name, 5 x 2 digits and 4 dashes. The last
        // three bytes may differ from the old name, while the node name must match in full.
        EXPECT_EQ(base::to_text(own_name(NvramVariable::PortName)).substr(0, 14),
                  base::to_text(name).substr(0, 14));
        EXPECT_EQ(own_name(NvramVariable::NodeName), node);
        EXPECT_EQ(SubsystemIds(held_nvram(port(1))), SubsystemIds(NvramImage(port(1), before)));
    }
    // Now the port itself reports a name of zeros, so a lost name has no source. The commands must
    // fail before they write, or the port would end up without a name.
    machine.set("fc4", "wwpn", "00-00-00-00-00-00-00-00");
    for (const std::string& command : commands) {
        damage(1, kZeros);
        EXPECT_NE(run(command), kSuccess) << command;
        EXPECT_TRUE(machine.calls("SDUpdateNVRam").empty()) << command;
    }
}

TEST_F(DamagedNvram, OfANewBoardIsFilledInByTheFactory) {
    const std::string definition = installation.directory + "/nvramdefs/default/nvram94fe.dat";
    const Image before = image(3);
    for (Damage how : {kZeros, kOnes}) {
        damage(3, how);
        ASSERT_EQ(run("-xmfgoem -orv 3 --fnl " + definition), kSuccess);
        Image after = image(3);
        // The first 70 bytes hold the names and the address behind them, which the definition file
        // cannot know. They are compared as hex text so that a failure shows the bytes.
        EXPECT_EQ(base::hex_pairs(base::Bytes(after).first(70)),
                  base::hex_pairs(base::Bytes(before).first(70)));
        EXPECT_EQ(base::hex_pairs(base::Bytes(after).subspan(504, 4)),
                  base::hex_pairs(base::Bytes(before).subspan(504, 4)));
        // The image is sound again if ordinary commands accept it, since they refuse a damaged
        // one.
        for (const char* command : {"-n 3 default", "-pn 3 MP 0", "-n 3 FR 512"})
            EXPECT_EQ(run(command), kSuccess) << command;
    }
}

// What is lost comes from other places, each of which may fail.
TEST_F(DamagedNvram, OfANewBoardGetsAnAddressOrTheCommandFails) {
    machine.lonely("fc20");
    damage(0, kOnes);
    // The damage above has listed the ports; the list is dropped so that the commands build their
    // own.
    release_device_model();
    const std::string definition = installation.directory + "/nvramdefs/default/nvram94fe.dat";
    // Makes the driver calls of the command fail in turn and returns a text that names hidden
    // failures, empty if there are none. The calls of the listing command "-g" are left out.
    EXPECT_EQ(hidden_failures(machine, "-xmfgoem -orv 0 --fnl " + definition + " -s", nullptr, "-g -s"), "");
    EXPECT_EQ(hidden_failures(machine, "-n 0 default -s", nullptr, "-g -s"), "");
}

TEST_F(DamagedNvram, TakesNoNamesFromAFileThatGoesToAllPorts) {
    const std::pair<u32, std::string> cases[] = {{1, "-r all " + file},
                                                 {3, "-xmfgoem -orv all --fnl " + file}};
    for (const auto& [first, command] : cases) {
        // The file carries the names of the first port. Loading it on both ports would give the
        // second one the same names if they were taken from it, so each port's bytes are compared
        // with its own earlier ones.
        ASSERT_EQ(run("-r " + std::to_string(first) + " save " + file), kSuccess);
        const Image before[] = {image(first), image(first + 1)};
        damage(first, kZeros);
        damage(first + 1, kOnes);
        ASSERT_EQ(run(command), kSuccess);
        for (u32 i : {0, 1})  // names, and the address behind them
            EXPECT_EQ(base::hex_pairs(base::Bytes(image(first + i)).first(70)),
                      base::hex_pairs(base::Bytes(before[i]).first(70)));
    }
}

TEST_F(DamagedNvram, GetsNoDefaultsWhenNothingTellsItsAddress) {
    damage(3, kOnes);
    // Overwrites the board configuration with ones, so the address can't be taken from there after
    // the NVRAM has lost it.
    ASSERT_EQ(AppUpdateOptionRomEx2(port(3), std::vector<u8>(20480, 0xFF), kRegionBoardConfig, true), SDM_OK);
    EXPECT_EQ(run("-n 3 default"), kNvramUpdateFailed);
    EXPECT_TRUE(machine.calls("SDUpdateNVRam").empty());
}

TEST_F(DamagedNvram, IsNotWhatAFailedReadIsTakenFor) {
    for (const char* command : {"-n 1 FR 512", "-n 1 OXA", "-e 1 enable"}) {
        run(command);
        // Counts the reads of an undisturbed run; the loop then lets the first, the second and so
        // on fail, up to this number.
        const std::size_t reads = machine.calls("SDGetNVRam").size();
        for (u32 nth = 1; nth <= reads; ++nth) {
            machine.fault("SDGetNVRam", "", SDM_MAILBOX_FAILED, nth);
            testing::internal::CaptureStdout();
            // Runs without "-s", which run() would add, because the printed messages are what
            // counts here.
            run_command_line(command);
            cleanup();
            EXPECT_EQ(testing::internal::GetCapturedStdout().find("damaged"), std::string::npos) << command;
        }
    }
}

TEST_F(DamagedNvram, IsToldWithTheWayOut) {
    // One damaged image serves for the three commands, as a refused command leaves it unchanged.
    damage(1, kOneByte);
    for (const char* command : {"-n 1 FR 512", "-n 1 OXA", "-e 1 enable"}) {
        testing::internal::CaptureStdout();
        run_command_line(command);
        cleanup();
        EXPECT_NE(testing::internal::GetCapturedStdout().find("-r 1 <file name> --force"), std::string::npos)
            << command;
    }
}

TEST_F(NvramCommands, AGlobalImageWithIdsWhereAPortHasThemHasNoSerialNumber) {
    const auto load = [&](const char* label) {
        std::string text = "Signature [\"4\"] = \"KXP \"\n" + std::string(label) + " [0-255] = 0\n";
        // The signature takes bytes 0 to 3 and the label byte 4. Bytes 5 to 503 are reserved, two
        // ids of two bytes follow at 504, and the checksum ends the 512 bytes.
        for (int at = 5; at < 504; ++at) text += "Reserved [0-255] = 0\n";
        for (const char* id : {"vendor", "device"})
            text += base::format("subsystem %s ID [0-65535] = 0\n", id);
        base::file::replace(file, base::bytes_of(text + "checksum [0-4294967295] = 0\n"));
        const int status = run_command_line("-gnvl 4 " + file + " -s");
        cleanup();
        return status;
    };
    // Both texts have the same values and differ in the label of byte 4, so the label alone
    // decides whether the file fits.
    EXPECT_EQ(load("Reserved"), kSuccess);
    EXPECT_EQ(load("serial number"), kFileForOtherAdapter);
}

TEST_F(DamagedNvram, ThatCameBackShortDoesNotEraseWhatLiesBehindTheGlobalOne) {
    ASSERT_TRUE(base::file::replace(file, base::bytes_of(global_nvram("48", "0"))));
    EXPECT_EQ(run("-gnvl 1 " + file), kSuccess);
    // Reads of the region stop after 600 bytes. To write it back on that basis would lose what
    // lies beyond, so the command must give up before the write.
    machine.add("fault", "short",
                {{"call", "SDGetOptionRomEx"}, {"region", "0x18"}, {"short", "600"}, {"times", "2"}});
    EXPECT_NE(run("-gnvl 1 " + file), kSuccess);
    EXPECT_TRUE(machine.calls("SDUpdateOptionRomEx2").empty());
}
