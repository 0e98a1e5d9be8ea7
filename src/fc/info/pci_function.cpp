/*
 * Tells where adapters sit on the PCI bus, as plain text or as XML depending on command.xml(). The
 * XML path asks the chip for its properties and falls back to those stored with the port. The text
 * path for all ports goes through CoreGetAdapterPCIProperty, while the one for a single port
 * prints a bare number. A failed query shows up as a status in the document, but the single-port
 * call returns 0 either way.
 */
#include "fc/info/pci_function.h"

#include <cstdio>

#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "port/info/port_text.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

// As the adapter tells it now; when it does not answer, as the port's record has it, and not 0 is the result.
u32 XML_EmitHbaPCIFunction(SDMDevice& port) {
    CHIPPROPERTY chip{};
    u32 status = SDGetHbaDeviceChipProperty(port.DeviceHandle, &chip);
    if (status != SDM_OK) {
        CoreLogMessage(kDebug, "XML_EmitHbaPCIFunction: SDGetHbaDeviceChipProperty failed (0x%x) (%s)",
                       status, SDGetErrorString(status));
        chip = port.DeviceChipProperty;
    }
    const XmlPort adapter(&port);
    const XmlElement element("PCIFunction");
    xml_line("\t\t<PCI BusNum=\"%d\"/>", chip.PciBusNumber & 0xFF);
    // The slot number packs the device into bits 3 to 7 and the function into bits 0 to 2: 0x1A
    // gives device 3 and function 2.
    xml_line("\t\t<PCI DeviceNum=\"%d\"/>", chip.PciSlotNumber >> 3 & 0x1F);
    xml_line("\t\t<PCI FunctionNum=\"%d\"/>", chip.PciSlotNumber & 7);
    return status;
}

int XML_EmitAllAdaptersPCIFunction() {
    const XmlDocument document;
    int failed = kSuccess;
    // A port that fails does not stop the loop: its element is still written from the record, and
    // the last failing status becomes the result.
    for (const auto& port : GetMyDeviceList())
        if (u32 status = XML_EmitHbaPCIFunction(*port)) failed = static_cast<int>(status);
    return failed ? report(failed, "Unable to query PCI function of all HBAs!") : kSuccess;
}

void DisplayAdapterPCIFunction(SDMDevice& port) {
    AdapterPCIProperty pci{};
    CoreGetAdapterPCIProperty(&port, pci);
    PrintHBAHeader(port);
    VtcxPrint(kPlain, "Device ID                      : 0x%04x\n", pci.DeviceID);
    VtcxPrint(kPlain, "Chip Type                      : 0x%04x\n", pci.ChipType);
    VtcxPrint(kPlain, "PCI Bus Number                 : %d\n", pci.BusNumber);
    VtcxPrint(kPlain, "PCI Device Number              : %d\n", pci.DeviceNumber);
    VtcxPrint(kPlain, "PCI Function Number            : %d\n", pci.FunctionNumber);
}

}  // namespace

int DisplayAdapterPCIFunctionNumber(SDMDevice& port) {
    if (command.xml()) {
        const XmlDocument document;
        if (XML_EmitHbaPCIFunction(port) != SDM_OK) xml_status({.status = 1});
    } else {
        std::printf("%d\n", port.pci_function());  // to the console, whatever the command line says
    }
    return 0;
}

int DisplayAllAdaptersPCIFunction() {
    if (command.xml()) return XML_EmitAllAdaptersPCIFunction();
    for (const auto& port : GetMyDeviceList()) DisplayAdapterPCIFunction(*port);
    return 0;
}
