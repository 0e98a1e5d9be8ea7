/*
 * Turns a status and its words into output and hands the status back unchanged. `report` chooses
 * between a text line and the document's status block, and the helpers for common refusals go
 * through it with fixed codes and texts. The functions that return a string build the words alone,
 * for callers that place them elsewhere.
 */
#include "report/report.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "report/xml.h"

int report(int status, const std::string& text, bool reboot) {
    if (!command.xml()) return report_as_text(status, text);
    // The document gets 0 or 1 while the caller gets the full code. A success drops its text here:
    // `report(0, "Done")` passes on no message.
    xml_status({status != 0, status ? std::optional(text) : std::nullopt, reboot});
    return status;
}

int report_as_text(int status, const std::string& text) {
    // Text beyond 255 characters is cut off; the XML path does its own shortening in `xml_line`.
    dkmoPrint(text.substr(0, 255));
    return status;
}

void print_unless_xml(const std::string& line) {
    if (!command.xml()) dkmoPrint(line);
}

int report_no_such_port() { return report(kHbaNotFound, kNoSuchPortText); }
int report_no_adapters() { return report(kHbaNotFound, kNoAdaptersText); }
int report_disabled() { return report(kOptionDisabled, "Option is currently disabled!"); }

int report_unsupported_driver() {
    return report(kDriverUnsupported, "This feature is not supported with current driver!");
}

std::string refused_as_virtual(const SDMDevice& port) {
    return "Option is not available with virtual port HBA (" + base::to_text(port.port()) + ")!";
}

int report_virtual_port(const SDMDevice& port) { return report(kVportUnsupported, refused_as_virtual(port)); }

std::string unsupported_feature(const SDMDevice& port) {
    return base::format("This feature is not supported on this HBA (Instance %u - %s)!", port.DeviceNumber,
                        model_text(port).c_str());
}

int report_unsupported_feature(const SDMDevice& port, int status) {
    return report(status, unsupported_feature(port));
}

std::string unsupported_option(const SDMDevice& port) {
    return base::format("Option is unsupported with selected HBA (Instance %u - %s)!", port.DeviceNumber,
                        model_text(port).c_str());
}

int report_unsupported_option(const SDMDevice& port, int status) {
    return report(status, unsupported_option(port));
}
