/*
 * Shows what a transceiver holds, as a full listing of its fields or as a summary with
 * measurements. Each entry point for one port hands display() a source that fills the image, from
 * the port or from a saved file; show_page() runs it and prints, and display() turns the outcome
 * into a report and a status. The entry points for all ports open one document and call those for
 * a single port without a header.
 */
#include "fc/nvram/transceiver/display.h"

#include <unistd.h>

#include "base/file.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/prompt.h"
#include "fc/nvram/told.h"
#include "fc/nvram/transceiver/pages.h"
#include "port/info/port_text.h"
#include "report/xml.h"

namespace {

using base::transceiver::Image;
using Source = std::function<Told(Image&)>;

Told GetDMIData(const SDMDevice& port, Image& image) {
    VTCXLogMessage(kDebug, "GetDMIData: Enter...");
    const u32 status = SDGetSFPData(port.DeviceHandle, 0, image.data(), static_cast<u32>(image.size()));
    VTCXLogMessage(kDebug, "GetDMIData: SDGetSFPData return %x (%s)", status, SDGetErrorString(status));
    return status == SDM_OK ? Told{} : Told{kDiagFailed, "Unable to retrieve SFP data!"};
}

// The chip is checked before the source runs, so an unsupported port is never read. The port's
// element ends on return, before display() reports.
Told show_page(SDMDevice& port, const Source& read, bool details, bool in_element) {
    std::optional<XmlPort> element;
    if (in_element) element.emplace(&port, XmlPort::kBlock);
    if (!command.xml()) PrintHBAHeader(port);
    if (chip_of(port).loop_era || isMezzHBA(port))
        return {kHbaNotFound, about(port, "This feature is not supported on this HBA (Instance %d - %s)!")};
    Image image{};
    if (Told failure = read(image); failure.status() != kSuccess) return failure;
    if (details)
        PrintSFP(image);
    else
        PrintSFPDMI(image, chip_of(port).nvram.marks_transceiver);
    return {};
}

int display(SDMDevice& port, const Source& read, bool details, bool withHeader, bool in_element = true) {
    std::optional<XmlDocument> document;
    // The document must outlive the report below, which belongs inside it.
    if (withHeader) document.emplace();
    const Told told = show_page(port, read, details, in_element);
    // In text the page itself is the answer; in XML a success still needs its status block.
    if (told.status() == kSuccess && !command.xml()) return kSuccess;
    if (withHeader) return report(told);
    report_in_place(told);
    return told.status();
}

// The value of without_a_port comes back when the list is empty or has virtual ports alone:
// kHbaNotFound for the summary, kSuccess for the details.
int display_all(int (*one)(SDMDevice&), int without_a_port) {
    int status = without_a_port;
    const XmlFrame document;
    for (const auto& port : GetMyDeviceList()) {
        if (isVirtualPortHBA(*port)) continue;
        status = one(*port);
        if (command.bMenu) press_enter_to_continue();
    }
    return status;
}

}  // namespace

int DisplayDMIGenHBA(SDMDevice& port, bool withHeader, bool in_element) {
    return display(
        port, [&](Image& image) { return GetDMIData(port, image); }, false, withHeader, in_element);
}

int DisplayDMIDetailsHBA(SDMDevice& port, bool withHeader) {
    VTCXLogMessage(kDebug, "DisplayDMIDetailsHBA: Enter...");
    const int status = display(
        port, [&](Image& image) { return GetDMIData(port, image); }, true, withHeader);
    VTCXLogMessage(kDebug, "DisplayDMIDetailsHBA: return %d", status);
    return status;
}

int DisplayDMIGenAllHBAs() {
    return display_all([](SDMDevice& port) { return DisplayDMIGenHBA(port, false); }, kHbaNotFound);
}
int DisplayDMIDetailsAllHBAs() {
    return display_all([](SDMDevice& port) { return DisplayDMIDetailsHBA(port, false); }, kSuccess);
}

int display_saved_transceiver(SDMDevice& port, const std::string& file, bool details) {
    // Tested before display() begins a document, so this failure prints nothing.
    if (access(file.c_str(), R_OK) != 0) return kFileOpenFailed;
    auto read = [&](Image& image) -> Told {
        const auto content = base::file::read(file, image.size());
        // A short file is refused whole, so no page is shown from a partly filled image.
        if (!content || content->size() != image.size())
            return {kFileSizeIncorrect, "Error: Invalid DMI buffer size returned!"};
        base::store_bytes(image, 0, *content);
        return {};
    };
    return display(port, read, details, true);
}
