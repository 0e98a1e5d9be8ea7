#include "fc/fabric/topology/report.h"

#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"
#include "fc/fabric/topology/lists.h"
#include "report/report.h"
#include "report/xml.h"
#include "report/xml_fragment.h"

int ShowHostTopology() {
    const int is_on = VTCXGetFabricScanningOption();
    VTCXLogMessage(kDebug, "ShowHostTopology: iTopoEnable=%d", is_on);
    if (!is_on) {
        report(kOptionDisabled, "Topology support is currently disabled!");
        return kSuccess;
    }
    if (const int status = rescan_fabric())
        return report(status, "Unable to retrieve host topology information !");
    PrintInterConnectElementList(CopyHostTopology(),
                                 command.xml() ? TopologyForm::kXml : TopologyForm::kText);
    return kSuccess;
}

void PrintInterConnectElementList(const ElementList& elements, TopologyForm form) {
    if (form == TopologyForm::kText) {
        std::ranges::for_each(elements, PrintElement);
        return;
    }
    command.bXmlOutPut2 |= form == TopologyForm::kXml2;
    const XmlOutput output;  // the menus save it while the console speaks text
    const XmlDocument document;
    std::ranges::for_each(elements, XML_PrintElement);
}
