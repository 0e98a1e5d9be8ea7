#include <sys/stat.h>
#include <sys/wait.h>

#include <fstream>
#include <sstream>
#include <thread>

#include "base/host.h"
#include "tests/nicmgr/flash/host.h"
#include "tests/support/child.h"
#include "tests/support/image_builder.h"
#include "tests/support/rom_image.h"

namespace {

std::vector<int> g_stages;
void note_stage(int stage) { g_stages.push_back(stage); }

std::vector<u8> image_of(Family family, std::array<u8, 3> version = {5, 2, 7}) {
    support::ImageSpec spec = support::image_for(family);
    spec.version = version;
    return support::build(spec);
}

class Update : public FlashHost {
  protected:
    Update() { machine.set("eth6", "version", "1"); }  // over the registers an update takes long

    static CNA_STATUS load(CNA_HANDLE handle, const std::vector<u8>& image, int reset = 0,
                           int read_back = 0) {
        return cnaLoadFlashImageBufferV3(handle, image.data(), image.size(), reset, 0, read_back, note_stage);
    }
    static CNA_STATUS compare(CNA_HANDLE handle, const std::vector<u8>& image) {
        return cnaPostValidateFlashImage(handle, image.data(), image.size());
    }
};

TEST_F(Update, OrvellAndBreskaTakeAnImageOnAnyHost) {
    for (auto [card, family] : {std::pair{kOrvell, Family::Orvell}, {kBreska, Family::Breska}}) {
        const CNA_HANDLE handle = adapter(card);
        const std::vector<u8> image = image_of(family);
        EXPECT_EQ(compare(handle, image), CNA_STATUS_FLASH_DIFFERS);
        EXPECT_EQ(cnaLoadFlashImageV2(handle, file_with(image).c_str(), 1, nullptr),
                  CNA_STATUS_NOT_SUPPORTED);
        ASSERT_EQ(cnaLoadFlashImageV3(handle, file_with(image).c_str(), 0x100, 1, 1, nullptr), CNA_STATUS_OK);

        CNA_IMAGEVERSIONS in_file, in_flash;
        ASSERT_EQ(cnaGetFlashImageVersion(&in_file, image.data(), image.size()), CNA_STATUS_OK);
        ASSERT_EQ(cnaGetAdapterVersions(handle, &in_flash), CNA_STATUS_OK);
        EXPECT_STREQ(in_flash.ImageVersion, "5.2.7");
        EXPECT_STREQ(in_flash.NICFirmwareVersion, in_file.NICFirmwareVersion);
    }
}

// As the log-out of a user does it. The other writer makes a new mutex and waits, with it, for our end.
TEST_F(Update, EndsThoughOthersDestroyTheMutexAndWaitWithANewOne) {
    static const Child* updater;
    const CNA_HANDLE breska = adapter(kBreska), other = port("eth8");
    Child update([&](Child& self) -> int {
        ::alarm(20);
        updater = &self;
        const std::vector<u8> image = image_of(Family::Breska);
        return cnaLoadFlashImageBufferV3(breska, image.data(), image.size(), 0, 0, 1, [](int stage) {
            if (stage != CNA_FLASH_READING_BACK) return;
            auto mutex = [] { return cnaCreateNicMgrAccessMutex("NPARMutexKey", 12); };
            cnaDestroyNicMgrAccessMutex(mutex());
            updater->ready();
            for (u32 id; !cnaLockNicMgrAccessMutex(id = mutex(), 10); ::usleep(1000))
                cnaUnlockNicMgrAccessMutex(id);
        });
    });
    ASSERT_TRUE(update.wait_until_ready());
    EXPECT_EQ(cnaSetPXEEnabled(other, true), CNA_STATUS_OK);
    EXPECT_EQ(update.result(), CNA_STATUS_OK);
}

TEST_F(Update, NobodyWaitsForAnImageThatComesThroughAPipe) {
    const CNA_HANDLE other = port("eth8");
    const std::string pipe = machine.directory + "/pipe";
    ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
    for (auto [card, family] : {std::pair{kBreska, Family::Breska}, {kR7v, Family::R7V}}) {
        const CNA_HANDLE handle = adapter(card);
        Child update([&](Child&) { return cnaLoadFlashImageV3(handle, pipe.c_str(), 0, 0, 1, nullptr); });
        std::ofstream image(pipe, std::ios::binary);  // waits until somebody reads
        Child writer([&](Child&) {
            ::alarm(20);
            return cnaSetPXEEnabled(other, card == kBreska);
        });
        EXPECT_EQ(writer.result(), CNA_STATUS_OK);
        const std::vector<u8> content = image_of(family);
        image.write(reinterpret_cast<const char*>(content.data()), static_cast<long>(content.size()));
        image.close();
        EXPECT_EQ(update.result(), CNA_STATUS_OK);
    }
}

TEST_F(Update, R7vOnVmkernelIsWrittenReadBackAndReset) {
    machine.set("eth6", "version", "0");
    machine.set("host", "sysname", "VMkernel");
    const CNA_HANDLE handle = adapter(kR7v);
    const u64 start = base::host::now_us();
    ASSERT_EQ(load(handle, image_of(Family::R7V), 1, 1), CNA_STATUS_OK);
    ASSERT_GT(g_stages.size(), 5u);
    EXPECT_EQ(std::vector(g_stages.end() - 4, g_stages.end()), (std::vector{10, 103, 101, 102}));
    EXPECT_GE(base::host::now_us() - start, 85'000'000u);
    EXPECT_EQ(machine.get(kR7v, "nicfirmware"), "3.12.45");
}

TEST_F(Update, AFailureAfterTheWriteIsTheResultAndStopsTheReset) {
    machine.set("host", "sysname", "VMkernel");
    const CNA_HANDLE handle = adapter(kR7v);
    const std::vector<u8> image = image_of(Family::R7V);
    // An erase that the flash ignores, in the firmware.
    machine.add("fault", "deaf", {{"call", "nic:0x89F1/12"}, {"region", "0x20"}, {"status", "0"}});
    EXPECT_EQ(load(handle, image, 1, 1), CNA_STATUS_FLASH_DIFFERS);
    EXPECT_TRUE(machine.calls("nic:0x89F1/9").empty());
    EXPECT_EQ(g_stages.back(), CNA_FLASH_FINISHED);
    machine.fault("nic:0x89F1/9", "", 77);
    EXPECT_EQ(load(handle, image, 1, 1), CNA_STATUS_CHIP_RESET);
    machine.add("fault", "dead", {{"call", "nic:0x89F1/11"}, {"region", "0x200000"}, {"errno", "5"}});
    EXPECT_EQ(load(handle, image), CNA_STATUS_FIRMWARE_WRITE);
}

TEST_F(Update, OnOtherHostsTheToolsWriteTheImage) {
    const CNA_HANDLE r7v = adapter(kR7v), r7 = adapter(kR7);
    const std::string file = file_with(image_of(Family::R7V));  // the read-back must look at its content
    EXPECT_EQ(cnaLoadFlashImageV3(r7v, file.c_str(), 1, 1, 1, nullptr), CNA_STATUS_OK);
    EXPECT_EQ(machine.get(kR7v, "nicfirmware"), "3.12.45");
    EXPECT_EQ(load(r7, support::RomImageFile().bytes()), CNA_STATUS_OK);
    EXPECT_EQ(machine.calls("run").size(), 2u);
    cnaRefreshCacheData();
    CNA_ADAPTER_PROPERTIES properties;
    ASSERT_EQ(cnaGetAdapterProperties(r7, &properties), CNA_STATUS_OK);
    EXPECT_STREQ(properties.FlashFWVersion, "4.00.600");
}

TEST_F(Update, AKilledHostsToolKeepsItsTurnToTheEnd) {
    const CNA_HANDLE r7v = adapter(kR7v);
    const std::vector<u8> image = image_of(Family::R7V);
    machine.forget_calls();
    Child host([&](Child&) { return static_cast<int>(load(r7v, image)); });
    for (::alarm(60); writes().empty();) std::this_thread::yield();
    host.kill();
    EXPECT_EQ(compare(r7v, image), CNA_STATUS_OK);
}

TEST_F(Update, TheToolsImageIsReadBackOnACardWithoutFcoeToo) {
    for (const char* port : {"fc18", "fc19"}) machine.remove(port);
    EXPECT_EQ(load(adapter(kR7v), image_of(Family::R7V), 0, 1), CNA_STATUS_OK);
}

TEST_F(Update, OnOtherHostsTheToolsGetAFileAndAnswerForThemselves) {
    const std::vector<u8> image = {1, 2, 3, 4};
    for (auto [card, arguments] : {std::pair{kR7, "frflash|eth4|"}, {kR7v, "cvflash|eth6|"}}) {
        const CNA_HANDLE handle = adapter(card);
        const std::string command =
            std::string("/usr/lib/vmware/bin/vmkload_app|/usr/lib/vmware/bin/") + arguments;
        const CNA_STATUS refusal = cnaLoadFlashImage(handle, file_with(image).c_str(), 255);
        EXPECT_NE(refusal, CNA_STATUS_OK);
        EXPECT_EQ(machine.calls("run").back().item,
                  command + machine.directory + "/a_file;_$(with)_'odd'_name");

        EXPECT_EQ(load(handle, image), refusal);
        const std::string temporary = machine.calls("run").back().item.substr(command.size());
        EXPECT_FALSE(std::filesystem::exists(temporary));
        machine.fault("run", "", 99);
        EXPECT_EQ(load(handle, image), 99u);
        machine.fault("run", "", 127);
        EXPECT_EQ(load(handle, image), CNA_STATUS_SYSTEM_CALL);
    }
    EXPECT_TRUE(writes().empty());

    std::filesystem::remove(base::host::path("/usr/lib/vmware/bin/cvflash"));
    machine.forget_calls();
    EXPECT_EQ(load(adapter(kR7v), image), CNA_STATUS_SYSTEM_CALL);
    machine.set("host", "sysname", "");
    EXPECT_EQ(load(adapter(kR7), image), CNA_STATUS_SYSTEM_CALL);
    EXPECT_TRUE(machine.calls("run").empty());
}

TEST_F(Update, R7OnVmkernelGoesThroughTheFlasher) {
    machine.set("host", "sysname", "VMkernel");
    const CNA_HANDLE handle = adapter(kR7);
    EXPECT_EQ(cnaLoadFlashImage(handle, file_with(image_of(Family::R7V)).c_str(), 255), 16u);
    ASSERT_EQ(load(handle, support::RomImageFile().bytes(), 0, 1), CNA_STATUS_OK);
    EXPECT_TRUE(g_stages.empty());
    cnaRefreshCacheData();
    CNA_ADAPTER_PROPERTIES properties;
    ASSERT_EQ(cnaGetAdapterProperties(handle, &properties), CNA_STATUS_OK);
    EXPECT_STREQ(properties.FlashFWVersion, "4.00.600");
}

TEST_F(Update, KallorGoesThroughTheFcLibrary) {
    const CNA_HANDLE handle = adapter(kKallor);
    const std::vector<u8> image = image_of(Family::Kallor);
    EXPECT_EQ(load(handle, image, 1), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaLoadFlashImage(handle, "/none", 255), CNA_STATUS_FILE_ACCESS);
    EXPECT_NE(load(handle, image_of(Family::Breska)), CNA_STATUS_OK);
    machine.fault("SDGetNVRam", "", 0x20000075);
    EXPECT_EQ(load(handle, image), CNA_STATUS_SYSTEM_CALL);
    EXPECT_TRUE(writes().empty());

    ASSERT_EQ(load(handle, image), CNA_STATUS_OK);
    EXPECT_EQ(machine.get(writes().front().on, "bi_fw"), "3.12.45");
    EXPECT_EQ(std::ranges::count(writes(), "0x45", &Machine::Call::item), 1);  // this board's PHY, too
    ASSERT_EQ(cnaLoadFlashImage(handle, file_with(image).c_str(), 255), CNA_STATUS_OK);
    machine.fault(writes().front().name, "", 0x2000006F);
    EXPECT_EQ(load(handle, image), CNA_STATUS_SYSTEM_CALL);
    EXPECT_EQ(compare(handle, image), CNA_STATUS_NOT_SUPPORTED);
    machine.add("fault", "erased_vpd",
                {{"call", "SDUpdateOptionRomEx2"},
                 {"region", "0x16"},
                 {"status", "0x2000006F"},
                 {"after", "1"},
                 {"short", "0"},
                 {"times", "5"}});
    EXPECT_NE(load(handle, image), CNA_STATUS_OK);
    machine.forget_calls();
    EXPECT_EQ(load(handle, image), CNA_STATUS_OK);
    EXPECT_EQ(std::ranges::count(writes(), "0x16", &Machine::Call::item), 1) << "from the first port's";
    machine.add("fault", "old_vpd",
                {{"call", "SDGetOptionRomEx"}, {"region", "0x2C"}, {"status", "0x2000006F"}, {"times", "0"}});
    EXPECT_EQ(load(handle, image), CNA_STATUS_OK) << "nothing is lost";
}

TEST_F(Update, RefusalsComeInTheirOrderAndWriteNothing) {
    const std::vector<u8> image = image_of(Family::Orvell);
    EXPECT_EQ(cnaLoadFlashImage(1, nullptr, 7), CNA_STATUS_BAD_PARAMETER);
    EXPECT_EQ(cnaLoadFlashImage(1, nullptr, 255), CNA_STATUS_NOT_LOADED);
    const CNA_HANDLE handle = adapter(kOrvell);
    EXPECT_EQ(cnaLoadFlashImage(9999, nullptr, 255), CNA_STATUS_BAD_PARAMETER);
    EXPECT_EQ(cnaLoadFlashImageBuffer(handle, image.data(), 0, 255), CNA_STATUS_BAD_PARAMETER);
    EXPECT_EQ(load(9999, image, 1), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(load(port("eth8"), image), CNA_STATUS_INVALID_HANDLE);
    EXPECT_EQ(cnaLoadFlashImage(handle, "/none", 255), CNA_STATUS_FILE_ACCESS);
    EXPECT_EQ(load(handle, image_of(Family::R7V)), CNA_STATUS_WRONG_IMAGE);
    EXPECT_EQ(cnaLoadFlashImageBuffer(handle, image.data(), image.size() / 2, 255),
              CNA_STATUS_NO_CARD_TYPE_LIST);
    machine.fault("semop", "", EINVAL, 1, 0);
    EXPECT_EQ(load(handle, image), CNA_STATUS_MUTEX);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Update, WithoutTheCacheOnlyKallorIsWritten) {
    const CNA_HANDLE orvell = adapter(kOrvell), kallor = adapter(kKallor);
    const std::vector<u8> image = image_of(Family::Orvell);
    cnaSetCacheDataMode(0);
    EXPECT_NE(load(orvell, image), CNA_STATUS_OK);
    EXPECT_EQ(compare(orvell, image), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaValidateFlashImage(orvell, image.data(), image.size(), nullptr), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_TRUE(writes().empty());
    EXPECT_EQ(load(kallor, image_of(Family::Kallor)), CNA_STATUS_OK);
}

TEST_F(Update, ADemoAdapterTakesAnythingAndNoDeviceIsAsked) {
    std::filesystem::current_path(machine.directory);
    base::file::replace("agent.properties", base::bytes_of("host.demomode=1\nhost.cna.ethernet.hba.count=1\n"
                                                           "host.cna.ethernet.hba.0.port.0.serial=DEMO1\n"));
    cnaLoadLibrary();
    CNA_HANDLE handle = 0;
    CNA_IMAGEVERSIONS versions;
    const std::vector<u8> image = {1};
    ASSERT_EQ(cnaOpenAdapter(0, &handle), CNA_STATUS_OK);
    machine.forget_calls();
    EXPECT_EQ(load(handle, image), CNA_STATUS_OK);
    EXPECT_EQ(cnaValidateFlashImage(handle, image.data(), 1, nullptr), CNA_STATUS_OK);
    EXPECT_EQ(cnaGetAdapterVersions(handle, &versions), CNA_STATUS_OK);
    EXPECT_EQ(cnaGetFirmwareDump(handle, "dump", nullptr, nullptr, 0), CNA_STATUS_OK);
    EXPECT_EQ(cnaChipReset(handle), CNA_STATUS_NOT_SUPPORTED);
    for (const Machine::Call& call : machine.calls())
        EXPECT_FALSE(call.name.starts_with("nic:") || call.name.starts_with("SD")) << call.name;
}

TEST_F(Update, AnImageIsCheckedAndAnOlderOneIsNamed) {
    const std::tuple<const char*, Family, std::array<u8, 3>, int> cases[] = {
        {kOrvell, Family::Orvell, {2, 9, 30}, 1},
        {kOrvell, Family::Orvell, {2, 14, 6}, 0},
        {kBreska, Family::Breska, {3, 0, 0}, 0},
        {kR7v, Family::R7V, {2, 14, 5}, 1}};
    for (auto [card, family, version, older] : cases) {
        const std::vector<u8> image = image_of(family, version);
        CNA_BOOLEAN downgrade = 7;
        EXPECT_EQ(cnaValidateFlashImage(adapter(card), image.data(), image.size(), &downgrade),
                  CNA_STATUS_OK);
        EXPECT_EQ(downgrade, older) << card;
    }
    const std::vector<u8> image = image_of(Family::Breska);
    EXPECT_EQ(cnaValidateFlashImage(adapter(kOrvell), image.data(), image.size(), nullptr),
              CNA_STATUS_WRONG_IMAGE);
    const std::vector<u8> fitting = image_of(Family::Kallor);  // which only the update itself checks further
    EXPECT_EQ(cnaValidateFlashImage(adapter(kKallor), fitting.data(), fitting.size(), nullptr),
              CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaValidateFlashImage(adapter(kKallor), image.data(), image.size(), nullptr),
              CNA_STATUS_WRONG_IMAGE);

    CNA_IMAGE_SUPPORTED_ADAPTER_ENTRY* cards = nullptr;
    CNA_UINT32 count = 0;
    char* chips = nullptr;
    ASSERT_EQ(cnaGetFlashImageSupportedAdaptersV3(&cards, &count, &chips, image.data(), image.size()),
              CNA_STATUS_OK);
    ASSERT_GT(count, 0u);
    EXPECT_EQ(converged_function(cards[0].deviceID).family, Family::Breska);
    cnaFreeMem(cards);
    cnaFreeMem(chips);
}

TEST_F(Update, TwoProcessesUpdateOneAfterTheOther) {
    const CNA_HANDLE handle = adapter(kBreska);
    const std::vector<u8> images[] = {image_of(Family::Breska), image_of(Family::Breska, {6, 0, 0})};
    machine.forget_calls();
    const pid_t child = fork();
    const CNA_STATUS status = load(handle, images[child == 0], 0, 1);
    if (child == 0) _exit(static_cast<int>(status));
    int childs = -1;
    waitpid(child, &childs, 0);
    EXPECT_EQ(std::pair(status, childs), std::pair(CNA_STATUS_OK, 0));

    std::vector<std::string> writers;
    std::istringstream log(base::file::read_text(machine.directory + "/calls.log").value());
    for (std::string number, process, call, rest;
         log >> number >> process >> call && std::getline(log, rest);)
        if (call == "nic:0x89F1/11" && (writers.empty() || writers.back() != process))
            writers.push_back(process);
    EXPECT_EQ(writers.size(), 2u);
}

TEST_F(Update, ThreadsMayAskWhileOneUpdates) {
    const CNA_HANDLE updated = adapter(kBreska), other = adapter(kOrvell);
    const std::vector<u8> image = image_of(Family::Breska);
    const std::jthread asking([&] {
        CNA_IMAGEVERSIONS versions;
        CNA_BOOTINFO boot = {};
        EXPECT_EQ(cnaGetFlashImageVersion(&versions, image.data(), image.size()), CNA_STATUS_OK);
        EXPECT_EQ(cnaGetAdapterBootInfo(other, &boot), CNA_STATUS_OK);
        EXPECT_EQ(cnaGetAdapterVersions(other, &versions), CNA_STATUS_OK);
    });
    EXPECT_EQ(load(updated, image), CNA_STATUS_OK);
}

}  // namespace
