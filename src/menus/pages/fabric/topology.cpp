// Host Topology: on the screen, or into a file of the current directory.
#include <filesystem>

#include "core/model/driver_kind.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/os.h"
#include "core/runtime/prefs.h"
#include "core/runtime/settings.h"
#include "fc/fabric/topology/lists.h"
#include "fc/fabric/topology/report.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fabric/pages.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Host Topology Menu";

void save(const ElementList& elements, TopologyForm form) {
    constexpr char kNotSaved[] = "Unable to save topology to the file!\n";
    const std::string name = name_for_file(form == TopologyForm::kXml2 ? "_topology_xml2" : "_topology",
                                           form == TopologyForm::kText ? "txt" : "xml");
    std::error_code ignored;
    const bool is_new = !std::filesystem::exists(name, ignored);  // saves of one second share a file
    SetLogFileName(name);
    if (VTCXInitializeLogFile("a") != 0) return say("Error: Unable to open file for saving!\n");
    PrintInterConnectElementList(elements, form);
    command.bXmlOutPut2 = false;  // the next file may be wanted in the first schema
    if (VTCXUnInitializeLogFile() == 0)
        return say("Topology has been successfully saved to file " + std::string(name) + "\n");
    if (is_new) std::filesystem::remove(name, ignored);
    say(kNotSaved);
}

int save_as_xml(const ElementList& elements) {
    const int schema = PromptXMLFormatType(kTitle);
    if (schema > 0) save(elements, static_cast<TopologyForm>(schema));
    return schema;
}

}  // namespace

bool offers_topology() {
    return VTCXPreferenceGetKeyValue("node.agent.fabric.scanning.enable") &&
           !DetectLinuxIOCTLModuleDriver() && !DetectLinuxVmWareDriver() && !DetectLinuxSysFSDriver();
}

int SYS_GEN_INFO_Display_Topology() {
    enum { kDisplay = 1, kSaveText };
    const bool is_known = VTCXGetFabricScanningOption() && rescan_fabric() == 0;
    const ElementList elements = CopyHostTopology();
    for (;;) {
        const int row =
            MENU_Display({kTitle, {{"Display"}, {"Save As Txt File"}, {"Save As XML File"}, return_row()}});
        if (is_way_back(row)) return row == kToMainMenu ? row : 0;
        if (!is_known)
            say("Topology is currently disabled via configuration file\n");
        else if (row == kDisplay)
            PrintInterConnectElementList(elements, TopologyForm::kText);
        else if (row == kSaveText)
            save(elements, TopologyForm::kText);
        else if (save_as_xml(elements) == kToMainMenu)
            return kToMainMenu;
        wait_for_enter();
    }
}

}  // namespace menus
