// What dialogues do not show: the files of the topology page, and the pages that only host programs open.
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <map>

#include "core/model/virtual_ports.h"
#include "fc/fabric/topology/report.h"
#include "fc/fabric/virtual/ports.h"
#include "hbacli/fabric_menus.h"
#include "menus/frame/menu.h"
#include "menus/pages/fabric/pages.h"
#include "tests/support/full_disk.h"
#include "tests/support/host_with_ports.h"

namespace {

struct FabricPages : HostWithPorts {
    FabricPages() {
        installation.prefer("node.agent.fabric.scanning.enable", 1);
        installation.prefer("node.hba.virtual.vf.enable", 1);
        machine.only({"card4"});
        physical = &port();
    }
    static void type(std::string_view lines) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        ASSERT_GT(write(ends[1], lines.data(), lines.size()), 0);
        close(ends[1]);
        dup2(ends[0], STDIN_FILENO);
    }

    SDMDevice* physical;
};

TEST_F(FabricPages, SaveWhatTheTopologyCommandShows) {
    const Folder folder;
    std::filesystem::current_path(folder.path);
    type("3\n2\n\n3\n1\n\n2\n\n4\n");
    EXPECT_EQ(menus::SYS_GEN_INFO_Display_Topology(), 0);
    std::map<std::string, std::string> saved;
    for (const auto& file : std::filesystem::directory_iterator(".")) {
        const bool is_second = file.path().string().find("_xml2_") != std::string::npos;
        std::getline(std::ifstream(file.path()), saved[is_second ? "xml2" : file.path().extension()], '\0');
    }

    ASSERT_NE(saved[".txt"].find("Type                     : Switch"), std::string::npos);
    EXPECT_TRUE(printed_by(ShowHostTopology).ends_with("minutes...\n\n" + saved[".txt"]));
    command.bXmlOutPut = true;
    EXPECT_EQ(saved[".xml"], printed_by(ShowHostTopology));
    command.bXmlOutPut2 = true;
    EXPECT_EQ(saved["xml2"], printed_by(ShowHostTopology));
}

TEST_F(FabricPages, LeaveNoCutTopologyOnAFullDisk) {
    const Folder folder;
    std::filesystem::current_path(folder.path);
    type("2\n\n4\n");
    {
        const FullDisk disk(100);
        EXPECT_EQ(menus::SYS_GEN_INFO_Display_Topology(), 0);
    }
    EXPECT_TRUE(std::filesystem::is_empty(folder.path));
}

TEST_F(FabricPages, CreatePortsUnderTypedNamesAndUnderAny) {
    type("1\n2\n3\n02\nB5\n\n\n2\n\n4\n");  // two: a reserved name, a good one, none; then two more
    EXPECT_EQ(CreateVirtualPortsMenu(physical), menus::kToPreviousMenu);
    ASSERT_EQ(read_virtual_ports(*physical).size(), 5u);
    EXPECT_EQ(read_virtual_ports(*physical)[2].wwpn[1], 0xB5);
}

TEST_F(FabricPages, PickOneVirtualPortAndBindIt) {
    type("2\n2\n3\n2\n1\n2\n2\n4\n1\n\n3\n4\n");
    AdapterEntry* entry = nullptr;
    SDMDevice* record = nullptr;
    EXPECT_EQ(MENU_Display_VPorts_Selection_Old(physical, &entry, "Pick"), 3);
    EXPECT_EQ(MENU_Display_Select_Phys_Virtual_HBA(physical, &record, "Pick"), 2);
    ASSERT_TRUE(record);
    EXPECT_EQ(entry, record) << "both name the port's own";
    EXPECT_EQ(BuildVPortConfigMenu(record), 3);

    EXPECT_EQ(ConfigureVirtualPortsMenu(physical), menus::kStay);
    EXPECT_EQ(record->vSANBound, 3);
}

}  // namespace
