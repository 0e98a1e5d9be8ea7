// Pages and reports about ports and bridge engines that only host programs ask for.
#include "core/board/board.h"
#include "hbacli/menus.h"
#include "hbacli/survey.h"
#include "menus/frame/menu.h"
#include "tests/menus/answering.h"

using namespace menus;

namespace {

class HostPages : public Answering {
  protected:
    HostPages() { machine.only({"card6"}); }

    SDMDevice* bridge_engine() {
        port(0);
        command.bSilent = false;
        for (const auto& listed : GetMyDeviceList())
            if (isFCOeHBA(*listed)) return listed.get();
        return nullptr;
    }
};

}  // namespace

TEST_F(HostPages, EachDoesItsWorkAndTellsHowItWasLeft) {
    SDMDevice* engine = bridge_engine();
    const struct {
        std::function<int()> page;
        const char *typed, *text;
        int code;
    } cases[] = {
        {HBA_VPD_MENU_Display, "1 . 5", "Part Number", kToPreviousMenu},
        {[] { return DKMO_DisplayHBATargetInfo(0); }, "1 1 1 . 0", "SIMDISK", kToMainMenu},
        {HBA_RESET_STATISTICS_MENU_Display, "1 1,0 1,3 . . 3", "Invalid input!\n", kToPreviousMenu},
        {Reset_Link_Status_Menu_Display, "2 .", "Press <Enter>", kToPreviousMenu},
        {SET_HBA_PARAMS_MENU_Display, "1 6 9 19 . 4", "saved to HBA instance 0.\n", kToPreviousMenu},
        {[=] { return VestraParamsActionMenu(engine, 0); }, "3 5 8 .", "updated successfully!",
         kToPreviousMenu},
        {Vestra_Utility_Menu_Display, "1", "Update Firmware", kQuit},
    };
    for (const auto& [page, typed, text, code] : cases) {
        EXPECT_EQ(answering(typed, page), code) << typed << screens;
        EXPECT_TRUE(shown(text));
    }
}

TEST_F(HostPages, TheReportOfAnEngineHasEverySectionInBothForms) {
    installation.prefer("node.vestra.logs.linkevents.enable", 1);
    installation.prefer("node.vestra.logs.dcx.enable", 1);
    SDMDevice* engine = bridge_engine();
    EXPECT_EQ(answering("", [=] { return AllInfoForThisFCoEDevice(engine); }), 0);
    for (const char* text : {"FCoE General Information", "FCoE Parameters Settings",
                             "FCoE Network Interface Stats", "LogID=8", "LogID=9", "Finish in"})
        EXPECT_TRUE(shown(text));
    EXPECT_FALSE(shown("Unable")) << screens;

    EXPECT_EQ(answering("", [=] { return XML_EmitAllInfoForThisFCoEDevice(engine); }), 0);
    for (const char* text : {"<HBA Instance=", "</FCoE_General_Information>", "</FCoE_Parameters>",
                             "</FCoE_Logs>\n     </HBA> "})
        EXPECT_TRUE(shown(text));
    for (const char* text : {"<ErrorMsg>", "Corvane>"}) EXPECT_FALSE(shown(text)) << screens;
}

TEST_F(HostPages, AnEngineGoesByTheInstanceThatItShares) {
    SDMDevice* engine = bridge_engine();
    SDMDevice* of_board = FindDeviceInDeviceListByDeviceNumber(engine->DeviceNumber);
    ASSERT_NE(of_board, engine);
    EXPECT_EQ(answering("", [=] { return AllInfoForThisFCoEDevice(of_board); }), 0);
    EXPECT_TRUE(shown("FCoE Parameters Settings"));
    for (auto report : {AllInfoForThisFCoEDevice, XML_EmitAllInfoForThisFCoEDevice, DisplayVestraPanicLogData,
                        PrintVestraPanicLogList})
        EXPECT_EQ(answering("", [=, this] { return report(&port(1)); }), 8);
}

TEST_F(HostPages, AFailingSectionOfAnEngineBeginsNoDocument) {
    SDMDevice* engine = bridge_engine();
    machine.fault("SDVestraMgt", "-", 0x2000006F, 1, 0);
    EXPECT_EQ(answering("", [=] { return XML_EmitAllInfoForThisFCoEDevice(engine); }), 0);
    EXPECT_TRUE(shown("<FCoE_Logs>\n    <Status> 1 </Status>"));
    EXPECT_FALSE(shown("Corvane>")) << screens;
}
