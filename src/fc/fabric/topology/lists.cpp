#include "fc/fabric/topology/lists.h"

#include "core/model/fabric_scan.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/settings.h"
#include "hbacli/fabric.h"

namespace {

constexpr u32 kListedAdapters = 32;  // what later ones see is left out

bool FindElementInInterConnectElementList(const base::Wwn& name, const ElementList& list) {
    return std::ranges::count(list, name, &InterConnectElement::name) > 0;
}

void AddElementToInterConnectElementList(const InterConnectElement& element, ElementList& list) {
    if (element.is_of_fabric() && FindElementInInterConnectElementList(element.name, list)) return;
    InterConnectElement& copy = list.emplace_back(element);
    if (!element.is_of_fabric())
        for (const InterConnectPort& port : element.ports) {
            copy.name = port.port_name;
            if (has_makers_prefix(port.port_name)) copy.type = kHbaElement;
        }
    VTCXLogMessage(kDebug, "AddElementToInterConnectElementList: Added Type %d - %s", copy.type,
                   base::to_text(copy.name).c_str());
}

void AddSwitchElementToInterConnectSwitchList(const InterConnectElement& element, ElementList& list) {
    if (!element.is_of_fabric() || FindElementInInterConnectElementList(element.name, list)) return;
    list.push_back(element);
    VTCXLogMessage(kDebug, "AddSwitchElementToInterConnectSwitchList: Added Type %d - %s", element.type,
                   base::to_text(element.name).c_str());
}

ElementList collect(void (*add)(const InterConnectElement&, ElementList&)) {
    ElementList list;
    for (const auto& [index, elements] : g_topoArray)
        if (index < kListedAdapters)
            for (const InterConnectElement& element : elements) add(element, list);
    return list;
}

}  // namespace

ElementList CopyHostTopology() { return collect(AddElementToInterConnectElementList); }
ElementList BuildSwitchOnlyTopology() { return collect(AddSwitchElementToInterConnectSwitchList); }

int rescan_fabric() {
    CleanupTopology();
    if (!command.xml())
        dkmoPrint("Scanning FC/FCoE HBAs and Devices. This process may take several minutes...\n");
    return OSSUpdateCoreDevices();
}

SwitchScan::SwitchScan() {
    VTCXSetFabricScanningOption(1);
    status = rescan_fabric();
    switches = BuildSwitchOnlyTopology();
}

SwitchScan::~SwitchScan() { VTCXSetFabricScanningOption(0); }
