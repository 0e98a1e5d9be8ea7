#include <filesystem>
#include <thread>

#include "base/checksum.h"
#include "base/file.h"
#include "base/text.h"
#include "cna/bridging.h"
#include "cna/factory.h"
#include "cna/monitor.h"
#include "cna/mpi_table.h"
#include "cna/tlvs.h"
#include "hbacli/menus.h"
#include "nicmgr/library.h"
#include "tests/support/host_with_ports.h"
#include "tests/support/keyboard.h"

namespace {

class Converged : public HostWithPorts {
  protected:
    Converged() {
        machine.only({"card7", "card12"});  // Kallor, instances 0 and 1; Orvell
        std::filesystem::create_directory_symlink(
            std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../share/nvramdefs",
            installation.directory + "/nvramdefs");
        type("");
    }

    std::string file(const char* name) const { return machine.directory + "/" + name; }

    void type(const std::string& lines) const {
        base::file::replace(file("typed"), base::bytes_of(lines));
        std::ignore = std::freopen(file("typed").c_str(), "r", stdin);
    }

    static std::vector<u8> table_of(const SDMDevice& port) {
        std::vector<u8> image;
        EXPECT_FALSE(read_mpi_table(port, image));
        return image;
    }
};

TEST_F(Converged, ASettingChangesItsOwnBitsOfOnePortAndKeepsAllSums) {
    constexpr struct {
        const char* alias;
        u32 value, byte;  // in the port's section
        u8 flipped;
    } kCases[] = {{"DE", 0, 36, 0x10}, {"SC", 7, 60, 0x88},   {"FC", 5, 69, 0x05}, {"PT", 1, 36, 0x60},
                  {"PM", 1, 68, 0x80}, {"SP", 100, 68, 0x56}, {"SU", 1, 70, 0x01}, {"LU", 1, 69, 0x08}};
    constexpr u32 kHeader = 1280, kSection = 1536, kSum = 4;
    for (u32 instance : {0, 1}) {
        const SDMDevice& listed = WithPorts::port(instance);
        const u32 start = kHeader + instance * kSection;
        for (const auto& c : kCases) {
            std::vector<u8> expected = table_of(listed);
            UserParameters given(mpi_parameters());
            given[*find_parameter(mpi_parameters(), c.alias)] = c.value;
            ASSERT_EQ(SetCNADataCenterBridgingParameters(listed, given), 0) << c.alias;

            const std::vector<u8> table = table_of(listed);
            EXPECT_EQ(base::sum32(base::Bytes(table).subspan(start, kSection)), 0u) << c.alias;
            expected[start + c.byte] ^= c.flipped;
            base::store_le32(expected, start + kSum, base::load_le32(table, start + kSum));
            EXPECT_TRUE(table == expected) << c.alias;
        }
    }
}

TEST_F(Converged, AnErasedTableIsNotChangedButCanBeLoaded) {
    SDMDevice& listed = WithPorts::port(0);
    ASSERT_EQ(SaveAdapterMpiCfgToDatFile(listed, file("good.dat")), 0);
    std::vector<u8> good = table_of(listed);
    ASSERT_EQ(AppUpdateOptionRomEx2(listed, std::vector<u8>(good.size(), 0xFF), kRegionMpiConfig, true),
              SDM_OK);

    EXPECT_EQ(DisplayNicMpiParameters(listed), kFlashRegionInvalid);
    EXPECT_EQ(SetCNADataCenterBridgingParameters(listed, UserParameters(mpi_parameters())),
              kFlashRegionInvalid);
    EXPECT_EQ(SaveAdapterMpiCfgToDatFile(listed, file("good.dat")), kFlashRegionInvalid);
    EXPECT_EQ(UpdateAdapterMpiCfgFromDatFile(listed, file("good.dat")), 0);
    EXPECT_TRUE(std::equal(good.begin(), good.begin() + 4352, table_of(listed).begin()));
}

// Another region stands in for the one that no adapter has.
TEST_F(Converged, EportParametersAreLoadedOnceTheirRegionIsKnown) {
    SDMDevice& orvell = WithPorts::port(2);
    SDMDevice& kallor = *FindDeviceInDeviceListByDeviceNumber(0);
    std::vector<u8> expected, loaded;
    ASSERT_FALSE(read_region(orvell, kRegionDcbx0, 4, expected));
    base::store_le32(expected, 0, 0x12345678);
    base::file::replace(file("eport.dat"), base::bytes_of("Mode [0-FFFFFFFFh] = 12345678\n"));
    const FactoryRequest request = {file("eport.dat"), kFactoryOrvell};

    EportRegionCode = kRegionDcbx0;
    EXPECT_EQ(XMFGUpdateEportParamsFromFileToHBAPort(kallor, request), kRegionUpdateFailed);
    EXPECT_EQ(XMFGUpdateEportParamsFromFileToHBAPort(orvell, request), 0);
    EXPECT_EQ(XMFGUpdateEportParamsFromFileToAllHBAs(request), 0);
    EportRegionCode = kRegionNone;

    EXPECT_EQ(machine.calls("SDUpdateOptionRomEx2").size(), 2u);
    ASSERT_FALSE(read_region(orvell, kRegionDcbx0, 4, loaded));
    EXPECT_TRUE(loaded == expected);
}

TEST_F(Converged, TheHostProgramKeepsItsModeOfTheNicLibrary) {
    EXPECT_EQ(GetCnaDcbxParametersInfo(WithPorts::port(3), TlvForm::Raw), 0);
    EXPECT_FALSE(cnaIsCacheDataMode());
}

// Each reading finds the first counter grown by 100.
TEST_F(Converged, TheMonitorThreadLogsRatesAndGrowth) {
    SDMDevice& listed = WithPorts::port(0);
    for (auto [details, first, second] : {std::tuple{"1", "4", "4"}, {"2", "100", "200"}}) {
        for (auto [key, value] : {std::pair{"AP", "2"}, {"SR", "23"}, {"DT", details}})
            AddUserDataForCNAStatistics(key, value);
        AddUserDataForCNAStatistics("LF", file("log"));
        ASSERT_EQ(StartGetCnaStatisticsData(listed), 0);
        const std::string log = *base::file::read_text(file("log.csv"));
        const auto lines = base::tokens(log, "\n");
        EXPECT_EQ(base::tokens(lines.rbegin()[2], ",").size(), 52u);
        EXPECT_EQ(base::tokens(lines.rbegin()[1], ",")[1], first);
        EXPECT_EQ(base::tokens(lines.rbegin()[0], ",")[1], second);
    }
}

TEST_F(Converged, AnEndlessMonitorThreadEndsOnEnterAndGivesTheTerminalBack) {
    const Keyboard keyboard;
    if (!keyboard) GTEST_SKIP() << "this machine has no /dev/pts";
    AddUserDataForCNAStatistics("AP", "0");
    SDMDevice& listed = WithPorts::port(2);
    const std::jthread user = keyboard.press_when_asked('\n');
    EXPECT_EQ(CreateThreadForCnaStatistics(listed), 0);
    EXPECT_TRUE(keyboard.takes_lines());
}

TEST_F(Converged, PagesForHostProgramsAnswerHowTheyWereLeft) {
    SDMDevice* listed = &port(0);
    const std::string saved = file("a.dat") + "\n";
    base::file::replace(file("foreign.dat"), base::bytes_of("Head [\"32\"] = \"\"\n"));
    const struct {
        int (*page)(SDMDevice*);
        SDMDevice* port;
        std::string typed;
        int result;
        const char* said;
        std::size_t writes = 0;
    } cases[] = {
        {FCoEMpiConfigTableSaveMenu, listed, file("a.txt") + "\n\n", 0, "a.dat."},
        {FCoEMpiConfigTableSaveMenu, listed, "\n", -5, "v1.4.2"},
        {FCoEMpiConfigTableSaveMenu, nullptr, "", -10, ""},
        {FCoEMpiConfigUpdateMenu, listed, "2\n", -5, "Changes will not be saved to HBA 0"},
        {FCoEMpiConfigUpdateMenu, listed, "1\n\n", -2, "HBA FW Table with extreme care"},
        {FCoEMpiConfigUpdateMenu, listed, "1\n" + file("foreign.dat") + "\n\n", 0,
         "Incorrect file signature"},
        {FCoEMpiConfigUpdateMenu, listed, "1\n" + saved + "2\n", 0, "The versions are the same"},
        {FCoEMpiConfigUpdateMenu, listed, "1\n" + saved + "1\n\n", 0, "please reboot", 1},
        {FCoEMpiConfigUpdateMenu, nullptr, "2\n", -5, "Command aborted by user!"},
        {FCoEMpiConfigUpdateMenu, nullptr, "1\n" + saved + "\n", 0, "please reboot", 1},
        {FCoEDataCenterBridgingConfigMenu, listed, "\n", 0, "SAN Bandwidth Percent"},
        {[](SDMDevice*) { return BuildFCoEMainMenu(); }, nullptr, "1\n", 1, "FCoE\n"},
        {[](SDMDevice*) { return BuildFCoEMainMenu(); }, nullptr, "1\n", -8, ""},
    };
    for (const auto& c : cases) {
        type(c.typed);
        machine.forget_calls();
        const std::string shown = printed_by([&] { EXPECT_EQ(c.page(c.port), c.result) << c.typed; });
        EXPECT_NE(shown.find(c.said), shown.npos) << shown;
        EXPECT_EQ(machine.calls("SDUpdateOptionRomEx2").size(), c.writes) << c.typed;
    }
}

}  // namespace
