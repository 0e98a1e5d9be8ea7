/*
 * Checks the functions that save, load, restore and change NVRAM images, called directly and not
 * through command lines. Most tests list a few simulated cards, change an image, run one operation
 * and compare the bytes or variables the port holds afterwards. The device structure keeps a copy
 * of the current and the initial image, so a test that wants the state of the port must read again
 * or list the ports anew. Faults injected into driver calls show how the status follows from what
 * the port really holds.
 */
#include "core/board/board.h"
#include "core/runtime/writing.h"
#include "fc/nvram/images/defaults.h"
#include "fc/nvram/images/factory.h"
#include "fc/nvram/images/load.h"
#include "fc/nvram/images/oem.h"
#include "fc/nvram/images/save.h"
#include "fc/nvram/images/serial.h"
#include "fc/nvram/parameters/change.h"
#include "fc/nvram/parameters/fcf.h"
#include "hbacli/nvram.h"
#include "port/nvram/fcf.h"
#include "tests/fc/nvram/fixture.h"
#include "tests/support/child.h"

namespace {

// Changes one parameter the way a user would: entries that are not given stay unset, and the rest
// of the image is kept.
int set(SDMDevice& port, const char* name, u32 value) {
    UserParameters given(hba_parameters());
    AddUserNVRAMConfig(given, name, value);
    return SetAdapterNVRAM(port, given);
}

// Changes a byte that no command does, past the engine.
void store_byte(SDMDevice& port, std::size_t offset, u8 value) {
    NvramImage image = held_nvram(port);
    image.bytes()[offset] = value;
    ASSERT_EQ(write_nvram(port, image), SDM_OK);
}

}  // namespace

TEST_F(NvramCommands, OnEveryBoardASavedFileAndTheDefaultsBringBackEachByte) {
    // Called for its effect: it fills the device list that the loop walks through.
    port(0);
    int boards = 0;
    for (const auto& fc : GetMyDeviceList()) {
        if (isVirtualPortHBA(*fc)) {
            EXPECT_EQ(LoadNVRAMDefaultToSpecificHBA(fc.get(), nullptr, 0), kVportUnsupported);
        }
        if (isVirtualPortHBA(*fc) || isFCOeHBA(*fc)) continue;
        SCOPED_TRACE(fc->DeviceNumber);
        // A copy, since the operations below overwrite the structure's own image.
        const auto stock = fc->DeviceCurrentNVRAM;
        ASSERT_EQ(SaveSingleAdapterNVRAMToFile(*fc, file), kSuccess);
        const std::function<int()> ways_back[] = {
            [&] { return UpdateAdapterNVRAMFromFile(*fc, file); },
            [&] { return RestoreDefaultNVRAM(*fc); },
            [&] { return LoadNVRAMDefaultToSpecificHBA(fc.get(), nullptr, 0); },
        };
        for (const auto& way_back : ways_back) {
            // Makes the image differ before each way back; otherwise an operation that does
            // nothing would pass.
            store_byte(*fc, 16, 99);
            EXPECT_EQ(way_back(), kSuccess);
            EXPECT_EQ(fc->DeviceCurrentNVRAM, stock);
        }
        ++boards;
    }
    // Keeps the test from passing when the loop skips ports by mistake.
    EXPECT_EQ(boards, 24);
    // The simulated driver adds up each image it is given, so this covers the writes of
    // store_byte() as well.
    for (const auto& call : machine.calls("SDUpdateNVRam")) EXPECT_EQ(call.remark, "sum=ok");
}

TEST_F(NvramCommands, TheStatusAfterAFailedReadTellsWhichImageThePortHas) {
    machine.only({"card11"});
    ASSERT_EQ(SaveSingleAdapterNVRAMToFile(port(0), file), kSuccess);
    UserParameters vlan(UserFCFParamEntry);
    vlan[kVlanId] = 5;
    const std::function<int(SDMDevice&)> operations[] = {
        [](SDMDevice& fc) { return set(fc, "FR", 512); },
        [&](SDMDevice& fc) { return UpdateAdapterNVRAMFromFile(fc, file); },
        RestoreDefaultNVRAM,
        [](SDMDevice& fc) { return programAdapterNOVRAM(fc, {}); },
        [&](SDMDevice& fc) {
            // A new id for each attempt, 6 for the first, so that no attempt asks for what the
            // port already holds.
            ++*vlan[kVlanId];
            return SetFCFPrimaryVLanIdSettings(fc, vlan);
        },
    };
    SDMDevice& fc = port(0);
    for (const auto& operation : operations) {
        // The fault moves on, call by call, until the operation no longer reaches it.
        for (u32 nth = 1;; ++nth) {
            SCOPED_TRACE(testing::Message() << "operation " << &operation - operations << ", read " << nth);
            machine.forget_calls();
            machine.fault("SDGetNVRam", "", SDM_MAILBOX_FAILED, nth);
            // Without held images to fall back on, an operation that ignores a failed read would
            // write zeros.
            fc.DeviceInitialNVRAM = fc.DeviceCurrentNVRAM = {};  // as when the port was listed in vain
            const int status = operation(fc);
            const auto calls = machine.calls();
            const auto write = std::ranges::find(calls, "SDUpdateNVRam", &Machine::Call::name);
            const auto failed = std::ranges::find(calls, "0x2000006f", &Machine::Call::result);
            ASSERT_NE(failed, calls.end());
            // Three outcomes are allowed. Without a write the status must be an error. A read that
            // fails before the write may end in success if the write leaves the port running,
            // option "1". A read that fails after the write leaves the result unknown, which is an
            // error and ends the loop.
            if (write == calls.end()) {
                ASSERT_NE(status, kSuccess);
            } else if (failed < write) {  // it was to tell how the host boots
                // The plus turns the constant into an int, so that both pairs have the same type.
                EXPECT_EQ(std::pair(status, write->option), std::pair(+kSuccess, std::string("1")));
            } else {
                EXPECT_EQ(status, kNvramReadFailed);
                break;
            }
        }
        ASSERT_EQ(read_nvram(fc, NvramSet::Current), SDM_OK);
        // The first five bytes of the name must be the real ones, which shows that no blank image
        // was written. The last three are left out because one of the operations programs a new
        // serial number.
        EXPECT_EQ(base::to_text(held_nvram(fc).name(NvramVariable::PortName)).substr(0, 14),
                  "21-00-B4-C0-4A");
    }
}

TEST_F(NvramCommands, AWriteThatFailsLateIsToldByWhatThePortHolds) {
    machine.only({"card12"});
    ASSERT_EQ(SaveSingleAdapterNVRAMToFile(port(0), file), kSuccess);
    // With "after", the write takes place and the error is returned nevertheless; "times" 0
    // repeats this for each write. Success is thus told by reading back and not by the status of
    // the call.
    machine.add("fault", "late",
                {{"call", "SDUpdateNVRam"}, {"status", "0x2000006F"}, {"after", "1"}, {"times", "0"}});
    machine.add("fault", "late_region",
                {{"call", "SDUpdateOptionRomEx2"}, {"status", "0x2000006F"}, {"after", "1"}});
    EXPECT_EQ(set(port(0), "FR", 512), kSuccess);
    EXPECT_EQ(set(port(0), "FR", 512), kSuccess);  // what it holds already
    EXPECT_EQ(XMFGUpdateNVRAMFromFileToHBAPort(port(0), {file, kFactoryOrvell}, NvramKind::Fcoe), kSuccess);
    // The file was saved before the frame size became 512, so 2048 shows that it really was
    // loaded.
    EXPECT_EQ(held_nvram(port(0)).get(NvramVariable::FrameSize), 2048u);
}

TEST(DefinitionLines, ADefinitionAndItsValuesAreReadSideBySide) {
    std::string text = "; head\nWord [0-2] = 513\n\nName [\"4\"] = \"KXP \"\nWide [0-9] =\n";
    std::array<char, 32> copied{};
    std::FILE *definition = fmemopen(text.data(), text.size(), "r"),
              *values = fmemopen(text.data(), text.size(), "r"),
              *out = fmemopen(copied.data(), copied.size(), "w");
    char prefix[128];
    unsigned mask = 0, value = 0;
    int line = 0, value_line = 0;
    std::string seen;
    // A single & calls both functions in each round; && would skip the second one when the first
    // fails, and the two files would get out of step. Their order does not matter, as they read
    // different streams.
    while (BuildPreFixStringFromDefFile(definition, out, prefix, &mask, &line) &
           BuildSuffixStringFromDefFile(values, &value, &value_line))
        seen += base::format("%s%X/%X|", prefix, value, mask);
    for (std::FILE* file : {definition, values, out}) std::fclose(file);
    // 513 is 0x201, with a mask two bytes wide. The text "KXP " is stored with its first letter in
    // the lowest byte: 4B, 58, 50, 20 read as 0x2050584B. The line without a value ends the loop.
    EXPECT_EQ(seen, "Word [0-2] = 201/FFFF|Name [\"4\"] = 2050584B/FFFFFFFF|");
    // Comments and blank lines are passed on to the copy, while lines with a value are left to the
    // caller.
    EXPECT_STREQ(copied.data(), "; head\n\n");
    EXPECT_EQ(std::pair(line, value_line), std::pair(5, 5));
}

TEST_F(NvramCommands, EachChipTakesItsOwnPartsOfATemplate) {
    machine.only({"card1"});
    // Bytes 39 (tape, confirm), 43 (LED mode, termination) and 71 (target reset), which the templates have as
    // 0x30, 0 and 1.
    const struct {
        const char *device, *subdevice;
        std::array<u8, 3> bytes;
    } chips[] = {{"0x6410", "0x0103", {0x3F, 0xDF, 1}},
                 {"0x6430", "0x0105", {0x3F, 0xBF, 1}},
                 {"0x6440", "0x0106", {0x0F, 0xFF, 0}}};
    for (const auto& chip : chips) {
        machine.set("fc0", "device", chip.device);
        machine.set("card1", "subdevice", chip.subdevice);
        // The bits differ from the template where it matters, so a bit that is taken over shows.
        // For the first chip, 0x0F becomes 0x3F through the template's 0x30, and 0xFF becomes 0xDF
        // because a single bit is cleared. The third chip keeps all three bytes.
        for (auto [offset, value] : {std::pair{39, 0x0F}, {43, 0xFF}, {71, 0}})
            store_byte(port(0), offset, value);
        ASSERT_EQ(LoadHBAParametersFromTemplateFile(port(0), FindOEMType("crvn")), kSuccess) << chip.device;
        const auto& image = port(0).DeviceCurrentNVRAM;
        EXPECT_EQ((std::array{image[39], image[43], image[71]}), chip.bytes) << chip.device;
    }
}

TEST_F(NvramCommands, EveryShippedTemplateApplies) {
    machine.only({"card1", "card4", "card7"});
    machine.set("fc0", "device", "0x6430");
    // The seven values differ from each other, so a template applied under the wrong type is
    // noticed.
    const u32 throttles[] = {256, 64, 128, 32, 255, 48, 512};  // by OEM type
    for (auto [instance, types] : {std::pair{0, 6}, {1, 5}, {3, 5}}) {
        SDMDevice& fc = port(instance);
        for (int type = 0; type < types; ++type) {
            ASSERT_EQ(LoadHBAParametersFromTemplateFile(fc, type), kSuccess) << instance << " " << type;
            EXPECT_EQ(held_nvram(fc).get(NvramVariable::ExecutionThrottle), throttles[type]);
        }
        EXPECT_EQ(LoadHBAParametersFromTemplateFile(fc, -1), kOemTypeIncorrect);
    }
    EXPECT_EQ(LoadHBAParametersFromTemplateFileAllHBAs(kUnnamedOem), kSuccess);
    EXPECT_EQ(held_nvram(port(1)).get(NvramVariable::ExecutionThrottle), throttles[kUnnamedOem]);
}

TEST_F(NvramCommands, AllPortsAreSavedBesideTheGivenNameAndOneFailureCounts) {
    machine.only({"card2"});
    // Lists the ports before the fault is set, so that the fault meets the save and not the
    // listing.
    port(0);
    machine.fault("SDGetNVRam", "fc1", SDM_MAILBOX_FAILED);
    // The failure of the first port does not stop the second from being saved, yet it decides the
    // status. Instance and serial number go in front of the file name, not of the whole path.
    EXPECT_EQ(SaveAllHBAsNVRAMToFile(file), kNvramReadFailed);
    EXPECT_FALSE(std::filesystem::exists(machine.directory + "/0_CVN2502B10002_saved.dat"));
    EXPECT_TRUE(std::filesystem::exists(machine.directory + "/1_CVN2502B10002_saved.dat"));
}

TEST_F(NvramCommands, ASerialNumberTakesThreeBytesOfThePortName) {
    machine.only({"card1"});
    // The letter counts hundreds of thousands from A = 0, so U97151 is 20 x 100000 + 97151 =
    // 2097151, or 0x1FFFFF, the largest value of 21 bits. The bytes are stored high, low, middle:
    // 12345 is 0x003039 and gives 00-39-30. The second case also uses the three bits above the
    // number, hence A0.
    const std::tuple<const char*, bool, const char*> cases[] = {
        {"abc0523a12345", false, "21-00-B4-C0-4A-00-39-30"},
        {"abc0525a12345", true, "21-01-B4-C0-4A-A0-39-30"},
        {"abc9700U97151", false, "21-00-B4-C0-4A-1F-FF-FF"},
    };
    for (const auto& [text, multi_port, name] : cases) {
        NovramOptions options;
        ASSERT_EQ(validateSerialNumber(text, options), SerialFault::None);
        NvramImage image = held_nvram(port(0));
        updateNOVRAMBuffer(image, {*options.serial, options.date_code, multi_port});
        EXPECT_EQ(base::to_text(image.name(NvramVariable::PortName)), name);
    }
}

TEST_F(NvramCommands, ANewNameOutlivesALoadBeforeTheRebootAndADamagedOneDoesNot) {
    machine.only({"card13"});  // never reset
    SDMDevice& fc = port(0);
    auto name = [&](NvramSet which) { return held_nvram(fc, which).name(NvramVariable::PortName); };
    ASSERT_EQ(SaveSingleAdapterNVRAMToFile(fc, file), kSuccess);
    ASSERT_EQ(programAdapterNOVRAM(fc, {.serial = 77}), kSuccess);
    const base::Wwn programmed = name(NvramSet::Current);
    // A programmed name goes to the current image, while the initial one keeps the old name until
    // the port is reset. The load must prefer the current name to the one in the file.
    ASSERT_NE(programmed, name(NvramSet::Initial));
    ASSERT_EQ(UpdateAdapterNVRAMFromFile(fc, file), kSuccess);
    EXPECT_EQ(name(NvramSet::Current), programmed);

    for (u8 damage : {0x00, 0xFF}) {
        std::vector<u8> image(kLargeNvram, damage);
        // Option 1 damages the current image alone. Its name is now useless, so the load has to
        // take the one from the initial image.
        ASSERT_EQ(SDUpdateNVRam(fc.DeviceHandle, 1, 3, image.data(), kLargeNvram), SDM_OK);
        ASSERT_EQ(UpdateAdapterNVRAMFromFile(fc, file, true), kSuccess);
        EXPECT_EQ(name(NvramSet::Current), name(NvramSet::Initial));
    }
}

TEST_F(NvramCommands, TwoProcessesThatChangeOnePortLoseNothing) {
    constexpr u32 kRounds = 20;
    machine.only({"card11"});
    SDMDevice& fc = port(0);
    // The child changes the VLAN id and this process the login retry count of the same image. A
    // change reads, alters and writes the whole image, so without a lock around these steps one
    // process would write back an old value of the other's field.
    Child other([&](Child& self) {
        self.ready();
        UserParameters vlan(UserFCFParamEntry);
        for (u32 id = 1; id <= kRounds; ++id) {
            vlan[kVlanId] = id;
            if (SetFCFPrimaryVLanIdSettings(fc, vlan) != kSuccess) return 1;
        }
        return 0;
    });
    ASSERT_TRUE(other.wait_until_ready());
    for (u32 count = 1; count <= kRounds; ++count) {
        ASSERT_EQ(set(fc, "LR", count), kSuccess);
        // Held to the end of the loop body, so the other process cannot write while the image is
        // read and checked.
        const WritingAdapter after_the_others_turn;
        ASSERT_EQ(read_nvram(fc, NvramSet::Current), SDM_OK);
        ASSERT_EQ(held_nvram(fc).get(NvramVariable::LoginRetryCount), count);
    }
    ASSERT_EQ(other.result(), 0);
    ASSERT_EQ(read_nvram(fc, NvramSet::Current), SDM_OK);
    // Both fields must end at 20, the last value each process has written.
    EXPECT_EQ(held_nvram(fc).get(NvramVariable::LoginRetryCount), kRounds);
    EXPECT_EQ(fcf_vlan_of(held_nvram(fc)).id, kRounds);
}

TEST_F(NvramCommands, OnlyWhatAPortHasCountsAsAChange) {
    machine.only({"card1", "card3", "card4"});
    const struct {
        u32 instance;
        const char* name;
        u32 value;
        bool changed;
    } cases[] = {{0, "FR", 2048, false}, {0, "FR", 512, true}, {0, "EO", 1, false}, {1, "FR", 512, false},
                 {1, "EB", 0, true},     {2, "EO", 1, true},   {2, "ES", 1, false}, {2, "ET", 1, true}};
    // The same parameter can count on one port and not on another: EO = 1 is no change on instance
    // 0 but is one on instance 2.
    for (const auto& c : cases) {
        SDMDevice& fc = port(c.instance);
        HBAParameters record;
        ASSERT_EQ(GetHBAParamsInfo(fc, record), kSuccess);
        UserParameters given(hba_parameters());
        AddUserNVRAMConfig(given, c.name, c.value);
        EXPECT_EQ(IsConfigChanged(fc, given, record), c.changed) << c.instance << c.name;
        // The name is made a std::string because comparing two char pointers would compare
        // addresses, not text.
        EXPECT_EQ(CheckForRebootMsg(given), c.name != std::string("ET"));
    }
}

TEST_F(NvramCommands, TheVlanSettersKeepEachOthersValueAndDoNotReset) {
    machine.only({"card11", "card12"});
    store_byte(port(2), 0x82, 0x02);
    SDMDevice& orvell = port(2);
    ASSERT_EQ(setFCoEVLANID(orvell, 1002), kSuccess);
    ASSERT_EQ(setVLANIDSelectableEnable(orvell, true), kSuccess);
    EXPECT_TRUE(isVLANIDSelectableEnabled(orvell));
    // The enable bit joins the 0x02 stored before and gives 0x03. The id 1002 is 0x03EA and lies
    // four bytes further on, low byte first. Each setter has thus left the other's value alone.
    EXPECT_EQ(base::hex_pairs(base::Bytes(orvell.DeviceCurrentNVRAM).subspan(0x82, 6)), "03-00-00-00-EA-03");
    ASSERT_EQ(setFCoEVLANID(port(0), 7), kSuccess);
    // Option "1" means that the write did not reset the port.
    EXPECT_EQ(machine.calls("SDUpdateNVRam").at(0).option, "1");
}

TEST_F(NvramCommands, ALinkDownTimeoutThatIsTooLongToShowStaysUntilAnotherIsGiven) {
    machine.only({"card4"});
    auto timeout = [&] { return held_nvram(port(0)).get(NvramVariable::LinkDownTimeout); };
    NvramImage image = held_nvram(port(0));
    image.set(NvramVariable::LinkDownTimeout, 300);
    ASSERT_EQ(write_nvram(port(0), image), SDM_OK);
    // A settings record shows a timeout of 300 as 0. Writing that record back for a change of
    // frame size would erase the timeout, so it has to stay until LT is given, even if LT is 0.
    ASSERT_EQ(set(port(0), "FR", 512), kSuccess);
    EXPECT_EQ(timeout(), 300u);
    ASSERT_EQ(set(port(0), "LT", 0), kSuccess);
    EXPECT_EQ(timeout(), 0u);
}

TEST_F(NvramCommands, ABootSettingThatCannotBeReadLeavesTheChangeToAReboot) {
    machine.only({"card4", "card11"});
    // In the first case the fault lies on the other port of the card, so the change itself can be
    // read and written while the search for the boot setting fails.
    const std::tuple<u32, const char*, const char*> cases[] = {{0, "SDGetNVRam", "fc5"},
                                                               {2, "SDGetOptionRomEx", ""}};
    for (auto [instance, call, on] : cases) {
        SDMDevice& fc = port(instance);
        // Set after the ports are listed and repeated for later calls, so that trying again does
        // not help.
        machine.fault(call, on, SDM_MAILBOX_FAILED, 1, 0);
        EXPECT_EQ(set(fc, "LR", 77), kSuccess) << call;
        EXPECT_FALSE(IsNoRebootRequired());
        EXPECT_EQ(machine.calls("SDUpdateNVRam").at(0).option, "1");
    }
}

TEST_F(NvramCommands, ARecordGoesThroughACallersImage) {
    machine.only({"card4"});
    SDMDevice& fc = port(0);
    NvramImage image = held_nvram(fc);
    image.set(NvramVariable::LinkDownTimeout, 300);
    image.set(NvramVariable::Alt1BootLun, 300);
    HBAParameters record;
    GetAdapterNVRAMSettings(fc, image, record);
    // 300 is too long for the record's timeout and reads as 0, whereas the LUN keeps the same
    // number.
    EXPECT_EQ(record.LinkDownTimeout, 0);
    EXPECT_EQ(record.Alt1BootLunNumber, 300);
    record.EnableExtendedLogging = 1;
    ASSERT_EQ(SaveAdapterNVRAMSettings(fc, image, record, Preserve::Identity), kSuccess);
    EXPECT_EQ(held_nvram(port(0)).get(NvramVariable::ExtendedLogging), 1u);
}

TEST(UserParameters, AreFoundByAnyWord) {
    UserParameters given(hba_parameters());
    AddUserNVRAMConfig(given, "OM", 5);
    AddUserNVRAMConfig(given, "ES", 0);
    // Long names and two-letter codes are found in upper and lower case, but a part of a name is
    // not. -1 stands for a parameter that was not given, which keeps it apart from ES, given as 0.
    const std::pair<const char*, i32> rows[] = {
        {"operationmode", 5}, {"om", 5}, {"ES", 0}, {"EB", -1}, {"Operation", -1}};
    for (auto [word, value] : rows) EXPECT_EQ(SearchUserNVRAMConfig(given, word), value) << word;
}
