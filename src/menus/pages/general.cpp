// General Information: the host, its adapters, and all that they tell.
#include "fc/info/general.h"

#include "menus/frame/prompts.h"
#include "menus/pages/fabric/pages.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"
#include "report/host.h"
#include "survey/survey.h"

namespace menus {
namespace {

void SYS_GEN_INFO_Display_HostInfo() {
    say("\n\n");
    ShowHostInfo();
    DisplayCorvaneDevices();
}

// That of all ports pauses by itself.
int show_report(SDMDevice* port) {
    return port ? shows([=] { DisplayAllInformationByDevNum(port->DeviceNumber); })()
                : DisplayAllInformation();
}

int SYS_GEN_INFO_Display_Configuration() {
    return as_subpage([] {
        return for_each_picked([] { return MENU_Display_Select_HBA_Or_ALL("Report Menu"); }, show_report);
    });
}

int SYS_GEN_INFO_Host_Refresh() {
    offer_refresh();
    return kStay;
}

// Built for each showing: a refresh may bring another driver.
Menu Build_SysGeneralInformationMenu() {
    Menu menu = {"General Information Menu", {{"Host Information", shows(SYS_GEN_INFO_Display_HostInfo)}}};
    if (offers_topology()) menu.items.push_back({"Host Topology", SYS_GEN_INFO_Display_Topology});
    menu.items.push_back({"Report", SYS_GEN_INFO_Display_Configuration});
    menu.items.push_back({"Refresh", SYS_GEN_INFO_Host_Refresh});
    menu.items.push_back(return_row());
    return menu;
}

}  // namespace

int SYS_GEN_INFO_MENU_Display() {
    return until_way_back([] { return MENU_Display(Build_SysGeneralInformationMenu()); });
}

}  // namespace menus
